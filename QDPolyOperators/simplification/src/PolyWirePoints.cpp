/*
 * Keeps the points and parameters of one polyline under ids from 1 to Size(), with a status for
 * each point, so that points can be dropped or merged without renumbering the rest. Load comes
 * first and starts afresh for each curve, which must stay alive because InsertPointAndParam
 * evaluates it later. Distance tests of long runs go from AreNearTo to aligned blocks, whose
 * capsules are built on first use and kept. Removing points leaves a capsule usable, as it then
 * merely covers more than it must, but moving a point doesn't.
 */
#include "PolyWirePoints.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "ZEOGeometricObjects/ZEOGeoPolyCurve.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyCurve.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"
#include "framework/ZEOQDPolyDump.h"

namespace {

// Blocks of less than 2^4 points have no capsule. The middles of all others are different multiples of 8.
constexpr int LowestLevel = 4;
// Needs first - 1 to be a multiple of 2^level, or blocks could share an index. Points 17 to 32
// (level 4) give (16 + 8) >> 3 = 3, points 1 to 32 (level 5) give 16 >> 3 = 2.
int GetCapsuleIndex(int first, int level) { return (first - 1 + (1 << (level - 1))) >> (LowestLevel - 1); }

double GetSquareDistance(const ZEOMathPoint& point, const ZEOMathPoint& start, const ZEOMathPoint& end) {
  return ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointSegment(point, start, end, 0);
}

void TraceTangent(const char* end, int isComputed, const ZEOMathVector& tangent) {
  POLY_WIRE_TRACE(
      "ZEOQDPolyWireOptimizerTopExt::RetrieveTangentInformation : _computedTangent%s = %s _smoothedTangent%s = %f %f "
      "%f\n",
      end, ZEOQDPolyTrueFalse(isComputed), end, tangent.GetX(), tangent.GetY(), tangent.GetZ());
}

}  // namespace

void PolyWirePoints::Load(const ZEOGeoPolyCurve& curve) {
  _CurGeoPolyCurve = &curve;
  curve.GetPoints(&_Points, &_Params);
  // Emptied before it is resized, so that no status of the former polyline survives.
  _LCurEdgeStatus.RemoveAll();
  _LCurEdgeStatus.SetSize(Size());
  _Capsules.clear();
  RetrieveTangentInformation();
}

void PolyWirePoints::RetrieveTangentInformation() {
  if (_CurGeoPolyCurve->GetPolyCurve()->HasVertexTangents()) POLY_WIRE_TRACE("Edge has a vertex tangent layer\n");
  ZEOCrvParam start, end;
  _CurGeoPolyCurve->GetEndParams(start, end);
  // GetStoredTangent offers a tangent only if its flag is 0, so a flag that the calls below leave
  // alone counts as computed.
  _computedTangentSTA = _computedTangentEND = 1;
  _CurGeoPolyCurve->EvalTangent(start, _smoothedTangentSTA, &_computedTangentSTA);
  _CurGeoPolyCurve->EvalTangent(end, _smoothedTangentEND, &_computedTangentEND);
  TraceTangent("STA", _computedTangentSTA, _smoothedTangentSTA);
  TraceTangent("END", _computedTangentEND, _smoothedTangentEND);
}

const ZEOMathDirection* PolyWirePoints::GetStoredTangent(int id) const {
  if (id == 1 && !_computedTangentSTA) return &_smoothedTangentSTA;
  return id == Size() && !_computedTangentEND ? &_smoothedTangentEND : nullptr;
}

// ---------------------------------------------------------------------------------------------------------------------
// Statuses

int PolyWirePoints::GetPertInDirection(int from, int step) const {
  // The search has no bound of its own: there must be a pertinent point in this direction, so
  // never step outwards from an end.
  int id = from + step;
  while (!IsPertinent(id)) id += step;
  return id;
}

int PolyWirePoints::GetNbPert(int id1, int id2) const {
  int nbPert = 0;
  for (int id = id1 + 1; id < id2; ++id) {
    nbPert += IsPertinent(id);
    POLY_WIRE_TRACE("%s idx=%d status=%d result=%d\n", "ZEOQDPolyWireOptimizerTopExt::GetNbPert", id, GetStatus(id),
                    nbPert);
  }
  return nbPert;
}

// A merged point counts here even though InsertPointAndParam has already counted it. If id1 > id2,
// only merged points from id1 on are taken: for (5, 4) with 5 and 6 merged, both become Removed
// and the result is 2.
int PolyWirePoints::RemovePointsAndParams(int id1, int id2) {
  int nbPtsRemoved = 0;
  // Points that were merged into the last one are removed with it.
  for (int id = id1; id <= id2 || (id < Size() && GetStatus(id) == Merged); ++id) {
    if (GetStatus(id) == Removed) continue;
    _LCurEdgeStatus[id] = Removed;
    ++nbPtsRemoved;
  }
  POLY_WIRE_TRACE("RemovePointsAndParams id1=%d id2=%d\nnbPtsRemoved=%d\n", id1, id2, nbPtsRemoved);
  return nbPtsRemoved;
}

