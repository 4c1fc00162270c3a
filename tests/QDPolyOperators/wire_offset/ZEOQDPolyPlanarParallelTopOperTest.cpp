#include "public/ZEOQDPolyPlanarParallelTopOper.h"

#include <numbers>

#include "QDPolyOperators/planar/PlanarTest.h"
#include "ZEOGeometricObjects/ZEOGeoPolyCurve.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "public/ZEOQDPolyPlanarPartitionTopOper.h"

namespace {

using std::numbers::pi;
using Points = std::vector<ZEOMathPoint>;

class PlanarParallel : public PlanarTest {
 protected:
  ZEOBody* Offset(ZEOBody* wires, double distance, short side, bool isRounded = true,
                  const ZEOMathPlane& plane = ZEOMathPlane({0, 0, 0}, ZEOMathK)) {
    auto* oper = ZEOCreatePolyPlanarParallelTopOper(factory.Get(), NewTopData(), wires, plane);
    oper->SetOffsetValue(distance);
    oper->SetParallelSide(side);
    oper->SetRoundedMode(isRounded);
    return Run(oper);
  }

  // Returns for each closed wire the enclosed area, negative if it runs clockwise, and for each open one the length.
  static std::vector<double> GetSizes(const ZEOBody* body) {
    std::vector<double> sizes;
    if (!body) return sizes;
    for (const ZEODomain* domain : body->GetDomains(1)) {
      const auto& wire = static_cast<const ZEOWire&>(*domain);
      double area = 0, length = 0;
      for (const auto& [edge, orientation] : wire.GetOrientedCells<ZEOEdge>()) {
        ZEOListValZEOMathPoint points;
        short onCurve = 1;
        edge->GetPolyCurve(&onCurve)->GetPoints(&points);
        for (int k = 2; k <= points.Size(); ++k) {
          const ZEOMathVector from(points[k - 1]), to(points[k]);
          area += 0.5 * orientation * onCurve * (from ^ to).GetZ();
          length += (to - from).Norm();
        }
      }
      sizes.push_back(wire.IsClosed() ? area : length);
    }
    return sizes;
  }

