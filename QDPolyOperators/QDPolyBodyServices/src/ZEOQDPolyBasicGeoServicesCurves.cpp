/*
 * Finds the places on a polyline that are nearest to a point, or within a distance of it when seen
 * along a plane's normal, and returns them as curve parameters. PlaceFinder walks the bars in
 * order: Locate gives the closest place on one bar, and Append merges it with that of the previous
 * bar where both mean the same corner. The projecting and locating methods build on
 * ProjectPointOnBars, which searches in space, while RetrievePolyCrvPtsFromProjectedPt searches in
 * the plane. The walk must go in curve order, since merging compares only with the last place.
 */
#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyBasicGeoServices.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOMathematics/ZEOMathPoint2D.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyCurve.h"

namespace {

// Start and end follow the direction of the curve. Skipped marks a bar whose place was not near
// enough to be considered.
enum Location { Skipped = -2, AtStart = -1, Inside = 0, AtEnd = 1 };

// A point on a bar of a polyline. Bar k connects the points k and k + 1.
struct Place {
  int bar;
  Location location = Skipped;
  double ratio = 0;  // fraction of the bar's length; exactly 0 and 1 at its ends
  double squareDistance = 0;
};

// Finds points near a given point on the polyline of a curve, or on its projection to a plane, where z is 0. There, an
// upright bar is a single point, but has a place at either end.
class PlaceFinder {
 public:
  // Keeps a reference to the curve and the pointer to the plane, so both must outlive the finder.
  // Bars without length at either end are cut off, so that GetFlag recognises the real ends. If no
  // bar has a length, one is left over, which Find passes over.
  explicit PlaceFinder(const ZEOGeoPolyCurve& curve, const ZEOMathPlane* plane = nullptr)
      : _Curve(curve),
        _Plane(plane),
        _Resolution(curve.GetContainer()->GetTolerance().GetResolution()),
        _Epsilon(curve.GetContainer()->GetTolerance().LargeEpsgForLengthTest()) {
    while (_FirstBar < _LastBar && !HasLength(_FirstBar)) ++_FirstBar;
    while (_FirstBar < _LastBar && !HasLength(_LastBar)) --_LastBar;
  }

  std::vector<Place> FindNearest(const ZEOMathPoint& point, int firstBar, int lastBar) const {
    return Find(point, firstBar, lastBar, std::numeric_limits<double>::infinity(), true);
  }
  // Squared here because the search compares squared distances throughout.
  std::vector<Place> FindAll(const ZEOMathPoint& point, double maxDistance) const {
    return Find(point, _FirstBar, _LastBar, maxDistance * maxDistance, false);
  }

  ZEOCrvParam GetParam(const Place& place) const {
    ZEOCrvParam param;
    // Interpolates between the parameters of the bar's two points: bar 3 with ratio 0.25 is a
    // quarter of the way from point 3 to point 4. This also holds for ratios found in the plane,
    // because projection keeps ratios along a bar.
    param.SetParam(place.ratio, ZEOCrvParam(&_Curve, place.bar, 0), ZEOCrvParam(&_Curve, place.bar + 1, 0));
    return param;
  }
  // Gives -1 at the start of the curve, 1 at its end and 0 elsewhere. It refers to the whole
  // curve, so the end of a limited range of bars gives 0 unless it is also the curve's end.
  int GetFlag(const Place& place) const {
    if (place.bar == _FirstBar && place.location == AtStart) return -1;
    return place.bar == _LastBar && place.location == AtEnd ? 1 : 0;
  }

 private:
  std::vector<Place> Find(const ZEOMathPoint& point, int firstBar, int lastBar, double maxSquareDistance,
                          bool onlyNearest) const;
  ZEOMathPoint GetPointInSpace(int rank) const;
  ZEOMathPoint GetPoint(int rank) const;
  bool HasLength(int bar) const {
    ZEOMathLine line;
    // Measured in space even if there is a plane, so that upright bars count as having a length.
    return line.Set(GetPointInSpace(bar), GetPointInSpace(bar + 1)) == S_OK;
  }
  Place Locate(int bar, const ZEOMathLine& line, const ZEOMathPoint& point, double maxSquareDistance) const;
  void Append(std::vector<Place>& places, Place& place, Location before) const;