int PolyWirePoints::InsertPointAndParam(int id1, int id2, int first, int last) {
  constexpr const char* Label = "ZEOQDPolyWireOptimizerTopExt::InsertPointAndParam";
  ZEOCrvParam param;
  // Evaluating the curve at the middle parameter puts the new point on the curve rather than on a
  // chord. This must precede the change of _Params[id1], since `first` may be id1.
  param.SetParam(0.5, _Params[first], _Params[last]);
  _CurGeoPolyCurve->EvalPoint(param, _Points[id1]);
  _Params[id1] = param;
  _LCurEdgeStatus[id1] = Moved;
  for (int id = id1 + 1; id <= id2; ++id) {
    if (IsPertinent(id) || _DoRemovedPointsMerge) {
      _LCurEdgeStatus[id] = Merged;
      POLY_WIRE_TRACE("%s idx %d => merged\n", Label, id);
    } else {
      POLY_WIRE_TRACE("%s idx %d status probably 3/removed (%d)\n", Label, id, GetStatus(id));
    }
  }
  // The capsules around the moved point are no longer valid.
  for (int level = LowestLevel; 1 << level <= Size(); ++level) {
    // Each level has one block around the point. For id1 = 22 these are points 17 to 32 on level 4
    // and 1 to 32 on level 5.
    const std::size_t index = GetCapsuleIndex(((id1 - 1) >> level << level) + 1, level);
    // The index is too large if the block would extend past the last point, or if no capsules
    // exist yet.
    if (index < _Capsules.size()) _Capsules[index] = {};
  }
  return id2 - id1;
}

// ---------------------------------------------------------------------------------------------------------------------
// Distances of many points from one bar

struct PolyWirePoints::Bar {
  const ZEOMathPoint &start, &end;
  double squareTolerance;
};

// Divides the run into the largest blocks that fit.
bool PolyWirePoints::AreNearTo(int id1, int id2, int start, int end, double squareTolerance) const {
  const Bar bar = {_Points[start], _Points[end], squareTolerance};
  // Short runs aren't worth a capsule. An empty run, such as that between two neighbours, passes.
  if (id2 - id1 < 2 << LowestLevel) return ArePointsNearTo(id1, id2, bar);
  for (int first = id1, level; first <= id2; first += 1 << level) {
    const unsigned nbBefore = first - 1, nbLeft = id2 - nbBefore;
    // The lower set bit limits the block both to its alignment and to what is left. Points 5 to 40
    // are split into 5–8, 9–16, 17–32 and 33–40.
    level = std::countr_zero(nbBefore | std::bit_floor(nbLeft));
    if (!IsBlockNearTo(first, level, bar)) return false;
  }
  return true;
}

bool PolyWirePoints::IsBlockNearTo(int first, int level, const Bar& bar) const {
  if (level < LowestLevel) return ArePointsNearTo(first, first + (1 << level) - 1, bar);
  const Capsule& capsule = GetCapsule(first, level);
  const double squareDist = std::max(GetSquareDistance(capsule.ends[0], bar.start, bar.end),
                                     GetSquareDistance(capsule.ends[1], bar.start, bar.end));
  // Along the axis, the distance from the bar is largest at one of its ends, so this bound holds
  // for all pertinent points of the block. Failing it proves nothing, so the halves are then
  // tested, down to single points.
  if (std::sqrt(squareDist) + capsule.radius < std::sqrt(bar.squareTolerance)) return true;
  return IsBlockNearTo(first, level - 1, bar) && IsBlockNearTo(first + (1 << (level - 1)), level - 1, bar);
}

bool PolyWirePoints::ArePointsNearTo(int id1, int id2, const Bar& bar) const {
  for (int id = id1; id <= id2; ++id) {
    if (!IsPertinent(id)) continue;
    const double squareDist = GetSquareDistance(_Points[id], bar.start, bar.end);
    if (squareDist > bar.squareTolerance) {
      POLY_WIRE_TRACE("squareDist = %16f _SquareDevForLengthTest = %16f => point %d is above tol, too bad\n",
                      squareDist, bar.squareTolerance, id);
      return false;
    }
    POLY_WIRE_TRACE("squareDist = %16f _SquareDevForLengthTest = %16f => point is below tol\n", squareDist,
                    bar.squareTolerance);
  }
  return true;
}

// The axis runs through the means of both halves, so that noise cancels out. It is as long as the points require.
const PolyWirePoints::Capsule& PolyWirePoints::GetCapsule(int first, int level) const {
  if (_Capsules.empty()) _Capsules.resize(Size() >> (LowestLevel - 1));
  Capsule& capsule = _Capsules[GetCapsuleIndex(first, level)];
  // A negative radius marks a capsule that has yet to be computed.
  if (capsule.radius >= 0) return capsule;
  const int half = 1 << (level - 1);
  // The means include removed points. This affects only how tight the capsule is, as the loop
  // below fits it to the pertinent ones.
  const ZEOMathPoint origin = GetMean(first, half);
  const ZEOMathDirection axis(GetMean(first + half, half) - origin);
  double low = 0.0, high = 0.0, squareRadius = 0.0;
  for (int id = first; id < first + 2 * half; ++id) {
    if (!IsPertinent(id)) continue;
    const ZEOMathVector toPoint = _Points[id] - origin;
    low = std::min(low, toPoint * axis);
    high = std::max(high, toPoint * axis);
    squareRadius = std::max(squareRadius, (toPoint - (toPoint * axis) * axis).SquareNorm());
  }
  return capsule = {{origin + low * axis, origin + high * axis}, std::sqrt(squareRadius)};
}

ZEOMathPoint PolyWirePoints::GetMean(int first, int count) const {
  ZEOMathVector sum;
  // Summing offsets from the first point keeps the numbers small and loses less precision far from
  // the origin. The first point's own offset is zero, so it is skipped but still counted.
  for (int id = first + 1; id < first + count; ++id) sum = sum + (_Points[id] - _Points[first]);
  return _Points[first] + sum / count;
}
