#pragma once

#include <array>
#include <span>
#include <vector>

#include "Parallel.h"
#include "ZEOMathematics/ZEOMathBox.h"

// Sorts out triangles that are far from all others that they could meet, in a few instructions each. So no tree over
// whole bodies is needed.
namespace Arrangement {

// Triangles {a, b, c}, bars {a, b, -1} and points {a, -1, -1}. Elements of one group don't meet each other.
struct GroupedElements {
  std::span<const ZEOMathPoint> position;
  std::span<const std::array<int, 3>> corner;
  int group = 0;                 // of all elements, from 0
  std::span<const int> groupOf;  // or by element; one with a group below 0 may meet all others
};

// Returns, by list and in order, the elements that may be nearer than twice the margin to an element of another group,
// somewhere inside the box.
std::vector<RawVector<int>> SelectNearOthers(std::span<const GroupedElements> lists, const ZEOMathBox& box,
                                             double margin);

// Returns an empty box if there are no points.
ZEOMathBox GetBox(std::span<const ZEOMathPoint> points);

}  // namespace Arrangement
