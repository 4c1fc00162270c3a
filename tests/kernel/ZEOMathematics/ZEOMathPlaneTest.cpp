/*
 * Checks planes, lines, axes and circles against results worked out by hand. Planes are built from
 * normals or pairs of directions, given unusable input, mapped and intersected, with ExpectSound
 * as the common test that a plane has a right-handed orthonormal frame. Several out-parameters are
 * preset to -7, which shows whether a call without a result leaves them alone.
 */
#include "ZEOMathematics/ZEOMathPlane.h"

#include <gtest/gtest.h>

#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOMathematics/ZEOMathConstants.h"
#include "ZEOMathematics/ZEOMathTransformation.h"

namespace {

void ExpectSame(const ZEOMathVector& a, const ZEOMathVector& b) { EXPECT_NEAR((a - b).Norm(), 0, 1e-12); }
void ExpectSame(const ZEOMathPoint& a, const ZEOMathPoint& b) { EXPECT_NEAR(a.DistanceTo(b), 0, 1e-12); }

void ExpectSound(const ZEOMathPlane& plane) {
  EXPECT_NEAR(plane.GetFirstDirection() * plane.GetSecondDirection(), 0, 1e-15);
  ExpectSame(plane.GetFirstDirection() ^ plane.GetSecondDirection(), plane.GetNormal());
  EXPECT_NEAR(ZEOMathVector(plane.GetNormal()).Norm(), 1, 1e-15);
}

TEST(ZEOMathPlane, DirectionsDependOnTheNormalAlone) {
  // In all four cases the first direction is the axis that follows the normal's largest coordinate
  // in the cycle x, y, z, made perpendicular to the normal. For (1, 1, 0) that is y: (0, 1, 0)
  // minus half of (1, 1, 0) leaves (-0.5, 0.5, 0), which is scaled to length 1.
  const struct {
    ZEOMathVector normal, first, second;
  } cases[] = {{{0, 0, 2}, {1, 0, 0}, {0, 1, 0}},
               {{3, 0, 0}, {0, 1, 0}, {0, 0, 1}},
               {{0, -1, 0}, {0, 0, 1}, {-1, 0, 0}},
               {{1, 1, 0}, {-std::sqrt(0.5), std::sqrt(0.5), 0}, {0, 0, 1}}};  // first axis on a tie
  for (const auto& [normal, first, second] : cases) {
    const ZEOMathPlane plane(ZEOMathPoint(1, 2, 3), normal);
    ExpectSame(plane.GetFirstDirection(), first);
    ExpectSame(plane.GetSecondDirection(), second);
    ExpectSound(plane);
  }
}

TEST(ZEOMathPlane, StaysOrthonormalHoweverItIsSet) {
  const ZEOMathPoint origin(1, 2, 3);
  ZEOMathPlane plane(origin, ZEOMathVector(2, 0, 0), ZEOMathVector(5, 3, 0));
  ExpectSame(plane.GetFirstDirection(), ZEOMathI);
  ExpectSame(plane.GetSecondDirection(), ZEOMathJ);

  EXPECT_EQ(plane.SetDirections(plane.GetSecondDirection(), plane.GetFirstDirection()), 1);
  ExpectSame(plane.GetNormal(), -ZEOMathK);
  ExpectSound(plane);

  const ZEOMathPlane before = plane;
  // Parallel or null vectors span no plane. The three calls are refused, with E_FAIL from Set and
  // 0 from SetDirections, and the comparison with before shows that they change nothing.
  EXPECT_EQ(plane.Set(ZEOMathPoint(), ZEOMathVector(1, 1, 0), ZEOMathVector(-2, -2, 0)), E_FAIL);
  EXPECT_EQ(plane.Set(ZEOMathPoint(), ZEOMathVector(), ZEOMathI), E_FAIL);
  EXPECT_EQ(plane.SetDirections(ZEOMathI, ZEOMathI), 0);
  EXPECT_EQ(plane.GetAxis(), before.GetAxis());
  // A constructor can't return a code, so parallel vectors still have to give a plane with a sound
  // frame.
  ExpectSound(ZEOMathPlane(origin, ZEOMathI, ZEOMathI));

  ZEOMath3x3Matrix mirror;
  mirror.SetFirstColumn(ZEOMathVector(-2, 0, 0));
  mirror.SetSecondColumn(ZEOMathVector(0, 2, 0));
  mirror.SetThirdColumn(ZEOMathVector(0, 0, 2));
  // Mapping both directions and the normal one by one would give a left-handed frame with vectors
  // of length 2.
  ExpectSound(ZEOMathTransformation(mirror, ZEOMathVector()) * ZEOMathPlane(origin, ZEOMathVector(1, 2, 3)));
}

TEST(ZEOMathPlane, DirectionsFromRecordsStayBitForBit) {
  for (int i = 1; i < 50; ++i) {
    const ZEOMathPlane plane(ZEOMathPoint(), ZEOMathVector(i, 7, 13 - i));
    // The constructor must keep directions that are already orthonormal as they are, or the last
    // bits could drift with every round of writing and reading.
    const ZEOMathPlane read(plane.GetOrigin(), plane.GetFirstDirection(), plane.GetSecondDirection());
    EXPECT_EQ(read.GetFirstDirection(), plane.GetFirstDirection());
    EXPECT_EQ(read.GetSecondDirection(), plane.GetSecondDirection());
  }
}

TEST(ZEOMathPlane, MeetsLines) {
  const ZEOMathPlane plane(ZEOMathPoint(0, 0, 5), ZEOMathK);
  const struct {
    ZEOMathLine line;
    int code;
    double t, u, v;  // as preset if there is no single point
  } cases[] = {{{{1, 2, 0}, {0, 0, 2}}, 1, 2.5, 1, 2},
               {{{1, 2, 0}, {0, 0, 1e-9}}, 1, 5e9, 1, 2},  // a short vector isn't taken for a parallel one
               {{{1, 2, 0}, {1e9, 0, 1}}, 0, -7, -7, -7},
               {{{1, 2, 5}, {1, 0, 0}}, 2, -7, -7, -7}};
  for (const auto& c : cases) {
    double t = -7, u = -7, v = -7;
    // The first line starts 5 below the plane, so its vector (0, 0, 2) gives t = 5 / 2. The third
    // one rises by only 1 on a length of 1e9, which counts as parallel with 1e-6: the code is 0
    // off the plane and 2 within it.
    EXPECT_EQ(plane.Intersect(c.line, t, u, v, 1e-6), c.code);
    EXPECT_DOUBLE_EQ(t, c.t);
    EXPECT_DOUBLE_EQ(u, c.u);
    EXPECT_DOUBLE_EQ(v, c.v);
  }
}

TEST(ZEOMathPlane, MeetsPlanes) {
  const ZEOMathPlane plane(ZEOMathPoint(10, 0, 0), ZEOMathVector(0, 1, 2));
  ZEOMathLine line;
  ASSERT_EQ(plane.Intersect(ZEOMathPlane(ZEOMathPoint(0, 4, 0), ZEOMathVector(0, -1, 1)), line), 1);
  // The planes are y + 2z = 0 and z - y = -4. The line's origin is its nearest point to the middle between the planes'
  // origins.
  ExpectSame(line.GetOrigin(), ZEOMathPoint(5, 8.0 / 3, -4.0 / 3));
  ExpectSame(line.GetDirection(), ZEOMathI);
  // Inserted into y + 2z, the origin gives 0 here and -2 in the next line, so the planes coincide
  // or lie apart. The opposite normal makes no difference.
  EXPECT_EQ(plane.Intersect(ZEOMathPlane(ZEOMathPoint(0, 2, -1), ZEOMathVector(0, -1, -2)), line), 2);
  EXPECT_EQ(plane.Intersect(ZEOMathPlane(ZEOMathPoint(0, 2, -2), ZEOMathVector(0, -1, -2)), line), 0);
}

TEST(ZEOMathPlane, MeetsBoxes) {
  const ZEOMathBox box(0, 1, 0, 1, 0, 1);
  const struct {
    ZEOMathPoint origin;
    ZEOMathVector normal;
    bool meets;
  } cases[] = {{{9, 9, 1}, {0, 0, 1}, true},
               {{9, 9, 1.001}, {0, 0, -1}, false},
               {{0.7, 0.7, 0.7}, {1, 1, 1}, true},
               {{1.1, 1.1, 1.1}, {1, 1, 1}, false},
               {{1.1, -1.1, 0}, {1, -1, 0}, false}};
  // Touching counts: the plane z = 1 holds the top face. For the normal (1, 1, 1), the coordinates
  // within the box add up to at most 3, so 2.1 meets and 3.3 misses.
  for (const auto& [origin, normal, meets] : cases) EXPECT_EQ(ZEOMathPlane(origin, normal).IsIntersecting(box), meets);
  EXPECT_FALSE(ZEOMathPlane().IsIntersecting(ZEOMathBox()));
}

TEST(ZEOMathLine, ParametersFollowTheVector) {
  ZEOMathLine line;
  const ZEOMathPoint first(1, 1, 1), second(1, 5, 1);
  ASSERT_EQ(line.Set(first, second), S_OK);
  // The vector is (0, 4, 0) and isn't scaled to length 1, so two units along it are half a
  // parameter.
  EXPECT_DOUBLE_EQ(line.Project(ZEOMathPoint(3, 3, 1)), 0.5);
  EXPECT_DOUBLE_EQ(line.SquareDistanceTo(ZEOMathPoint(3, 3, 1)), 4);
  EXPECT_EQ(line.Set(first, first), E_FAIL);
  EXPECT_EQ(line.GetDirection(), second - first);

  double t = -7;
  EXPECT_FALSE(line.GetParam(ZEOMathPoint(1.1, 3, 1), 0.01, 10, t));
  // (45 - 1) / 4 is 11, beyond the limit of 10. The 41 below gives exactly 10, which is still
  // accepted.
  EXPECT_FALSE(line.GetParam(ZEOMathPoint(1, 45, 1), 0.01, 10, t));
  EXPECT_EQ(t, -7);
  EXPECT_TRUE(line.GetParam(ZEOMathPoint(1.001, 41, 1), 0.01, 10, t));
  EXPECT_DOUBLE_EQ(t, 10);

  const ZEOMathLine null(first, ZEOMathVector());
  EXPECT_EQ(null.Project(second), 0);
  EXPECT_EQ(null.SquareDistanceTo(second), 16);
}

TEST(ZEOMathAxis, RefusesWhatIsNoFrame) {
  ZEOMathAxis axis;
  EXPECT_EQ(axis.Set(ZEOMathPoint(), ZEOMathI, ZEOMathVector(1, 1, 0), ZEOMathK), E_FAIL);
  EXPECT_EQ(axis.Set(ZEOMathPoint(), ZEOMathI, ZEOMathJ, ZEOMathVector()), E_FAIL);
  EXPECT_EQ(axis, ZEOMathOIJK);
  EXPECT_EQ(axis.Set(ZEOMathPoint(), ZEOMathVector(3, 0, 0), ZEOMathK, ZEOMathJ), S_OK);  // left-handed
  EXPECT_EQ(axis.GetFirstDirection(), ZEOMathI);
}

TEST(ZEOMathCircle, MeetsLines) {
  const ZEOMathCircle circle(ZEOMathPoint(0, 0, 1), ZEOMathI, ZEOMathJ, 5);
  const double turn = 2 * ZEOPI;
  // The lines at y = 3 meet the circle at x = -4 and 4. Starting from x = -5, that is t = 1 and 9,
  // or half of it with a vector twice as long. Angles are given within the wanted range, so the
  // point at angle 0 comes out as turn if the range starts at ZEOPIBY2.
  const struct {
    const char* what;
    ZEOMathLine line;
    double lineMin, lineMax, circleMin, circleMax;
    std::vector<double> lineParams, circleParams;
  } cases[] = {
      {"through", {{-5, 3, 1}, {1, 0, 0}}, -100, 100, 0, turn, {1, 9}, {std::atan2(3, -4), std::atan2(3, 4)}},
      {"twice the vector",
       {{-5, 3, 1}, {2, 0, 0}},
       -100,
       100,
       0,
       turn,
       {0.5, 4.5},
       {std::atan2(3, -4), std::atan2(3, 4)}},
      {"ends of the line", {{-5, 3, 1}, {1, 0, 0}}, 2, 9, 0, turn, {9}, {std::atan2(3, 4)}},
      {"ends of the circle", {{0, 0, 1}, {1, 0, 0}}, -9, 9, ZEOPIBY2, turn, {-5, 5}, {ZEOPI, turn}},
      {"part of the circle", {{0, 0, 1}, {1, 0, 0}}, -9, 9, -1, 1, {5}, {0}},
      {"touching", {{0, 5, 1}, {1, 0, 0}}, -9, 9, 0, turn, {0}, {ZEOPIBY2}},
      {"missing a little", {{0, 5.0005, 1}, {1, 0, 0}}, -9, 9, 0, turn, {0}, {ZEOPIBY2}},
      {"missing", {{0, 5.01, 1}, {1, 0, 0}}, -9, 9, 0, turn, {}, {}},
      {"above", {{-5, 3, 2}, {1, 0, 0}}, -100, 100, 0, turn, {}, {}},
      {"across", {{5, 0, 0}, {0, 0, 1}}, -9, 9, 0, turn, {1}, {0}},
      {"across beside", {{4, 0, 0}, {0, 0, 1}}, -9, 9, 0, turn, {}, {}},
      {"slanting", {{4, 0, 0}, {1, 0, 1}}, -9, 9, 0, turn, {1}, {0}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    double lineParams[2] = {-7, -7}, circleParams[2] = {-7, -7};
    const int count =
        circle.Intersect(c.line, c.lineMin, c.lineMax, c.circleMin, c.circleMax, 1e-3, lineParams, circleParams);
    ASSERT_EQ(count, static_cast<int>(c.lineParams.size()));
    for (int i = 0; i < count; ++i) {
      EXPECT_NEAR(lineParams[i], c.lineParams[i], 1e-9);
      EXPECT_NEAR(circleParams[i], c.circleParams[i], 1e-9);
    }
    for (int i = count; i < 2; ++i) EXPECT_EQ(lineParams[i], -7);
  }
}

}  // namespace
