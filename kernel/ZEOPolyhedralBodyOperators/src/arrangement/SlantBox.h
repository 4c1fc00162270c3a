#pragma once

#include <span>

#include "GridGeometry.h"
#include "Outlines.h"

namespace Arrangement {

// A box in directions of its own: a close bound for a needle or a wall that stands at an angle, and for a bundle of
// them.
struct SlantBox {
  Real3 middle;
  std::array<Real3, 3> axis;   // units, square to each other: along the longest bar, in the plane, out of it
  std::array<double, 3> half;  // how far it reaches along them

  // Of a point, bar or triangle.
  static SlantBox Around(const Checks::Corners& corners, double margin);
  static SlantBox Around(std::span<const SlantBox> boxes);

  // Looks along the axes of both boxes, and square to both long ones. So now and then it misses a yes.
  bool IsApartFrom(const SlantBox& other) const;
};

}  // namespace Arrangement
