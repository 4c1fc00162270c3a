/*
 * Compares an edge with its image under a projection along a direction, to find out how much of
 * each is matched and how far apart they are. Both polylines are moved into a frame whose Z axis
 * is the direction, so that X and Y tell whether points lie over each other and Z gives the
 * distance. The points of the image are then walked in order, and each is looked up on the source
 * near the position of the former one. Run has to succeed before the diagnoses and distances mean
 * anything.
 */
#include "projection/ZEOQDPolyDirProjectEdgeMatching.h"

#include <algorithm>
#include <cmath>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathematics/ZEOMathTransformation.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

ZEOQDPolyDirProjectEdgeMatching::ZEOQDPolyDirProjectEdgeMatching(ZEOEdge& source, ZEOEdge& image,
                                                                 const ZEOMathDirection& direction,
                                                                 ZEOSoftwareConfiguration*)
    : _Source(source), _Image(image), _Direction(direction), _Tolerance(image.GetContainer()->GetTolerance()) {}

HRESULT ZEOQDPolyDirProjectEdgeMatching::Run() {
  const HRESULT code = PrepareData();
  return code < 0 ? code : ComputeMatching();
}

// Resets everything that a former run left, then fails if an edge has no polyline, lacks an end
// vertex, or has fewer than two points. The matching relies on at least one bar on both sides.
HRESULT ZEOQDPolyDirProjectEdgeMatching::PrepareData() {
  _SourcePoints.RemoveAll();
  _ImagePoints.RemoveAll();
  _SourceBars = ZEOBoxTree();
  _Matching = Matching();
  const ZEOGeoPolyCurve *source = _Source.GetPolyCurve(), *image = _Image.GetPolyCurve();
  const ZEOVertex* start = _Source.GetStartVertex();
  if (!source || !image || !start || !_Source.GetEndVertex() || !_Image.GetStartVertex() || !_Image.GetEndVertex()) {
    return E_FAIL;
  }
  ZEOMathPoint origin;
  start->GetPoint(origin);
  // The plane is perpendicular to the direction and passes through the start of the source. In its
  // frame, points that lie over each other along the direction differ only in Z.
  const ZEOMathTransformation intoFrame(ZEOMathPlane(origin, _Direction).GetAxis(), ZEOMathOIJK);
  source->GetPoints(&_SourcePoints);
  image->GetPoints(&_ImagePoints);
  for (ZEOMathPoint& point : _SourcePoints) point = intoFrame * point;
  for (ZEOMathPoint& point : _ImagePoints) point = intoFrame * point;
  return _SourcePoints.Size() < 2 || _ImagePoints.Size() < 2 ? E_FAIL : S_OK;
}

// Compares the positions as seen along the direction.
bool ZEOQDPolyDirProjectEdgeMatching::Coincide(const ZEOMathPoint& one, const ZEOMathPoint& other) const {
  const double x = other.GetX() - one.GetX(), y = other.GetY() - one.GetY();
  return x * x + y * y <= _Tolerance.SquareResolutionForLengthTest();
}

// Tells whether the point lies over the bar, and where, as `share` from 0 at `from` to 1 at `to`.
// For a bar from (0, 0) to (10, 0) and the point (4, 0), the share is 4 * 10 / 100 = 0.4. The
// comparison with the box comes first because it rules out far points cheaply.
bool ZEOQDPolyDirProjectEdgeMatching::IsOnBar(const ZEOMathPoint& point, const ZEOMathPoint& from,
                                              const ZEOMathPoint& to, double& share) const {
  const double margin = _Tolerance.ResolutionForLengthTest(), epsilon = _Tolerance.EpsgForRelativeTest();
  for (const int axis : {0, 1}) {
    const auto [low, high] = std::minmax({from.GetCoord(axis), to.GetCoord(axis)});
    if (point.GetCoord(axis) < low - margin || point.GetCoord(axis) > high + margin) return false;
  }
  const double x = to.GetX() - from.GetX(), y = to.GetY() - from.GetY(), square = x * x + y * y;
  // A bar along the direction has no length in X and Y. Its share is 0, which avoids a division by
  // zero, and the point is then compared with `from`.
  share = square > 0 ? ((point.GetX() - from.GetX()) * x + (point.GetY() - from.GetY()) * y) / square : 0;
  return share > -epsilon && share < 1 + epsilon && Coincide(point, from + share * (to - from));
}

