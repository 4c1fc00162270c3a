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

// An element, and a triangle that was extended into its neighbours.
using Corners = Outline<3>;
using WideOutline = Outline<6>;

// Returns whether there is a direction along which the outlines are farther apart than `limit`. If that is negative:
// along which they overlap by less. Quick, but now and then it misses the direction.
bool AreApart(const Corners& a, const Corners& b, double limit);

// The penetration depth: the least overlap along directions out of the planes of the outlines, and along directions in
// these planes. The smaller one is the shortest distance that separates them. If it is negative, they are apart.
struct Depth {
  double across, inPlanes;
};
Depth GetDepth(const Corners& a, const Corners& b);
Depth GetDepth(const WideOutline& a, const WideOutline& b);

double GetDistance(const Corners& a, const Corners& b);

}  // namespace Checks
