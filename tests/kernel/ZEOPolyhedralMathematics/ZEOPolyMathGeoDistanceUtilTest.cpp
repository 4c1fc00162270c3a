/*
 * Checks the squared distances between points, lines, planes, segments and triangles. Fixed cases
 * have known answers, while random ones are compared with the points of a fine grid, which can't
 * be nearer than the true minimum. Returned points and weights are turned back into a distance, to
 * show that they belong to the returned value. The queries give squares, so the tests square the
 * expected length or take the root first. The engines have a fixed seed, so a failing run can be
 * repeated.
 */
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

namespace {

using Distances = ZEOPolyMathGeoDistanceUtil;

TEST(ZEOPolyMathGeoDistanceUtil, SegmentsGiveTheirNearestPlaces) {
  struct Case {
    const char* name;
    ZEOMathPoint a0, a1, b0, b1;
    double distance;
    ZEOMathPoint onA, onB;
  };
  const Case cases[] = {
      {"passing", {0, 0, 0}, {2, 0, 0}, {1, -1, 3}, {1, 1, 3}, 3, {1, 0, 0}, {1, 0, 3}},
      {"end above", {0, 0, 0}, {2, 0, 0}, {1, 1, 0}, {1, 5, 0}, 1, {1, 0, 0}, {1, 1, 0}},
      {"both ends", {0, 0, 0}, {1, 0, 0}, {4, 4, 0}, {9, 4, 0}, 5, {1, 0, 0}, {4, 4, 0}},
      {"in line", {0, 0, 0}, {1, 0, 0}, {3, 0, 0}, {2, 0, 0}, 1, {1, 0, 0}, {2, 0, 0}},
      {"parallel", {0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {9, 1, 0}, 1, {1, 0, 0}, {1, 1, 0}},
      {"a point and a segment", {1, 1, 0}, {1, 1, 0}, {0, 0, 0}, {9, 0, 0}, 1, {1, 1, 0}, {1, 0, 0}},
      {"two points", {1, 1, 0}, {1, 1, 0}, {1, 0, 0}, {1, 0, 0}, 1, {1, 1, 0}, {1, 0, 0}},
      {"near an end", {0, 0, 0}, {1, 0, 0}, {0.0625, -1, 0}, {0.0625, 9, 0}, 0.0625, {0, 0, 0}, {0.0625, 0, 0}},
  };
  for (const Case& c : cases) {
    ZEOMathPoint onA, onB;
    // The tolerance of 0.1 only matters for "near an end". There the segments cross at (0.0625, 0,
    // 0), but this is within 0.1 of a0, so a0 itself is returned. The distance is measured after
    // that step: 0.0625 instead of 0.
    const double square = Distances::SqDistanceMin_SegmentSegment(c.a0, c.a1, c.b0, c.b1, 0.1, &onA, &onB);
    EXPECT_DOUBLE_EQ(square, c.distance * c.distance) << c.name;
    EXPECT_TRUE(onA == c.onA && onB == c.onB) << c.name;
  }
}

// Callers compare the returned points with the ends, to distinguish a touch from a crossing.
TEST(ZEOPolyMathGeoDistanceUtil, SegmentsThatTouchAtAnEndGiveThatVeryPoint) {
  std::mt19937 engine(1);
  std::uniform_real_distribution<double> coordinate(-100, 100), share(0, 1);
  const auto next = [&] { return ZEOMathPoint(coordinate(engine), coordinate(engine), coordinate(engine)); };
  for (int run = 0; run < 10000; ++run) {
    const ZEOMathPoint a0 = next(), a1 = next(), b1 = next();
    // Odd runs start b exactly at a0, so both returned points must be that end. Even runs start b
    // somewhere along a, where rounding moves b0 slightly off the segment, so only the point on b
    // can be compared exactly.
    const ZEOMathPoint b0 = run % 2 ? a0 : a0 + share(engine) * (a1 - a0);
    ZEOMathPoint onA, onB;
    EXPECT_LT(Distances::SqDistanceMin_SegmentSegment(a0, a1, b0, b1, 1e-5, &onA, &onB), 1e-20);
    EXPECT_TRUE(onB == b0) << run;
    EXPECT_TRUE(run % 2 == 0 || onA == a0) << run;
  }
}

// No point of a fine grid on the triangle is nearer, and the returned point has the returned distance.
TEST(ZEOPolyMathGeoDistanceUtil, TrianglesGiveTheirNearestPlace) {
  // An ordinary triangle, one with a very wide angle, one whose corners are in line, and one
  // shrunk to a point. The last two have no area, but their weights must still add up to 1.
  const ZEOMathPoint triangles[][3] = {{{0, 0, 0}, {4, 0, 0}, {1, 3, 0}},
                                       {{0, 0, 0}, {9, 0, 0}, {-7, 0.5, 1}},
                                       {{0, 0, 0}, {4, 0, 0}, {1, 0, 0}},
                                       {{1, 1, 1}, {1, 1, 1}, {1, 1, 1}}};
  std::mt19937 engine(1);
  std::uniform_real_distribution<double> coordinate(-9, 9);
  for (const auto& corners : triangles) {
    for (int run = 0; run < 200; ++run) {
      const ZEOMathPoint p(coordinate(engine), coordinate(engine), coordinate(engine) / 3);
      double weights[3];
      const double distance = std::sqrt(Distances::SqDistanceMin_PointTriangle(p, corners, weights));
      EXPECT_NEAR(weights[0] + weights[1] + weights[2], 1.0, 1e-12);
      const ZEOMathPoint nearest = weights[0] * corners[0] + weights[1] * corners[1] + weights[2] * corners[2];
      EXPECT_NEAR(p.DistanceTo(nearest), distance, 1e-12);
      for (int i = 0; i <= 20; ++i) {
        for (int j = 0; j <= 20 - i; ++j) {
          // The three factors add up to 20 * 0.05 = 1 and none is negative, so the place is on the
          // triangle. This makes 231 places, including the corners and edges.
          const ZEOMathPoint other = 0.05 * i * corners[0] + 0.05 * j * corners[1] + 0.05 * (20 - i - j) * corners[2];
          EXPECT_GE(p.DistanceTo(other), distance - 1e-12);
        }
      }
    }
  }
}

// Rounding decides in which plane a needle lies, and on which side of a bar the point is.
TEST(ZEOPolyMathGeoDistanceUtil, PointsOnNeedlesTouchThem) {
  std::mt19937 engine(1);
  std::uniform_real_distribution<double> coordinate(-9, 9);
  const auto next = [&] { return ZEOMathPoint(coordinate(engine), coordinate(engine), coordinate(engine)); };
  for (int run = 0; run < 200; ++run) {
    const ZEOMathPoint start = next(), end = next();
    // The third corner is 0.3 of the way from start to end, so only rounding gives the triangle
    // any area. The tested point at 0.6 is on the longest edge, beyond that corner. The limit of
    // 1e-24 is a distance of 1e-12.
    const ZEOMathPoint needle[3] = {start, end, start + 0.3 * (end - start)};
    double weights[3];
    EXPECT_LT(Distances::SqDistanceMin_PointTriangle(start + 0.6 * (end - start), needle, weights), 1e-24);
  }
}

// No point of a fine grid on one triangle is nearer to the other one, and the returned points have the returned
// distance.
TEST(ZEOPolyMathGeoDistanceUtil, TwoTrianglesGiveTheirNearestPlaces) {
  std::mt19937 engine(1);
  std::uniform_real_distribution<double> coordinate(-2, 2);
  const auto next = [&] { return ZEOMathPoint(coordinate(engine), coordinate(engine), coordinate(engine)); };
  int nbCrossings = 0;
  for (int run = 0; run < 300; ++run) {
    const ZEOMathPoint a[3] = {next(), next(), next()};
    ZEOMathPoint b[3] = {next(), next(), next()}, onA, onB;
    // A triangle with two equal corners is just a segment, and has to work as well.
    if (run % 5 == 0) b[2] = b[1];
    const double distance = std::sqrt(Distances::SqDistanceMin_TriangleTriangle(a, b, &onA, &onB));
    EXPECT_NEAR(onA.DistanceTo(onB), distance, 1e-12);
    double weights[3];
    EXPECT_LT(Distances::SqDistanceMin_PointTriangle(onA, a, weights), 1e-24);
    EXPECT_LT(Distances::SqDistanceMin_PointTriangle(onB, b, weights), 1e-24);
    // Triangles that cross must give exactly 0, not merely a tiny distance, or they aren't counted
    // here.
    nbCrossings += distance == 0;
    for (int i = 0; i <= 20; ++i) {
      for (int j = 0; j <= 20 - i; ++j) {
        const ZEOMathPoint place = 0.05 * i * a[0] + 0.05 * j * a[1] + 0.05 * (20 - i - j) * a[2];
        // It's enough to walk over one triangle, because the query finds the nearest place on the
        // other one.
        EXPECT_GE(std::sqrt(Distances::SqDistanceMin_PointTriangle(place, b, weights)), distance - 1e-12);
      }
    }
  }
  // Makes sure that the random triangles really cover the crossing case, and not only triangles
  // that are apart.
  EXPECT_GT(nbCrossings, 30);
}

// Rounding decides whether coplanar triangles cross, and where.
TEST(ZEOPolyMathGeoDistanceUtil, FlushTrianglesGivePlacesOnBoth) {
  std::mt19937 engine(1);
  std::uniform_real_distribution<double> coordinate(-2, 2);
  const auto next = [&] {
    const double x = coordinate(engine), y = coordinate(engine);
    // All points are in the plane z = 0.3x + 0.7y except for the rounding of z, so the triangles
    // are almost but not exactly coplanar.
    return ZEOMathPoint(x, y, 0.3 * x + 0.7 * y);
  };
  for (int run = 0; run < 300; ++run) {
    const ZEOMathPoint a[3] = {next(), next(), next()}, b[3] = {next(), next(), next()};
    ZEOMathPoint onA, onB;
    const double distance = std::sqrt(Distances::SqDistanceMin_TriangleTriangle(a, b, &onA, &onB));
    EXPECT_NEAR(onA.DistanceTo(onB), distance, 1e-12);
    double weights[3];
    EXPECT_LT(Distances::SqDistanceMin_PointTriangle(onA, a, weights), 1e-24);
    EXPECT_LT(Distances::SqDistanceMin_PointTriangle(onB, b, weights), 1e-24);
  }
}

TEST(ZEOPolyMathGeoDistanceUtil, LinesPlanesAndTriangles) {
  const ZEOMathPoint o(0, 0, 0), x(2, 0, 0), y(0, 2, 0);
  // The line goes on beyond its two points, so the distance is 3. To the segment from o to x, the
  // square would be 49 + 9 = 58.
  EXPECT_DOUBLE_EQ(Distances::SqDistanceMin_PointLine({9, 3, 0}, o, x, 1e-5), 9);
  // Two equal points give no direction, so the distance is that to the point: 9 + 16 = 25.
  EXPECT_DOUBLE_EQ(Distances::SqDistanceMin_PointLine({3, 4, 0}, o, o, 1e-5), 25);

  ZEOMathPoint projection;
  // The normal needn't have length 1. The plane is 4z = 8, so z = 2, and the point at z = 5 is 3
  // away.
  EXPECT_DOUBLE_EQ(Distances::SqDistanceMin_PointPlane({1, 2, 5}, {0, 0, 4}, 8, &projection), 9);
  EXPECT_TRUE(projection == ZEOMathPoint(1, 2, 2));

  const auto toTriangle = [&](const ZEOMathPoint& a, const ZEOMathPoint& b) {
    return Distances::SqDistanceMin_SegmentTriangle(a, b, o, x, y, 1e-5, 1e-5);
  };
  // In turn: a segment through the interior, one that ends 1 above it, one that passes 2 beside
  // the edge on the x axis, and one that lies in the plane of the triangle.
  EXPECT_EQ(toTriangle({0.3, 0.3, -1}, {0.4, 0.4, 1}), 0);
  EXPECT_DOUBLE_EQ(toTriangle({0.3, 0.3, 3}, {0.4, 0.4, 1}), 1);
  EXPECT_DOUBLE_EQ(toTriangle({1, -2, -1}, {1, -2, 1}), 4);
  EXPECT_DOUBLE_EQ(toTriangle({0.2, 0.2, 0}, {0.4, 0.4, 0}), 0);
}

}  // namespace