  const ZEOGeoPolyCurve& _Curve;
  const ZEOMathPlane* _Plane;
  const double _Resolution, _Epsilon;
  // Must be declared after _Curve, because members are initialised in the order of declaration and
  // _LastBar reads the curve.
  int _FirstBar = 1, _LastBar = _Curve.GetNbPoints() - 1;  // first and last bar that have a length
};

std::vector<Place> PlaceFinder::Find(const ZEOMathPoint& point, int firstBar, int lastBar, double maxSquareDistance,
                                     bool onlyNearest) const {
  // Distances that differ by less count as equal.
  const double margin = onlyNearest ? _Epsilon * _Epsilon : 0;
  std::vector<Place> places;
  Location before = Skipped;
  // The requested range is cut to the bars that have a length at the ends of the curve. A curve
  // with a single point has no bars, so the result is empty.
  for (int bar = std::max(firstBar, _FirstBar); bar <= std::min(lastBar, _LastBar); ++bar) {
    const ZEOMathPoint from = GetPoint(bar), to = GetPoint(bar + 1);
    // Projected to the plane, the bar is shorter than the tolerance and gives no usable line.
    const bool isUpright = _Plane && from.SquareDistanceTo(to) < _Epsilon * _Epsilon;
    ZEOMathLine line;
    // Bars without length are passed over and leave `before` as it is, so the bars on either side
    // still count as neighbours when their places are merged.
    if (isUpright ? !HasLength(bar) : line.Set(from, to) < 0) continue;
    if (isUpright) {
      Place start{bar, AtStart, 0, from.SquareDistanceTo(point)}, end{bar, AtEnd, 1, start.squareDistance};
      const bool isNear = start.squareDistance <= maxSquareDistance;
      if (isNear) Append(places, start, before);
      // Passing AtStart makes Append add the end without comparing, as it differs from the start
      // in height even though both have the same distance. The limit isn't lowered here, which
      // suits FindAll, the search that is used with a plane.
      if (isNear) Append(places, end, AtStart);
      before = isNear ? AtEnd : Skipped;
      continue;
    }
    Place place = Locate(bar, line, point, maxSquareDistance + margin);
    if (place.location != Skipped && place.squareDistance <= maxSquareDistance + margin) {
      // A clearly nearer place discards the earlier ones. Squared distances of 25, 9 and 9 leave
      // the last two: 25 is dropped at the first 9, and the second 9 is a tie within the margin
      // and is added.
      if (onlyNearest && place.squareDistance < maxSquareDistance - margin) {
        places.clear();
        maxSquareDistance = place.squareDistance;
      }
      Append(places, place, before);
    }
    // Append may have changed the location to AtStart after merging, so it must be read
    // afterwards.
    before = place.location;
  }
  return places;
}

ZEOMathPoint PlaceFinder::GetPointInSpace(int rank) const {
  ZEOMathPoint point;
  _Curve.GetPolyCurve()->GetVertexPosition(rank, point);
  return point;
}

ZEOMathPoint PlaceFinder::GetPoint(int rank) const {
  const ZEOMathPoint point = GetPointInSpace(rank);
  if (!_Plane) return point;
  double u, v;
  _Plane->Project(point, u, v);
  // With z at 0, distances to a point given as (u, v, 0) are measured within the plane alone.
  return {u, v, 0};
}

// Returns a skipped place if even the line through the bar is farther away.
Place PlaceFinder::Locate(int bar, const ZEOMathLine& line, const ZEOMathPoint& point, double maxSquareDistance) const {
  // The distance to the endless line is never more than that to the bar, so this rejects far bars
  // before the projection is computed.
  const double square = line.SquareDistanceTo(point);
  if (square > maxSquareDistance) return {bar};

  const double ratio = line.Project(point), length = line.GetScale();
  const double fromStart = ratio * length, fromEnd = fromStart - length;
  // Places close to an end snap to it. The curve's own two ends use a different tolerance from the
  // corners between bars.
  if (fromStart < (bar == _FirstBar ? _Resolution : _Epsilon)) {
    // Beyond the start, the distance along the line is added by Pythagoras. For a bar from (0,0,0)
    // to (10,0,0) and the point (-3,4,0), square is 16 and fromStart -3, which gives 25, so the
    // distance is 5.
    return {bar, AtStart, 0, ratio < 0 ? square + fromStart * fromStart : square};
  }
  if (-fromEnd < (bar == _LastBar ? _Resolution : _Epsilon)) {
    return {bar, AtEnd, 1, ratio > 1 ? square + fromEnd * fromEnd : square};
  }
  return {bar, Inside, ratio, square};
}

// Adds a place to the list. Where two bars meet, both give the same place. It is listed once, as the start of the
// second bar.
void PlaceFinder::Append(std::vector<Place>& places, Place& place, Location before) const {
  // After a place at the start of the previous bar, a place on this bar is a different point, so
  // no comparison is needed. In the other cases the parameters decide whether both bars gave the
  // same place.
  if (before == Skipped || before == AtStart || places.empty()) {
    places.push_back(place);
  } else if (before == AtEnd && place.location == AtStart) {
    // It is in the list already.
  } else if (GetParam(place).GetParam() - GetParam(places.back()).GetParam() > _Resolution) {
    places.push_back(place);
  } else {
    if (before == Inside) places.back() = {place.bar, AtStart};
    place.location = AtStart;
  }
}

}  // namespace

