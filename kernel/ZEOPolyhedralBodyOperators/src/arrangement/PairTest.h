#pragma once

#include <array>
#include <vector>

#include "Band.h"

// Finds where two triangles, bars or points of the grid meet, using exact signs only.
namespace Arrangement {

// A common point, and where it lies on both elements: 0 to 2 is a corner, 3 to 5 the bar that starts at that corner, 6
// the inside.
struct CommonPoint {
  static constexpr int OnBar = 3, Inside = 6;

  PointName name;
  std::array<int, 2> where;
};

// What two elements have in common along a line: nothing, a point, or the stretch between two points.
struct CommonLine {
  int nbPoints = 0;
  CommonPoint point[2];

  void Add(const CommonPoint& added) {
    for (int i = 0; i < nbPoints; ++i)
      if (point[i].name == added.name) return;
    if (nbPoints < 2) point[nbPoints++] = added;
  }
};

struct CommonPart {
  enum Kind { None, Crossing, Coplanar } kind = None;
  CommonLine crossing;
  // If the elements are coplanar: `bar[e][k]` is the part of bar k of element e that lies on the other element.
  CommonLine bar[2][3];
};

// Finds what two elements have in common. Vertices that coincide must have the same number, and triangles must have an
// area. `plane` has the numbers of the elements' planes, for the names of points. Elements that only share corners or a
// bar don't meet.
CommonPart FindCommonPart(const std::vector<GridPoint>& place, const std::array<int, 3>& one,
                          const std::array<int, 3>& two, std::array<int, 2> plane);

}  // namespace Arrangement
