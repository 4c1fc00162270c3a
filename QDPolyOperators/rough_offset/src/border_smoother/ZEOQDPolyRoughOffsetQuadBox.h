#pragma once

#include <array>

#include "ZEOMathematics/ZEOMathPoint.h"

// A quad of the cutting surface: it stands above a piece of the input's border, or above one border vertex between two
// directions, and passes through the offset mesh.
class ZEOQDPolyRoughOffsetQuadBox {
 public:
  // One end: two corners above a point of the border.
  struct End {
    ZEOMathPoint low, high;
    double along = 0;  // Of that point: the length on the border from its first vertex.
  };

  ZEOQDPolyRoughOffsetQuadBox(const End& start, const End& end) : _Ends{start, end} {}

  const End& GetStart() const { return _Ends[0]; }
  const End& GetEnd() const { return _Ends[1]; }

  // Both turn the same way: from the start to the end, then up.
  std::array<std::array<ZEOMathPoint, 3>, 2> GetTriangles() const {
    const auto& [start, end] = _Ends;
    return {{{start.low, end.low, end.high}, {start.low, end.high, start.high}}};
  }

 private:
  End _Ends[2];
};
