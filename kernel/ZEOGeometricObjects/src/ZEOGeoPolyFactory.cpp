/*
 * Turns polyhedral data into the points, curves, surfaces and bodies of a factory. Input is tested
 * before New is called, so a null result means that nothing was made. The tests read a negative
 * HRESULT as failure and reject geometry that has been removed, before using it further.
 * CreateCurveBetween goes a longer way: it evaluates two ends on an existing curve, gathers the
 * vertices between them into a new polyline and passes that to CreateCurve, whose own test then
 * applies as well.
 */
#include <cmath>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathematics/ZEOMathPoint2D.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMeshCurve.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolySurfaceVertexLine.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyCompactMeshConst.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshPoint.h"
#include "ZEOPolyhedralObjects/ZEOPolyPoint.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertex.h"

ZEOGeoPolyPoint* ZEOGeoPolyFactory::CreatePoint(ZEOPolyPoint& point) {
  ZEOMathPoint position;
  return point.GetPosition(position) < 0 ? nullptr : New<ZEOGeoPolyPoint>(position, point);
}

ZEOGeoPolyPointOnSurface* ZEOGeoPolyFactory::CreatePointOnSurface(ZEOPolySurfaceVertex& point,
                                                                  ZEOGeoPolySurface& surface) {
  ZEOMathPoint position;
  if (surface.IsRemoved() || point.GetPosition(position) < 0) return nullptr;
  ZEOPolyMeshPointDef place;
  // The place is recorded as a mesh vertex here, while the overload for a mesh point takes over
  // the definition that the point already has.
  place.SetVertex(point.GetVertexId());
  return New<ZEOGeoPolyPointOnSurface>(position, surface, place, point);
}

ZEOGeoPolyPointOnSurface* ZEOGeoPolyFactory::CreatePointOnSurface(ZEOPolyMeshPoint& point, ZEOGeoPolySurface& surface) {
  ZEOMathPoint position;
  if (surface.IsRemoved() || point.GetPosition(position) < 0) return nullptr;
  return New<ZEOGeoPolyPointOnSurface>(position, surface, point.GetDef(), point);
}

ZEOGeoPolyPointOnCurve* ZEOGeoPolyFactory::CreatePointOnCurve(ZEOIPolyPoint& point, ZEOGeoPolyCurve& curve,
                                                              const ZEOCrvParam& param) {
  ZEOMathPoint position;
  if (curve.IsRemoved() || point.GetPosition(position) < 0) return nullptr;
  return New<ZEOGeoPolyPointOnCurve>(position, curve, param, point);
}

ZEOGeoPolyCurve* ZEOGeoPolyFactory::CreateCurve(ZEOIPolyCurve& polyCurve, ZEOCurve* reference) {
  // One vertex gives no bar, so at least two are needed.
  return polyCurve.GetNbVertices() < 2 ? nullptr : New<ZEOGeoPolyCurve>(polyCurve, reference);
}

ZEOGeoPolyCurve* ZEOGeoPolyFactory::CreateCurve(ZEOIPolyCurve& polyCurve, const ZEOMathVector& startTangent,
                                                const ZEOMathVector& endTangent, ZEOCurve* reference) {
  ZEOGeoPolyCurve* curve = CreateCurve(polyCurve, reference);
  // A null curve is passed on as it is: too few vertices give the same answer with tangents as
  // without them.
  if (curve) curve->SetEndTangents(startTangent, endTangent);
  return curve;
}

ZEOGeoPolyCurveOnSurface* ZEOGeoPolyFactory::CreateCurveOnSurface(ZEOIPolySurfaceVertexLine& line,
                                                                  ZEOGeoPolySurface& surface,
                                                                  const ZEOMathDirection* startNormal,
                                                                  const ZEOMathDirection* endNormal) {
  if (surface.IsRemoved() || line.GetNbVertices() < 2) return nullptr;
  return New<ZEOGeoPolyCurveOnSurface>(line, surface, startNormal, endNormal);
}

ZEOGeoPolyMeshCurve* ZEOGeoPolyFactory::CreateCurveOnSurface(ZEOIPolyMeshCurve& curve, ZEOGeoPolySurface& surface) {
  if (surface.IsRemoved() || curve.GetNbVertices() < 2) return nullptr;
  return New<ZEOGeoPolyMeshCurve>(curve, surface);
}

