/*
 * Checks how two triangles meet, and whether a triangle meets a box. For pairs of triangles, the
 * intersector reports the kind of meeting and a list of points, each with the feature it has on
 * either triangle. GetPoints turns this list into short names, which are compared with a table.
 * The cases run as they are, slanted and with the triangles swapped. A further test checks that
 * two neighbours get the same answer on their common bar.
 */
#include "ZEOPolyhedralMathematics/ZEOPolyTriangleIntersector.h"

#include <gmock/gmock.h>

#include <string>
#include <vector>

#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOPolyhedralMathematics/ZEOPolyTriangleBoxIntersector2.h"

namespace {

using testing::UnorderedElementsAreArray;

const ZEOPolyExactArithmetic Arithmetic(2);

// "v0e1": the point is vertex 0 of the first triangle and lies on edge 1 of the second; "i" is the interior.
std::vector<std::string> GetPoints(const ZEOPolyTriangleIntersector& intersector) {
  std::vector<std::string> points;
  for (int point = 1; point <= intersector.GetNbPoints(); ++point) {
    std::string text;
    for (int triangle = 1; triangle <= 2; ++triangle) {
      int index = -1;
      // Features are 1 for a vertex, 2 for an edge and 3 for the interior. Points and triangles
      // count from 1, but vertices and edges from 0.
      const int feature = intersector.GetFeature(point, triangle, index);
      text += feature == 3 ? "i" : (feature == 1 ? "v" : "e") + std::to_string(index);
    }
    points.push_back(text);
  }
  return points;
}

TEST(ZEOPolyTriangleIntersector, NamesTheFeaturesOfEveryMeeting) {
  // Edge k runs from vertex k to the next one: edge 0 is on the x axis, edge 1 is the slanted one,
  // and edge 2 is on the y axis.
  const ZEOMathPoint flat[3] = {{0, 0, 0}, {4, 0, 0}, {0, 4, 0}};
  struct Case {
    const char* name;
    ZEOMathPoint second[3];
    // 0 if they don't meet, 1 for a single point, 2 for a common stretch and 3 for a common area.
    // This isn't the number of points: the star gives 3 but has six.
    int result;
    std::vector<std::string> points;
  };
  // In "out over an edge", edge 0 of the second triangle pierces the first one at (1, 1, 0), which
  // is "ie0". Its edge 2 meets the plane at (1, -4, 0), outside, so the stretch already ends at
  // (1, 0, 0) on edge 0 of the first: "e0i". Triangles without area give 0 even where they pierce
  // the other one.
  const Case cases[] = {
      {"above", {{0, 0, 1}, {4, 0, 1}, {0, 4, 2}}, 0, {}},
      {"plane crossed beside it", {{5, 5, -1}, {6, 5, 1}, {5, 6, 1}}, 0, {}},
      {"through the interior", {{1, 1, -1}, {1, 1, 1}, {2, 1, 1}}, 2, {"ie0", "ie2"}},
      {"out over an edge", {{1, 1, -1}, {1, 1, 1}, {1, -9, 1}}, 2, {"ie0", "e0i"}},
      {"out over a vertex", {{1, 1, -1}, {1, 1, 1}, {-9, -9, 1}}, 2, {"ie0", "v0i"}},
      {"along an edge, longer", {{-1, 0, 0}, {5, 0, 0}, {0, 0, 3}}, 2, {"v0e0", "v1e0"}},
      {"along an edge, shorter", {{1, 0, 0}, {2, 0, 0}, {0, 0, 3}}, 2, {"e0v0", "e0v1"}},
      {"common edge", {{0, 0, 0}, {0, 4, 0}, {0, 0, 3}}, 2, {"v0v0", "v2v1"}},
      {"common vertex", {{4, 0, 0}, {5, 0, 2}, {5, 1, 2}}, 1, {"v1v0"}},
      {"vertex on the interior", {{1, 1, 0}, {1, 1, 1}, {2, 1, 1}}, 1, {"iv0"}},
      {"vertex on an edge", {{0, 0, 5}, {2, 2, 0}, {0, 1, 5}}, 1, {"e1v1"}},
      {"edge over edge", {{2, -1, -1}, {2, 1, 1}, {2, -9, 1}}, 1, {"e0e0"}},
      {"in its plane, apart", {{5, 5, 0}, {6, 5, 0}, {5, 6, 0}}, 0, {}},
      {"in its plane, at a vertex", {{4, 0, 0}, {6, 0, 0}, {5, 1, 0}}, 1, {"v1v0"}},
      {"in its plane, beside an edge", {{1, 0, 0}, {9, 0, 0}, {2, -3, 0}}, 2, {"e0v0", "v1e0"}},
      {"in its plane, inside", {{1, 1, 0}, {2, 1, 0}, {1, 2, 0}}, 3, {"iv0", "iv1", "iv2"}},
      {"equal", {{0, 4, 0}, {4, 0, 0}, {0, 0, 0}}, 3, {"v0v2", "v1v1", "v2v0"}},
      {"a star", {{3, 3, 0}, {-1, 3, 0}, {3, -1, 0}}, 3, {"e0e1", "e2e1", "e0e2", "e2e0", "e1e2", "e1e0"}},
      {"no area", {{1, 1, -1}, {1, 1, 0}, {1, 1, 1}}, 0, {}},
      {"no area, in its plane", {{1, 1, 0}, {2, 2, 0}, {3, 3, 0}}, 0, {}},
  };
  // The same triangles are also tried slanted: nothing lies along the axes, and all coordinates stay exact.
  const auto slant = [](const ZEOMathPoint& p) {
    // The determinant is 31, so the map can be inverted and the triangles keep their features and
    // their result.
    return ZEOMathPoint(p.GetX() + 2 * p.GetY() + p.GetZ(), p.GetY() - 3 * p.GetX() + 5 * p.GetZ(),
                        p.GetX() - p.GetY() + 2 * p.GetZ());
  };
  // One intersector does all the runs, so points left over from an earlier run would show up in
  // the next one.
  ZEOPolyTriangleIntersector intersector(Arithmetic);
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    EXPECT_EQ(intersector.Run(flat, c.second), c.result);
    EXPECT_THAT(GetPoints(intersector), UnorderedElementsAreArray(c.points));

    const ZEOMathPoint first[3] = {slant(flat[0]), slant(flat[1]), slant(flat[2])};
    const ZEOMathPoint second[3] = {slant(c.second[0]), slant(c.second[1]), slant(c.second[2])};
    EXPECT_EQ(intersector.Run(first, second), c.result);
    EXPECT_THAT(GetPoints(intersector), UnorderedElementsAreArray(c.points));
    // Swapping the triangles also swaps the halves of the names, so only the number of points is
    // compared.
    intersector.Run(second, first);
    EXPECT_EQ(intersector.GetNbPoints(), static_cast<int>(c.points.size()));
  }
}