unsigned char ZEOQDPolyBasicGeoServices::ProjectPointOnPolyCurve(ZEOSoftwareConfiguration*, const ZEOMathPoint& point,
                                                                 const ZEOGeoPolyCurve& curve, double& distance,
                                                                 ZEOListValZEOCrvParam& params, ZEORawCollint* flags) {
  return ProjectPointOnBars(point, curve, 1, curve.GetNbPoints() - 1, distance, params, flags);
}

unsigned char ZEOQDPolyBasicGeoServices::ProjectPointOnBars(const ZEOMathPoint& point, const ZEOGeoPolyCurve& curve,
                                                            int firstBar, int lastBar, double& distance,
                                                            ZEOListValZEOCrvParam& params, ZEORawCollint* flags) {
  params.RemoveAll();
  if (flags) flags->RemoveAll();
  // The negative distance stays if no place is found, so it must not be compared with a tolerance
  // before the return value is checked.
  distance = -curve.GetContainer()->GetTolerance().GetScale();
  const PlaceFinder finder(curve);
  const std::vector<Place> places = finder.FindNearest(point, firstBar, lastBar);
  if (places.empty()) return 0;
  // The places are equally near within the search margin, so the first one stands for them.
  distance = std::sqrt(places[0].squareDistance);
  for (const Place& place : places) {
    params.Append(finder.GetParam(place));
    if (flags) flags->Append(finder.GetFlag(place));
  }
  return 1;
}

unsigned char ZEOQDPolyBasicGeoServices::ProjectPointOnPolyCurve(ZEOSoftwareConfiguration* configuration,
                                                                 const ZEOMathPoint& point,
                                                                 const ZEOGeoPolyCurve& curve, double& distance,
                                                                 ZEOCrvParam& param, int* flag) {
  if (flag) *flag = 0;
  ZEOListValZEOCrvParam params;
  ZEORawCollint flags;
  // Several nearest places count as a failure. On a closed curve, a point near the closing corner
  // finds both the start and the end, so this returns 0. `distance` is set even then, but `param`
  // is unchanged.
  if (!ProjectPointOnPolyCurve(configuration, point, curve, distance, params, &flags) || params.Size() != 1) return 0;
  param = params[1];
  if (flag) *flag = flags[1];
  return 1;
}

unsigned char ZEOQDPolyBasicGeoServices::LocatePointOnPolyCurve(ZEOSoftwareConfiguration* configuration,
                                                                const ZEOMathPoint& point, const ZEOGeoPolyCurve& curve,
                                                                double tolerance, ZEOListValZEOCrvParam& params,
                                                                ZEORawCollint* flags) {
  double distance = 0;
  // The order matters: the distance is negative if nothing was found and would pass the
  // comparison. When the point is too far away, this returns 0 but `params` still holds the
  // nearest places.
  return ProjectPointOnPolyCurve(configuration, point, curve, distance, params, flags) && distance <= tolerance;
}

unsigned char ZEOQDPolyBasicGeoServices::LocatePointOnPolyCurve(ZEOSoftwareConfiguration* configuration,
                                                                const ZEOMathPoint& point, const ZEOGeoPolyCurve& curve,
                                                                double tolerance, ZEOCrvParam& param, int* flag) {
  double distance = 0;
  return ProjectPointOnPolyCurve(configuration, point, curve, distance, param, flag) && distance <= tolerance;
}

unsigned char ZEOQDPolyBasicGeoServices::RetrievePolyCrvPtsFromProjectedPt(
    ZEOSoftwareConfiguration*, const ZEOMathPlane& plane, const ZEOMathPoint2D& point, const ZEOGeoPolyCurve& curve,
    double tolerance, ZEOListValZEOCrvParam& params, ZEORawColldouble* heights) {
  params.RemoveAll();
  if (heights) heights->RemoveAll();
  const PlaceFinder finder(curve, &plane);
  // The point's coordinates are those of the plane, as PlaceFinder::GetPoint produces them. An
  // upright bar from height 1 to height 5 above the point gives two parameters, with the heights 1
  // and 5.
  for (const Place& place : finder.FindAll(ZEOMathPoint(point.GetX(), point.GetY(), 0), tolerance)) {
    params.Append(finder.GetParam(place));
    ZEOMathPoint onCurve;
    // The curve is evaluated in space, because the search worked with z at 0 and lost the height.
    // The sign tells on which side of the plane the point lies.
    if (heights && curve.EvalPoint(params.Last(), onCurve) == S_OK) heights->Append(plane.GetSignedDistance(onCurve));
  }
  return params.Size() > 0;
}
