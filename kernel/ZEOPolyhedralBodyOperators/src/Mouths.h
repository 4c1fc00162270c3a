#pragma once

#include <array>
#include <span>
#include <vector>

#include "ZEOMathematics/ZEOMathPoint.h"

// What closes openings beside flat surfaces, flush with them: a hole, a door that reaches down to the floor, or the
// slit around a pin. The surfaces point away from matter, and mouths as they do. Only openings are looked at in which,
// beside the surface, a ball of the radius touches something.
struct Mouth {
  std::vector<std::array<ZEOMathPoint, 3>> triangles;
  bool isInSheet;  // which may face either way
};
std::vector<Mouth> FindMouths(std::span<const std::array<ZEOMathPoint, 3>> surfaces, double radius, double resolution);
