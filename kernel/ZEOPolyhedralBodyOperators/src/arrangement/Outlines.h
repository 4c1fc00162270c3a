#pragma once

#include "ZEOMathematics/ZEOMathPoint.h"

// How deep two elements of a body pass through each other.
namespace Checks {

// A point, a bar or a flat convex outline. All coordinates are whole steps of a grid with 39 bits.
template <int MAX_POINTS>
struct Outline {
  int count = 0;
  ZEOMathPoint at[MAX_POINTS];
  int corner[3] = {0, 1, 2};  // three of the points that span its plane

  void Add(const ZEOMathPoint& point) { at[count++] = point; }
  bool HasPlane() const { return count >= 3; }
  // A point counts as a bar without length.
  int GetNbBars() const { return HasPlane() ? count : 1; }
  const ZEOMathPoint& GetEnd(int bar) const { return at[bar + 1 < count ? bar + 1 : 0]; }
  ZEOMathVector GetBar(int bar) const { return GetEnd(bar) - at[bar]; }
  ZEOMathVector GetNormal() const { return (at[corner[1]] - at[corner[0]]) ^ (at[corner[2]] - at[corner[0]]); }
};

// An element, and a triangle that was made larger.
using Corners = Outline<3>;
using WideOutline = Outline<6>;

// Is there a direction along which they lie farther apart than the limit? With one below 0: along which they overlap by
// less. Quick, but now and then it misses the direction.
bool AreApart(const Corners& a, const Corners& b, double limit);

// The least overlap along the directions out of their planes and in them. The smaller one is the shortest way that
// takes them apart; below 0 they are apart already.
struct Depth {
  double across, inPlanes;
};
Depth GetDepth(const Corners& a, const Corners& b);
Depth GetDepth(const WideOutline& a, const WideOutline& b);

double GetDistance(const Corners& a, const Corners& b);

}  // namespace Checks