void ZEOQDPolyDirProjectEdgeMatching::AddDistance(double distance) {
  // The first distance replaces both bounds, whatever they held before. Otherwise an initial value
  // could pass for a measured one.
  _Matching.signedMin = _Matching.hasDistances ? std::min(_Matching.signedMin, distance) : distance;
  _Matching.signedMax = _Matching.hasDistances ? std::max(_Matching.signedMax, distance) : distance;
  _Matching.hasDistances = true;
}

HRESULT ZEOQDPolyDirProjectEdgeMatching::ComputeMatching() {
  MatchWithOrientation(1);
  // The ends of a closed edge don't determine the orientation of its image.
  if (Coincide(_SourcePoints[1], _SourcePoints.Last())) {
    const Matching along = _Matching;
    // Tries the opposite orientation as well and keeps it only if it pairs more points. If both
    // pair the same number, the first one stays.
    MatchWithOrientation(-1);
    if (_Matching.nbPaired <= along.nbPaired) _Matching = along;
  }
  const auto getDiag = [&](bool isFull) {
    return _Matching.nbPaired == 0 ? ZEOQDPolyEdgeMatchingNone
           : isFull                ? ZEOQDPolyEdgeMatchingFull
                                   : ZEOQDPolyEdgeMatchingPartial;
  };
  // The source counts as full once both of its ends are covered, while the image needs every one
  // of its points paired.
  _SourceDiag = getDiag(_Matching.coversStart && _Matching.coversEnd);
  _ImageDiag = getDiag(_Matching.nbPaired == _ImagePoints.Size());
  return S_OK;
}

// Pairs the points of the image with positions on the source, and the points of the source in between with positions on
// the image. `orientation` only matters if the ends of the source lie over each other.
void ZEOQDPolyDirProjectEdgeMatching::MatchWithOrientation(int orientation) {
  _Matching = Matching();
  // Returns 0 for the first end of the source, 1 for the last and -1 for neither. The preferred
  // end is tested first, which decides the case where both ends lie over each other.
  const auto findEnd = [&](const ZEOMathPoint& point, int preferred) {
    const ZEOMathPoint* ends[2] = {&_SourcePoints[1], &_SourcePoints.Last()};
    return Coincide(point, *ends[preferred]) ? preferred : Coincide(point, *ends[1 - preferred]) ? 1 - preferred : -1;
  };
  _EndAtImageStart = findEnd(_ImagePoints[1], orientation == 1 ? 0 : 1);
  _EndAtImageEnd = findEnd(_ImagePoints.Last(), orientation == 1 ? 1 : 0);
  // If both ends lie over the same end of the source, the orientation is unknown.
  const int startSays = _EndAtImageStart < 0 ? 0 : _EndAtImageStart == 0 ? 1 : -1;
  const int endSays = _EndAtImageEnd < 0 ? 0 : _EndAtImageEnd == 1 ? 1 : -1;
  // Each end votes 1 for the same orientation, -1 for the opposite one and 0 if it lies over no
  // end. Two equal votes give 2, which is clamped to 1. If both ends of the image lie over the
  // start of the source, the votes 1 and -1 cancel and the orientation stays open until OrientBy
  // or FindPlace settles it.
  _Orientation = std::clamp(startSays + endSays, -1, 1);

  Place former;
  for (int rank = 1; rank <= _ImagePoints.Size(); ++rank) {
    // The first point and points that follow a paired one are always searched. After an unpaired
    // point the search would cover the whole source, so it is made only if the bar comes near it.
    const Place place = rank == 1 || former.index > 0 || IsNearSource(rank) ? FindPlace(rank, former) : Place();
    if (place.index > 0) {
      ++_Matching.nbPaired;
      _Matching.coversEnd |= place.index == _SourcePoints.Size();
      // A place in the first bar also has index 1, but it doesn't cover the start itself.
      _Matching.coversStart |= place.index == 1 && !place.isInBar;
      // The depth of the source is interpolated at the place. With Z going from 10 to 20 and a
      // share of 0.25 it is 12.5, so an image point at Z = 15 has the distance 2.5. The distance
      // is positive if the image lies further along the direction.
      double depth = _SourcePoints[place.index].GetZ();
      if (place.isInBar) depth += place.share * (_SourcePoints[place.index + 1].GetZ() - depth);
      AddDistance(_ImagePoints[rank].GetZ() - depth);
      if (_Orientation == 0 && former.index > 0) OrientBy(former, place);
    }
    former = place;
  }
}

