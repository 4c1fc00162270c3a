/*
 * Exercises the plane vector, line, box, matrix and transformation types with inputs small enough
 * to check by hand. The tests share no state and can run in any order. Results that must come out
 * exact are compared with EXPECT_EQ, others with EXPECT_DOUBLE_EQ or a bound of 1e-15. Some output
 * arguments are preset to 7 or -7 to show that a call leaves them alone.
 */
#include "ZEOMathematics/ZEOMathPoint2D.h"

#include <gtest/gtest.h>

#include "ZEOMathematics/ZEOMathConstants.h"
#include "ZEOMathematics/ZEOTolerance.h"

namespace {

TEST(ZEOMathVector2D, SignedAngles) {
  const ZEOMathVector2D x(1, 0), y(0, 1), v(0.3, -0.7);
  EXPECT_DOUBLE_EQ(x.GetAngleTo(y), ZEOPIBY2);
  EXPECT_DOUBLE_EQ(y.GetAngleTo(x), -ZEOPIBY2);
  // Opposite vectors must give exactly plus pi, whichever of the two comes first, so rounding must
  // not tip the result to minus pi. The null vector has no direction and gives 0.
  for (const ZEOMathVector2D& w : {x, -x, y, -y, v, -v}) {
    EXPECT_EQ(w.GetAngleTo(-w), ZEOPI);
    EXPECT_EQ(w.GetAngleTo(w), 0);
    EXPECT_EQ(w.GetAngleTo(ZEOMathVector2D()), 0);
    EXPECT_DOUBLE_EQ(w.GetAngleTo(w.GetLeftNormal()), ZEOPIBY2);
  }
}

TEST(ZEOMathLine2D, Meets) {
  const ZEOMathLine2D line(ZEOMathPoint2D(0, 0), ZEOMathPoint2D(4, 0));
  double t = -7, tOther = -7;
  EXPECT_EQ(line.Intersect({ZEOMathPoint2D(1, 0), ZEOMathPoint2D(9, 0)}, t, tOther, 1e-6), 2);
  EXPECT_EQ(line.Intersect({ZEOMathPoint2D(1, 1), ZEOMathPoint2D(-9, 1)}, t, tOther, 1e-6), 0);
  // The results 2 (same line) and 0 (parallel) leave the parameters as they were, so a caller may
  // read them only after a result of 1.
  EXPECT_EQ(t, -7);
  EXPECT_EQ(line.Intersect({ZEOMathPoint2D(1, -1), ZEOMathPoint2D(1, 3)}, t, tOther, 1e-6), 1);
  // The crossing at (1, 0) is a quarter of the way from (0, 0) to (4, 0) and also from (1, -1) to
  // (1, 3).
  EXPECT_DOUBLE_EQ(t, 0.25);
  EXPECT_DOUBLE_EQ(tOther, 0.25);
  EXPECT_DOUBLE_EQ(line.Project(ZEOMathPoint2D(3, 5)), 0.75);
  EXPECT_DOUBLE_EQ(line.SquareDistanceTo(ZEOMathPoint2D(3, 5)), 25);
}

TEST(ZEOMathBox2D, BehavesAsInSpace) {
  ZEOMathBox2D box, empty;
  // Inflating must not turn an empty box into a real one, or adding it below would change the
  // limits.
  empty.Inflate(5);
  EXPECT_TRUE(empty.IsEmpty());
  box.Add(ZEOMathPoint2D(1, 1));
  box.Add(empty);
  EXPECT_TRUE(box.IsContaining(ZEOMathPoint2D(1, 1)));
  EXPECT_FALSE(box.IsIntersecting(empty, 100));
  box.Inflate(0.5);
  double umin = 0, umax = 0, vmin = 0, vmax = 0;
  ASSERT_EQ(box.GetLimits(umin, umax, vmin, vmax), S_OK);
  EXPECT_EQ(umin, 0.5);
  EXPECT_EQ(vmax, 1.5);
  // The box runs from 0.5 to 1.5. Shrinking by 0.6 would put the lower limit at 1.1, above the
  // upper one at 0.9, so no limits are left to return.
  box.Inflate(-0.6);
  EXPECT_EQ(box.GetLimits(umin, umax, vmin, vmax), E_FAIL);
}

TEST(ZEOMath2x2Matrix, EigenVectors) {
  const double s = std::sqrt(0.5);
  // The first vector belongs to the greater eigenvalue with its sign: of -5 and -2 that is -2,
  // hence (0, 1). Equal eigenvalues give the x axis. A NaN gives the count 0 and leaves the
  // vectors untouched.
  const struct {
    ZEOMath2x2Matrix matrix;
    int count;
    ZEOMathVector2D first;
  } cases[] = {{{5, 0, 0, 2}, 2, {1, 0}},    {{2, 0, 0, 5}, 2, {0, 1}},           {{3, 1, 1, 3}, 2, {s, s}},
               {{3, -1, -1, 3}, 2, {s, -s}}, {{4, 0, 0, 4}, 2, {1, 0}},           {{0, 0, 0, 0}, 2, {1, 0}},
               {{-5, 0, 0, -2}, 2, {0, 1}},  {{std::nan(""), 0, 0, 1}, 0, {7, 7}}};
  for (const auto& [matrix, count, first] : cases) {
    ZEOMathVector2D vectors[2] = {{7, 7}, {7, 7}};
    EXPECT_EQ(matrix.ComputeEigenVectors(ZEOGetDefaultTolerance(), vectors), count);
    EXPECT_NEAR((vectors[0] - first).Norm(), 0, 1e-15);
    EXPECT_EQ(vectors[1], count ? vectors[0].GetLeftNormal() : ZEOMathVector2D(7, 7));
  }
}

TEST(ZEOMathTransformation2D, Similitudes) {
  // The coefficients are the matrix row by row, then the translation. The scale is negative if the
  // map mirrors, and 0 stands for no similitude.
  const struct {
    double coefs[6], scale;
  } cases[] = {{{0, -3, 3, 0, 8, 9}, 3},  // a quarter turn and a scaling
               {{2, 0, 0, -2, 8, 9}, -2},
               {{2, 0, 0, 3, 8, 9}, 0},
               {{0, 0, 0, 0, 8, 9}, 0}};
  for (const auto& [coefs, expected] : cases) {
    ZEOMathTransformation2D map;
    map.SetCoef(coefs);
    double scale = 0;
    EXPECT_EQ(map.IsSimilitude(scale), expected != 0);
    EXPECT_DOUBLE_EQ(scale, expected);
  }
  ZEOMathTransformation2D map;
  map.SetCoef(cases[0].coefs);
  // x = 0 * 1 - 3 * 2 + 8 = 2 and y = 3 * 1 + 0 * 2 + 9 = 12. The vector below gets the same
  // matrix without the translation (8, 9).
  EXPECT_EQ(map * ZEOMathPoint2D(1, 2), ZEOMathPoint2D(2, 12));
  EXPECT_EQ(map * ZEOMathVector2D(1, 2), ZEOMathVector2D(-6, 3));
  EXPECT_NEAR((ZEOMath2x2Matrix(ZEOPIBY2) * ZEOMathVector2D(1, 2) - ZEOMathVector2D(-2, 1)).Norm(), 0, 1e-15);
}

}  // namespace
