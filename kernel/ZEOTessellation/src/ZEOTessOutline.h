#pragma once

#include <array>
#include <vector>

#include "ZEOMathematics/ZEOMathPoint2D.h"

// A region of a plane, to be cut into triangles.
struct ZEOTessOutline {
  // The region lies on the left of its border; other bars lie in it.
  struct Bar {
    int from, to;
    bool isBorder;
  };

  std::vector<ZEOMathPoint2D> places;  // From 0; all become corners when they lie in the region.
  std::vector<Bar> bars;
};

// Counter-clockwise triangles of places. No when bars cross, two places coincide, a bar runs through a place, or the
// border does not enclose the region.
bool ZEOTessTriangulate(const ZEOTessOutline& outline, std::vector<std::array<int, 3>>& triangles);