// Returns whether the bar of the image that ends at this point comes near the source. This avoids most searches along
// the whole source that would find nothing.
bool ZEOQDPolyDirProjectEdgeMatching::IsNearSource(int rank) {
  // Z is set to 0 so that the boxes are compared as seen along the direction. For the first point,
  // both corners are the same point.
  const auto getBox = [](const ZEOListValZEOMathPoint& points, int end) {
    const ZEOMathPoint &from = points[std::max(1, end - 1)], &to = points[end];
    return ZEOMathBox({from.GetX(), from.GetY(), 0}, {to.GetX(), to.GetY(), 0});
  };
  // The tree is built when it is first needed and serves both orientations. PrepareData discards
  // it, since its boxes belong to the former source points.
  if (_SourceBars.IsEmpty()) {
    std::vector<ZEOMathBox> boxes;
    for (int end = 2; end <= _SourcePoints.Size(); ++end) boxes.push_back(getBox(_SourcePoints, end));
    _SourceBars.Build(boxes);
  }
  const ZEOMathBox bar = getBox(_ImagePoints, rank);
  bool isNear = false;
  // After the first hit the condition rejects all further boxes, which ends the search early.
  _SourceBars.ForEach(
      [&](const ZEOMathBox& box) { return !isNear && box.IsIntersecting(bar, _Tolerance.GetResolution()); },
      [&](int) { isNear = true; });
  return isNear;
}

// Searches along the source, beginning at the position of the former point once the orientation is known.
ZEOQDPolyDirProjectEdgeMatching::Place ZEOQDPolyDirProjectEdgeMatching::FindPlace(int rank, const Place& former) {
  const bool isContinued = former.index > 0 && _Orientation != 0;
  const int step = _Orientation < 0 ? -1 : 1;
  const int last = step > 0 ? _SourcePoints.Size() : 1;
  int first = _SourcePoints.Size() + 1 - last;
  // If the former place was inside bar 3, between points 3 and 4, that bar has to be tested again,
  // because the next point may lie in it too. Forward the search begins at 4 and looks back to 3,
  // backward it begins at 3 and looks back to 4. From a place at point 3 itself it goes on with 4
  // or 2.
  if (isContinued) first = step < 0 && former.isInBar ? former.index : former.index + step;

  Place place;
  for (int index = first; (last - index) * step >= 0; index += step) {
    // Without a former place, the first point searched has no bar behind it that could be tested,
    // since `index - step` would be outside the list.
    const bool isFresh = !isContinued && index == first;
    double share = 0;
    if (place.index == 0 && IsAtPoint(rank, index, isFresh, isFresh || index == last)) {
      place = {index};
    } else if (place.index == 0 && !isFresh &&
               IsOnBar(_ImagePoints[rank], _SourcePoints[index - step], _SourcePoints[index], share)) {
      // Places are stored with the lower index of their bar and a share that grows with the index.
      // Walking backward, the share was measured from the higher point, so it is reversed: 0.3
      // becomes 0.7.
      place = step > 0 ? Place{index - 1, true, share} : Place{index, true, 1 - share};
    }
    // The place is at this point or in the bar behind it. With a known orientation the search is
    // over. With an unknown one it goes on, since the next points of the source may reveal the
    // orientation.
    if (place.index == index) {
      if (rank == 1 || _Orientation != 0) break;
      continue;
    }
    if (rank == 1) continue;
    // Points of the source that are passed on the way are paired with the bar of the image that
    // ends at `rank`. This needs a point before it, which is why the first rank is left out above.
    const bool isOnImage = PairSourcePoint(index, rank);
    if (place.index == 0) continue;
    if (!isOnImage) break;
    // The source continues beyond the place found and still lies over the bar that the image has
    // just passed. The image therefore came from that side and runs against the search.
    _Orientation = -step;
  }
  return place;
}

