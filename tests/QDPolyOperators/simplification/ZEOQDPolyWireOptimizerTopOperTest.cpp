/*
 * Checks which points of polylines an optimizer removes, and what happens to the edges, wires and
 * supports around them. The fixture turns lists of points into edges and bodies, runs the operator
 * with a set of options and reads the points back. Exact results are compared for small wires,
 * while a spiral and random walks are measured by the distance of their old points from the new
 * line. The later tests cover stored tangents, images and journal, supports and edges close to
 * each other. A body in which nothing changes is expected back as the same object.
 */
#include "public/ZEOQDPolyWireOptimizerTopOper.h"

#include <algorithm>
#include <cmath>
#include <random>

#include "QDPolyBodyServices/ZEOQDPolyBasicToolKit.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathStream/ZEOSoftwareConfiguration.h"
#include "ZEOMathematics/ZEOMathConstants.h"
#include "ZEOMathematics/ZEOMathPoint2D.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "support/OperatorTest.h"

namespace {

using Points = ZEOListValZEOMathPoint;
using testing::ElementsAre;

constexpr double FarAngle = 25, NearAngle = 20;  // in degrees, above and below the largest turn of a bar

// The tables below fill these options by position, as in {0.9, false, false, 8000}, so the order
// of the fields must not change. With a deviation of 0, the resolution alone decides which points
// go.
struct Options {
  double deviation = 0;
  bool highTolerance = false, angularCriterion = false;
  short level = ZEOKVXDefaultLevel;
};

class WireOptimizer : public support::OperatorTest {
 protected:
  ZEOQDPolyWireOptimizerTopOper* Create(ZEOBody* body, const Options& options = {}) {
    // The configuration has to be in topData before the operator is created with it, since the
    // level can change the result, as the two arc cases show.
    NewTopData()->SetSoftwareConfiguration(ZEORef(GetKVXSoftwareConfiguration(options.level)).Get());
    auto* oper = ZEOCreatePolyWireOptimizerTopOper(factory.Get(), &topData, body);
    // Bodies without wires give no operator. The last test relies on this early return.
    if (!oper) return nullptr;
    oper->SetChordalDeviation(options.deviation);
    if (options.highTolerance) oper->EnableHighTolerance();
    oper->SetAngularCriterion(options.angularCriterion);
    return oper;
  }

  ZEOEdge* MakeEdge(const Points& points) {
    // Lists of points count from 1. Both ends get vertices of their own, even if they are at the
    // same place, so a closed line made here is closed by position and not by a common vertex.
    return MakeEdge(points, *kit.BuildPolyVertexInSpace(points[1]), *kit.BuildPolyVertexInSpace(points[points.Size()]));
  }
  // Takes existing vertices, so that two edges can share one and become parts of the same wire.
  ZEOEdge* MakeEdge(const Points& points, ZEOVertex& start, ZEOVertex& end) {
    ZEOEdge* edge = polyFactory.CreateEdge();
    edge->SetVertex(start, 1);
    edge->SetVertex(end, -1);
    edge->SetGeometry(polyFactory.CreateCurve(*ZEORef<ZEOPolyLine>(ZEOPolyCreatePolyLine(points))));
    return edge;
  }
  static Points PointsOf(const ZEOCell& edge) {
    Points points;
    static_cast<const ZEOEdge&>(edge).GetPolyCurve()->GetPoints(&points);
    return points;
  }

  Points Optimize(const Points& points, const Options& options = {}) {
    // A failed run gives an empty list. The comparisons of sizes and distances then fail, instead
    // of reading an edge that does not exist.
    ZEOBody* result = Run(Create(kit.CreateBodyFromListOfCells({MakeEdge(points)}), options));
    return result ? PointsOf(*result->GetCells(1)[1]) : Points();
  }