ZEOGeoPolyCurveOnPlane* ZEOGeoPolyFactory::CreateCurveOnPlane(ZEOGeoPolyCurve& reference, ZEOSurface& planar,
                                                              const ZEOListValZEOMathPoint2D& uv) {
  // The points of the reference and the uv values are paired by rank, so their numbers must be
  // equal. The removal tests come first, so that a removed reference isn't asked for its points.
  if (reference.IsRemoved() || planar.IsRemoved() || uv.Size() != reference.GetNbPoints()) return nullptr;
  return New<ZEOGeoPolyCurveOnPlane>(reference, planar, uv);
}

ZEOGeoPolyCouplingCurve* ZEOGeoPolyFactory::CreateCouplingCurve(ZEOGeoPolyCurve& reference, ZEOGeoPolyCurve& other,
                                                                short orientation,
                                                                const ZEOListValZEOCrvParam& onReference,
                                                                const ZEOListValZEOCrvParam& onOther) {
  // Entry k of one list belongs to entry k of the other, hence the equal sizes. Two empty lists
  // pass this test, and the orientation is handed on unchecked.
  if (reference.IsRemoved() || other.IsRemoved() || onReference.Size() != onOther.Size()) return nullptr;
  return New<ZEOGeoPolyCouplingCurve>(reference, other, orientation, onReference, onOther);
}

ZEOGeoPolyCurve* ZEOGeoPolyFactory::CreateCurveBetween(ZEOGeoPolyCurve& curve, const ZEOCrvParam& from,
                                                       const ZEOCrvParam& to) {
  ZEOMathPoint start, end;
  // Written as a negation, this turns away equal parameters as well as reversed ones. The points
  // are evaluated last, when the order is known to be right.
  if (!(from < to) || curve.EvalPoint(from, start) < 0 || curve.EvalPoint(to, end) < 0) return nullptr;

  // Leave out points that coincide with an end: they would give a bar without length.
  const double resolution = GetTolerance().ResolutionForLengthTest();
  ZEOListValZEOMathPoint points{start};
  // A vertex that starts the arc of the end parameter lies before the end only if the local
  // parameter is above 0. From arc 2 to arc 5 at local 0.3, vertices 3, 4 and 5 are taken; to arc
  // 5 at local 0, vertex 5 is the end itself and the loop stops at 4.
  const int last = to.GetLocalParam() > 0 ? to.GetArcNumber() : to.GetArcNumber() - 1;
  for (int rank = from.GetArcNumber() + 1; rank <= last; ++rank) {
    ZEOMathPoint point;
    curve.GetPolyCurve()->GetVertexPosition(rank, point);
    // Closeness to the start matters only until a vertex has been kept. Later vertices may come
    // back to the start, as on a closed curve, and must stay.
    if (points.Size() > 1 || point.DistanceTo(start) > resolution) points.Append(point);
  }
  while (points.Size() > 1 && points.Last().DistanceTo(end) <= resolution) points.RemoveAt(points.Size());
  // The start is never taken out by the loop above, so the list has at least two points here, even
  // if both ends are closer together than the resolution.
  points.Append(end);
  const ZEORef<ZEOPolyLine> line(ZEOPolyCreatePolyLine(points));
  return CreateCurve(*line, curve.GetReferenceCurve());
}

ZEOGeoPolySurface* ZEOGeoPolyFactory::CreateSurface(ZEOIPolyMesh& mesh, ZEOSurface* reference, short orientation) {
  // A compact mesh is finalized before the surface takes it, which changes the caller's object.
  // Meshes of other classes go through untouched.
  if (auto* unfinished = dynamic_cast<ZEOPolyCompactMeshConst*>(&mesh)) unfinished->Finalize();
  return New<ZEOGeoPolySurface>(mesh, reference, orientation);
}

ZEOGeoPolyBody* ZEOGeoPolyFactory::CreateGeoPolyBody(ZEOPolyBody& body, void*) {
  // A body that isn't native gives null. The second argument is ignored.
  return body.IsNative() ? New<ZEOGeoPolyBody>(body) : nullptr;
}