// Returns whether a point of the image lies over a point of the source. The ends of the image were paired before.
bool ZEOQDPolyDirProjectEdgeMatching::IsAtPoint(int rank, int index, bool mayStart, bool mayEnd) const {
  // For the ends of the image, the choice made in MatchWithOrientation counts instead of the
  // position. Where a closed source begins and ends, the position alone would fit both its first
  // and its last point.
  const bool isStart = mayStart && rank == 1;
  if (!isStart && !(mayEnd && rank == _ImagePoints.Size())) return Coincide(_ImagePoints[rank], _SourcePoints[index]);
  const int end = isStart ? _EndAtImageStart : _EndAtImageEnd;
  return (end == 0 && index == 1) || (end == 1 && index == _SourcePoints.Size());
}

// If the point of the source lies over the bar between this point of the image and the one before, pairs it with the
// position there.
bool ZEOQDPolyDirProjectEdgeMatching::PairSourcePoint(int index, int rank) {
  const ZEOMathPoint &start = _ImagePoints[rank - 1], &end = _ImagePoints[rank], &point = _SourcePoints[index];
  double share = 0;
  if (!IsOnBar(point, start, end, share)) return false;
  // Takes the height of the image minus that of the source, as for the points of the image, so
  // that the signs agree.
  AddDistance(start.GetZ() + share * (end.GetZ() - start.GetZ()) - point.GetZ());
  _Matching.coversStart |= index == 1;
  _Matching.coversEnd |= index == _SourcePoints.Size();
  return true;
}

// Determines the orientation from two positions on the source, unless they are the same.
void ZEOQDPolyDirProjectEdgeMatching::OrientBy(const Place& former, const Place& place) {
  const double epsilon = _Tolerance.EpsgForRelativeTest();
  if (place.index != former.index) {
    _Orientation = place.index > former.index ? 1 : -1;
  } else if (place.isInBar != former.isInBar) {
    // With equal indices, a place inside the bar comes after the point where the bar begins. Going
    // from point 3 into bar 3 therefore means forward.
    _Orientation = place.isInBar ? 1 : -1;
  } else if (std::fabs(place.share - former.share) > epsilon) {
    // If the shares are equal within the tolerance, the orientation stays unknown and a later pair
    // can decide.
    _Orientation = place.share > former.share ? 1 : -1;
  }
}

// Distances without sign. Signed distances from 3 to 5 give 3 and 5, and those from -5 to -2 give
// 2 and 5. From -2 to 5 the curves cross, so the minimum is 0 and the maximum 5. Values within the
// resolution count as 0.
HRESULT ZEOQDPolyDirProjectEdgeMatching::GetProjectionDistances(double& min, double& max) const {
  min = max = 0;
  if (!_Matching.hasDistances) return E_FAIL;
  const double resolution = _Tolerance.GetResolution(), lowest = _Matching.signedMin, highest = _Matching.signedMax;
  const auto [near, far] = std::minmax({std::fabs(lowest), std::fabs(highest)});
  if (lowest > resolution || highest < -resolution) min = near;
  if (lowest < -resolution || highest > resolution) max = far;
  return S_OK;
}

// The outputs are written even if there are no distances, so the return code has to be checked
// before they are used.
HRESULT ZEOQDPolyDirProjectEdgeMatching::GetSignedProjectionDistances(double& min, double& max) const {
  min = _Matching.signedMin;
  max = _Matching.signedMax;
  return _Matching.hasDistances ? S_OK : E_FAIL;
}
