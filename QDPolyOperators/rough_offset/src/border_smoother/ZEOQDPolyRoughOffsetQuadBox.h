#pragma once

#include <array>
#include <vector>

#include "ZEOMathematics/ZEOMathPoint.h"

// A quad of the cutting surface: it stands above a piece of the input's border, or above one border vertex between two
// directions, and passes through the offset mesh.
class ZEO_OPERATORS_API ZEOQDPolyRoughOffsetQuadBox {
 public:
  using Triangle = std::array<ZEOMathPoint, 3>;

  // One end: a point of the border with its place along it, and the two corners above it.
  struct End {
    ZEOMathPoint onBorder, low, high;
    double along = 0;  // Length on the border from its first vertex.
  };

  ZEOQDPolyRoughOffsetQuadBox(const End& start, const End& end) : _Ends{start, end} {}

  const End& GetStart() const { return _Ends[0]; }
  const End& GetEnd() const { return _Ends[1]; }
  // Above one vertex of the border.
  bool IsVertexQuad() const { return _Ends[0].along == _Ends[1].along; }

  // Both turn the same way: from the start to the end, then up.
  std::array<Triangle, 2> GetTriangles() const;
  // What lies between the border and the quad.
  std::array<Triangle, 2> GetExtendedQuad() const;
  // Does it come nearer than the distance to the quad, or to what lies below it?
  bool IsSegmentNearQuad(const ZEOMathPoint& a, const ZEOMathPoint& b, double distance) const;

 private:
  End _Ends[2];
};
