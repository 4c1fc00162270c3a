#include "ZEOGeometricObjects/ZEOCurve.h"

#include <algorithm>
#include <cmath>

#include "ZEOAngleIn.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOSurface.h"
#include "ZEOMathematics/ZEOMathBox.h"

namespace {

// Returns the edge's own curve, also for the edge's curves on faces.
const ZEOGeometry* CurveOfEdge(const ZEOGeometry& curve) {
  const auto* onSurface = ZEOKVXCast<ZEOCurveOnSurface>(&curve);
  return onSurface ? onSurface->GetCurve() : &curve;
}

}  // namespace

HRESULT ZEOCurve::EvalPoint(const ZEOCrvParam& param, ZEOMathPoint& point) const {
  if (IsRemoved()) return E_FAIL;
  point = PointAt(param.GetParam());
  return S_OK;
}

HRESULT ZEOCurve::EvalTangent(const ZEOCrvParam& param, ZEOMathDirection& tangent) const {
  if (IsRemoved()) return E_FAIL;
  tangent = ZEOMathDirection(DerivativeAt(param.GetParam()));
  return S_OK;
}

HRESULT ZEOCurve::GetLimits(ZEOCrvLimits& limits) const {
  if (IsRemoved()) return E_FAIL;
  limits = ZEOCrvLimits(ZEOCrvParam(this, 1, _start), ZEOCrvParam(this, 1, _end));
  return S_OK;
}

HRESULT ZEOCurve::ConvertParam(const ZEOCrvParam& param, const ZEOGeometry& other, ZEOCrvParam& converted) const {
  if (IsRemoved() || CurveOfEdge(*this) != CurveOfEdge(other)) return E_FAIL;
  converted.Set(&other, 1, param.GetParam());
  return S_OK;
}

HRESULT ZEOCurve::ProjectPoint(const ZEOMathPoint& point, const ZEOCrvLimits& limits, ZEOCrvParam& foot) const {
  if (IsRemoved()) return E_FAIL;
  foot.Set(this, 1, FootOf(point, limits.GetStart().GetParam(), limits.GetEnd().GetParam()));
  return S_OK;
}

ZEOLine::ZEOLine(ZEOGeoFactory& factory, const ZEOMathPoint& start, const ZEOMathPoint& end)
    : ZEOCurve(factory, ZEOKVXKind::Line, 0, start.DistanceTo(end)),
      _line(start, ZEOMathDirection(end - start)),
      _endPoint(end),
      _unbounded(false) {}

ZEOLine::ZEOLine(ZEOGeoFactory& factory, const ZEOMathPoint& origin, const ZEOMathDirection& direction)
    : ZEOCurve(factory, ZEOKVXKind::Line, -factory.GetTolerance().ModelInfinite(),
               factory.GetTolerance().ModelInfinite()),
      _line(origin, direction),
      _endPoint(origin + direction),
      _unbounded(true) {}

ZEOMathPoint ZEOLine::PointAt(double param) const {
  if (!_unbounded && param == GetEnd()) return _endPoint;
  return _line.GetOrigin() + param * _line.GetDirection();
}

ZEOMathVector ZEOLine::DerivativeAt(double) const { return _line.GetDirection(); }

double ZEOLine::FootOf(const ZEOMathPoint& point, double low, double high) const {
  return std::clamp(_line.Project(point), low, high);
}

void ZEOLine::AddToBox(double low, double high, ZEOMathBox& box) const {
  box.Add(PointAt(low));
  box.Add(PointAt(high));
}

ZEOCircle::ZEOCircle(ZEOGeoFactory& factory, const ZEOMathPlane& plane, double radius)
    : ZEOCurve(factory, ZEOKVXKind::Circle, 0, 2 * ZEOPI), _plane(plane), _radius(radius) {}

ZEOMathPoint ZEOCircle::PointAt(double param) const {
  ZEOMathPoint point;
  _plane.EvalPoint(_radius * std::cos(param), _radius * std::sin(param), point);
  return point;
}

ZEOMathVector ZEOCircle::DerivativeAt(double param) const {
  return _radius * (std::cos(param) * _plane.GetSecondDirection() - std::sin(param) * _plane.GetFirstDirection());
}

double ZEOCircle::FootOf(const ZEOMathPoint& point, double low, double high) const {
  double u, v;
  _plane.Project(point, u, v);
  if (u == 0 && v == 0) return low;
  const double angle = ZEOAngleIn(std::atan2(v, u), low, high);
  if (angle <= high) return angle;
  return point.SquareDistanceTo(PointAt(low)) <= point.SquareDistanceTo(PointAt(high)) ? low : high;
}

