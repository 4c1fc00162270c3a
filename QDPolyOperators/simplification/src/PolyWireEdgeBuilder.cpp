/*
 * Replaces an edge by one whose curve has only the points that stay, and carries its curves on
 * supports over to the new edge. BuildNewEdge has to succeed first, because CarryLyingOn works
 * with the new curve and edge that it leaves in the members. While the curve is made, the points
 * that haven't moved are recorded by their old parameter and new rank. These pairs later link the
 * old curve to the new one. They are only ever appended, so a builder is good for one run.
 */
#include "PolyWireEdgeBuilder.h"

#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathematics/ZEOMathPoint2D.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

// The edge must have a curve, as the pointer to it is dereferenced here.
PolyWireEdgeBuilder::PolyWireEdgeBuilder(ZEOGeoPolyFactory& factory, ZEOEdge& edge, const PolyWirePoints& points)
    : _factory(factory), _edge(edge), _points(points), _CurGeoPolyCurve(*edge.GetPolyCurve()) {}

ZEOEdge* PolyWireEdgeBuilder::BuildNewEdge() {
  // Checked before anything is created, so an edge without both vertices leaves no curve behind in
  // the factory.
  if (!_edge.GetStartVertex() || !_edge.GetEndVertex()) return nullptr;
  _newCurve = CreateCurve();
  if (!_newCurve) return nullptr;
  POLY_WIRE_TRACE("NewGeoPolyCrv created with tag %u\n", _newCurve->GetTag());
  POLY_WIRE_TRACE("NewGeoPolyCrv(T%u) %d points and %d params\n", _newCurve->GetTag(), _newCurve->GetNbPoints(),
                  _newCurve->GetNbPoints());
  // For an edge on a plane, the curve just made becomes the reference of a curve on that plane,
  // which then takes its place. If that can't be made, the edge gets the plain curve.
  if (const auto* onPlane = ZEOKVXCast<ZEOGeoPolyCurveOnPlane>(&_CurGeoPolyCurve)) {
    if (ZEOGeoPolyCurve* created = CreateCurveOnPlane(*onPlane, *_newCurve)) {
      POLY_WIRE_TRACE("NewGeoPolyCurveOnPlane created with tag %u\n", created->GetTag());
      _newCurve = created;
    }
  }
  // The new curve goes through its points in the order of the old one, so the orientation of the
  // old edge still holds. Both edges share their vertices.
  short orientation = 1;
  _edge.GetPolyCurve(&orientation);
  _newEdge = _factory.CreateEdge();
  _newEdge->SetGeometry(_newCurve, orientation);
  _newEdge->SetVertex(*_edge.GetStartVertex(), 1);
  _newEdge->SetVertex(*_edge.GetEndVertex(), -1);
  POLY_WIRE_TRACE("ResultEdge created with tag %u\n", _newEdge->GetTag());
  return _newEdge;
}

// Makes a curve through the points that stay, with the tangents that are stored with the old curve.
ZEOGeoPolyCurve* PolyWireEdgeBuilder::CreateCurve() {
  ZEOListValZEOMathPoint points;
  // Example: of five points, the second is dropped and the fourth has moved. The new curve has the
  // old points 1, 3, 4 and 5 as ranks 1 to 4. _formerParams gets the parameters of 1, 3 and 5, and
  // _newRanks gets 1, 2 and 4.
  for (int rank = 1; rank <= _points.Size(); ++rank) {
    if (!_points.IsPertinent(rank)) continue;
    points.Append(_points[rank]);
    // A moved point is part of the curve but no longer matches its old parameter, so it can't link
    // the two curves.
    if (_points.GetStatus(rank) == PolyWirePoints::Moved) continue;
    _formerParams.Append(_points.GetParam(rank));
    _newRanks.Append(points.Size());
  }
  const ZEORef<ZEOPolyLine> line(ZEOPolyCreatePolyLine(points));
  if (!line) return nullptr;
  ZEOMathVector start, end;
  return _CurGeoPolyCurve.GetEndTangents(start, end) ? _factory.CreateCurve(*line, start, end)
                                                     : _factory.CreateCurve(*line);
}

// Points that haven't moved keep their coordinates on the plane.
ZEOGeoPolyCurve* PolyWireEdgeBuilder::CreateCurveOnPlane(const ZEOGeoPolyCurveOnPlane& former,
                                                         ZEOGeoPolyCurve& reference) {
  ZEOSurface* planar = nullptr;
  ZEOPlane* plane = nullptr;
  former.GetSupports(planar, plane);
  if (!planar) POLY_WIRE_TRACE("ZEOQDPolyWireOptimizerTopExt::BuildNewEdge PlanarSurface NULL\n");
  ZEOListValZEOMathPoint2D formerPlaces, places;
  // Coordinates on the plane and points are read with the same rank below, so their numbers have
  // to agree.
  if (!planar || !plane || former.GetPoints2D(&formerPlaces) != _points.Size()) return nullptr;
  for (int rank = 1; rank <= _points.Size(); ++rank) {
    if (!_points.IsPertinent(rank)) continue;
    places.Append(formerPlaces[rank]);
    // The old coordinates are overwritten by a projection unless the point is NonEdited. In both
    // cases one entry is added for each point that stays, so the places match the points of the
    // new curve in number and order.
    if (_points.GetStatus(rank) == PolyWirePoints::NonEdited) continue;
    places.Last() = plane->GetPlane().Project(_points[rank]);
  }
  return _factory.CreateCurveOnPlane(reference, *planar, places);
}

// ---------------------------------------------------------------------------------------------------------------------
// Supports

