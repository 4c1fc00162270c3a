/*
 * Cuts tiles out of small square meshes, passes them through the filler and checks by area which
 * gaps it closes, depending on their width, their shape and what stands in them.
 */
#include "rough_offset/src/ZEOQDPolyRoughOffsetBorderFiller.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "kernel/ZEOPolyhedralObjects/Meshes.h"

using support::MakeSquare;
using support::Triangles;

namespace {

// Makes a square of 3 x 3 without the tile whose low corner is given.
Triangles MakeSquareWithoutTile(double x, double y) {
  Triangles square = MakeSquare(3, 3);
  const ZEOMathPoint middle(x + 0.5, y + 0.5, 0);
  std::erase_if(square.corners, [&](const std::array<int, 3>& corner) {
    // A tile's corners lie 0.71 from its middle and the next points 1.58, so only the tile's own
    // triangles have all corners within 1.
    return std::ranges::all_of(corner, [&](int p) { return square.points[p].DistanceTo(middle) < 1; });
  });
  square.groups.resize(square.corners.size());
  return square;
}

// Makes a wall that stands across the tile with the low corner (1, 0).
Triangles MakeWall() { return MakeSquare(0.4).Turn({1, 0, 0}, 1.5).Move(1.2, 0.45, -0.2); }

TEST(BorderFiller, FillsNotchesUpToASize) {
  // A tile has the area 1. The limit of 0.9 is less than the width of the notch, which therefore
  // stays open at 8. At the corner, only the triangle between the three remaining points is
  // filled: 8 + 0.5. The wall measures 0.4 * 0.4 = 0.16 and keeps the notch open, hence 8.16.
  const struct {
    const char* name;
    Triangles input;
    double maxDistance;
    double area;
  } cases[] = {
      {"no notch", MakeSquare(3, 3), 2, 9},
      {"notch", MakeSquareWithoutTile(1, 0), 2, 9},
      {"wide notch", MakeSquareWithoutTile(1, 0), 0.9, 8},
      {"hole", MakeSquareWithoutTile(1, 1), 2, 9},
      {"corner", MakeSquareWithoutTile(0, 0), 2, 8.5},
      {"something stands in the notch", MakeSquareWithoutTile(1, 0).Append(MakeWall()), 2, 8.16},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const ZEOTolerance tolerance;
    ZEOQDPolyRoughOffsetBorderFiller filler(tolerance);
    filler.SetMaxDistance(c.maxDistance);
    ZEORef<ZEOIPolyMesh> filled;
    ASSERT_EQ(filler.AddTrianglesOnBorder(*MakeMesh(c.input), filled), S_OK);
    EXPECT_NEAR(GetTriangles(*filled).GetArea(), c.area, 1e-9);
  }
}

// The strip is folded along x = 2, and lacks the tiles beside the fold.
TEST(BorderFiller, PutsAPointIntoFoldedNotches) {
  Triangles strip = MakeSquare(4, 4);
  std::erase_if(strip.corners, [&](const std::array<int, 3>& corner) {
    return std::ranges::all_of(corner, [&](int p) {
      const ZEOMathPoint& point = strip.points[p];
      return point.GetY() <= 1 && point.GetX() >= 1 && point.GetX() <= 3;
    });
  });
  strip.groups.resize(strip.corners.size());
  // Folding must wait until the tiles are gone, because they are chosen by their flat x.
  // Afterwards no x exceeds 2, and the tile beyond x = 3 would be chosen, too.
  for (ZEOMathPoint& point : strip.points) {
    if (point.GetX() > 2) point = {2, point.GetY(), point.GetX() - 2};
  }
  const ZEOTolerance tolerance;
  ZEORef<ZEOIPolyMesh> filled;
  ASSERT_EQ(ZEOQDPolyRoughOffsetBorderFiller(tolerance).AddTrianglesOnBorder(*MakeMesh(strip), filled), S_OK);
  const Triangles result = GetTriangles(*filled);
  EXPECT_GT(result.points.size(), strip.points.size());
  EXPECT_GT(result.GetArea(), strip.GetArea());
}

}  // namespace
