/*
 * Compares the signs of the geometric predicates with references computed in whole numbers of
 * unlimited size, which need no rounding. Coordinates makes input that is hard for floating point,
 * and each test builds points from it that are degenerate or a tiny step away from it. Each test
 * also counts the degenerate cases, so that it can't pass without having met enough of them.
 */
#include "ZEOPolyhedralMathematics/ZEOPolyExactArithmetic.h"

#include <gtest/gtest.h>

#include <boost/multiprecision/cpp_int.hpp>
#include <random>

namespace {

using Whole = boost::multiprecision::cpp_int;

// Coordinates in steps of 2^-44, as whole numbers.
Whole ToWhole(double coordinate) { return Whole(std::ldexp(coordinate, 44)); }

// Compares the two products of the cross product (a - c) x (b - c) and so gives its sign: positive
// if a, b, c turn counterclockwise. For (0, 0), (1, 0), (0, 1) the products are 0 and -1, hence 1.
int Reference2D(const ZEOMathPoint2D& a, const ZEOMathPoint2D& b, const ZEOMathPoint2D& c) {
  const Whole cx = ToWhole(c.GetX()), cy = ToWhole(c.GetY());
  const Whole left = (ToWhole(a.GetX()) - cx) * (ToWhole(b.GetY()) - cy);
  const Whole right = (ToWhole(a.GetY()) - cy) * (ToWhole(b.GetX()) - cx);
  return left.compare(right);
}

// The sign of (d - a) * ((b - a) x (c - a)): positive if d lies on the side from which a, b, c are
// seen counterclockwise.
int Reference3D(const ZEOMathPoint& a, const ZEOMathPoint& b, const ZEOMathPoint& c, const ZEOMathPoint& d) {
  Whole m[3][3];
  const ZEOMathPoint* points[3] = {&b, &c, &d};
  for (int i = 0; i < 3; ++i) {
    for (int k = 0; k < 3; ++k) m[i][k] = ToWhole(points[i]->GetCoord(k)) - ToWhole(a.GetCoord(k));
  }
  const Whole volume = m[2][0] * (m[0][1] * m[1][2] - m[0][2] * m[1][1]) +
                       m[2][1] * (m[0][2] * m[1][0] - m[0][0] * m[1][2]) +
                       m[2][2] * (m[0][0] * m[1][1] - m[0][1] * m[1][0]);
  return volume.sign();
}

// With the last point as origin, the determinant is positive if that point lies inside the circle
// through the other three, provided that these run counterclockwise. For a counterclockwise
// triple, swapping two of them would turn the sign.
int ReferenceInCircle(const ZEOMathPoint2D (&p)[4]) {
  Whole x[3], y[3], square[3];
  for (int k = 0; k < 3; ++k) {
    x[k] = ToWhole(p[k].GetX()) - ToWhole(p[3].GetX());
    y[k] = ToWhole(p[k].GetY()) - ToWhole(p[3].GetY());
    square[k] = x[k] * x[k] + y[k] * y[k];
  }
  const Whole determinant = square[0] * (x[1] * y[2] - x[2] * y[1]) + square[1] * (x[2] * y[0] - x[0] * y[2]) +
                            square[2] * (x[0] * y[1] - x[1] * y[0]);
  return determinant.sign();
}

// Numbers whose differences mostly need rounding: some large, some small, all in steps of 2^-40.
class Coordinates {
 public:
  double operator()() {
    // Drawing the number of bits first makes small numbers as frequent as large ones. At most 52
    // bits always fit exactly into a double.
    const int bits = std::uniform_int_distribution<int>(2, 52)(_engine);
    const auto steps = std::uniform_int_distribution<long long>(-(1LL << bits), 1LL << bits)(_engine);
    return std::ldexp(static_cast<double>(steps), -40 + (_engine() % 2 ? 10 : 0));
  }
  int Below(int n) { return static_cast<int>(_engine() % n); }

