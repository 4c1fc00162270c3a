#pragma once

#include <span>

#include "Outlines.h"

namespace Arrangement {

// All places within the radius of a box that stands as its triangles do: a close bound for a wall that stands at an
// angle, and for a bundle of them.
struct Slab {
  ZEOMathPoint corner;
  ZEOMathVector edge[3];  // the first two along the wall
  double radius;

  static Slab Around(const Checks::Corners& corners, double radius);
  static Slab Around(std::span<const Slab> slabs);

  ZEOMathVector GetNormal() const { return edge[0] ^ edge[1]; }
  // Looks only along both normals.
  bool IsApartFrom(const Slab& other) const;

 private:
  bool IsApartAlong(const ZEOMathVector& direction, const Slab& other) const;
};

}  // namespace Arrangement
