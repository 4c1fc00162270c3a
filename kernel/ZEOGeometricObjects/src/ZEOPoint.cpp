/*
 * Implements points that stand alone, lie on a curve or surface, or join the ends of several edge
 * curves. Most store the position given at construction, while the macro point computes it from
 * its first curve end. Points that refer to curves or surfaces hold uses of them. `Empty` ends
 * these uses: each override first calls its base class, then gives up its own uses into the same
 * list.
 */
#include "ZEOGeometricObjects/ZEOPoint.h"

#include "ZEOGeometricObjects/ZEOCurve.h"
#include "ZEOGeometricObjects/ZEOGeoPolyCurve.h"
#include "ZEOGeometricObjects/ZEOGeoPolySurface.h"
#include "ZEOGeometricObjects/ZEOSurface.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyPoint.h"

ZEOPoint::ZEOPoint(ZEOGeoFactory& factory, const ZEOMathPoint& position, ZEOKVXKind kind, ZEOIPolyPoint* polyPoint)
    : ZEOGeometry(factory, kind), _position(position), _polyPoint(ZEORef<ZEOIPolyPoint>::Share(polyPoint)) {}

ZEOPoint::~ZEOPoint() = default;

HRESULT ZEOPoint::GetPoint(ZEOMathPoint& point) const {
  if (IsRemoved()) return E_FAIL;
  point = _position;
  return S_OK;
}

void ZEOPoint::Empty(std::vector<ZEOIKVXObject*>& used) {
  ZEOGeometry::Empty(used);
  // The polyhedral point is shared by reference and released directly, without going through
  // `used`.
  _polyPoint.Reset();
}

// The position passed on is only a placeholder, since `GetPoint` works from the ends.
ZEOMacroPoint::ZEOMacroPoint(ZEOGeoFactory& factory) : ZEOPoint(factory, ZEOMathPoint(), ZEOKVXKind::MacroPoint) {}

HRESULT ZEOMacroPoint::AddEnd(ZEOEdgeCurve& curve, short end) {
  // 1 stands for the start of the curve and -1 for its end. Repeated ends are kept as they come.
  if (IsRemoved() || curve.IsRemoved() || (end != 1 && end != -1)) return E_FAIL;
  _ends.push_back({ZEOKVXUse<ZEOEdgeCurve>(&curve), end});
  return S_OK;
}

ZEOEdgeCurve* ZEOMacroPoint::GetEnd(int rank, short& end) const {
  // Ranks count from 1: with three ends, 1 to 3 are valid, while 0 and 4 return null and leave
  // `end` as it was.
  if (rank < 1 || rank > GetNbEnds()) return nullptr;
  end = _ends[rank - 1].end;
  return _ends[rank - 1].curve.Get();
}

HRESULT ZEOMacroPoint::GetPoint(ZEOMathPoint& point) const {
  // This also covers a point that was emptied, because `Empty` clears the list.
  if (_ends.empty()) return E_FAIL;
  // The end that was added first decides the position; the others aren't compared with it.
  const ZEOEdgeCurve& curve = *_ends.front().curve.Get();
  point = curve.PointAt(_ends.front().end == 1 ? curve.GetStart() : curve.GetEnd());
  return S_OK;
}

void ZEOMacroPoint::Empty(std::vector<ZEOIKVXObject*>& used) {
  ZEOPoint::Empty(used);
  // The uses must be given up before the list is cleared, or there would be nothing left to hand
  // over.
  for (End& end : _ends) end.curve.GiveUp(used);
  _ends.clear();
}

ZEOGeoPolyPoint::ZEOGeoPolyPoint(ZEOGeoFactory& factory, const ZEOMathPoint& position, ZEOIPolyPoint& polyPoint)
    : ZEOPoint(factory, position, ZEOKVXKind::GeoPolyPoint, &polyPoint) {}

// The curve is taken as a general geometry, so that a `ZEOGeoPolyCurve` fits, too. The position
// isn't computed from the parameter, so the caller must pass a matching pair.
ZEOPointOnCurve::ZEOPointOnCurve(ZEOGeoFactory& factory, const ZEOMathPoint& position, ZEOGeometry& curve,
                                 const ZEOCrvParam& param, ZEOKVXKind kind, ZEOIPolyPoint* polyPoint)
    : ZEOPoint(factory, position, kind, polyPoint), _curve(&curve), _param(param) {}

void ZEOPointOnCurve::Empty(std::vector<ZEOIKVXObject*>& used) {
  ZEOPoint::Empty(used);
  _curve.GiveUp(used);
}

ZEOGeoPolyPointOnCurve::ZEOGeoPolyPointOnCurve(ZEOGeoFactory& factory, const ZEOMathPoint& position,
                                               ZEOGeoPolyCurve& curve, const ZEOCrvParam& param,
                                               ZEOIPolyPoint& polyPoint)
    : ZEOPointOnCurve(factory, position, curve, param, ZEOKVXKind::GeoPolyPointOnCurve, &polyPoint) {}

ZEOPointOnSurface::ZEOPointOnSurface(ZEOGeoFactory& factory, const ZEOMathPoint& position, ZEOSurface& surface,
                                     const ZEOSurParam& param)
    : ZEOPoint(factory, position, ZEOKVXKind::PointOnSurface), _surface(&surface), _param(param) {}

void ZEOPointOnSurface::Empty(std::vector<ZEOIKVXObject*>& used) {
  ZEOPoint::Empty(used);
  _surface.GiveUp(used);
}

ZEOGeoPolyPointOnSurface::ZEOGeoPolyPointOnSurface(ZEOGeoFactory& factory, const ZEOMathPoint& position,
                                                   ZEOGeoPolySurface& surface, const ZEOPolyMeshPointDef& meshPoint,
                                                   ZEOIPolyPoint& polyPoint)
    : ZEOPoint(factory, position, ZEOKVXKind::GeoPolyPointOnSurface, &polyPoint),
      _surface(&surface),
      _param(meshPoint, &surface) {}

HRESULT ZEOGeoPolyPointOnSurface::EvalNormal(ZEOMathDirection& normal) const {
  // Removal is tested before `_surface` is used, since `Empty` gives that use up.
  return IsRemoved() ? E_FAIL : _surface->EvalNormal(_param, normal);
}

void ZEOGeoPolyPointOnSurface::Empty(std::vector<ZEOIKVXObject*>& used) {
  ZEOPoint::Empty(used);
  _surface.GiveUp(used);
}
