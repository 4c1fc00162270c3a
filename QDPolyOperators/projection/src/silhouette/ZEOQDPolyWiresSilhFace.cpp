/*
 * Collects the wires around one face of the divided screen, notes whether one of them puts the
 * face in shadow, and finds a point well inside it. The wires must be appended before the point is
 * estimated. The search works in the plane coordinates of the screen, with the bars turned so that
 * the face is on their left; a left turn therefore always leads inwards.
 */
#include "ZEOQDPolyWiresSilhFace.h"

#include <algorithm>
#include <cmath>

#include "ZEOGeometricObjects/ZEOGeoPolyCurve.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOMathematics/ZEOMathPoint2D.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

void ZEOQDPolyWiresSilhFace::AppendWireWithShadowSide(const ZEODomain& wire, short faceSide, short shadowSide,
                                                      int wireIndex) {
  _borders.push_back({&wire, faceSide});
  _wireIndices.push_back(wireIndex);
  if (shadowSide == ZEOSideUnknown) return;
  // One matching wire is enough, and later wires don't undo it. A face on both sides of a wire
  // matches any known shadow side. A face on the left of a wire with shadow on the right gets no
  // mark from it.
  if (shadowSide == ZEOSideFull || faceSide == ZEOSideFull || shadowSide == faceSide) {
    isALogicalShadow = isAShadow = true;
  }
}

namespace {

// A bar of the border. The face is on its left, unless it lies on both sides.
struct Segment {
  ZEOMathPoint2D start, end;
  bool hasOneSide;

  double GetSquareLength() const { return start.SquareDistanceTo(end); }
  double GetDistanceTo(const ZEOMathPoint2D& point) const {
    const ZEOMathVector2D along = end - start;
    const double square = along * along;
    // Clamping keeps the nearest point on the bar: from (0,0) to (4,0), the point (7,4) gives
    // 28/16, cut to 1, and thus distance 5 from the end. A bar without length counts as its start.
    const double share = square > 0 ? std::clamp((point - start) * along / square, 0.0, 1.0) : 0.0;
    return std::sqrt(point.SquareDistanceTo(start + share * along));
  }
  // Returns how far the segment is from `from` in this direction, as a multiple of `direction`.
  // Infinite if they don't cross.
  double GetCrossing(const ZEOMathPoint2D& from, const ZEOMathVector2D& direction) const {
    const ZEOMathVector2D along = end - start, offset = start - from;
    // Solves from + distance * direction = start + share * along with cross products. From (2,0)
    // in direction (0,4), the bar from (4,2) to (0,2) has turn 16, share 0.5 and distance 0.5, so
    // they meet at (2,2). Parallel lines have turn 0.
    const double turn = direction ^ along;
    if (turn == 0.0) return HUGE_VAL;
    const double share = (offset ^ direction) / turn, distance = (offset ^ along) / turn;
    return share >= 0 && share <= 1 && distance > 0 ? distance : HUGE_VAL;
  }
};

void AddSegments(const ZEOEdge& edge, short orientation, short side, const ZEOMathPlane& screen,
                 std::vector<Segment>& segments) {
  ZEOListValZEOMathPoint points = edge.GetPolyPoints(orientation);
  if (side == ZEOSideRight) points.Reverse();
  ZEOMathPoint2D last;
  for (int k = 1; k <= points.Size(); ++k) {
    const ZEOMathPoint2D next = screen.Project(points[k]);
    if (k > 1) segments.push_back({last, next, side != ZEOSideFull});
    last = next;
  }
}

}  // namespace

// Starts in the middle of each of the longest bars, goes into the face up to the next wire, and tries the point
// halfway.
HRESULT ZEOQDPolyWiresSilhFace::EstimateCenterPoint(const ZEOMathPlane& screen, double resolution,
                                                    ZEOMathPoint& point) const {
  std::vector<Segment> segments;
  for (const Border& border : _borders) {
    for (const auto& [edge, orientation] : border.wire->GetOrientedCells<ZEOEdge>()) {
      AddSegments(*edge, orientation, border.side, screen, segments);
    }
  }
  constexpr std::size_t NbTrials = 16;
  const auto trials = segments.begin() + std::min(NbTrials, segments.size());
  std::partial_sort(segments.begin(), trials, segments.end(), [](const Segment& a, const Segment& b) {
    // Bars with the face on both sides come last, whatever their length, so the loop below can
    // stop at the first of them.
    return std::pair(a.hasOneSide, a.GetSquareLength()) > std::pair(b.hasOneSide, b.GetSquareLength());
  });
  double best = 0;
  for (auto trial = segments.begin(); trial != trials && trial->hasOneSide; ++trial) {
    const ZEOMathVector2D along = trial->end - trial->start, inwards(-along.GetY(), along.GetX());
    const ZEOMathPoint2D middle = trial->start + 0.5 * along;
    double reach = HUGE_VAL;
    for (const Segment& segment : segments) {
      // The ray starts on its own bar, where rounding could yield a tiny positive crossing.
      if (&segment != &*trial) reach = std::min(reach, segment.GetCrossing(middle, inwards));
    }
    if (reach == HUGE_VAL) continue;
    const ZEOMathPoint2D candidate = middle + 0.5 * reach * inwards;
    double distance = HUGE_VAL;
    // Halfway along the ray, another bar may still be close at the side, so the distance to all of
    // them decides.
    for (const Segment& segment : segments) distance = std::min(distance, segment.GetDistanceTo(candidate));
    if (distance <= best) continue;
    best = distance;
    screen.EvalPoint(candidate.GetX(), candidate.GetY(), point);
  }
  // S_FALSE means that a point was found, but no farther from the border than the resolution. On
  // E_FAIL, the caller's point is unchanged.
  return best > resolution ? S_OK : best > 0 ? S_FALSE : E_FAIL;
}
