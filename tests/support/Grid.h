#pragma once

#include <array>
#include <functional>
#include <random>
#include <vector>

#include "support/Triangles.h"

namespace support {

// Unit cubes with labels, and walls where labels differ: shells that meet in every way.
class Grid {
 public:
  static constexpr int Size = 5;
  using Cell = std::array<int, 3>;  // Its lowest corner.

  // The cells from 1 to Size get these labels, those around them 0.
  explicit Grid(const std::function<int(Cell)>& getLabel);

  // The walls point to the higher label, and fall into faces at random.
  Triangles MakeWalls(std::mt19937& random) const;
  // Of the regions between the walls, in ascending order, without the one around the grid.
  std::vector<double> GetVolumes() const;

 private:
  static std::vector<Cell> GetCells();
  static bool IsInGrid(Cell cell, int margin);
  int GetLabel(Cell cell) const { return _labels[cell[0]][cell[1]][cell[2]]; }

  int _labels[Size + 2][Size + 2][Size + 2] = {};
};

}  // namespace support
