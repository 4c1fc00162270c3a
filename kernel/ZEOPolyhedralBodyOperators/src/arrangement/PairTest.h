#pragma once

#include <array>
#include <vector>

#include "Band.h"

// Where two triangles, bars or points of the grid meet, by exact signs alone.
namespace Arrangement {

// A common point and where it lies on both elements: 0 to 2 at a corner, 3 to 5 on the bar from that corner on, 6
// inside.
struct CommonPoint {
  static constexpr int OnBar = 3, Inside = 6;

  PointName name;
  std::array<int, 2> where;
};

// What is common along one line: nothing, a point, or the stretch between two.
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
  // For a coplanar pair: the part of bar k of element e that lies on the other element.
  CommonLine bar[2][3];
};

// Vertices in one place must have one number; triangles must have an area. `plane` numbers the planes of both triangles
// in the names of points. Elements that share corners or a bar and nothing else don't meet.
CommonPart FindCommonPart(const std::vector<GridPoint>& place, const std::array<int, 3>& one,
                          const std::array<int, 3>& two, std::array<int, 2> plane);

}  // namespace Arrangement
