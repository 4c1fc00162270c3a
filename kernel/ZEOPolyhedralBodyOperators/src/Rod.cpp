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

// Any direction along which there is a gap proves it, so rounding in the choice of these does no harm.
bool Rod::IsApartFrom(const Rod& other) const {
  const ZEOMathVector along = to - from, start = other.from - from, end = other.to - from;
  const double reach = radius + other.radius;
  const auto isApart = [&](const ZEOMathVector& direction) {
    const double own = direction * along, first = direction * start, second = direction * end;
    const double gap = std::max(std::min(first, second) - std::max(own, 0.0), std::min(own, 0.0) - std::max(first, second));
    return gap > 0 && gap * gap > reach * reach * direction.SquareNorm();
  };
  // Rods are nearest to each other where they pass, or at one of the ends.
  return isApart(along ^ (end - start)) || isApart(GetWayFrom(*this, other.from)) ||
         isApart(GetWayFrom(*this, other.to)) || isApart(GetWayFrom(other, from)) || isApart(GetWayFrom(other, to));
}

}  // namespace Arrangement
