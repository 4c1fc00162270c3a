#pragma once

#include <array>
#include <vector>

#include "ZEOMathematics/ZEOMathPoint2D.h"
#include "ZEOSysTS/ZEOExport.h"

// A region of a plane that will be triangulated.
struct ZEOPolyOutline2D {
  // The region lies on the left of border bars. Other bars divide it, and have no effect outside.
  struct Bar {
    int from, to;
    bool isBorder;
  };

  std::vector<ZEOMathPoint2D> places;  // numbered from 0; all that lie in the region become corners
  std::vector<Bar> bars;
};

// Returns counter-clockwise triangles of places. Fails if bars cross, two places coincide, a bar passes through a
// place, or the border doesn't enclose the region.
ZEO_KERNEL_API bool ZEOPolyTriangulateOutline(const ZEOPolyOutline2D& outline,
                                              std::vector<std::array<int, 3>>& triangles);
