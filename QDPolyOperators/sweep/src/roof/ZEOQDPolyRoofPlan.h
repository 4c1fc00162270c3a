#pragma once

#include <array>
#include <optional>
#include <vector>

#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOQDPolyRoofOutline.h"

// Triangles of places, counter-clockwise, that find each other by their sides.
struct ZEOQDPolyRoofTriangles {
  using Triangle = std::array<int, 3>;

  // After a triangle was added or changed.
  void Link(int triangle) {
    const auto& [a, b, c] = all[triangle];
    at.Set(a, b, triangle + 1);
    at.Set(b, c, triangle + 1);
    at.Set(c, a, triangle + 1);
  }
  // That on the left of the way from one place to the other; -1 when there is none.
  int Find(int from, int to) const { return at.Get(from, to) - 1; }

  std::vector<Triangle> all;
  ZEOMapOfIntIntToInt at;
};

// The roof between wires and their parallel, seen from above.
struct ZEOQDPolyRoofPlan {
  std::vector<ZEOMathPoint2D> places;  // those of the outline first
  std::vector<double> shares;          // of the way from the wires to the parallel, for each place
  ZEOQDPolyRoofTriangles triangles;
  std::vector<int> slopes;  // the numbers of those on which the triangles lie, see ZEOQDPolyRoofSlopes
};

// None when the second wires are no parallel of the first ones.
std::optional<ZEOQDPolyRoofPlan> ZEOQDPolyDrawRoof(const ZEOQDPolyRoofOutline& outline);
