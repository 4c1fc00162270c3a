#include "Rod.h"

#include <algorithm>
#include <cmath>

namespace Arrangement {

namespace {

// From the nearest place on the stretch of a rod to a point.
ZEOMathVector GetWayFrom(const Rod& rod, const ZEOMathPoint& point) {
  const ZEOMathVector along = rod.to - rod.from, way = point - rod.from;
  const double square = along.SquareNorm();
  return square > 0 ? way - std::clamp(way * along / square, 0.0, 1.0) * along : way;
}

// From the stretch of one rod to that of the other, about where they are nearest.
ZEOMathVector GetShortestWay(const Rod& one, const Rod& two) {
  const ZEOMathVector u = one.to - one.from, v = two.to - two.from, way = two.from - one.from;
  const double uu = u * u, vv = v * v, uv = u * v, uw = u * way, vw = v * way;
  const auto getShare = [](double part, double whole) { return whole > 0 ? std::clamp(part / whole, 0.0, 1.0) : 0.0; };
  const double onLine = getShare(uw * vv - vw * uv, uu * vv - uv * uv);
  const double onTwo = getShare(onLine * uv - vw, vv), onOne = getShare(onTwo * uv + uw, uu);
  return way + onTwo * v - onOne * u;
}

}  // namespace

// Along the longest bar.
Rod Rod::Around(const Checks::Corners& corners) {
  int longest = 0;
  for (int k = 1; k < corners.GetNbBars(); ++k)
    if (corners.GetBar(k).SquareNorm() > corners.GetBar(longest).SquareNorm()) longest = k;
  Rod rod{corners.at[longest], corners.GetEnd(longest), 0};
  if (corners.HasPlane()) rod.radius = GetWayFrom(rod, corners.at[(longest + 2) % 3]).Norm();
  return rod;
}

// In the direction of the longest one, through their middle, and as far as they reach.
Rod Rod::Around(std::span<const Rod> rods) {
  const auto getSquareLength = [](const Rod& rod) { return rod.from.SquareDistanceTo(rod.to); };
  const Rod& longest = *std::ranges::max_element(rods, {}, getSquareLength);
  ZEOMathVector along = longest.to - longest.from, shift(0, 0, 0);
  if (along.SquareNorm() > 0) along = (1 / along.Norm()) * along;
  for (const Rod& rod : rods) shift = shift + (rod.from - longest.from) + (rod.to - longest.from);
  const ZEOMathPoint middle = longest.from + (0.5 / rods.size()) * shift;
  double low = 0, high = 0;
  for (const Rod& rod : rods) {
    low = std::min({low, along * (rod.from - middle), along * (rod.to - middle)});
    high = std::max({high, along * (rod.from - middle), along * (rod.to - middle)});
  }
  Rod all{middle + low * along, middle + high * along, 0};
  for (const Rod& rod : rods)
    for (const ZEOMathPoint& end : {rod.from, rod.to})
      all.radius = std::max(all.radius, rod.radius + GetWayFrom(all, end).Norm());
  return all;
}

// A gap along any direction proves it, so rounding in the choice of the direction does no harm.
bool Rod::IsApartFrom(const Rod& other) const {
  const ZEOMathVector direction = GetShortestWay(*this, other);
  const double own = direction * (to - from), start = direction * (other.from - from),
               end = direction * (other.to - from);
  const double gap = std::min(start, end) - std::max(own, 0.0), reach = radius + other.radius;
  return gap > 0 && gap * gap > reach * reach * direction.SquareNorm();
}

}  // namespace Arrangement
