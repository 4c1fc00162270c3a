#pragma once

#include <array>
#include <functional>
#include <span>
#include <vector>

#include "ZEOMathematics/ZEOMathPoint.h"

class ZEOBoxTree;

// What closes an opening, flush with the surface around it: a hole, a door that reaches down to the floor, or the slit
// around a pin. Surfaces point away from matter, and mouths as they do.
struct Mouth {
  std::vector<std::array<ZEOMathPoint, 3>> triangles;
  bool isInSheet = false;       // which may face either way
  bool isWide = false;          // The ball passes beside all surfaces.
  bool isAroundCorner = false;  // as below the lid of a box
  // Of one that isn't flat. Surfaces behind it may be near all over, as a wall is below its eaves, and close nothing.
  std::vector<std::array<ZEOMathPoint, 2>> rim;
};

// Where a ball gets from outside.
struct Outside {
  std::function<bool(const ZEOMathPoint&)> isReached;
  std::vector<char> surfaces;  // those with a corner there, or not far behind an opening
};

// Leaves out openings much wider than a ball of the radius. The surfaces stand in the order of their tree.
std::vector<Mouth> FindMouths(std::span<const std::array<ZEOMathPoint, 3>> surfaces, const ZEOBoxTree& tree,
                              double radius, double resolution, const Outside& outside);
