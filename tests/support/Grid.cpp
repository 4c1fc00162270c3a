/*
 * Labels the cells of a small grid, builds a wall wherever two neighbours differ, and computes
 * independently which volumes these walls enclose. The outer layer keeps label 0, so walls close
 * around labelled cells at the rim. GetVolumes doesn't look at the walls: it fills regions of
 * equal labels across common sides, so its result can check what is made from them.
 */
#include "support/Grid.h"

#include <algorithm>
#include <map>
#include <set>

namespace support {

Grid::Grid(const std::function<int(Cell)>& getLabel) {
  for (const Cell& cell : GetCells()) {
    if (IsInGrid(cell, 0)) _labels[cell[0]][cell[1]][cell[2]] = getLabel(cell);
  }
}

// Includes one layer around the grid.
std::vector<Grid::Cell> Grid::GetCells() {
  constexpr int Width = Size + 2;
  std::vector<Cell> cells;
  // Takes the digits of k in base 7: k = 51 gives the cell 1 0 2.
  for (int k = 0; k < Width * Width * Width; ++k) cells.push_back({k / Width / Width, k / Width % Width, k % Width});
  return cells;
}

bool Grid::IsInGrid(Cell cell, int margin) {
  return std::all_of(cell.begin(), cell.end(), [&](int at) { return at >= 1 - margin && at <= Size + margin; });
}

Triangles Grid::MakeWalls(std::mt19937& random) const {
  Triangles walls;
  std::map<Cell, int> points;
  const auto getPoint = [&](Cell at, int axis, int u, int v) {
    // `at` is a copy, moved along the two axes of the wall. Equal corners find the same point, so
    // walls share it.
    at[(axis + 1) % 3] += u;
    at[(axis + 2) % 3] += v;
    const auto [found, isNew] = points.emplace(at, 0);
    if (isNew) found->second = walls.AddPoint(ZEOMathPoint(at[0], at[1], at[2]));
    return found->second;
  };
  for (int axis = 0; axis < 3; ++axis) {
    for (const Cell& cell : GetCells()) {
      Cell next = cell;
      if (++next[axis] > Size + 1 || GetLabel(cell) == GetLabel(next)) continue;
      int corners[] = {getPoint(next, axis, 0, 0), getPoint(next, axis, 1, 0), getPoint(next, axis, 1, 1),
                       getPoint(next, axis, 0, 1)};
      // The corners turn around the positive axis; the swap reverses them if the higher label lies
      // behind.
      if (GetLabel(cell) > GetLabel(next)) std::swap(corners[1], corners[3]);
      walls.AddQuad(corners[0], corners[1], corners[2], corners[3], random() % 4);
    }
  }
  return walls;
}

std::vector<double> Grid::GetVolumes() const {
  std::vector<double> volumes;
  std::set<Cell> seen;
  for (const Cell& first : GetCells()) {
    if (!seen.insert(first).second) continue;
    std::vector<Cell> region = {first};
    // The region grows during the loop, hence the index instead of iterators.
    for (std::size_t i = 0; i < region.size(); ++i) {
      for (int side = 0; side < 6; ++side) {
        Cell next = region[i];
        next[side / 2] += side % 2 ? 1 : -1;
        if (IsInGrid(next, 1) && GetLabel(next) == GetLabel(first) && seen.insert(next).second) region.push_back(next);
      }
    }
    volumes.push_back(static_cast<double>(region.size()));
  }
  // This has to come before the sort, while the region of cell 0 0 0 is still in front.
  volumes.erase(volumes.begin());  // the first cell lies outside
  std::sort(volumes.begin(), volumes.end());
  return volumes;
}

}  // namespace support
