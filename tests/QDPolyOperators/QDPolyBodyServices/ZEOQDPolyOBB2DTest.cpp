/*
 * Boxes in the plane are fitted around points or given by axes, half sizes and centre, and then
 * measured by the distances of their corners. The tests cover boxes without width, the distance at
 * which two boxes still meet, and images under transformations. `MakeBox` expects success, so the
 * failing case calls `DefineOBB2D` itself.
 */
#include "QDPolyBodyServices/ZEOQDPolyOBB2D.h"

#include <gmock/gmock.h>

#include <cmath>

#include "ZEOMathematics/ZEOTolerance.h"

namespace {

ZEOQDPolyOBB2D MakeBox(const std::vector<ZEOMathPoint2D>& points) {
  ZEOQDPolyOBB2D box(ZEOGetDefaultTolerance());
  EXPECT_EQ(box.DefineOBB2D(points.data(), static_cast<int>(points.size())), S_OK);
  return box;
}

// Corners are counted from 1. In these tests, 1 to 4 is the length and 1 to 2 the width.
double GetSide(const ZEOQDPolyOBB2D& box, int from, int to) {
  ZEOListValZEOMathPoint2D corners;
  EXPECT_EQ(box.GetCorners(corners), S_OK);
  return corners[from].DistanceTo(corners[to]);
}

TEST(ZEOQDPolyOBB2D, BoxOfPoints) {
  const double diagonal = std::sqrt(2);
  // The boxes follow the points and not the axes: the last four points would fill 5 by 5 along the
  // axes, but need just 4 by 1 diagonals when turned by 45 degrees.
  const struct {
    std::vector<ZEOMathPoint2D> points;
    double length, width;
  } cases[] = {{{{1, 1}, {4, 5}}, 5, 0},
               {{{0, 0}, {1, 1}, {2, 2}, {5, 5}}, 5 * diagonal, 0},
               {{{2, 0}, {6, 4}, {5, 5}, {1, 1}}, 4 * diagonal, diagonal}};
  for (const auto& [points, length, width] : cases) {
    const ZEOQDPolyOBB2D box = MakeBox(points);
    EXPECT_NEAR(GetSide(box, 1, 4), length, 1e-9);
    EXPECT_NEAR(GetSide(box, 1, 2), width, 1e-9);
    for (const ZEOMathPoint2D& point : points) EXPECT_TRUE(box.IsContaining(point, 1e-9));
    EXPECT_FALSE(box.IsContaining({9, 0}, 1e-9));
  }
  ZEOQDPolyOBB2D undefined(ZEOGetDefaultTolerance());
  // The list starts with a point, so its size of 0 at the end shows that a failing `GetCorners`
  // empties it.
  ZEOListValZEOMathPoint2D corners{{1, 1}};
  EXPECT_EQ(undefined.DefineOBB2D(corners.Data(), 1), E_FAIL);
  EXPECT_EQ(undefined.GetCorners(corners), E_FAIL);
  EXPECT_EQ(corners.Size(), 0);
}

TEST(ZEOQDPolyOBB2D, Neighbours) {
  const ZEOMathVector2D axes[2] = {{1, 0}, {0, 1}}, turned[2] = {{0.6, 0.8}, {-0.8, 0.6}};
  const ZEOQDPolyOBB2D square(ZEOGetDefaultTolerance(), axes, {0.5, 0.5}, {0, 0});
  // The squares reach 0.5 to each side. At 1.05 the gap is 0.05 and within the tolerance of 0.1,
  // at 1.15 it is 0.15.
  for (const auto& [x, meets] : {std::pair(1.05, true), std::pair(1.15, false)}) {
    const ZEOQDPolyOBB2D other(ZEOGetDefaultTolerance(), axes, {0.5, 0.5}, {x, 0.7});
    EXPECT_EQ(square.IsIntersecting(other, 0.1), meets);
  }
  // Only an axis of the turned box separates the two.
  const ZEOQDPolyOBB2D beside(ZEOGetDefaultTolerance(), turned, {0.1, 1}, {0.55, 0.75});
  // Along (0.6, 0.8) the centres are 0.33 + 0.6 = 0.93 apart, but the boxes reach 0.7 and 0.1.
  // Along x and y they overlap, so the axes of both boxes must be tried, whichever box is asked.
  EXPECT_FALSE(square.IsIntersecting(beside, 0));
  EXPECT_FALSE(beside.IsIntersecting(square, 0));
}

TEST(ZEOQDPolyOBB2D, Transformed) {
  ZEOQDPolyOBB2D box = MakeBox({{0, 0}, {4, 0}, {4, 2}, {0, 2}});
  // Each side moves out by 1, so 4 by 2 becomes 6 by 4. The mirror doubles this to 12 by 8.
  box.Inflate(1);
  ZEOMathTransformation2D mirror, shear;
  const double mirrorCoefs[6] = {0, 2, 2, 0, 5, 0}, shearCoefs[6] = {1, 1, 0, 1, 0, 0};
  mirror.SetCoef(mirrorCoefs);
  shear.SetCoef(shearCoefs);
  const ZEOQDPolyOBB2D image = box * mirror;
  EXPECT_NEAR(GetSide(image, 1, 4), 12, 1e-9);
  EXPECT_NEAR(GetSide(image, 1, 2), 8, 1e-9);
  EXPECT_TRUE(image.IsContaining(mirror * ZEOMathPoint2D(4.9, 2.9), 0));
  // A shear makes the corners oblique, and the image is no longer a box.
  EXPECT_FALSE((box * shear).IsDefined());
}

}  // namespace
