#include "Slab.h"

#include <algorithm>

namespace Arrangement {

namespace {

// How far a box reaches along a direction, seen from its corner.
struct Reach {
  double low = 0, high = 0;

  Reach(const Slab& slab, const ZEOMathVector& direction) {
    for (const ZEOMathVector& edge : slab.edge) {
      const double way = direction * edge;
      (way < 0 ? low : high) += way;
    }
  }
};

}  // namespace

// Along the longest bar.
Slab Slab::Around(const Checks::Corners& corners, double radius) {
  int longest = 0;
  for (int k = 1; k < corners.GetNbBars(); ++k)
    if (corners.GetBar(k).SquareNorm() > corners.GetBar(longest).SquareNorm()) longest = k;
  Slab slab{corners.at[longest], {corners.GetBar(longest), {0, 0, 0}, {0, 0, 0}}, radius};
  if (!corners.HasPlane()) return slab;
  const ZEOMathVector& along = slab.edge[0];
  const ZEOMathVector way = corners.at[(longest + 2) % 3] - slab.corner;
  slab.edge[1] = way - (way * along / along.SquareNorm()) * along;
  return slab;
}

// In the directions of the largest one, and as far as they reach.
Slab Slab::Around(std::span<const Slab> slabs) {
  const Slab& largest =
      *std::ranges::max_element(slabs, {}, [](const Slab& slab) { return slab.GetNormal().SquareNorm(); });
  ZEOMathVector frame[3] = {ZEOMathI, ZEOMathJ, ZEOMathK};
  if (const ZEOMathVector normal = largest.GetNormal(); normal.SquareNorm() > 0) {
    frame[0] = (1 / largest.edge[0].Norm()) * largest.edge[0];
    frame[2] = (1 / normal.Norm()) * normal;
    frame[1] = frame[2] ^ frame[0];
  }
  Slab all{largest.corner, {}, 0};
  for (const Slab& slab : slabs) all.radius = std::max(all.radius, slab.radius);
  for (int k = 0; k < 3; ++k) {
    double low = 0, high = 0;
    for (const Slab& slab : slabs) {
      const Reach reach(slab, frame[k]);
      const double start = frame[k] * (slab.corner - largest.corner);
      low = std::min(low, start + reach.low);
      high = std::max(high, start + reach.high);
    }
    all.corner = all.corner + low * frame[k];
    all.edge[k] = (high - low) * frame[k];
  }
  return all;
}

// A gap along any direction proves it, so rounding in the choice of the direction does no harm.
bool Slab::IsApartFrom(const Slab& other) const {
  return IsApartAlong(GetNormal(), other) || IsApartAlong(other.GetNormal(), other);
}

bool Slab::IsApartAlong(const ZEOMathVector& direction, const Slab& other) const {
  const Reach own(*this, direction), others(other, direction);
  const double start = direction * (other.corner - corner), reach = radius + other.radius;
  const double gap = std::max(start + others.low - own.high, own.low - start - others.high);
  return gap > 0 && gap * gap > reach * reach * direction.SquareNorm();
}

}  // namespace Arrangement
