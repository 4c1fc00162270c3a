/*
 * Projects points to exact edges and faces and tells whether a point of a surface lies on a face.
 * For a planar face, the constructor turns the bounding edges into pieces in the plane's
 * coordinates, and crossings of a ray with them are counted. On other surfaces the face's
 * parameter limits decide. The region refers to the face and its surface, which must outlive it.
 */
#include "ZEOExactRegion.h"

#include <algorithm>
#include <cmath>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

ZEOMathPoint ZEOExactFootOnEdge(const ZEOEdge& edge, const ZEOMathPoint& point) {
  ZEOCrvParam start, end;
  edge.GetParams(start, end);
  // The parameters of an edge may fall from start to end, but FootOf is given its range lowest
  // first.
  const double low = std::min(start.GetParam(), end.GetParam()), high = std::max(start.GetParam(), end.GetParam());
  const auto* curve = static_cast<const ZEOCurve*>(edge.GetGeometry());
  return curve->PointAt(curve->FootOf(point, low, high));
}

ZEOExactRegion::ZEOExactRegion(const ZEOFace& face)
    : _Face(face), _Surface(*ZEOKVXCast<ZEOSurface>(face.GetGeometry())) {
  const auto* plane = ZEOKVXCast<ZEOPlane>(&_Surface);
  if (!plane) {
    face.GetLimits(_Limits);
    return;
  }
  // A planar face gets the limits of the whole plane, since its border decides what is inside.
  _Surface.GetLimits(_Limits);
  for (const auto& [domain, location] : face.GetLocatedDomains()) {
    // Only loops that bound the face may count. The edges of others would flip the result of the
    // crossing test.
    if (!ZEOKVXCast<ZEOLoop>(domain) || location == ZEOLocationInside) continue;
    for (const ZEOEdge* edge : domain->GetOrientedCells<ZEOEdge>()) AddEdge(*edge, plane->GetPlane());
  }
}

void ZEOExactRegion::AddEdge(const ZEOEdge& edge, const ZEOMathPlane& plane) {
  if (const ZEOGeoPolyCurve* polyCurve = edge.GetPolyCurve()) {
    ZEOListValZEOMathPoint points;
    polyCurve->GetPoints(&points);
    // The list counts from 1, so n points give n - 1 lines.
    for (int k = 1; k < points.Size(); ++k) AddLine(points[k], points[k + 1], plane);
    return;
  }
  ZEOMathPoint start, end;
  edge.GetStartVertex()->GetPoint(start);
  edge.GetEndVertex()->GetPoint(end);
  const auto* curve = ZEOKVXCast<ZEOCurve>(edge.GetGeometry());
  const auto* circle = curve ? ZEOKVXCast<ZEOCircle>(curve->GetBaseGeometry()) : nullptr;
  if (!circle) return AddLine(start, end, plane);
  // The arc is cut where it is highest and lowest.
  ZEOCrvParam startParam, endParam;
  edge.GetParams(startParam, endParam);
  const double low = std::min(startParam.GetParam(), endParam.GetParam());
  const double high = std::max(startParam.GetParam(), endParam.GetParam());
  const double rounding = _Surface.GetContainer()->GetTolerance().EpsgForLengthTest();
  const ZEOMathPoint& centre = circle->GetPlane().GetOrigin();
  std::vector<double> cuts = {low, high};
  for (const double side : {1.0, -1.0}) {
    const ZEOMathPoint extreme = centre + side * circle->GetRadius() * plane.GetSecondDirection();
    const double param = curve->FootOf(extreme, low, high);
    // If the extreme lies off the arc, FootOf returns another point of the arc, which the distance
    // test rejects. The strict comparisons keep a cut from doubling an end, which would add an
    // empty piece.
    if (low < param && param < high && curve->PointAt(param).DistanceTo(extreme) < rounding) cuts.push_back(param);
  }
  std::sort(cuts.begin(), cuts.end());
  // Neighbouring edges end at exactly the same point, so a ray crosses one of them or both.
  const bool isRising = startParam.GetParam() < endParam.GetParam();
  const auto placeAt = [&](double param) {
    // The low parameter belongs to the start vertex only if the parameter rises along the edge.
    if (param == low) return plane.Project(isRising ? start : end);
    if (param == high) return plane.Project(isRising ? end : start);
    return plane.Project(curve->PointAt(param));
  };
  const ZEOMathPoint2D centrePlace = plane.Project(centre);
  for (std::size_t k = 1; k < cuts.size(); ++k) {
    // The side is read from the middle of the piece, because its ends may lie exactly above and
    // below the centre, as both do for a half circle cut at top and bottom.
    const ZEOMathPoint2D middle = plane.Project(curve->PointAt(0.5 * (cuts[k - 1] + cuts[k])));
    _Border.push_back(
        {placeAt(cuts[k - 1]), placeAt(cuts[k]), centrePlace, circle->GetRadius(), middle.GetX() > centrePlace.GetX()});
  }
}