 private:
  std::mt19937 _engine{1};
};

constexpr double Step = 1.0 / (1LL << 40);

TEST(ZEOPolyExactArithmetic, TurnsOfNearlyCollinearPointsAreExact) {
  const ZEOPolyExactArithmetic arithmetic(2);
  Coordinates next;
  int nbInLine = 0;
  for (int run = 0; run < 20000; ++run) {
    const ZEOMathPoint2D a(next(), next()), b(next(), next());
    const double share = next.Below(5) * 0.5;
    // c lies at the start, middle or end of the bar from a to b, or beyond it by a half or a whole
    // length, and is then moved by -1, 0 or 1 step. Halving gives steps of 2^-41, which ToWhole
    // still turns into whole numbers. Rounding may move c off the line, so the reference decides
    // what to expect.
    const ZEOMathPoint2D c(a.GetX() + share * (b.GetX() - a.GetX()) + (next.Below(3) - 1) * Step,
                           a.GetY() + share * (b.GetY() - a.GetY()));
    const int expected = Reference2D(a, b, c);
    nbInLine += expected == 0;
    ASSERT_EQ(arithmetic.Orient2D(a, b, c), expected) << run;
    // Exchanging two points must turn the sign exactly, also where rounding would favour one
    // order.
    ASSERT_EQ(arithmetic.Orient2D(b, a, c), -expected) << run;
  }
  EXPECT_GT(nbInLine, 1000);
}

TEST(ZEOPolyExactArithmetic, SidesOfNearlyCoplanarPointsAreExact) {
  const ZEOPolyExactArithmetic arithmetic(2);
  Coordinates next;
  int nbInPlane = 0;
  for (int run = 0; run < 20000; ++run) {
    const ZEOMathPoint a(next(), next(), next()), b(next(), next(), next()), c(next(), next(), next());
    // d is a corner or a midpoint of the parallelogram at a, or its centre, moved by at most one
    // step along y.
    const ZEOMathPoint d = a + next.Below(3) * 0.5 * (b - a) + next.Below(3) * 0.5 * (c - a) +
                           ZEOMathVector(0, (next.Below(3) - 1) * Step, 0);
    const int expected = Reference3D(a, b, c, d);
    nbInPlane += expected == 0;
    ASSERT_EQ(arithmetic.Orient3D(a, b, c, d), expected) << run;
    ASSERT_EQ(arithmetic.Orient3D(d, b, c, a), -expected) << run;
  }
  EXPECT_GT(nbInPlane, 1000);
}

TEST(ZEOPolyExactArithmetic, CirclesThroughNearlyFourPointsAreExact) {
  const ZEOPolyExactArithmetic arithmetic(2);
  Coordinates next;
  int nbOnCircle = 0;
  for (int run = 0; run < 20000; ++run) {
    // The four points lie on a circle around (x, y), except that half of the runs move the last one by a step.
    const double x = next(), y = next(), u = next(), v = next();
    // Seen from (x, y), the points are (u, v), (-v, u), (-u, -v) and (v, u), all at the same
    // distance. The first three follow each other by quarter turns counterclockwise.
    const ZEOMathPoint2D p[4] = {{x + u, y + v}, {x - v, y + u}, {x - u, y - v}, {x + v, y + u + next.Below(2) * Step}};
    const int expected = ReferenceInCircle(p);
    nbOnCircle += expected == 0;
    ASSERT_EQ(arithmetic.InCircle2D(p[0], p[1], p[2], p[3]), expected) << run;
  }
  EXPECT_GT(nbOnCircle, 1000);
}

TEST(ZEOPolyExactArithmetic, SidesFollowTheirRules) {
  const ZEOPolyExactArithmetic arithmetic(2);
  EXPECT_EQ(arithmetic.Orient2D({0, 0}, {1, 0}, {0, 1}), 1);
  EXPECT_EQ(arithmetic.Orient3D({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}), 1);
  EXPECT_EQ(arithmetic.InCircle2D({0, 0}, {1, 0}, {0, 1}, {0.5, 0.5}), 1);
}

// No result is right here, but the terms have to fit into their arrays. The address sanitizer finds it if they don't.
TEST(ZEOPolyExactArithmetic, SurvivesOverflow) {
  const ZEOPolyExactArithmetic arithmetic(2);
  // The difference of 1e308 and -1e308 exceeds the largest double and becomes infinite. Only the
  // range of the result is checked, from -1 to 1.
  EXPECT_LE(std::abs(arithmetic.Orient3D({1e308, -1e308, 0.1}, {-1e308, 1e308, 1e308}, {0.1, 0.3, 0.7}, {1, 2, 3})), 1);
}

}  // namespace
