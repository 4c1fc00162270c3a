#pragma once

#include <array>
#include <optional>
#include <vector>

#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOQDPolyRoofOutline.h"

// Counter-clockwise triangles, which can be found by their sides.
struct ZEOQDPolyRoofTriangles {
  using Triangle = std::array<int, 3>;

  // Must be called after a triangle was added or changed.
  void Link(int triangle) {
    const auto& [a, b, c] = all[triangle];
    at.Set(a, b, triangle + 1);
    at.Set(b, c, triangle + 1);
    at.Set(c, a, triangle + 1);
  }
  // Returns the triangle to the left of the side between these points, or -1 if there is none.
  int Find(int from, int to) const { return at.Get(from, to) - 1; }

  std::vector<Triangle> all;
  ZEOMapOfIntIntToInt at;
};

// The roof between wires and their parallel, seen from above.
struct ZEOQDPolyRoofPlan {
  std::vector<ZEOMathPoint2D> places;  // points of the outline first
  std::vector<double> shares;          // by point: how far it lies from the wires (0) to the parallel (1)
  ZEOQDPolyRoofTriangles triangles;
  std::vector<int> slopes;  // by triangle: the number of its slope, see ZEOQDPolyRoofSlopes
};

// Returns nothing if the outline's parallel isn't parallel to its wires.
std::optional<ZEOQDPolyRoofPlan> ZEOQDPolyDrawRoof(const ZEOQDPolyRoofOutline& outline);