void PolyWireEdgeBuilder::CarryLyingOn() {
  // Each support is handled on its own: one whose curve can't be carried over is left out, and the
  // others still get theirs.
  ZEOListPtrZEOCell supports;
  ZEOListPtrZEOGeometry geometries;
  _edge.GetSupports(supports, geometries);
  for (int k = 1; k <= supports.Size(); ++k) {
    ZEOGeometry* former = geometries[k];
    // A support that is an edge may come without a geometry of its own here. The curve of that
    // edge is then used instead.
    if (!former && supports[k]->GetDimension() == 1) former = supports[k]->GetGeometry();
    if (!former) continue;
    POLY_WIRE_TRACE("Support cell(T%u) geom(T%u)\n", supports[k]->GetTag(), former->GetTag());
    auto* curve = ZEOKVXCast<ZEOGeoPolyCurve>(former);
    if (!curve) POLY_WIRE_TRACE("*** WARNING *** ya pas geopolycurve\n");
    ZEOGeoPolyCurve* newCurve = curve ? CreateCurveOnSupport(*curve) : nullptr;
    if (newCurve) _newEdge->SetLyingOn(*supports[k], newCurve);
  }
}

// Returns the curve of the new edge on a support, given that of the old edge. Returns null if the latter belongs to
// another curve than the old edge's.
ZEOGeoPolyCurve* PolyWireEdgeBuilder::CreateCurveOnSupport(ZEOGeoPolyCurve& former) {
  // The support uses the very curve of the old edge, so the new edge's curve serves for both.
  if (&former == &_CurGeoPolyCurve) return _newCurve;
  const auto* coupling = ZEOKVXCast<ZEOGeoPolyCouplingCurve>(&former);
  const auto* onPlane = ZEOKVXCast<ZEOGeoPolyCurveOnPlane>(&former);
  if (!coupling && !onPlane) return CoupleWith(former);
  // The data of such a curve refers to its reference curve. It can be converted only if that is
  // the curve from which the points were taken.
  if ((coupling ? coupling->GetReferenceCurve3D() : onPlane->GetReferenceCurve3D()) != &_CurGeoPolyCurve) {
    POLY_WIRE_TRACE("%s", coupling ? "ZEOQDPolyWireOptimizerTopExt::BuildNewEdge : oldCouplingRefCurve != "
                                     "_CurGeoPolyCurve : no report on result\n"
                                   : "ZEOQDPolyWireOptimizerTopExt::BuildNewEdge : oldCurveOnPlaneRefCurve != "
                                     "_CurGeoPolyCurve : no report on result\n");
    return nullptr;
  }
  return coupling ? CarryCoupling(*coupling) : CreateCurveOnPlane(*onPlane, *_newCurve);
}

// Converts the parameters on the old edge's curve to the new one. The parameters on the support stay the same.
ZEOGeoPolyCurve* PolyWireEdgeBuilder::CarryCoupling(const ZEOGeoPolyCouplingCurve& former) {
  POLY_WIRE_TRACE("Processing CouplingCurve(T%u)\n", former.GetTag());
  POLY_WIRE_TRACE("newCouplingSpecCurve will be (T%u)\n", former.GetOtherCurve()->GetTag());
  ZEOListValZEOCrvParam onFormer, formerOnSupport, onNew, onSupport, unmoved;
  former.GetPairs(onFormer, formerOnSupport);
  for (const int rank : _newRanks) unmoved.Append(ZEOCrvParam(_newCurve, rank, 0));
  // A temporary coupling of the old curve with the new one, tied at the points that haven't moved.
  // In the example at CreateCurve, the old parameters of points 1, 3 and 5 are paired with ranks
  // 1, 2 and 4.
  ZEOGeoPolyCouplingCurve* between =
      _factory.CreateCouplingCurve(_CurGeoPolyCurve, *_newCurve, 1, _formerParams, unmoved);
  if (!between) return nullptr;
  POLY_WIRE_TRACE("couplingcurve coupling_OLDrefcrv_NEWrefcrv(T%u) created\n", between->GetTag());
  for (int k = 1; k <= onFormer.Size(); ++k) {
    ZEOCrvParam carried;
    if (between->ConvertParam(onFormer[k], *_newCurve, carried) < 0) {
      POLY_WIRE_TRACE("*** ERROR *** input parameter contains wrong reference\n");
      // Leaves out the pair as a whole, so that onNew and onSupport stay in step.
      continue;
    }
    onNew.Append(carried);
    onSupport.Append(formerOnSupport[k]);
  }
  // The coupling was needed only for the conversion and must not stay in the factory with the
  // result.
  _factory.Remove(between, 0);
  return _factory.CreateCouplingCurve(*_newCurve, *former.GetOtherCurve(), former.GetOrientation(), onNew, onSupport);
}

// Couples the new curve with the support at the points that haven't moved.
ZEOGeoPolyCurve* PolyWireEdgeBuilder::CoupleWith(ZEOGeoPolyCurve& support) {
  POLY_WIRE_TRACE("YaNiCouplingCurveNiCurveOnPlane mais GeoPolyCurve quand meme\n");
  ZEOListValZEOCrvParam onNew, onSupport;
  for (int k = 1; k <= _newRanks.Size(); ++k) {
    ZEOCrvParam param;
    // A point without a counterpart on the support is skipped in both lists, which keeps entry k
    // of one paired with entry k of the other.
    if (_CurGeoPolyCurve.ConvertParam(_formerParams[k], support, param) < 0) continue;
    onNew.Append(ZEOCrvParam(_newCurve, _newRanks[k], 0));
    onSupport.Append(param);
  }
  // The direction is tested on the old curve, which stands for the new one as both run through
  // their points in the same order.
  const short orientation = _CurGeoPolyCurve.RunsLike(support) ? 1 : -1;
  return _factory.CreateCouplingCurve(*_newCurve, support, orientation, onNew, onSupport);
}