  ZEOBody* MakeCircle(double radius, int count) {
    ZEOListValZEOMathPoint points;
    for (int k = 0; k <= count; ++k) {
      const double angle = 2 * pi * (k % count) / count;
      points.Append({radius * std::cos(angle), radius * std::sin(angle), 0});
    }
    ZEOVertex* vertex = kit.BuildPolyVertexInSpace(points[1]);
    const ZEORef line(ZEOPolyCreatePolyLine(points));
    return kit.CreateBodyFromListOfCells(
        {kit.CreateEdge(*vertex, *vertex, *polyFactory.CreateCurve(*line, ZEOMathJ, ZEOMathJ), 1)});
  }
};

TEST_F(PlanarParallel, MovesWires) {
  const Points square = Rectangle(0, 0, 10, 10), corner = {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}};
  const Points eight = {{0, 0, 0}, {10, 10, 0}, {10, 0, 0}, {0, 10, 0}, {0, 0, 0}};
  const Points unevenEight = {{0, 0, 0}, {15, 15, 0}, {15, -5, 0}, {0, 10, 0}, {0, 0, 0}};
  const struct {
    const char* name;
    std::vector<Points> wires;
    double distance;
    short side;
    std::vector<double> sizes;
    bool isRounded = true;
  } cases[] = {
      {"into a square", {square}, 1, ZEOSideLeft, {64}},
      {"around a square", {square}, 1, ZEOSideRight, {140 + pi}},
      {"around a square, sharp", {square}, 1, ZEOSideRight, {144}, false},
      {"around a square that runs clockwise", {Reversed(square)}, 1, ZEOSideLeft, {-140 - pi}},
      {"around the core of a slot", {{{0, 0, 0}, {20, 0, 0}, {0, 0, 0}}}, 5, ZEOSideRight, {278.35}},
      {"around an outline that stands across the plane",
       {{{0, 0, 0}, {20, 0, 0}, {20, 0, 5}, {0, 0, 5}, {0, 0, 0}}},
       5,
       ZEOSideRight,
       {}},
      {"around a ramp that ends over its start",
       {{{0, 0, 0}, {10, 0, 1}, {10, 10, 2}, {0, 10, 3}, {0, 0, 4}}},
       1,
       ZEOSideRight,
       {144},
       false},
      {"nowhere", {square}, 0, ZEOSideLeft, {100}},
      {"swallowed", {square}, 6, ZEOSideLeft, {}},
      {"out of the model", {square}, 1e9, ZEOSideRight, {}},
      {"inside a corner", {corner}, 1, ZEOSideLeft, {18}},
      {"around a corner", {corner}, 1, ZEOSideRight, {20 + pi / 2}},
      {"along a hook whose end passes its start from behind",
       {{{2, 4, 0}, {2, 10, 0}, {10, 10, 0}, {10, 4, 0}, {6, 4, 0}, {6, 8, 0}}},
       3,
       ZEOSideLeft,
       {28 + 6 * pi}},
      {"squares side by side", {square, Rectangle(11, 0, 10, 10)}, 1, ZEOSideRight, {275.05}},
      {"crossing wires that run against each other, on no side",
       {square, Reversed(Rectangle(6, 3, 10, 4))},
       1,
       ZEOSideFull,
       {178.67}},
      {"squares that stay apart", {square, Rectangle(13, 0, 10, 10)}, 1, ZEOSideRight, {140 + pi, 140 + pi}},
      {"one swallowed", {Rectangle(20, 0, 1, 1), square}, 1, ZEOSideLeft, {64}},
      {"one whose legs are as long as the distance",
       {{{0, 0, 0}, {3, 0, 0}}, {{20, 1, 0}, {20, 0, 0}, {21, 0, 0}}},
       1,
       ZEOSideLeft,
       {3}},
      {"square in a square", {square, Rectangle(4, 4, 3, 3)}, 1, ZEOSideLeft, {64, 1}},
      {"hole in a square", {square, Reversed(Rectangle(4, 4, 3, 3))}, 1, ZEOSideLeft, {64, -21 - pi}},
      {"hole that passes the border",
       {Rectangle(0, 0, 70, 50), Reversed(Rectangle(30, 20, 10, 10))},
       16,
       ZEOSideLeft,
       {}},
      {"step that leans by a hair",
       {{{0, 0, 0}, {50, 0, 0}, {49.99, -0.01, 5}, {49.99, 40, 5}, {0, 40, 5}, {0, 0, 5}, {0, 0, 0}}},
       2,
       ZEOSideLeft,
       {45.99 * 36}},
      {"hole that meets the border", {square, Reversed(Rectangle(1, 4, 8, 2))}, 1.5, ZEOSideLeft, {7, 7}},
      {"a needle whose far corner would reach into a square",
       {Rectangle(0, 0, 20, 20), {{-1, 10, 0}, {-11, 9, 0}, {-11, 11, 0}, {-1, 10, 0}}},
       3,
       ZEOSideLeft,
       {196, -104.48},
       false},
      {"corners that would reach across all that is left",
       {{{70, 30, 0}, {70, 70, 0}, {40, 70, 0}, {40, 60, 0}, {0, 60, 0}, {0, 40, 0}, {40, 40, 0}, {70, 30, 0}}},
       15,
       ZEOSideLeft,
       {6.47},
       false},
      {"arms twice as wide as the distance",
       {{{0, 0, 0}, {12, 0, 0}, {12, 4, 0}, {4, 4, 0}, {4, 12, 0}, {0, 12, 0}, {0, 0, 0}}},
       2,
       ZEOSideLeft,
       {},
       false},
      {"an open U twice as wide as the distance", {{{0, 0, 0}, {0, 4, 0}, {2, 4, 0}, {2, 0, 0}}}, 1, ZEOSideRight, {}},
      {"both halves of an eight", {eight}, 1, ZEOSideLeft, {6.69, -49.14 - pi}},
      {"an uneven eight on no side", {unevenEight}, 1, ZEOSideFull, {-148.28 - pi, 6.69}},
      {"an uneven eight that runs the other way, on no side",
       {Reversed(unevenEight)},
       1,
       ZEOSideFull,
       {148.28 + pi, -6.69}},
      {"a triangle with loops at its corners, all of them crossings",
       {{{-4, 0, 0}, {16, 0, 0}, {16, -3, 0}, {-4, 12, 0}, {0, 12, 0}, {0, -3, 0}, {-4, 0, 0}}},
       1,
       ZEOSideLeft,
       {24, -18 - pi, -18 - pi, -18 - pi}},
      {"a line into a rectangle", {Rectangle(0, 0, 20, 10), {{-10, 5, 0}, {10, 5, 0}}}, 1, ZEOSideLeft, {59, 9}},
      {"a line out of a rectangle", {Rectangle(0, 0, 20, 10), {{10, 5, 0}, {30, 5, 0}}}, 1, ZEOSideRight, {73.27, 9}},
      {"a line that meets one half of an eight",
       {eight, {{11.5, -5, 0}, {11.5, 15, 0}}},
       1,
       ZEOSideLeft,
       {6.69, 26.61}},
  };
  for (const auto& tried : cases) {
    SCOPED_TRACE(tried.name);
    ZEOBody* wires = MakeWires(tried.wires);
    const int nbObjects = factory->GetNbObjects();
    ZEOBody* result = Offset(wires, tried.distance, tried.side, tried.isRounded);
    std::vector<testing::Matcher<double>> sizes;
    for (const double size : tried.sizes) sizes.push_back(testing::DoubleNear(size, 0.05));
    EXPECT_THAT(GetSizes(result), testing::ElementsAreArray(sizes));
    if (!result) {
      EXPECT_EQ(factory->GetNbObjects(), nbObjects);
      continue;
    }
    for (const ZEOCell* edge : result->GetCells(1)) EXPECT_TRUE(ComesFrom(*edge, wires->GetCells(1)));
  }
}

