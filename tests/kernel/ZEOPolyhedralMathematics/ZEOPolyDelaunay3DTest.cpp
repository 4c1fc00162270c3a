/*
 * Checks that the cells of a Delaunay triangulation are linked both ways, have positive volume,
 * fill the space between the points and have no point inside their spheres. All points are added
 * first, and then again one by one, which must give the same vertices. GetSphere computes the
 * sphere through a cell's corners independently of the triangulation.
 */
#include "ZEOPolyhedralMathematics/ZEOPolyDelaunay3D.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "ZEOMathematics/ZEOMathBox.h"

namespace {

struct Sphere {
  ZEOMathPoint centre;
  double squareRadius;
};
// For vectors, * is the scalar and ^ the cross product. Corners at the origin and at 1 on each
// axis give way = (0.5, 0.5, 0.5) and a square radius of 0.75. The corners must not lie in a
// plane, as the volume is a divisor.
Sphere GetSphere(const std::array<ZEOMathPoint, 4>& corners) {
  const ZEOMathVector a = corners[1] - corners[0], b = corners[2] - corners[0], c = corners[3] - corners[0];
  const ZEOMathVector way = 0.5 / (a * (b ^ c)) * ((a * a) * (b ^ c) + (b * b) * (c ^ a) + (c * c) * (a ^ b));
  return {corners[0] + way, way * way};
}

}  // namespace

// Random points, and a grid, where every sphere passes through eight points.
TEST(ZEOPolyDelaunay3D, SpheresOfCellsAreEmpty) {
  std::mt19937 random(1);
  std::uniform_real_distribution<double> coordinate(0, 6);
  std::vector<ZEOMathPoint> loose, grid;
  for (int i = 0; i < 343; ++i) {
    loose.emplace_back(coordinate(random), coordinate(random), coordinate(random));
    grid.emplace_back(i % 7, i / 7 % 7, i / 49);
  }
  for (const std::vector<ZEOMathPoint>& points : {loose, grid}) {
    ZEOPolyDelaunay3D triangulation(ZEOMathBox({0, 0, 0}, {6, 6, 6}));
    const std::vector<int> vertices = triangulation.AddPoints(points);
    for (std::size_t k = 0; k < points.size(); ++k) EXPECT_EQ(triangulation.AddPoint(points[k]), vertices[k]);
    double volume = 0, wholeVolume = 0;
    const auto& cells = triangulation.GetCells();
    for (int number = 1; number < std::ssize(cells); ++number) {
      const ZEOPolyDelaunay3D::Cell& cell = cells[number];
      // Numbers of cells and vertices start at 1. A first vertex of 0 marks an entry that is no
      // cell, and a neighbour of 0 means that there is none.
      if (cell.vertex[0] == 0) continue;
      for (const int next : cell.neighbour) {
        EXPECT_TRUE(next == 0 || std::ranges::count(cells[next].neighbour, number) == 1);
      }
      std::array<ZEOMathPoint, 4> corners;
      std::ranges::transform(cell.vertex, corners.begin(), [&](int v) { return triangulation.GetPosition(v); });
      const double size = (corners[0] - corners[3]) * ((corners[1] - corners[3]) ^ (corners[2] - corners[3])) / 6;
      EXPECT_GT(size, 0);
      wholeVolume += size;
      // Cells at the vertices 1 to 4 count only for wholeVolume; the others must fill just the
      // hull of the points.
      if (std::ranges::min(cell.vertex) <= 4) continue;
      volume += size;
      const Sphere sphere = GetSphere(corners);
      for (const ZEOMathPoint& point : points) {
        EXPECT_GE((point - sphere.centre) * (point - sphere.centre), sphere.squareRadius * (1 - 1e-6));
      }
    }
    EXPECT_GT(wholeVolume, volume);
    // The hull of the grid is the cube of 6 * 6 * 6 = 216. Loose points don't reach its corners,
    // hence the wide tolerance.
    EXPECT_NEAR(volume, 216, points == grid ? 1e-6 : 100);
  }
}
