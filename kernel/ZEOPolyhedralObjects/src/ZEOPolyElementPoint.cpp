/*
 * Turns the place on a bar or triangle that lies nearest to a given point into a new point object
 * on the curve or mesh behind that element. A place at a corner becomes a vertex object, any other
 * a point that stores where it lies. Other kinds of elements give null.
 */
#include "ZEOPolyhedralObjects/ZEOPolyElementPoint.h"

#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"
#include "ZEOPolyhedralObjects/ZEOPolyCurvePoint.h"
#include "ZEOPolyhedralObjects/ZEOPolyCurveVertex.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshPoint.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertex.h"

namespace {

ZEOIPolyPoint* CreatePointOnBar(const ZEOBVHTree::Element& bar, const ZEOMathPoint& point) {
  auto* curve = static_cast<ZEOIPolyCurve*>(bar.support);
  ZEOMathPoint foot;
  ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointSegment(point, bar.p[0], bar.p[1], 0, &foot);
  // Bar `index` runs from vertex `index` to the one after it, so a foot at the end of bar 4
  // becomes vertex 5.
  if (foot == bar.p[0]) return ZEOPolyCurveVertex::New(curve, bar.index);
  if (foot == bar.p[1]) return ZEOPolyCurveVertex::New(curve, bar.index + 1);
  ZEOPolyCurvePoint* inBar = ZEOPolyCurvePoint::New(curve);
  // The ratio falls from 1 at `p[0]` to 0 at `p[1]`; a foot one quarter along the bar gives 0.75.
  inBar->SetCurvePoint(bar.index, bar.p[1].DistanceTo(foot) / bar.p[1].DistanceTo(bar.p[0]));
  return inBar;
}

ZEOIPolyPoint* CreatePointOnTriangle(const ZEOBVHTree::Element& triangle, const ZEOMathPoint& point) {
  auto* mesh = static_cast<ZEOIPolyMesh*>(triangle.support);
  double weights[3];
  int vertices[3];
  ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointTriangle(point, triangle.p, weights);
  mesh->GetTriangle(triangle.index, vertices);
  const auto place = ZEOPolyMeshPointDef::InTriangle(triangle.index, vertices, weights);
  if (place.GetType() == 1) return ZEOPolySurfaceVertex::New(mesh, place.GetVertexId(0));
  ZEOPolyMeshPoint* inMesh = ZEOPolyMeshPoint::New(mesh);
  inMesh->SetDef(place);
  return inMesh;
}

}  // namespace

ZEOIPolyPoint* ZEOPolyCreatePointOnElement(const ZEOBVHTree::Element& element, const ZEOMathPoint& point) {
  switch (element.kind) {
    case ZEOBVHTree::Bar:
      return CreatePointOnBar(element, point);
    case ZEOBVHTree::Triangle:
      return CreatePointOnTriangle(element, point);
    default:
      return nullptr;
  }
}
