#pragma once

#include <array>

#include "ZEOMathematics/ZEOMathPoint.h"

// A quad of the cutting surface, which passes through the offset mesh. It stands on a piece of the input's border, or
// on a single border vertex, between two directions.
class ZEOQDPolyRoughOffsetQuadBox {
 public:
  // One end of the quad: two corners above a point of the border.
  struct End {
    ZEOMathPoint low, high;
    double along = 0;  // position of that point: length on the border from its first vertex
  };

  ZEOQDPolyRoughOffsetQuadBox(const End& start, const End& end) : _Ends{start, end} {}

  const End& GetStart() const { return _Ends[0]; }
  const End& GetEnd() const { return _Ends[1]; }

  // Both triangles have the same orientation: from the start to the end, then up.
  std::array<std::array<ZEOMathPoint, 3>, 2> GetTriangles() const {
    const auto& [start, end] = _Ends;
    return {{{start.low, end.low, end.high}, {start.low, end.high, start.high}}};
  }

 private:
  End _Ends[2];
};