// Intersection curves only connect if both triangles at a bar find the crossing on that bar, however flat it is.
TEST(ZEOPolyTriangleIntersector, NeighboursAgreeOnTheirCommonBar) {
  const ZEOMathPoint a(0.1, 0.2, 0.3), b(0.7, 1.1, 0.4);
  // Both triangles have the bar as edge 0, but in opposite directions, as neighbours do.
  const ZEOMathPoint left[3] = {a, b, {-1.3, 0.9, 0.1}}, right[3] = {b, a, {1.7, 0.3, 0.2}};
  ZEOPolyTriangleIntersector intersector(Arithmetic);
  for (int k = 1; k < 1000; ++k) {
    const ZEOMathPoint near = 0.001 * k * a + (1.0 - 0.001 * k) * b;  // on the bar except for rounding
    // The first edge of the cutter goes through the bar except for rounding, so the tiniest
    // difference decides whether they meet. Either answer will do, as long as both sides give the
    // same one.
    const ZEOMathPoint cutter[3] = {near + ZEOMathVector(2, 1, -1e-9 * k), near - ZEOMathVector(2, 1, -1e-9 * k),
                                    near + ZEOMathVector(0, 0, 5)};
    int barsFound[2] = {0, 0};
    for (int side = 0; side < 2; ++side) {
      intersector.Run(side ? right : left, cutter);
      for (int point = 1; point <= intersector.GetNbPoints(); ++point) {
        int edge = 0, place = 0;
        const bool isOnBar = intersector.GetFeature(point, 1, edge) == 2 && edge == 0;
        // Keeps the feature on the cutter, so the sides must also agree whether the bar meets an
        // edge, a vertex or the interior. 0 means that no point was found on the bar.
        if (isOnBar) barsFound[side] = intersector.GetFeature(point, 2, place);
      }
    }
    EXPECT_EQ(barsFound[0], barsFound[1]) << k;
  }
}

TEST(ZEOPolyTriangleBoxIntersector2, FindsTheGapInEveryDirection) {
  const ZEOMathBox box(0, 2, 0, 2, 0, 2);
  struct Case {
    const char* name;
    ZEOMathPoint triangle[3];
    int meets;
  };
  // Touching counts as meeting. The corner (2, 2, 2) has the sum 6, so the plane x + y + z = 6
  // touches it and the one with 7 passes beside it. For the gap along an axis, the bounding boxes
  // overlap, but seen along z the nearest edge has x + y = 4.1, beyond the corner's 4.
  const Case cases[] = {
      {"inside", {{1, 1, 1}, {1.5, 1, 1}, {1, 1.5, 1}}, 1},
      {"around it", {{-9, -9, 1}, {9, -9, 1}, {0, 18, 1}}, 1},
      {"touches a side", {{2, 1, 1}, {3, 1, 1}, {3, 2, 1}}, 1},
      {"touches a corner", {{3, 1, 2}, {1, 3, 2}, {3, 3, 2}}, 1},
      {"plane beside a corner", {{7, 0, 0}, {0, 7, 0}, {0, 0, 7}}, 0},
      {"plane at a corner", {{6, 0, 0}, {0, 6, 0}, {0, 0, 6}}, 1},
      {"gap seen along an axis", {{3, 1.1, 0}, {1.1, 3, 1}, {3, 3, 2}}, 0},
      {"slanted segment beside a corner", {{3, 1.1, 0}, {1.1, 3, 2}, {1.1, 3, 2}}, 0},
      {"point", {{1, 1, 1}, {1, 1, 1}, {1, 1, 1}}, 1},
  };
  const ZEOPolyTriangleBoxIntersector2 intersector(Arithmetic);
  for (const Case& c : cases) EXPECT_EQ(intersector.Run(c.triangle, box), c.meets) << c.name;
  EXPECT_FALSE(intersector.Run(cases[0].triangle, ZEOMathBox()));
}

}  // namespace
