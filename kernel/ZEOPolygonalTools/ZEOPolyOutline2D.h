#pragma once

#include <array>
#include <vector>

#include "ZEOMathematics/ZEOMathPoint2D.h"
#include "ZEOSysTS/ZEOExport.h"

// A region of a plane, to be cut into triangles.
struct ZEOPolyOutline2D {
  // The region lies on the left of its border; other bars divide it, and count for nothing outside.
  struct Bar {
    int from, to;
    bool isBorder;
  };

  std::vector<ZEOMathPoint2D> places;  // From 0; all become corners when they lie in the region.
  std::vector<Bar> bars;
};

// Counter-clockwise triangles of places. No when bars cross, two places coincide, a bar runs through a place, or the
// border does not enclose the region.
ZEO_KERNEL_API bool ZEOPolyTriangulateOutline(const ZEOPolyOutline2D& outline,
                                              std::vector<std::array<int, 3>>& triangles);
