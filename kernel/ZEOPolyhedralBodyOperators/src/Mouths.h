#pragma once

#include <array>
#include <functional>
#include <span>
#include <vector>

#include "ZEOMathematics/ZEOMathPoint.h"

class ZEOBoxTree;

// What closes openings beside flat surfaces, flush with them: a hole, a door that reaches down to the floor, or the
// slit around a pin. Where the surface around an opening has ridges, its mouth has them, too, as at a door in a round
// tower, or under the lid of a box. The surfaces point away from matter, and mouths as they do. Openings much wider
// than a ball of the radius are left out. The surfaces stand in the order of their tree. Ridges count where the ball
// gets near them from outside.
struct Mouth {
  std::vector<std::array<ZEOMathPoint, 3>> triangles;
  bool isInSheet;       // which may face either way
  bool isWide;          // The ball passes beside all surfaces.
  bool isAroundCorner;  // It has a sharp ridge.
  // Of one with ridges. Surfaces behind it may be near all over, as a wall is below its eaves, and close nothing.
  std::vector<std::array<ZEOMathPoint, 2>> rim;
};
std::vector<Mouth> FindMouths(std::span<const std::array<ZEOMathPoint, 3>> surfaces, const ZEOBoxTree& tree,
                              double radius, double resolution,
                              const std::function<bool(const ZEOMathPoint&)>& isReached);