// Otherwise, no faces could be made between them.
TEST_F(PlanarParallel, HasOneVertexWhereParallelsTouch) {
  const Points outline = {{1, 0, 0}, {3, 0, 0}, {3, 2, 0}, {2, 2, 0}, {2, 3, 0},
                          {0, 3, 0}, {0, 1, 0}, {1, 1, 0}, {1, 0, 0}};
  ZEOVertex* start = kit.BuildPolyVertexInSpace(outline.front());
  for (ZEOBody* wire : {MakeWires({outline}), kit.CreateBodyFromListOfCells({Connect(outline, start, start)})}) {
    ZEOBody* result = Offset(wire, 0.5, ZEOSideLeft, false);
    ASSERT_TRUE(result);
    ZEOBody* faces = Run(ZEOCreatePolyPlanarPartitionTopOper(factory.Get(), nullptr, result, ZEOMathPlane()));
    EXPECT_EQ(DescribeFaces(faces), "1 1");
  }
}

TEST_F(PlanarParallel, PassesTinyEdgesBesideCorners) {
  for (const double size : {1e-5, 1e-3}) {
    const double x = 10 - 0.17 * size, y = 0.98 * size;
    ZEOBody* result = Offset(MakeWire(factory, {{0, 0, 0}, {10, 0, 0}, {x, y, 0}, {x, 10, 0}, {0, 10, 0}, {0, 0, 0}}),
                             3, ZEOSideRight);
    ASSERT_TRUE(result);
    EXPECT_NEAR(support::GetLength(*result), 40 + 6 * pi, 0.05);  // it doesn't run back
  }
}

TEST_F(PlanarParallel, RunsLikeTheWire) {
  ZEOBody* result = Offset(MakeWires({{{0, 0, 3}, {10, 0, 3}, {10, 10, 3}}}), 1, ZEOSideLeft);
  ASSERT_TRUE(result);
  ZEOVertex *first, *last;
  static_cast<ZEOWire&>(*result->GetDomain(1)).GetExtremities(first, last);
  ZEOMathPoint start, end;
  first->GetPoint(start);
  last->GetPoint(end);
  EXPECT_LT(start.DistanceTo({0, 1, 0}), 1e-9);
  EXPECT_LT(end.DistanceTo({9, 10, 0}), 1e-9);
}

TEST_F(PlanarParallel, TurnsTheSidesWithThePlane) {
  const ZEOMathPlane below({0, 0, 0}, -1.0 * ZEOMathK);
  ZEOBody* result = Offset(MakeWires({Rectangle(0, 0, 10, 10)}), 1, ZEOSideRight, true, below);
  EXPECT_THAT(GetSizes(result), testing::ElementsAre(testing::DoubleNear(64, 1e-9)));
}

// A wire of one smooth edge gives two edges.
TEST_F(PlanarParallel, MovesAClosedEdge) {
  for (const short side : {ZEOSideLeft, ZEOSideRight}) {
    ZEOBody* result = Offset(MakeCircle(5, 200), 1, side);
    const double radius = side == ZEOSideLeft ? 4 : 6;
    EXPECT_THAT(GetSizes(result), testing::ElementsAre(testing::DoubleNear(pi * radius * radius, 0.1)));
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetCells(1).Size(), 2);
  }
}