void ZEOCircle::AddToBox(double low, double high, ZEOMathBox& box) const {
  box.Add(PointAt(low));
  box.Add(PointAt(high));
  for (int axis = 0; axis < 3; ++axis) {
    const double highest =
        std::atan2(_plane.GetSecondDirection().GetCoord(axis), _plane.GetFirstDirection().GetCoord(axis));
    for (const double extreme : {highest, highest + ZEOPI}) {
      const double angle = ZEOAngleIn(extreme, low, high);
      if (angle <= high) box.Add(PointAt(angle));
    }
  }
}

ZEOEdgeCurve::ZEOEdgeCurve(ZEOGeoFactory& factory, ZEOCurve& curve, double start, double end, short orientation)
    : ZEOCurve(factory, ZEOKVXKind::EdgeCurve, start, end), _curve(&curve), _orientation(orientation == -1 ? -1 : 1) {}

ZEOGeometry* ZEOEdgeCurve::GetBaseGeometry() const { return _curve ? _curve->GetBaseGeometry() : nullptr; }

double ZEOEdgeCurve::ToCurve(double param) const { return _orientation == 1 ? param : GetStart() + GetEnd() - param; }

ZEOMathPoint ZEOEdgeCurve::PointAt(double param) const { return _curve->PointAt(ToCurve(param)); }

ZEOMathVector ZEOEdgeCurve::DerivativeAt(double param) const {
  return _orientation * _curve->DerivativeAt(ToCurve(param));
}

double ZEOEdgeCurve::FootOf(const ZEOMathPoint& point, double low, double high) const {
  return ToCurve(_curve->FootOf(point, std::min(ToCurve(low), ToCurve(high)), std::max(ToCurve(low), ToCurve(high))));
}

void ZEOEdgeCurve::AddToBox(double low, double high, ZEOMathBox& box) const {
  _curve->AddToBox(std::min(ToCurve(low), ToCurve(high)), std::max(ToCurve(low), ToCurve(high)), box);
}

void ZEOEdgeCurve::Empty(std::vector<ZEOIKVXObject*>& used) {
  ZEOCurve::Empty(used);
  _curve.GiveUp(used);
}

ZEOCurveOnSurface::ZEOCurveOnSurface(ZEOGeoFactory& factory, ZEOCurve& curve, ZEOSurface& surface,
                                     const ZEOSurLimits& limits)
    : ZEOCurve(factory, ZEOKVXKind::CurveOnSurface, curve.GetStart(), curve.GetEnd()),
      _curve(&curve),
      _surface(&surface),
      _surfaceLimits(limits) {}

ZEOGeometry* ZEOCurveOnSurface::GetBaseGeometry() const { return _curve ? _curve->GetBaseGeometry() : nullptr; }

HRESULT ZEOCurveOnSurface::EvalSurParam(const ZEOCrvParam& param, ZEOSurParam& surParam) const {
  if (IsRemoved()) return E_FAIL;
  const ZEOMathPoint point = PointAt(param.GetParam());
  if (_surface->ProjectPoint(point, _surfaceLimits, surParam) < 0) return E_FAIL;
  if (!_surface->IsPole(point)) return S_OK;

  ZEOSurParam middle;
  _surface->ProjectPoint(PointAt(0.5 * (GetStart() + GetEnd())), _surfaceLimits, middle);
  surParam = ZEOSurParam(middle.GetU(), surParam.GetV(), _surface.Get());
  return S_OK;
}

ZEOMathPoint ZEOCurveOnSurface::PointAt(double param) const { return _curve->PointAt(param); }

ZEOMathVector ZEOCurveOnSurface::DerivativeAt(double param) const { return _curve->DerivativeAt(param); }

double ZEOCurveOnSurface::FootOf(const ZEOMathPoint& point, double low, double high) const {
  return _curve->FootOf(point, low, high);
}

void ZEOCurveOnSurface::AddToBox(double low, double high, ZEOMathBox& box) const { _curve->AddToBox(low, high, box); }

void ZEOCurveOnSurface::Empty(std::vector<ZEOIKVXObject*>& used) {
  ZEOCurve::Empty(used);
  _curve.GiveUp(used);
  _surface.GiveUp(used);
}