  // The tool kit is built from this factory, so it has to be declared after it.
  ZEOGeoPolyFactory& polyFactory = *ZEOGeoPolyFactory::GetPolyFactory(factory.Get());
  ZEOQDPolyBasicToolKit kit{polyFactory, nullptr};
};

// Makes a wire along x, whose two legs deviate from x by an angle.
Points MakeTurn(double degrees) {
  // The replacing bar runs along x, so both legs turn by this angle when the middle point goes.
  // The height is tan(25) = 0.47 or tan(20) = 0.36 in degrees, both below the deviation of 1 in
  // the tests, so that just the angular criterion can keep the point.
  const double angle = degrees * ZEODegreeToRadian;
  return {{-1, 0, 0}, {0, std::tan(angle), 0}, {1, 0, 0}};
}

TEST_F(WireOptimizer, PointsThatGo) {
  // Less than the resolution of 0.001, also when doubled, so points at this distance count as one.
  const double close = 0.0004;
  const Points arc{{-5, 0, 0}, {-3, 0.64, 0}, {-1, 0.96, 0}, {1, 0.96, 0}, {3, 0.64, 0}, {5, 0, 0}};
  // New points need not be old ones: two points equally far from the chord are replaced by their
  // middle, as (1, 0.1) and (2, 0.1) by (1.5, 0.1), except at level 8000. A closed line keeps its
  // farthest point even within the deviation, or it would shrink to nothing. In the hairpin, (5,
  // 0) stays because the chord ends at 3. Before the round corner, (10, 0) stays although it is
  // less than 0.001 from the chord to the next point.
  const struct {
    const char* name;
    Points points, expected;
    Options options = {};
  } cases[] = {
      {"colinear", {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {5, 0, 0}}, {{0, 0, 0}, {5, 0, 0}}},
      {"corner", {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {2, 1, 0}, {2, 2, 0}}, {{0, 0, 0}, {2, 0, 0}, {2, 2, 0}}},
      {"straight side before a round corner",
       {{0, 0, 0}, {5, 0, 0}, {10, 0, 0}, {10.05, 0.0009, 0}, {10.08, 0.03, 0}, {10.08, 5, 0}},
       {{0, 0, 0}, {10, 0, 0}, {10.05, 0.0009, 0}, {10.08, 0.03, 0}, {10.08, 5, 0}}},
      {"hairpin", {{0, 0, 0}, {2, 0, 0}, {5, 0, 0}, {3, close, 0}}, {{0, 0, 0}, {5, 0, 0}, {3, close, 0}}},
      {"two points", {{0, 0, 0}, {close, 0, 0}}, {{0, 0, 0}, {close, 0, 0}}},
      {"no length", {{0, 0, 0}, {0, close, 0}, {close, 0, 0}}, {{0, 0, 0}, {close, 0, 0}}},
      {"small loop",
       {{0, 0, 0}, {0, close, 0}, {close, close, 0}, {0, 0, 0}},
       {{0, 0, 0}, {close, close, 0}, {0, 0, 0}}},
      {"loop within the deviation",
       {{0, 0, 0}, {1, 0, 0}, {1, 2, 0}, {0, 1, 0}, {0, 0, 0}},
       {{0, 0, 0}, {1, 2, 0}, {0, 0, 0}},
       {3}},
      {"near together",
       {{0, 0, 0}, {1, 1, 0}, {1 + close, 1, 0}, {1 + 2 * close, 1, 0}, {2, 0, 0}},
       {{0, 0, 0}, {1 + close, 1, 0}, {2, 0, 0}}},
      {"near to the start", {{0, 0, 0}, {close, 0, 0}, {0, close, 0}, {1, 1, 0}}, {{0, 0, 0}, {1, 1, 0}}},
      {"near to the end",
       {{0, 0, 0}, {1, 1, 0}, {2, 0, 0}, {2, close, 0}, {2 + close, 0, 0}},
       {{0, 0, 0}, {1, 1, 0}, {2 + close, 0, 0}}},
      {"within the deviation", {{0, 0, 0}, {1, 0.01, 0}, {2, -0.01, 0}, {3, 0, 0}}, {{0, 0, 0}, {3, 0, 0}}, {0.02}},
      {"one too far",
       {{0, 0, 0}, {1, 0.1, 0}, {2, 0.2, 0}, {3, 0.3, 0}, {4, 0.2, 0}, {5, 0.1, 0}, {6, 0, 0}},
       {{0, 0, 0}, {3, 0.3, 0}, {6, 0, 0}},
       {0.15}},
      {"arc", arc, {{-5, 0, 0}, {0, 0.96, 0}, {5, 0, 0}}, {0.9}},
      {"arc at a former level", arc, {{-5, 0, 0}, {-1, 0.96, 0}, {1, 0.96, 0}, {5, 0, 0}}, {0.9, false, false, 8000}},
      {"two equally far",
       {{0, 0, 0}, {1, 0.1, 0}, {2, 0.1, 0}, {3, 0, 0}},
       {{0, 0, 0}, {1.5, 0.1, 0}, {3, 0, 0}},
       {0.09}},
      {"resolution", {{0, 0, 0}, {1, 0.005, 0}, {2, 0, 0}}, {{0, 0, 0}, {1, 0.005, 0}, {2, 0, 0}}},
      {"large resolution", {{0, 0, 0}, {1, 0.005, 0}, {2, 0, 0}}, {{0, 0, 0}, {2, 0, 0}}, {0, true}},
      {"deviation instead", {{0, 0, 0}, {1, 0.005, 0}, {2, 0, 0}}, {{0, 0, 0}, {1, 0.005, 0}, {2, 0, 0}}, {1e-4, true}},
      {"turn", MakeTurn(FarAngle), {{-1, 0, 0}, {1, 0, 0}}, {1}},
      {"turn too far", MakeTurn(FarAngle), MakeTurn(FarAngle), {1, false, true}},
      {"turn allowed", MakeTurn(NearAngle), {{-1, 0, 0}, {1, 0, 0}}, {1, false, true}},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    const Points points = Optimize(test.points, test.options);
    // The sizes must agree before the loop reads both lists by the same index.
    ASSERT_EQ(points.Size(), test.expected.Size());
    for (int k = 1; k <= points.Size(); ++k) EXPECT_LT(points[k].DistanceTo(test.expected[k]), 1e-9);
  }
}

// Returns the distance of a point from a polyline.
double DistanceTo(const Points& line, const ZEOMathPoint& point) {
  // A line with fewer than two points has no bar and stays infinitely far, which makes the tests
  // fail when a run returns nothing.
  double smallest = ZEOMathInfinite;
  for (int k = 1; k < line.Size(); ++k) {
    const ZEOMathVector bar = line[k + 1] - line[k];
    // The foot of the perpendicular is limited to the bar, so a point beyond an end is measured to
    // that end. Bars without length get ratio 0, as the division would have no meaning for them.
    const double ratio = bar.SquareNorm() > 0 ? std::clamp((point - line[k]) * bar / bar.SquareNorm(), 0.0, 1.0) : 0.0;
    smallest = std::min(smallest, point.DistanceTo(line[k] + ratio * bar));
  }
  return smallest;
}

TEST_F(WireOptimizer, StaysNearToTheShape) {
  Points spiral;
  const int size = 3000;
  // The 3001 points wind from radius 10 to 20, at least 0.03 apart. This is well above the
  // resolution, so points go because of the deviation and not because they are near together.
  for (int k = 0; k <= size; ++k) {
    const double angle = 10.0 * k / size, radius = 10 + angle;
    spiral.Append({radius * std::cos(angle), radius * std::sin(angle), 3 * std::sin(3 * angle)});
  }
  for (const double deviation : {0.1, 0.01, 0.001}) {
    for (const bool angularCriterion : {false, true}) {
      const Points points = Optimize(spiral, {deviation, false, angularCriterion});
      // Measured from the old points to the new line. Measuring the new points against the spiral
      // would miss a part that was cut off.
      double largest = 0;
      for (const ZEOMathPoint& point : spiral) largest = std::max(largest, DistanceTo(points, point));
      EXPECT_LT(largest, 1.01 * deviation);
      // An arc's height grows with the square of its length.
      EXPECT_LT(points.Size(), 60 / std::sqrt(deviation));
    }
  }
}

// Random walks with gentle or sharp turns, closed or not. Their steps are long, shorter than the resolution, or both.
TEST_F(WireOptimizer, RandomWiresKeepTheTolerance) {
  constexpr double resolution = 0.001;
  std::mt19937 random(1);
  const auto between = [&](double low, double high) { return std::uniform_real_distribution(low, high)(random); };
  for (int round = 0; round < 120; ++round) {
    // Rounds take turns: steps from 0.02 to 1, all above the resolution; from 0.0001 to 0.001, up
    // to the resolution; and from 0.0001 to 1, which mixes both.
    const double shortest = round % 3 == 0 ? 0.02 : 1e-4, longest = round % 3 == 1 ? resolution : 1.0;
    // Exponents are drawn evenly, so small values are as frequent as large ones. The turn ranges
    // from 0.01 to about 3, the deviation from 0.001 to 0.1.
    const double turn = std::pow(10, between(-2, 0.5)), deviation = std::pow(10, between(-3, -1));
    Points walk{{0, 0, 0}};
    ZEOMathDirection heading;
    while (walk.Size() < 200) {
      heading = ZEOMathDirection(heading + turn * ZEOMathVector(between(-1, 1), between(-1, 1), between(-1, 1)));
      // The power spreads the steps evenly over the orders of magnitude: 0 gives the shortest
      // step, 1 the longest.
      walk.Append(walk.Last() + shortest * std::pow(longest / shortest, between(0, 1)) * heading);
    }
    // The way back to the start is one bar, which may be much longer than the other steps.
    if (round % 5 == 0) walk.Append({0, 0, 0});
    const Points points = Optimize(walk, {deviation, false, round % 2 == 0});
    double largest = 0;
    for (const ZEOMathPoint& point : walk) largest = std::max(largest, DistanceTo(points, point));
    // Points nearer together than the resolution may be merged, which moves the line by up to that
    // much on top of the deviation. If all steps are longer, merging plays no part, and a small
    // margin for rounding is enough.
    EXPECT_LT(largest, deviation + (shortest > resolution ? 1e-5 : resolution)) << round;
  }
}

// Stored tangents replace the directions of the first and the last bar, and are copied to the new curve.
TEST_F(WireOptimizer, StoredTangents) {
  // Without stored tangents, this wire keeps its middle point under the same options. With them,
  // the turn is measured from (1, 0, 0) and (1, 0, 0.1), which are at most about 6 degrees off the
  // new bar, so the point may go.
  const Points points = MakeTurn(FarAngle);
  ZEOEdge* edge = MakeEdge(points);
  edge->SetGeometry(
      polyFactory.CreateCurve(*ZEORef<ZEOPolyLine>(ZEOPolyCreatePolyLine(points)), {1, 0, 0}, {1, 0, 0.1}));
  const ZEOBody* result = Run(Create(kit.CreateBodyFromListOfCells({edge}), {1, false, true}));
  ASSERT_TRUE(result);
  const ZEOGeoPolyCurve& curve = *static_cast<ZEOEdge*>(result->GetCells(1)[1])->GetPolyCurve();
  EXPECT_EQ(curve.GetNbPoints(), 2);
  ZEOMathVector start, end;
  ASSERT_TRUE(curve.GetEndTangents(start, end));
  EXPECT_EQ(end, ZEOMathVector(1, 0, 0.1));
}

// The new body contains the unchanged wires, and the unchanged edges of changed wires.
TEST_F(WireOptimizer, ImagesAndJournal) {
  const double close = 0.0004;
  ZEOEdge* straight = MakeEdge({{0, 0, 0}, {9, 0, 0}});
  ZEOVertex& corner = *straight->GetEndVertex();
  // Points 3, 4 and 5 are within the resolution of each other and become one. Point 8 is the
  // middle of points 7 and 9, so it is removed as colinear. Seven of the ten points are left.
  ZEOEdge* changed = MakeEdge({{0, 0, 9},
                               {1, 0, 8},
                               {2, 1, 7},
                               {2 + close, 1, 7},
                               {2 + close, 1 + close, 7},
                               {3, 0, 6},
                               {5, 5, 5},
                               {6, 3, 3},
                               {7, 1, 1},
                               {9, 0, 0}},
                              *kit.BuildPolyVertexInSpace({0, 0, 9}), corner);
  ZEOEdge* alone = MakeEdge({{0, 7, 0}, {1, 8, 0}, {2, 7, 0}});
  ZEOBody* body = kit.CreateBodyFromListOfCells({straight, changed, alone});
  ASSERT_EQ(body->GetNbDomains(), 2);
  auto &wire = static_cast<ZEOWire&>(*body->GetDomain(1)), &other = static_cast<ZEOWire&>(*body->GetDomain(2));

  // The operator is held here because the images are read from it after the run. The mapping of
  // points has to be enabled before.
  const std::unique_ptr<ZEOQDPolyWireOptimizerTopOper> oper(Create(body));
  oper->EnableGeometryMapping();
  ZEOBody* result = nullptr;
  ASSERT_EQ(oper->RunAndGetResult(result, error.Out()), S_OK);
  ASSERT_EQ(result->GetNbDomains(), 2);
  EXPECT_EQ(result->GetDomain(2), &other);
  EXPECT_EQ(oper->ReadImage(other), &other);
  ZEOWire& newWire = *oper->ReadImage(wire);
  EXPECT_EQ(result->GetDomain(1), &newWire);

  ZEORawCollint inputRanks, outputRanks;
  // An unchanged edge is its own image and reports no pairs of ranks, since its points keep their
  // places.
  EXPECT_EQ(oper->ReadImage(*straight, &inputRanks, &outputRanks), straight);
  EXPECT_EQ(inputRanks.Size(), 0);
  ZEOCell* image = oper->ReadImage(*changed, &inputRanks, &outputRanks);
  // Both lists are read in pairs. Inputs 3, 4 and 5 lead to output 3, and input 8 is missing
  // because no new point stands for it, so input 9 leads to output 6.
  EXPECT_THAT(inputRanks, ElementsAre(1, 2, 3, 4, 5, 6, 7, 9, 10));
  EXPECT_THAT(outputRanks, ElementsAre(1, 2, 3, 3, 3, 4, 5, 6, 7));
  EXPECT_EQ(static_cast<ZEOEdge*>(image)->GetEndVertex(), &corner);
  // The new wire must list its edges in the old order and with the old orientations, whether they
  // were replaced or not.
  for (int rank = 1; rank <= 2; ++rank) {
    short orientation = 0, newOrientation = 0;
    ZEOCell* edge = wire.GetCell(rank, &orientation);
    EXPECT_EQ(newWire.GetCell(rank, &newOrientation), oper->ReadImage(*edge));
    EXPECT_EQ(newOrientation, orientation);
  }
  // The journal holds the changed edge alone. Neither the unchanged edges nor the new wire get an
  // entry.
  const std::vector<Item> items = GetItems();
  ASSERT_EQ(items.size(), 1);
  EXPECT_EQ(items[0].type, ZEOKVXJournal::Modification);
  EXPECT_THAT(items[0].firsts, ElementsAre(changed));
  EXPECT_THAT(items[0].lasts, ElementsAre(image));

  // A clean body is returned unchanged.
  ZEOBody* again = Run(Create(result));
  EXPECT_EQ(again, result);
  EXPECT_TRUE(GetItems().empty());
}

// The new edge lies on the supports of the old one, at the same positions.
TEST_F(WireOptimizer, LyingOn) {
  // The second and fourth points lie on straight sides, so the new edge has three points, and
  // positions given by the old ranks have to be converted.
  const Points points{{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {2, 1, 0}, {2, 2, 0}};
  ZEOEdge* edge = MakeEdge(points);
  ZEOGeoPolyCurve& curve = *edge->GetPolyCurve();

  // The supports are an edge that runs the other way with fewer points, without a coupling; an edge that is coupled at
  // some positions; and a plane.
  ZEOEdge *reversed = MakeEdge({{2, 2, 0}, {2, 0, 0}, {0, 0, 0}}),
          *coupled = MakeEdge({{0, 0, 0}, {2, 0, 0}, {2, 2, 0}});
  edge->SetLyingOn(*reversed, nullptr);
  // A position is a curve, the rank of a point and a length from there along the bar. The middle
  // pair is point 2 plus 0.5 on the edge and point 1 plus 1.5 on the support, both at (1.5, 0, 0).
  const ZEOListValZEOCrvParam onEdge{{&curve, 1, 0}, {&curve, 2, 0.5}, {&curve, 5, 0}};
  ZEOGeoPolyCurve& other = *coupled->GetPolyCurve();
  edge->SetLyingOn(*coupled, polyFactory.CreateCouplingCurve(curve, other, 1, onEdge,
                                                             {{&other, 1, 0}, {&other, 1, 1.5}, {&other, 3, 0}}));
  ZEOPlane& plane = *factory->CreatePlane(ZEOMathPlane({0, 0, 0}, ZEOMathI, ZEOMathJ));
  ZEOBody* planar = nullptr;
  kit.BuildPlanarBody(plane, planar);
  ZEOListValZEOMathPoint2D places;
  // The axes of the plane are x and y, so the places in the plane are the first two coordinates.
  for (const ZEOMathPoint& point : points) places.Append({point.GetX(), point.GetY()});
  ZEOCell& face = *planar->GetCells(2)[1];
  edge->SetLyingOn(face, polyFactory.CreateCurveOnPlane(curve, plane, places));

  for (const double deviation : {0.0, 0.1}) {
    const ZEOBody* result = Run(Create(kit.CreateBodyFromListOfCells({edge}), {deviation}));
    ASSERT_TRUE(result);
    const ZEOCell& newEdge = *result->GetCells(1)[1];
    EXPECT_EQ(PointsOf(newEdge).Size(), 3);
    ZEOListPtrZEOCell supports;
    ZEOListPtrZEOGeometry geometries;
    newEdge.GetSupports(supports, geometries);
    // With a deviation, the new edge may leave its supports, so it keeps none of them. At 0 the
    // points removed were on the line anyway, and the supports stay.
    if (deviation > 0) {
      EXPECT_EQ(supports.Size(), 0);
      continue;
    }
    ASSERT_THAT(supports, ElementsAre(reversed, coupled, &face));
    // The first support was given without a coupling and gets one, with orientation -1 because it
    // runs the other way. The third support is the plane and is checked on its own below.
    for (const int k : {1, 2}) {
      const auto* coupling = ZEOKVXCast<ZEOGeoPolyCouplingCurve>(geometries[k]);
      ASSERT_TRUE(coupling);
      ZEOListValZEOCrvParam onNew, onSupport;
      coupling->GetPairs(onNew, onSupport);
      EXPECT_EQ(onNew.Size(), 3);
      EXPECT_NEAR(coupling->GetMaxGap(), 0, 1e-9);
      EXPECT_EQ(coupling->GetOrientation(), k == 1 ? -1 : 1);
    }
    const auto* onPlane = ZEOKVXCast<ZEOGeoPolyCurveOnPlane>(geometries[3]);
    ASSERT_TRUE(onPlane);
    onPlane->GetPoints2D(&places);
    // The corner was the third of five places and is now the second of three.
    EXPECT_EQ(places[2].GetX(), 2);
    EXPECT_EQ(places[2].GetY(), 0);
  }
}

// Without its middle point, the first edge would cross the tip of the second one, which begins at its end. Edges that
// already cross may still do so afterwards.
TEST_F(WireOptimizer, KeepsNearEdgesApart) {
  // In the first case the tip is at height 0.0004 for x = -0.6, where the first edge passes above
  // it at about 0.00089. Without the middle point this edge would run at height 0, below the tip.
  // In the second case the tip at 0.1 is already above the edge, and in the third one, at -0.1, it
  // is below both the old and the new line.
  const struct {
    Points second;
    bool isThinned;
  } cases[] = {{{{0, 0, 0}, {-0.6, 0.0004, 0}, {0, -0.01, 0}}, false},
               {{{0, 0, 0}, {-0.6, 0.1, 0}, {0, -5, 0}}, true},
               {{{0, 0, 0}, {-0.6, -0.1, 0}, {0, -5, 0}}, true}};
  for (const auto& [second, isThinned] : cases) {
    ZEOVertex &start = *kit.BuildPolyVertexInSpace({-10, 0, 0}), &corner = *kit.BuildPolyVertexInSpace({0, 0, 0}),
              &end = *kit.BuildPolyVertexInSpace(second[3]);
    ZEOBody* body = kit.CreateBodyFromListOfCells(
        {MakeEdge({{-10, 0, 0}, {-0.5, 0.0009, 0}, {0, 0, 0}}, start, corner), MakeEdge(second, corner, end)});
    const ZEOBody* result = Run(Create(body));
    // If the middle point has to stay, nothing changes and the body itself comes back.
    EXPECT_EQ(result && result != body, isThinned);
  }
}

TEST_F(WireOptimizer, RefusesWhatIsNoWire) {
  EXPECT_FALSE(Create(nullptr));
  EXPECT_FALSE(Create(support::MakeBody(factory, support::MakeCube(1))));
}

}  // namespace
