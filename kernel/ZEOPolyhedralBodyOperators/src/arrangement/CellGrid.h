#pragma once

#include <array>
#include <span>
#include <vector>

#include "Parallel.h"
#include "ZEOMathematics/ZEOMathBox.h"

// Sorts out, in a few instructions each, the triangles that are far from all others that they could meet. No tree is
// needed over whole bodies then.
namespace Arrangement {

// Triangles {a, b, c}, bars {a, b, -1} and points {a, -1, -1}. Those of one group don't meet each other.
struct GroupedElements {
  std::span<const ZEOMathPoint> position;
  std::span<const std::array<int, 3>> corner;
  int group = 0;                 // of all of them, from 0
  std::span<const int> groupOf;  // or of each one; below 0 it may meet all others
};

// Of each list the elements, in order, that may come nearer than twice the margin to one of another group, somewhere
// inside the box.
std::vector<RawVector<int>> SelectNearOthers(std::span<const GroupedElements> lists, const ZEOMathBox& box,
                                             double margin);

// Empty when there are no points.
ZEOMathBox GetBox(std::span<const ZEOMathPoint> points);

}  // namespace Arrangement
