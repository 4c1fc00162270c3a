#pragma once

#include <array>
#include <vector>

#include "support/Triangles.h"

namespace support {

// Makes vertical walls along a line in the plan, from one height to another, with one face for each part of the line.
inline Triangles MakeWalls(const std::vector<std::array<double, 2>>& line, double low, double high) {
  Triangles walls;
  for (const auto& [x, y] : line) {
    for (const double z : {low, high}) walls.AddPoint({x, y, z});
  }
  const int nbPoints = static_cast<int>(walls.points.size());
  for (int i = 0; i + 2 < nbPoints; i += 2) walls.AddQuad(i, i + 2, i + 3, i + 1, i);
  return walls;
}

}  // namespace support
