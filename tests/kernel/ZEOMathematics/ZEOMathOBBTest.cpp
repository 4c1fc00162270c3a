#include "ZEOMathematics/ZEOMathOBB.h"

#include <gmock/gmock.h>

#include <memory>
#include <random>
#include <vector>

#include "ZEOMathematics/ZEOMathTransformation.h"

namespace {

const ZEOMathTransformation Turned(ZEOMath3x3Matrix(ZEOMathVector(1, 2, 3), 0.7), ZEOMathVector(30, -20, 10));

std::vector<ZEOMathPoint> Map(const ZEOMathTransformation& transformation, std::vector<ZEOMathPoint> points) {
  for (ZEOMathPoint& point : points) point = transformation * point;
  return points;
}

// Corners of the prism with the given sides, and some repeated and inner points.
std::vector<ZEOMathPoint> MakePrism(double x, double y, double z) {
  std::vector<ZEOMathPoint> points = {{0, 0, 0}, {x / 3, y / 4, z / 5}};
  for (int i = 0; i < 8; ++i) points.emplace_back(i & 4 ? x : 0, i & 2 ? y : 0, i & 1 ? z : 0);
  return points;
}

ZEOMathOBB BoxOf(const std::vector<ZEOMathPoint>& points) {
  return ZEOMathOBB(points.data(), static_cast<int>(points.size()));
}

void ExpectHolds(const ZEOMathOBB& box, const std::vector<ZEOMathPoint>& points) {
  for (const ZEOMathPoint& point : points) EXPECT_TRUE(box.IsContaining(point, 0));
}

TEST(ZEOMathOBB, FindsPrisms) {
  const double sides[][3] = {
      {3, 2, 1},     {2, 2, 1},      {1, 1, 1},        {5, 1, 1},  // solid, also with equal sides
      {4, 3, 0},     {3, 3, 0},      {7, 0, 0},        {0, 0, 0},  // flat, straight, a point
      {2e6, 20, 20}, {20, 20, 1e-3}, {1e4, 1e4, 1e-2}, {500, 500, 2e-3}, {800, 1e-3, 0},  // thin
  };
  std::mt19937 random(1);
  std::uniform_real_distribution<> coord(-1, 1);
  for (const auto& [x, y, z] : sides) {
    SCOPED_TRACE(testing::Message() << x << " x " << y << " x " << z);
    for (int round = 0; round < 50; ++round) {
      const ZEOMathVector axis(coord(random), coord(random), coord(random)), shift(30, -20, 10);
      const ZEOMathTransformation turn(ZEOMath3x3Matrix(axis, 3 * coord(random)), shift);
      const std::vector<ZEOMathPoint> points = Map(turn, MakePrism(x, y, z));
      const ZEOMathOBB box = BoxOf(points);
      ASSERT_TRUE(box.IsDefined());
      // The longest side comes first. Rounding of the points themselves grows with their coordinates.
      const double rounding = 1e-15 * (x + 100);
      ASSERT_NEAR(2 * box.GetHalfLength(0), x, 1e-9 * x + rounding);
      ASSERT_NEAR(2 * box.GetHalfLength(1), y, 1e-9 * y + rounding);
      ASSERT_NEAR(2 * box.GetHalfLength(2), z, 1e-9 * z + rounding);
      ExpectHolds(box, points);
    }
  }
}

// Far from the origin, rounding errors alone give small triangles a thickness.
TEST(ZEOMathOBB, SmallTrianglesFarAwayAreFlat) {
  for (const double size : {1e-10, 1e-6, 1e-2}) {
    const std::vector<ZEOMathPoint> points =
        Map(ZEOMathTransformation(ZEOMathVector(1e6, 2e6, 3e6)) * Turned, {{0, 0, 0}, {size, 0, 0}, {0, size, 0}});
    const ZEOMathOBB box = BoxOf(points);
    EXPECT_EQ(box.Volume(), 0);
    ExpectHolds(box, points);
  }
}

// The points lie so near each other that the normals of their hull are rounding errors.
TEST(ZEOMathOBB, HoldsPointsThatNearlyCoincide) {
  const std::vector<ZEOMathPoint> points = {{3.3328129564224471, 7.376075701727383, 9.4858289253087875},
                                            {3.3328129564224471, 7.376075701727383, 9.4858289253087875},
                                            {3.3328129563808511, 7.3760757016653011, 9.485828925257314},
                                            {3.3328129742546686, 7.376075718869993, 9.485828905735703}};
  ExpectHolds(BoxOf(points), points);
}

TEST(ZEOMathOBB, KeepsTheAxesOfTheModel) {
  const double sides[][3] = {{1, 2, 3}, {1, 1, 1}, {0, 2, 3}, {2, 0, 2}, {0, 0, 5}, {0, 0, 0}};
  for (const auto& [x, y, z] : sides) {
    SCOPED_TRACE(testing::Message() << x << " x " << y << " x " << z);
    const ZEOMathOBB box = BoxOf(MakePrism(x, y, z));
    EXPECT_EQ(box.GetAxis(0), ZEOMathI);
    EXPECT_EQ(box.GetAxis(1), ZEOMathJ);
    EXPECT_EQ(box.GetAxis(2), ZEOMathK);
    EXPECT_EQ(2 * box.GetHalfLength(0), x);
    EXPECT_EQ(2 * box.GetHalfLength(1), y);
    EXPECT_EQ(2 * box.GetHalfLength(2), z);
  }
}

TEST(ZEOMathOBB, AxesAreRightHandedWithPositiveLargestCoordinates) {
  const ZEOMathOBB box = BoxOf(Map(Turned, MakePrism(1, 2, 3)));
  for (int axis = 0; axis < 2; ++axis) {
    const ZEOMathDirection& direction = box.GetAxis(axis);
    EXPECT_GT(std::max({direction.GetX(), direction.GetY(), direction.GetZ()}),
              -std::min({direction.GetX(), direction.GetY(), direction.GetZ()}));
  }
  EXPECT_NEAR((box.GetAxis(0) ^ box.GetAxis(1)) * box.GetAxis(2), 1, 1e-15);
}

// Solid and flat clouds on grids have many points in one plane or in line, which must not break their hull.
TEST(ZEOMathOBB, IsNeverLargerThanTheBoxAlongTheAxes) {
  std::mt19937 random(1);
  for (int round = 0; round < 300; ++round) {
    const int cells = 1 + round % 12, depth = round % 3 == 0 ? 0 : cells;
    std::vector<ZEOMathPoint> points;
    for (int i = 0; i < 4 + round; ++i) {
      points.emplace_back(random() % (cells + 1), random() % (cells + 1), random() % (depth + 1));
    }
    if (round % 2) points = Map(Turned, points);

    const ZEOMathOBB box = BoxOf(points);
    ZEOMathBox alongAxes;
    for (const ZEOMathPoint& point : points) alongAxes.Add(point);
    EXPECT_LE(box.Volume(), alongAxes.Volume() * (1 + 1e-12) + 1e-9);
    ExpectHolds(box, points);
  }
}

// A rotated hexagonal prism. One side of its smallest box contains a side of the prism.
TEST(ZEOMathOBB, StandsOnAFaceOfTheHull) {
  std::vector<ZEOMathPoint> points;
  for (int i = 0; i < 12; ++i) points.emplace_back(std::cos(i * ZEOPI / 3), std::sin(i * ZEOPI / 3), i < 6 ? 0 : 10);
  const ZEOMathOBB box = BoxOf(Map(Turned, points));
  EXPECT_NEAR(box.Volume(), 2 * std::sqrt(3.0) * 10, 1e-9);
}

// The smallest box around a regular tetrahedron is a cube, and none of the tetrahedron's faces lies on it.
TEST(ZEOMathOBB, StandsOnEdges) {
  for (const double stretch : {1.0, 1000.0}) {
    const std::vector<ZEOMathPoint> points = Map(Turned, {{0, 0, 0}, {stretch, 1, 0}, {stretch, 0, 1}, {0, 1, 1}});
    const ZEOMathOBB box = BoxOf(points);
    EXPECT_LT(box.Volume(), 1.01 * stretch);
    ExpectHolds(box, points);
  }
}

// All points lie on the hull, so that only some of its faces can be tried.
TEST(ZEOMathOBB, SurroundsLargeRoundSets) {
  std::vector<ZEOMathPoint> points;
  for (int i = 0; i < 20000; ++i) {
    const double z = (i + 0.5) / 10000 - 1, r = std::sqrt(1 - z * z), angle = i * 2.399963;
    points.emplace_back(r * std::cos(angle), r * std::sin(angle), z);
  }
  const ZEOMathOBB box = BoxOf(points);
  EXPECT_NEAR(box.Volume(), 8, 0.01);
  ExpectHolds(box, points);
}

// A round shape has many equally small boxes. Which one is found must not depend on the size of the shape.
TEST(ZEOMathOBB, IsTheSameAtAnySize) {
  for (const int nbSides : {6, 24, 100}) {
    std::vector<ZEOMathPoint> points;
    for (int i = 0; i < 2 * nbSides; ++i) {
      const double angle = i * 2 * ZEOPI / nbSides;
      points.emplace_back(std::cos(angle), std::sin(angle), i < nbSides ? 0 : 3);
    }
    points = Map(Turned, points);
    const ZEOMathOBB box = BoxOf(points);
    for (const double size : {0.1, 3.0, 10.0}) {
      const ZEOMathOBB scaled = BoxOf(Map(ZEOMathTransformation(ZEOMathPoint(), size), points));
      for (int axis = 0; axis < 3; ++axis) EXPECT_GT(scaled.GetAxis(axis) * box.GetAxis(axis), 1 - 1e-9);
    }
  }
}

TEST(ZEOMathOBB, UndefinedWithoutUsablePoints) {
  ZEOMathOBB box;
  const ZEOMathPoint broken(0, std::nan(""), 0);
  EXPECT_EQ(box.DefineElements(nullptr, 0), E_FAIL);
  EXPECT_EQ(box.DefineElements(&broken, 1), E_FAIL);
  EXPECT_EQ(box.Add(ZEOMathOBB()), E_FAIL);
  box.Inflate(10);
  ZEOMathPoint centre(1, 2, 3);
  ZEOListValZEOMathPoint corners = {centre};
  EXPECT_FALSE(box.IsDefined());
  EXPECT_EQ(box.GetCenter(centre), E_FAIL);
  EXPECT_EQ(centre, ZEOMathPoint(1, 2, 3));
  EXPECT_EQ(box.GetCorners(corners), E_FAIL);
  EXPECT_EQ(corners.Size(), 0);
  EXPECT_FALSE(box.IsContaining(ZEOMathPoint(), 1));
  EXPECT_FALSE(ZEOMathOBB(ZEOMathBox()).IsDefined());
}

TEST(ZEOMathOBB, InflationIsTakenBackExactlyOnFlatBoxes) {
  ZEOMathOBB box = BoxOf(Map(Turned, MakePrism(5, 3, 0)));
  EXPECT_EQ(box.Volume(), 0);
  for (const double d : {0.1, 10.0, 1e4}) {
    box.Inflate(d);
    EXPECT_GT(box.Volume(), 0);
    box.Inflate(-d);
    EXPECT_EQ(box.Volume(), 0);
  }
  // If the box is shrunk too far, its volume is negative, whatever the other sides are.
  box.Inflate(-0.1);
  EXPECT_LT(box.Volume(), 0);
  box.Inflate(-1.5);
  EXPECT_LT(box.Volume(), 0);
}

TEST(ZEOMathOBB, CornersAreThePointsOfItsOwnBoxMappedToTheModel) {
  const ZEOMathOBB box = BoxOf(Map(Turned, MakePrism(5, 3, 1)));
  ZEOMathBox own;
  ZEOMathTransformation toModel;
  ASSERT_EQ(box.ConvertToBoxAndTransformation(own, toModel), S_OK);
  ZEOListValZEOMathPoint corners, ownCorners;
  box.GetCorners(corners);
  own.GetCorners(ownCorners);
  ASSERT_EQ(corners.Size(), 8);
  for (int i = 1; i <= 8; ++i) EXPECT_NEAR(corners[i].DistanceTo(toModel * ownCorners[i]), 0, 1e-12);
  // Neighbours of the first corner along the three axes.
  EXPECT_NEAR(corners[1].DistanceTo(corners[5]), 5, 1e-12);
  EXPECT_NEAR(corners[1].DistanceTo(corners[3]), 3, 1e-12);
  EXPECT_NEAR(corners[1].DistanceTo(corners[2]), 1, 1e-12);
}

TEST(ZEOMathOBB, MeetsUnlessAGapExceedsTheTolerance) {
  const ZEOMathOBB cube(ZEOMathBox(-1, 1, -1, 1, -1, 1));
  // A bar across the edge x = y = 1, at a distance. The only axis that separates them is the cross product of two
  // edges.
  const auto makeBar = [](double distance) {
    const ZEOMathDirection out(1, 1, 0), along(1, -1, 1);
    const ZEOMathDirection axes[3] = {along, out, ZEOMathDirection(along ^ out)};
    const double halfLengths[3] = {10, 0, 0};
    ZEOMathOBB bar;
    bar.SetElements(ZEOMathPoint() + (std::sqrt(2.0) + distance) * out, axes, halfLengths);
    return bar;
  };
  const struct {
    double distance, tolerance;
    bool meets;
  } cases[] = {{0, 0, true}, {0.01, 0, false}, {0.01, 0.02, true}, {-0.01, 0, true}};
  for (const auto& [distance, tolerance, meets] : cases) {
    EXPECT_EQ(cube.IsIntersecting(makeBar(distance), tolerance), meets) << distance << " " << tolerance;
    EXPECT_EQ(makeBar(distance).IsIntersecting(cube, tolerance), meets) << distance << " " << tolerance;
  }
}

TEST(ZEOMathOBB, SumHoldsBothBoxes) {
  ZEOMathOBB lower = BoxOf(Map(Turned, MakePrism(4, 3, 1)));
  const ZEOMathTransformation lifted = Turned * ZEOMathTransformation(ZEOMathVector(0, 0, 1));
  EXPECT_EQ(lower.Add(BoxOf(Map(lifted, MakePrism(4, 3, 1)))), S_OK);
  EXPECT_NEAR(lower.Volume(), 24, 1e-9);
  ZEOMathOBB sum;
  EXPECT_EQ(sum.Add(lower), S_OK);
  EXPECT_EQ(sum.Volume(), lower.Volume());
}

TEST(ZEOMathOBB, InertiaWeighsRepeatedPoints) {
  // Many repeated points in the plane z = 0, and one stray point above it.
  std::vector<ZEOMathPoint> points(1, ZEOMathPoint(4, 0, 3));
  for (int i = 0; i < 1000; ++i) points.emplace_back(i & 1 ? 4 : -4, i & 2 ? 3 : -3, 0);
  ZEOMathOBB box;
  ASSERT_EQ(box.DefineByInertia(points.data(), static_cast<int>(points.size())), S_OK);
  EXPECT_LT(box.GetAxis(2).GetAngleTo(ZEOMathK), 0.01);
}

TEST(ZEOMathAdvancedBox, CopiesKeepKindAndContent) {
  const ZEOMathOBB children[2] = {ZEOMathOBB(ZEOMathBox(0, 1, 0, 1, 0, 1)), ZEOMathOBB(ZEOMathBox(5, 6, 0, 1, 0, 1))};
  const ZEOMathOBBCloud cloud(children, 2);
  const std::unique_ptr<ZEOMathAdvancedBox> copy(cloud.Duplicate());
  copy->Inflate(0.5);
  ASSERT_EQ(copy->GetType(), ZEOMathOBBCloudType);

  const ZEOMathOBB* boxes = nullptr;
  int count = 0;
  static_cast<const ZEOMathOBBCloud&>(*copy).GetChildren(boxes, count);
  ASSERT_EQ(count, 2);
  EXPECT_EQ(boxes[1].Volume(), 8);
  cloud.GetChildren(boxes, count);
  EXPECT_EQ(boxes[1].Volume(), 1);
  EXPECT_EQ(ZEOMathOBBCloud().GetChildren(boxes, count), S_OK);
  EXPECT_EQ(boxes, nullptr);
  EXPECT_EQ(count, 0);
}

}  // namespace
