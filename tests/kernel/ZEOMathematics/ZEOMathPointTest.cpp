/*
 * Checks vectors, points and point sets in space, above all where the input is degenerate: null
 * vectors, NaN, overflow, corners in one line and positions out of range. Each test builds its own
 * objects, so the order of the tests does not matter. Failure shows as a fixed replacement value,
 * as E_FAIL with the output left alone, or as a thrown error, depending on the method called.
 */
#include "ZEOMathematics/ZEOMathPoint.h"

#include <gtest/gtest.h>

#include "WQ2CLAMP/ZEOError.h"
#include "ZEOMathematics/ZEOMathConstants.h"
#include "ZEOMathematics/ZEOMathSetOfPoints.h"

namespace {

TEST(ZEOMathVector, UnitRule) {
  const ZEOMathVector unit(0.6, 0.8, 0);  // its square length is exactly 1
  // Where the square length is 0, NaN or infinite there is nothing usable to divide by, and the x
  // axis is the result. 1e200 squared overflows, so the last case gives (1, 0, 0) although the
  // vector points along y.
  const struct {
    ZEOMathVector vector, expected;
  } cases[] = {{{3, 0, 4}, {0.6, 0, 0.8}},
               {unit, unit},
               {{0, 0, 0}, {1, 0, 0}},
               {{0, std::nan(""), 0}, {1, 0, 0}},
               {{0, 1e200, 0}, {1, 0, 0}}};
  for (const auto& [vector, expected] : cases) {
    ZEOMathVector normalized = vector;
    normalized.Normalize();
    EXPECT_EQ(normalized, expected);
    EXPECT_EQ(ZEOMathDirection(vector), expected);
  }
}

TEST(ZEOMathVector, Angles) {
  const ZEOMathVector v(0.1, -0.7, 0.3), null;
  EXPECT_EQ(v.GetAngleTo(v), 0);
  EXPECT_EQ(v.GetAngleTo(-v), ZEOPI);
  // With a null vector on either side the angle is exactly 0, not NaN and not pi.
  EXPECT_EQ(null.GetAngleTo(v), 0);
  EXPECT_EQ(null.GetAngleTo(-v), 0);
  EXPECT_EQ((-v).GetAngleTo(null), 0);

  // Angles from x, measured around an axis.
  const struct {
    ZEOMathVector to, axis;
    // The angle runs counterclockwise around the axis from 0 up to two pi. Reversing the axis
    // turns a quarter into three quarters.
    double angle;
  } cases[] = {{{0, 1, 0}, {0, 0, 1}, ZEOPIBY2},
               {{0, 1, 0}, {0, 0, -1}, 3 * ZEOPIBY2},
               {{-1, 0, 0}, {0, 0, 1}, ZEOPI},
               {{1, 1e-11, 0}, {0, 0, -1}, 0},  // not just below two pi
               {{1, -1, 0}, {0, 0, 1}, 7 * ZEOPI / 4}};
  for (const auto& [to, axis, angle] : cases) EXPECT_DOUBLE_EQ(ZEOMathI.GetAngleTo(to, axis), angle);
}

TEST(ZEOMathVector, ParallelInEitherSenseAtAnyLength) {
  const ZEOMathVector v(1, 2, 3);
  EXPECT_TRUE(v.IsParallel(-1e-9 * v));
  EXPECT_TRUE(v.IsParallel(ZEOMathVector()));
  // This vector is off by an angle of about 1.6e-5, which must already count as not parallel.
  EXPECT_FALSE(v.IsParallel(ZEOMathVector(1, 2, 3.0001)));
}

TEST(ZEOMathPoint, BarycentricWeights) {
  const ZEOMathPoint corners[3] = {{1, 1, 5}, {3, 1, 5}, {1, 5, 5}};
  double weights[3] = {7, 7, 7};
  // The point lies above the plane of the triangle and beside the line of the first two corners.
  const ZEOMathPoint point(1.5, 2, 9);
  // The point is first dropped onto the plane, to (1.5, 2, 5). From the first corner that is 0.25
  // of the way to the second plus 0.25 of the way to the third, which leaves 0.5 for the first.
  // With two corners it drops onto their line at (1.5, 1, 5), hence 0.75 and 0.25.
  ASSERT_EQ(ZEOMathGetBarycentricWeights(point, corners, 3, weights), S_OK);
  EXPECT_DOUBLE_EQ(weights[0], 0.5);
  EXPECT_DOUBLE_EQ(weights[1], 0.25);
  EXPECT_DOUBLE_EQ(weights[2], 0.25);
  ASSERT_EQ(ZEOMathGetBarycentricWeights(point, corners, 2, weights), S_OK);
  EXPECT_DOUBLE_EQ(weights[0], 0.75);
  EXPECT_DOUBLE_EQ(weights[1], 0.25);

  const ZEOMathPoint inLine[3] = {{0.1, 0.1, 0.1}, {0.7, 0.7, 0.7}, {0.3, 0.3, 0.3}}, same[2] = {point, point};
  EXPECT_EQ(ZEOMathGetBarycentricWeights(point, inLine, 3, weights), E_FAIL);
  EXPECT_EQ(ZEOMathGetBarycentricWeights(point, same, 2, weights), E_FAIL);
  // The failed calls must leave the weights of the last successful one in place.
  EXPECT_DOUBLE_EQ(weights[0], 0.75);
}

TEST(ZEOMathSetOfPoints, PositionsRunFromZero) {
  ZEOMathSetOfPoints points(2);
  points.SetPoint(1, ZEOMathPoint(1, 2, 3));
  // Growing keeps the points already set and fills the new position with a default point.
  points.SetSize(3);
  EXPECT_EQ(points.GetPoint(1), ZEOMathPoint(1, 2, 3));
  EXPECT_EQ(points.GetPoint(2), ZEOMathPoint());
  // These are the nearest positions outside the valid range 0 to 2. The error is thrown as a
  // pointer, so it is kept and handed to Flush after the check.
  for (const int position : {-1, 3}) {
    ZEOError* error = nullptr;
    try {
      points.GetPoint(position);
    } catch (ZEOError* thrown) {
      error = thrown;
    }
    EXPECT_TRUE(error) << position;
    ZEOError::Flush(error);
  }
}

}  // namespace