void ZEOExactRegion::AddLine(const ZEOMathPoint& from, const ZEOMathPoint& to, const ZEOMathPlane& plane) {
  _Border.push_back({plane.Project(from), plane.Project(to), {}, 0, false});
}

// Needs a v that the piece crosses, which also rules out a horizontal line and its division by
// zero. A line from (0, 0) to (4, 2) gives 2 at v = 1. An arc of radius 5 around the origin gives
// 4 or -4 at v = 3.
double ZEOExactRegion::Piece::GetU(double v) const {
  if (radius == 0) return from.GetX() + (v - from.GetY()) / (to.GetY() - from.GetY()) * (to.GetX() - from.GetX());
  const double height = v - centre.GetY();
  // Rounding can make the height slightly larger than the radius, hence the maximum with 0.
  const double width = std::sqrt(std::max(0.0, radius * radius - height * height));
  return centre.GetX() + (isRightOfCentre ? width : -width);
}

bool ZEOExactRegion::Holds(const ZEOMathPoint& point) const {
  const auto* plane = ZEOKVXCast<ZEOPlane>(&_Surface);
  if (!plane || _Border.empty()) {
    ZEOSurParam foot;
    return _Surface.ProjectPoint(point, _Limits, foot) == S_OK;
  }
  // The point is inside if a ray to the right crosses the border an odd number of times.
  const ZEOMathPoint2D place = plane->GetPlane().Project(point);
  bool isInside = false;
  for (const Piece& piece : _Border) {
    // Only one side includes equality, so a ray through a shared corner is counted properly. At v
    // = 1, a piece from 0 to 1 does not cross, but the next one from 1 to 2 does. Horizontal
    // pieces never cross.
    const bool crosses = (piece.from.GetY() <= place.GetY()) != (piece.to.GetY() <= place.GetY());
    if (crosses && piece.GetU(place.GetY()) > place.GetX()) isInside = !isInside;
  }
  return isInside;
}

bool ZEOExactRegion::FindFoot(const ZEOMathPoint& point, ZEOMathPoint& foot) const {
  ZEOSurParam param;
  // A projection outside the limits is not yet a failure here; Holds makes the decision. The foot
  // may be written even if the result is false.
  return _Surface.ProjectPoint(point, _Limits, param) >= 0 && _Surface.EvalPoint(param, foot) == S_OK && Holds(foot);
}

ZEOMathDirection ZEOExactRegion::FindSurfacePoint(const ZEOMathPoint& point, ZEOMathPoint& foot) const {
  ZEOSurParam param;
  ZEOMathDirection normal;
  _Surface.ProjectPoint(point, _Limits, param);
  _Surface.EvalPoint(param, foot);
  _Surface.EvalNormal(param, normal);
  return normal;
}

bool ZEOExactRegion::IsNear(const ZEOMathPoint& point, double tolerance) const {
  if (Holds(point)) return true;
  const ZEOListPtrZEOCell edges = _Face.GetCells(1);
  return std::any_of(edges.begin(), edges.end(), [&](const ZEOCell* cell) {
    const ZEOEdge& edge = *ZEOKVXCast<ZEOEdge>(cell);
    // Polyhedral edges are passed over, since ZEOExactFootOnEdge needs an exact curve.
    return ZEOKVXCast<ZEOCurve>(edge.GetGeometry()) && ZEOExactFootOnEdge(edge, point).DistanceTo(point) <= tolerance;
  });
}
