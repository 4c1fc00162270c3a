/*
 * Computes the similarity that carries one segment onto another by placing a frame in the middle
 * of each. The frames share a reference direction, given or derived from the move, which fixes the
 * rotation about the segments that their end points leave open. The transformation is written at
 * the very end, so a failure leaves it untouched.
 */
#include "ZEOQDPolyMiscellaneous.h"

#include <cmath>

#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOMathematics/ZEOMathTransformation.h"
#include "ZEOMathematics/ZEOTolerance.h"

namespace {

// Returns 1 - |cos| of the angle between the directions.
double GetDeviation(const ZEOMathDirection& a, const ZEOMathDirection& b) { return 1 - std::fabs(a * b); }

// Finds a direction for the frames of both segments: the displacement, unless it is parallel to one of them.
HRESULT FindCommonDirection(const ZEOMathPoint from[2], const ZEOMathPoint to[2], double shortest, double parallelism,
                            ZEOMathDirection& direction) {
  const ZEOMathVector moves[2] = {to[0] - from[0], to[1] - from[1]};
  ZEOMathVector sum = moves[0] + moves[1];
  // The moves of the ends cancel out if the segment turns about its middle, as with (0,1,0) and
  // (0,-1,0). The longer move then serves as the direction.
  if (sum.Norm() < shortest) sum = moves[0].Norm() > moves[1].Norm() ? moves[0] : moves[1];
  if (sum.Norm() < shortest) return E_FAIL;
  direction = ZEOMathDirection(sum);

  const ZEOMathDirection source(from[1] - from[0]), target(to[1] - to[0]);
  if (GetDeviation(source, direction) < parallelism || GetDeviation(target, direction) < parallelism) {
    // Both directions of a plane normal to the source are perpendicular to it. If the target runs
    // along the first, the second is perpendicular to both segments.
    const ZEOMathPlane across(from[0], source);
    const bool isAlongTarget = GetDeviation(target, across.GetFirstDirection()) < parallelism;
    direction = isAlongTarget ? across.GetSecondDirection() : across.GetFirstDirection();
  }
  return S_OK;
}

// Sets a frame in the middle of the segment. Its first direction runs along the segment, the second one is
// perpendicular to the plane of the segment and `direction`.
HRESULT SetFrame(const ZEOMathPoint segment[2], const ZEOMathDirection& direction, ZEOMathAxis& frame) {
  const ZEOMathDirection first(segment[1] - segment[0]);
  if (direction.IsParallel(first)) return E_FAIL;
  // With the segment along x and the direction y, the second axis is -z and the third is y again.
  // A parallel direction would make this product zero.
  const ZEOMathDirection second(direction ^ first);
  return frame.Set(0.5 * segment[0] + 0.5 * segment[1], first, second, first ^ second);
}

}  // namespace

HRESULT ZEOQDPolyMiscellaneous::ComputeTransfoMatrix(const ZEOMathPoint from[2], const ZEOMathPoint to[2],
                                                     const ZEOTolerance& tolerance,
                                                     ZEOMathTransformation& transformation,
                                                     const ZEOMathDirection* direction) {
  return ComputeTransfoMatrix(from, to, tolerance, tolerance.EpsgForRelativeTest(), transformation, direction);
}

HRESULT ZEOQDPolyMiscellaneous::ComputeTransfoMatrix(const ZEOMathPoint from[2], const ZEOMathPoint to[2],
                                                     const ZEOTolerance& tolerance, double parallelism,
                                                     ZEOMathTransformation& transformation,
                                                     const ZEOMathDirection* direction) {
  const double sourceLength = from[0].DistanceTo(from[1]), targetLength = to[0].DistanceTo(to[1]);
  const double shortest = tolerance.LargeEpsgForLengthTest();
  if (sourceLength <= shortest || targetLength <= shortest) return E_FAIL;

  ZEOMathDirection common;
  if (direction) {
    common = *direction;
  } else if (FindCommonDirection(from, to, tolerance.EpsgForLengthTest(), parallelism, common) < 0) {
    return E_FAIL;
  }
  ZEOMathAxis source, target;
  if (SetFrame(from, common, source) < 0 || SetFrame(to, common, target) < 0) return E_FAIL;
  // The right factor acts first: it moves frame onto frame, then the scaling about the target's
  // middle leaves that point in place. For lengths 2 and 6 the ratio is 3, so ends 1 away from the
  // middle get 3 away.
  transformation =
      ZEOMathTransformation(target.GetOrigin(), targetLength / sourceLength) * ZEOMathTransformation(source, target);
  return S_OK;
}
