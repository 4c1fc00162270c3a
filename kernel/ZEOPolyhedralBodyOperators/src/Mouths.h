#pragma once

#include <array>
#include <functional>
#include <span>
#include <vector>

#include "ZEOMathematics/ZEOMathPoint.h"

class ZEOBoxTree;

// A surface that closes an opening as the surface around it would continue: a hole, a door that reaches down to the
// floor, or the slit around a pin. Surfaces face away from matter, and mouths face the same way.
struct Mouth {
  std::vector<std::array<ZEOMathPoint, 3>> triangles;
  bool isInSheet = false;       // beside a sheet without thickness: may face either way
  bool isWide = false;          // at least as wide as the ball at all ends of surfaces
  bool isAroundCorner = false;  // a hood, as below the lid of a box
  // The border of a mouth that isn't flat; empty for a flat one. The width is measured from the border alone: surfaces
  // behind the mouth may be near it everywhere, as a wall is below its eaves, and close nothing.
  std::vector<std::array<ZEOMathPoint, 2>> rim;
  bool isInside = false;  // away from everything that the ball reaches, as in a room that other mouths close
};

// What a ball reaches from outside.
struct Outside {
  std::function<bool(const ZEOMathPoint&)> isReached;
  // By surface: whether it has a corner that the ball reaches, or one not far behind an opening.
  std::vector<char> surfaces;
};

// Returns the mouths of all openings that aren't much wider than a ball of this radius. The surfaces have to be in the
// order of their tree.
std::vector<Mouth> FindMouths(std::span<const std::array<ZEOMathPoint, 3>> surfaces, const ZEOBoxTree& tree,
                              double radius, double resolution, const Outside& outside);
