#pragma once

#include <array>
#include <functional>
#include <random>
#include <vector>

#include "support/Triangles.h"

namespace support {

// Unit cubes with labels, and walls between different labels. This gives shells that meet in every possible way.
class Grid {
 public:
  static constexpr int Size = 5;
  using Cell = std::array<int, 3>;  // its lowest corner

  // The cells from 1 to Size get these labels, those around them get 0.
  explicit Grid(const std::function<int(Cell)>& getLabel);

  // The walls face the higher label, and are divided into faces at random.
  Triangles MakeWalls(std::mt19937& random) const;
  // Returns the volumes of the regions between the walls, in ascending order, without the region around the grid.
  std::vector<double> GetVolumes() const;

 private:
  static std::vector<Cell> GetCells();
  static bool IsInGrid(Cell cell, int margin);
  int GetLabel(Cell cell) const { return _labels[cell[0]][cell[1]][cell[2]]; }

  int _labels[Size + 2][Size + 2][Size + 2] = {};
};

}  // namespace support