// The middles of two legs zigzag by much less than the distance. This hardly changes their parallels.
TEST_F(PlanarParallel, MovesRoughWires) {
  constexpr int NbPoints = 1500;
  Points first, second;
  for (int k = 0; k <= NbPoints; ++k) {
    const double along = 10.0 * k / NbPoints, aside = along > 3 && along < 7 ? 0.05 * std::sin(1.7 * k * k) : 0;
    first.push_back({along, aside, 0});
    second.push_back({10 + aside, along, 0});
  }
  ZEOVertex* corner = kit.BuildPolyVertexInSpace(first.back());
  ZEOBody* wires = kit.CreateBodyFromListOfCells({Connect(first, nullptr, corner), Connect(second, corner)});
  const struct {
    short side;
    int nbEdges;
    double length;
    ZEOMathPoint ends[2];
  } cases[] = {{ZEOSideLeft, 2, 18, {{0, 1, 0}, {9, 10, 0}}},
               {ZEOSideRight, 3, 20 + pi / 2, {{0, -1, 0}, {11, 10, 0}}}};
  for (const auto& tried : cases) {
    SCOPED_TRACE(tried.side);
    ZEOBody* result = Offset(wires, 1, tried.side);
    EXPECT_THAT(GetSizes(result), testing::ElementsAre(testing::DoubleNear(tried.length, 0.1)));
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetCells(1).Size(), tried.nbEdges);
    ZEOVertex* found[2];
    static_cast<ZEOWire&>(*result->GetDomain(1)).GetExtremities(found[0], found[1]);
    for (const int k : {0, 1}) {
      ZEOMathPoint end;
      found[k]->GetPoint(end);
      EXPECT_LT(end.DistanceTo(tried.ends[k]), 1e-9);
    }
  }
}

// The wire leaves its line at a right angle, and returns along the same path. Points on this path change nothing.
TEST_F(PlanarParallel, RunsAroundAWayThereAndBack) {
  const Points plain = {{0, 0, 0}, {5, 0, 0}, {5, -4, 0}, {5, 0, 0}, {10, 0, 0}};
  const Points detailed = {{0, 0, 0},  {5, 0, 0}, {5, -1.5, 0}, {5, -4, 0},
                           {5, -2, 0}, {5, 0, 0}, {7, 0, 0},    {10, 0, 0}};
  for (const Points& points : {plain, detailed}) {
    SCOPED_TRACE(points.size());
    ZEOBody* wire = kit.CreateBodyFromListOfCells({Connect(points)});
    EXPECT_THAT(GetSizes(Offset(wire, 1, ZEOSideLeft)),
                testing::UnorderedElementsAre(testing::DoubleNear(10, 1e-2), testing::DoubleNear(6 + pi, 1e-2)));
    EXPECT_THAT(GetSizes(Offset(wire, 1, ZEOSideRight)), testing::ElementsAre(testing::DoubleNear(14 + pi, 1e-2)));
  }
}

// One edge is longer than the resolution, but a single one encloses nothing.
TEST_F(PlanarParallel, OfATinyWireIsNothing) {
  ZEOBody* wire = MakeWire(factory, {{0, 0, 0}, {0.0011, 0, 0}, {0.0005, 0.0005, 0}, {0, 0, 0}});
  EXPECT_FALSE(Offset(wire, 0, ZEOSideLeft));
  ASSERT_TRUE(error);
  EXPECT_STREQ(error->GetMsgId().CStr(), "QDPolyInOffsetWithoutResult");
}

TEST_F(PlanarParallel, LiesOnItsSupport) {
  ZEOBody* support = MakeInfinitePlane(ZEOMathPlane({1, 2, 0}, ZEOMathK));
  auto* oper =
      ZEOCreatePolyPlanarParallelTopOper(factory.Get(), NewTopData(), MakeWires({Rectangle(0, 0, 10, 10)}), support);
  oper->SetOffsetValue(1);
  oper->SetLyingOnMode(1);
  oper->EnablePlanarModeling();
  ZEOBody* result = Run(oper);
  ASSERT_TRUE(result);
  for (const ZEOCell* edge : result->GetCells(1)) {
    EXPECT_TRUE(edge->IsLyingOn(*support));
    EXPECT_TRUE(ZEOKVXCast<ZEOGeoPolyCurveOnPlane>(edge->GetGeometry()));
  }
}

}  // namespace
