/*
 * Checks an operator that moves a wire sideways and down along a draft, either as far as a plane
 * or by a given length. A test builds its input body, sets up an operator through one of two
 * fixture helpers or the factory call itself, runs it, and measures the resulting body. Expected
 * values come from plain geometry: at 45 degrees a point at height h lands h beside itself on the
 * plane, and at 90 degrees an offset by length leaves heights as they are. For a wire that runs
 * towards +x, the right side is -y and the left side is +y. Settings must be made before the run,
 * and local values are attached to vertices of the input body itself, so that body has to stay at
 * hand.
 */
#include "public/ZEOQDPolyDraftOffsetWireTopOper.h"

#include <algorithm>
#include <memory>
#include <numbers>

#include "QDPolyBodyServices/ZEOQDPolyPointOnWire.h"
#include "QDPolyBodyServices/ZEOQDPolySetOfEdgePoints.h"
#include "QDPolyOperators/planar/PlanarTest.h"
#include "ZEOGeometricObjects/ZEOGeoPolyCurve.h"
#include "framework/ZEOQDPolyVariables.h"
#include "support/Forced.h"

namespace {

using std::numbers::pi;
using Points = std::vector<ZEOMathPoint>;
using testing::ElementsAre;

// The target plane is z = 0, so the height of a point is simply its z coordinate, and landing on
// the plane means z = 0 in the checks.
const ZEOMathPlane Ground({0, 0, 0}, ZEOMathK);

class DraftOffsetWire : public PlanarTest {
 protected:
  DraftOffsetWire() { replaysInLargerUnit = true; }

  // No length is given here, because height and angle determine it: a point at height 2 moves 2 *
  // tan(angle) sideways, so 2 at pi / 4 and about 1.155 at pi / 6.
  ZEOQDPolyDraftOffsetWireTopOper* CreateToPlane(ZEOBody* wires, double angle, short side = ZEOSideRight) {
    auto* oper = ZEOCreatePolyDraftOffsetWireTopOper(factory.Get(), NewTopData(), wires, Ground);
    oper->SetDraftAngle(angle);
    oper->SetDraftSide(side);
    return oper;
  }
  // Passing a direction instead of a plane selects the offset by length. The move leans away from
  // the downward direction by the angle: with length 2 and pi / 6, a point sinks by 2 * cos(pi /
  // 6) = 1.732 and goes 1 sideways. With pi / 2 it stays at its height.
  ZEOQDPolyDraftOffsetWireTopOper* CreateByLength(ZEOBody* wires, double angle, double length,
                                                  short side = ZEOSideRight) {
    const ZEOMathDirection up(ZEOMathK);
    auto* oper = ZEOCreatePolyDraftOffsetWireTopOper(factory.Get(), NewTopData(), wires, up);
    oper->SetDraftAngle(angle);
    oper->SetOffsetValue(length);
    oper->SetDraftSide(side);
    return oper;
  }

  // Returns the vertices of the first wire, in their order.
  static Points GetVertices(const ZEOBody* body) {
    // A missing body gives an empty list, so a failed run shows up as a mismatch of vertices and
    // not as a crash.
    Points points;
    if (!body) return points;
    const auto& wire = static_cast<const ZEOWire&>(*body->GetDomain(1));
    // Vertex ranks run from 0 to the number of edges, so an open wire of two edges gives three
    // points. A closed wire gives its first vertex again at the end, hence five points for a
    // square.
    for (int rank = 0; rank <= wire.GetNbEdges(); ++rank) wire.GetVertex(rank)->GetPoint(points.emplace_back());
    return points;
  }
  // Compares by distance, with room for expected values that are rounded to three decimals, such
  // as 5.243. The coordinates are captured by value because the matcher is used after this call
  // has returned.
  static testing::Matcher<ZEOMathPoint> Near(double x, double y, double z) {
    return testing::ResultOf([=](const ZEOMathPoint& point) { return point.DistanceTo({x, y, z}); }, testing::Lt(2e-3));
  }
  // The rank counts from 0 along the first wire, as in GetVertices. The vertex belongs to the
  // body, which is what the local settings of an operator need: a new vertex at the same place
  // would not be the same object.
  static ZEOVertex& GetVertex(const ZEOBody& body, int rank) {
    return *static_cast<const ZEOWire&>(*body.GetDomain(1)).GetVertex(rank);
  }
};

// The parallels of the edges beside the notch overlap. If the wire rises, they only nearly overlap, and continue to
// corners.
TEST_F(DraftOffsetWire, MeetsInTheMiddleWhereANotchIsGone) {
  for (const double rise : {0.0, 0.05}) {
    // At 45 degrees the offset equals the height. With a rise of 0.05 the wire is at 2.5 above x =
    // 10, so the trace passes y = -2.5 there, and y = -3 at x = 20. The notch is 2 wide, and its
    // two sides move towards each other by about 2 each, so they change places and must vanish.
    const auto at = [rise](double x, double y) { return ZEOMathPoint(x, y, 2 + rise * x); };
    auto* oper = CreateToPlane(MakeWires({{at(0, 0), at(9, 0), at(9, 3), at(11, 3), at(11, 0), at(20, 0)}}), pi / 4);
    oper->SetRoundedMode(0);
    EXPECT_THAT(GetVertices(Run(oper)),
                ElementsAre(Near(0, -2, 0), Near(10, -2 - 10 * rise, 0), Near(20, -2 - 20 * rise, 0)));
  }
}

// The corners become round. Their arcs only have a few points, those of the octagon a single bar. At the gentle
// corners, there is no space for an arc.
TEST_F(DraftOffsetWire, MovesStraightSidesByItsLength) {
  const Points octagon = {{10, 0, 0},  {50, 0, 0}, {60, 10, 0}, {60, 30, 0}, {50, 40, 0},
                          {10, 40, 0}, {0, 30, 0}, {0, 10, 0},  {10, 0, 0}};
  const Points gentle = {{0, 0, 0}, {55, 0, 0}, {60, 40, 0}, {60, 80, 0}, {55, 120, 0}, {0, 120, 0}, {0, 0, 0}};
  // The three outlines reach x = 60 on their right, and run counterclockwise where their points
  // are listed here, so the right side is the outside.
  for (const auto& [outline, length] : {std::pair(Rectangle(0, 0, 60, 30), 1.0), {octagon, 0.1}, {gentle, 0.05}}) {
    ZEOBody* wires = MakeWires({outline});
    for (int step = 1; step <= 4; ++step) {
      // The result of one step is the input of the next, so arcs and short bars made earlier have
      // to be offset again. An error in a single step would add up over the four.
      wires = Run(CreateByLength(wires, pi / 2, length));
      ASSERT_TRUE(wires);
      double end = 0;
      for (const ZEOMathPoint& point : GetVertices(wires)) end = std::max(end, point.GetX());
      // The straight side at x = 60 must move by exactly the length, whatever becomes of the
      // corners: after four steps of 0.1 the octagon ends at 60.4.
      EXPECT_NEAR(end, 60 + step * length, 1e-6);
    }
  }
}

TEST_F(DraftOffsetWire, ReachesThePlane) {
  const double root = std::sqrt(3.0);
  const Points square = Rectangle(0, 0, 10, 10, 2), corner = {{0, 0, 2}, {10, 0, 2}, {10, 10, 2}};
  // Distances count without their sign: 3 * pi / 4 gives the same trace as pi / 4, and a wire
  // below the plane the same as its mirror image above. In the last case the first leg is at
  // height 3 and keeps 3 away from the corner at (4, 0) until (6.121, -2.121), which is 3 along
  // the second leg's normal. The step down to height 1 then leads straight in to (4.707, -0.707),
  // which is 1 along that normal.
  const struct {
    const char* name;
    Points wire;
    double angle;
    short side;
    std::vector<testing::Matcher<ZEOMathPoint>> vertices;
    // Cases that leave this out run with rounded corners. The last one turns it off, so its corner
    // is the single point (5.243, -3), with 5.243 = 4 + 3 * tan(pi / 8).
    bool isRounded = true;
  } cases[] = {
      {"inside a corner", corner, pi / 4, ZEOSideLeft, {Near(0, 2, 0), Near(8, 2, 0), Near(8, 10, 0)}},
      {"obtuse", corner, 3 * pi / 4, ZEOSideLeft, {Near(0, 2, 0), Near(8, 2, 0), Near(8, 10, 0)}},
      {"steep",
       corner,
       pi / 6,
       ZEOSideLeft,
       {Near(0, 2 / root, 0), Near(10 - 2 / root, 2 / root, 0), Near(10 - 2 / root, 10, 0)}},
      {"along the direction", corner, 0, ZEOSideLeft, {Near(0, 0, 0), Near(10, 0, 0), Near(10, 10, 0)}},
      {"rising", {{0, 0, 1}, {10, 0, 3}}, pi / 4, ZEOSideRight, {Near(0, -1, 0), Near(10, -3, 0)}},
      {"from below", {{0, 0, -1}, {10, 0, -3}}, pi / 4, ZEOSideRight, {Near(0, -1, 0), Near(10, -3, 0)}},
      {"through the plane", {{0, 0, -2}, {10, 0, 2}}, pi / 4, ZEOSideLeft, {Near(0, 2, 0), Near(10, 2, 0)}},
      {"around a corner from the top of a step, then in to its foot",
       {{0, 0, 3}, {4, 0, 3}, {4, 0, 1}, {8, 4, 1}},
       pi / 4,
       ZEOSideRight,
       {Near(0, -3, 0), Near(5.243, -3, 0), Near(6.121, -2.121, 0), Near(4.707, -0.707, 0), Near(8.707, 3.293, 0)},
       false},
  };
  for (const auto& tried : cases) {
    SCOPED_TRACE(tried.name);
    ZEOBody* wires = MakeWires({tried.wire});
    auto* oper = CreateToPlane(wires, tried.angle, tried.side);
    oper->SetRoundedMode(tried.isRounded);
    ZEOBody* result = Run(oper);
    EXPECT_THAT(GetVertices(result), testing::ElementsAreArray(tried.vertices));
    // The comparison above has already failed for a missing result, so the loop can go on to the
    // next case.
    if (!result) continue;
    // An edge of the trace has to be traceable to an edge of the input, also where a step of the
    // wire became an edge within the plane.
    for (const ZEOCell* edge : result->GetCells(1)) EXPECT_TRUE(ComesFrom(*edge, wires->GetCells(1)));
  }
}

// Steps may be parallel to the direction.
TEST_F(DraftOffsetWire, ClimbsAsTheWireDoes) {
  // The front and back sides step from height 2 to 7 at x = 25. Down to the plane, the low half is
  // inset by 2 and the high half by 7: 36 + 2 * 23 for the low part, 26 + 2 * 18 for the high
  // part, and 2 * 5 for the steps give the 154 below.
  const Points border = {{0, 0, 2},   {25, 0, 2},  {25, 0, 7}, {50, 0, 7}, {50, 40, 7},
                         {25, 40, 7}, {25, 40, 2}, {0, 40, 2}, {0, 0, 2}};
  const Points corners = {{0, 0, 0}, {50, 0, 0}, {50, 0, 5}, {50, 40, 5}, {0, 40, 5}, {0, 0, 5}, {0, 0, 0}};
  // Upright end legs of 3 and 4. Moved by length they keep their size. Down to the plane at 45
  // degrees they lie flat, from 5 to 2 and from 2 to 6 beside the wire, which again gives 3 and 4.
  const Points ends = {{0, 0, 5}, {0, 0, 2}, {10, 0, 2}, {10, 0, 6}};
  // Seen from above this is a figure of eight, with two turns to the right and two equally sharp
  // ones to the left. What the parallel loses at the former it gains at the latter, so the
  // expected length is that of the wire itself.
  const Points eight = {{0, 0, 0}, {10, 10, 0}, {10, 10, 5}, {10, 0, 5}, {0, 10, 5}, {0, 10, 0}, {0, 0, 0}};
  // The wire starts and ends in the middle of a side, at different heights. An inset of 2 shortens
  // its end legs from 5 to 3 and the three full legs from 10 to 6, while their rises of 0.5 and 1
  // remain.
  const Points tower = {{5, 0, 0}, {10, 0, 0.5}, {10, 10, 1.5}, {0, 10, 2.5}, {0, 0, 3.5}, {5, 0, 4}};
  Points helix;
  // There are 24 bars per turn, so 48 bars make two turns that rise by 12, and the first 25 points
  // make one turn that rises by 6. Seen from above, a bar is 20 * sin(pi / 24) long, and a corner
  // between two bars takes 4 * tan(pi / 24) off the inset parallel. Two turns have 47 such
  // corners, one turn has 23.
  for (int k = 0; k <= 48; ++k) helix.emplace_back(10 * std::cos(pi * k / 12), 10 * std::sin(pi * k / 12), k / 4.0);
  const struct {
    const char* name;
    Points wire;
    bool isToPlane;
    short side;
    // Measured in space, with the upright parts included.
    double length;
  } cases[] = {{"in the sides", border, false, ZEOSideLeft, 2 * (46 + 36) + 10},
               {"in the corners", corners, false, ZEOSideRight, 2 * (54 + 44) + 10},
               {"at the ends", ends, false, ZEOSideLeft, 10 + 3 + 4},
               {"over itself", helix, false, ZEOSideLeft,
                std::hypot(48 * 20 * std::sin(pi / 24) - 47 * 4 * std::tan(pi / 24), 12)},
               {"one full turn", Points(helix.begin(), helix.begin() + 25), false, ZEOSideLeft,
                std::hypot(24 * 20 * std::sin(pi / 24) - 23 * 4 * std::tan(pi / 24), 6)},
               {"one full turn from the middle of a leg", tower, false, ZEOSideLeft,
                2 * std::hypot(3, 0.5) + 3 * std::hypot(6, 1)},
               {"over itself, and back to its start", eight, false, ZEOSideRight, 20 + 20 * std::sqrt(2) + 10},
               {"in the sides, down to a plane", border, true, ZEOSideLeft, 154},
               {"at the ends, down to a plane", ends, true, ZEOSideLeft, 10 + 3 + 4}};
  for (const auto& tried : cases) {
    SCOPED_TRACE(tried.name);
    ZEOBody* wires = MakeWires({tried.wire});
    auto* oper =
        tried.isToPlane ? CreateToPlane(wires, pi / 4, tried.side) : CreateByLength(wires, pi / 2, 2, tried.side);
    // Sharp corners keep the count of edges equal to the input's. Arcs at the vertices would add
    // edges of their own.
    oper->SetRoundedMode(0);
    const ZEOBody* result = Run(oper);
    ASSERT_TRUE(result);
    EXPECT_NEAR(support::GetLength(*result), tried.length, 1e-3);
    // Upright steps have no extent when seen along the direction, but must still yield an edge
    // each.
    EXPECT_EQ(result->GetCells(1).Size(), wires->GetCells(1).Size());
    for (const ZEOCell* edge : result->GetCells(1)) EXPECT_TRUE(ComesFrom(*edge, wires->GetCells(1)));
  }
}

// The wire may begin at any corner, and run either way. Sharp corners lie inside an edge.
TEST_F(DraftOffsetWire, TurnsCornersAtTheFootOfSteps) {
  Points corners = {{0, 0, 0}, {50, 0, 0}, {50, 0, 5}, {50, 40, 5}, {0, 40, 5}, {0, 0, 5}};
  // The list is reversed at the end of the first round, when the side changes too. The parallel
  // therefore stays outside the outline in both rounds.
  for (const short side : {ZEOSideRight, ZEOSideLeft}) {
    // Six turns of the list bring it back to its first order, so twelve passes try each starting
    // corner once with round and once with sharp corners.
    for (std::size_t k = 0; k < 2 * corners.size(); ++k) {
      const bool isSharp = k >= corners.size();
      SCOPED_TRACE(testing::Message() << side << " " << k);
      std::ranges::rotate(corners, corners.begin() + 1);
      Points wire = corners;
      wire.push_back(corners.front());
      // The same vertex object serves as start and end, which closes the wire when its whole
      // outline is one edge.
      ZEOVertex* const start = kit.BuildPolyVertexInSpace(wire.front());
      // In the sharp case the outline is a single edge, so the corners and upright steps are
      // points within it rather than vertices.
      ZEOBody* wires = isSharp ? kit.CreateBodyFromListOfCells({Connect(wire, start, start)}) : MakeWires({wire});
      auto* oper = CreateByLength(wires, pi / 2, 2, side);
      oper->SetRoundedMode(!isSharp);
      const ZEOBody* result = Run(oper);
      ASSERT_TRUE(result);
      double onGround = 0;
      for (const ZEOCell* edge : result->GetCells(1)) {
        const ZEOListValZEOMathPoint points = static_cast<const ZEOEdge*>(edge)->GetPolyPoints();
        // The list counts from 1, so the first bar lies between points 1 and 2.
        for (int point = 2; point <= points.Size(); ++point) {
          // Skips bars that rise or lie on the upper level. What remains is the part at the foot
          // of the steps.
          if (std::max(points[point - 1].GetZ(), points[point].GetZ()) > 1e-6) continue;
          onGround += points[point].DistanceTo(points[point - 1]);
        }
      }
      // The lower side is 50 long. Beyond its ends, two quarter arcs of radius 2 add pi each, or
      // two sharp corners add 2 each. The tolerance leaves room for arcs made of bars.
      EXPECT_NEAR(onGround, 50 + (isSharp ? 4 : 2 * pi), 0.05);
    }
    std::ranges::reverse(corners);
  }
}

// The corners may have any heights and drafts.
TEST_F(DraftOffsetWire, ReachesThePlaneWithSharpCorners) {
  for (const short side : {ZEOSideLeft, ZEOSideRight}) {
    for (const bool isVarying : {false, true}) {
      ZEOBody* wires = MakeWires({{{0, 0, 2}, {20, 0, 3}, {20, 20, 1}, {0, 20, 2}, {0, 0, 2}}});
      ZEOQDPolyDraftOffsetWireTopOper* oper = CreateToPlane(wires, pi / 4, side);
      oper->SetRoundedMode(0);
      // Gives the four corners angles of 0.5, 0.6, 0.7 and 0.8. Rank 4 is left out because it is
      // the first vertex again.
      for (int k = 0; k < 4 && isVarying; ++k) oper->AppendLocalDraftAngle(GetVertex(*wires, k), 0.5 + 0.1 * k);
      const Points vertices = GetVertices(Run(oper));
      // Four corners and the repeated start. Without this check, an empty result would pass the
      // loop below.
      EXPECT_GE(vertices.size(), 5u);
      for (const ZEOMathPoint& vertex : vertices) EXPECT_NEAR(vertex.GetZ(), 0, 1e-6);
    }
  }
}

// The traces of both edges are nearly in line, and would meet far behind the corner.
TEST_F(DraftOffsetWire, TurnsSlightCornersWhereItRises) {
  auto* oper = CreateToPlane(MakeWires({{{0, 0, 1}, {10, 0, 5}, {20, -0.5, 9.4}}}), pi / 4, ZEOSideLeft);
  oper->SetRoundedMode(0);
  // The offset at the corner is 5, and the wire turns by atan(0.05). The sharp corner therefore
  // lies 5 * tan(half the turn) = 0.125 farther on, at (10.125, 5), between the ends (10, 5) and
  // (10.25, 4.994) of the two traces.
  EXPECT_THAT(GetVertices(Run(oper)), ElementsAre(Near(0, 1, 0), Near(10.125, 5, 0), Near(20.469, 8.888, 0)));
}

// This also holds if the parallels beside a corner meet far away, or rise steeply.
TEST_F(DraftOffsetWire, KeepsCornersNearTheirVertices) {
  // With lengths 1, 4.8 and 1, the parallels run from (0, -1) to (4, -4.8) and from (8.8, 0) to
  // (5, 4). Extended, they would meet at (100, -96), so the corner is expected at (8.8, -4.8)
  // instead. In the last case the second parallel leans from x = 9 to 8.99 over a length of 10,
  // and crosses y = 1 at x = 8.999.
  const struct {
    const char* name;
    Points wire;
    // One length per vertex, in the order of the ranks. They take the place of the general length
    // of 1.
    std::vector<double> lengths;
    short side;
    bool isRounded;
    std::vector<testing::Matcher<ZEOMathPoint>> vertices;
  } cases[] = {
      {"before a steep step",
       {{0, 0, 0}, {10, 0, 0}, {10, 0.1, 2}, {10, 10, 2}},
       {1, 1, 1, 1},
       ZEOSideRight,
       false,
       {Near(0, -1, 0), Near(11, -1, -0.5), Near(11, 0.1, 2), Near(11, 10, 2)}},
      {"between parallels that run nearly side by side",
       {{0, 0, 0}, {4, 0, 0}, {4, 4, 0}},
       {1, 4.8, 1},
       ZEOSideRight,
       false,
       {Near(0, -1, 0), Near(8.8, -4.8, 0), Near(5, 4, 0)}},
      {"where the parallels cross",
       {{0, 0, 0}, {10, 0, 5}, {10, 10, 5}},
       {1, 1, 1.01},
       ZEOSideLeft,
       true,
       {Near(0, 1, 0), Near(8.999, 1, 5), Near(8.99, 10, 5)}},
  };
  for (const auto& tried : cases) {
    SCOPED_TRACE(tried.name);
    ZEOBody* wire = MakeWires({tried.wire});
    auto* oper = CreateByLength(wire, pi / 2, 1, tried.side);
    oper->SetRoundedMode(tried.isRounded);
    for (int k = 0; k < std::ssize(tried.lengths); ++k) {
      oper->AppendLocalOffsetValue(GetVertex(*wire, k), tried.lengths[k]);
    }
    EXPECT_THAT(GetVertices(Run(oper)), testing::ElementsAreArray(tried.vertices));
  }
}

// Where the wire passes through the plane, its trace touches it.
TEST_F(DraftOffsetWire, PassesThroughThePlane) {
  ZEOBody* result = Run(CreateToPlane(MakeWires({{{0, 0, -2}, {10, 0, 2}}}), pi / 4, ZEOSideLeft));
  ASSERT_TRUE(result);
  // The trace has to stay in one edge although its distance from the wire falls to zero on the
  // way.
  ASSERT_EQ(result->GetCells(1).Size(), 1);
  ZEOListValZEOMathPoint points;
  static_cast<ZEOEdge*>(result->GetCells(1)[1])->GetPolyCurve()->GetPoints(&points);
  double nearest = 10;
  // The wire meets the plane at x = 5, halfway between heights -2 and 2. The end points of the
  // trace are more than 5 away from there, so the curve needs a point of its own near the
  // crossing.
  for (const ZEOMathPoint& point : points) nearest = std::min(nearest, point.DistanceTo({5, 0, 0}));
  EXPECT_LT(nearest, 0.02);
}

// The trace is divided where the wire passes through the plane. One part is shorter than the largest offset along it.
TEST_F(DraftOffsetWire, KeepsBothTracesOfASteepWireOnBisectors) {
  // Seen from above, the first bar is about 4.3 long, but its ends are 18.9 above and 26 below the
  // plane. At 45 degrees the offsets are several times longer than the bar they belong to.
  auto* oper = CreateToPlane(MakeWires({{{0.73, 1, 18.9}, {5, 0.82, -26}, {10, -1, -1.8}}}), pi / 4);
  oper->EnableSmoothBisectorMode();
  const ZEOBody* result = Run(oper);
  ASSERT_TRUE(result);
  EXPECT_EQ(result->GetNbDomains(), 2);
  EXPECT_NEAR(support::GetLength(*result), 79.01, 0.01);
}

// The distance between a vertex, or a coupled point of an edge, and its image is the length of the draft.
TEST_F(DraftOffsetWire, CouplesWhatItMoves) {
  const double length = 2, angle = pi / 6;
  for (const Points& line : {Rectangle(0, 0, 10, 10, 3), Points{{0, 0, 3}, {10, 0, 3}, {10, 10, 3}, {0, 15, 3}}}) {
    ZEOBody* wires = MakeWires({line});
    ZEOQDPolyDraftOffsetWireTopOper* oper = CreateByLength(wires, angle, length);
    oper->EnableOffsetVerticesFiliation();
    ZEOListPtrZEOVertex input, offset, traced;
    ZEORawCollPV onInput, onOffset, first, second, none;
    // The operator's answers are collected in the callback given to Run. The lists are declared
    // outside it, so that they can be compared with the result afterwards.
    ZEOBody* result = Run(oper, [&] {
      oper->GetCouplingVertices(input, offset);
      oper->GetCouplingPointsOnEdges(onInput, onOffset);
      oper->GetOffsetVerticesFiliation(traced, first, second);
      // Asks for the coupled points a second time. The operator hands them out once, so both lists
      // must come back empty.
      oper->GetCouplingPointsOnEdges(none, none);
    });
    ASSERT_TRUE(result);
    EXPECT_EQ(none.Size(), 0);
    for (ZEOCell* vertex : wires->GetCells(0)) EXPECT_TRUE(input.Locate(static_cast<ZEOVertex*>(vertex)));
    // The lists run in parallel: entry k of one is the image of entry k of the other, counted from
    // 1.
    for (int k = 1; k <= input.Size(); ++k) {
      ZEOMathPoint from, to;
      input[k]->GetPoint(from);
      offset[k]->GetPoint(to);
      EXPECT_NEAR(from.DistanceTo(to), length, 1e-6);
      // The move is downwards: with length 2 and pi / 6, a point at height 3 arrives at 3 - 1.732
      // = 1.268.
      EXPECT_NEAR(to.GetZ(), 3 - length * std::cos(angle), 1e-6);
    }
    EXPECT_EQ(onInput.Size(), wires->GetCells(1).Size());
    for (int k = 1; k <= onInput.Size(); ++k) {
      // The collections hold untyped pointers, so the cast must name the class that the operator
      // stored.
      const ZEORef a(static_cast<ZEOQDPolySetOfEdgePtPositions*>(onInput[k]));
      const ZEORef b(static_cast<ZEOQDPolySetOfEdgePtPositions*>(onOffset[k]));
      EXPECT_TRUE(result->IsHolding(b->GetEdge()));
      ZEOListValZEOMathPoint from, to;
      a->GetEdge().GetPolyCurve()->GetPoints(&from);
      b->GetEdge().GetPolyCurve()->GetPoints(&to);
      ASSERT_EQ(a->GetEdgeCurvePositions().Size(), b->GetEdgeCurvePositions().Size());
      for (int i = 1; i <= a->GetEdgeCurvePositions().Size(); ++i) {
        // The positions are ranks in the point lists of the two curves. Position i on one curve
        // belongs to position i on the other, hence the check for equal counts before the loop.
        const double distance = from[a->GetEdgeCurvePositions()[i]].DistanceTo(to[b->GetEdgeCurvePositions()[i]]);
        EXPECT_NEAR(distance, length, 1e-6);
      }
    }
    // The filiation has one entry for each vertex of the result.
    EXPECT_EQ(traced.Size(), result->GetCells(0).Size());
    for (const ZEORawCollPV* points : {&first, &second}) {
      for (void* point : *points) ZEORef(static_cast<ZEOQDPolyPointOnWire*>(point));
    }
  }
}

// The first corner is a vertex, the second one a point of an edge.
TEST_F(DraftOffsetWire, TurnsCorners) {
  // A rounded corner at a vertex becomes an edge of its own, so two legs and an arc make 3 edges.
  // A sharp one leaves 2. Bisectors must not change this.
  const struct {
    bool isRounded, hasBisectors;
    int nbEdges;
  } cases[] = {{true, false, 3}, {false, false, 2}, {true, true, 3}, {false, true, 2}};
  for (const auto& [isRounded, hasBisectors, nbEdges] : cases) {
    SCOPED_TRACE(testing::Message() << isRounded << hasBisectors);
    // Both edges get this same vertex object, which is what joins them there. The other corner, at
    // (10, 10), is just a point of the second edge.
    ZEOVertex* corner = kit.BuildPolyVertexInSpace({10, 0, 1});
    ZEOBody* wires = kit.CreateBodyFromListOfCells(
        {Connect({{0, 0, 1}, {10, 0, 1}}, nullptr, corner), Connect({{10, 0, 1}, {10, 10, 1}, {0, 15, 1}}, corner)});
    ZEOQDPolyDraftOffsetWireTopOper* oper = CreateToPlane(wires, pi / 4);
    oper->SetRoundedMode(isRounded);
    if (hasBisectors) oper->EnableSmoothBisectorMode();
    const ZEOBody* result = Run(oper);
    ASSERT_TRUE(result);
    const auto& wire = static_cast<const ZEOWire&>(*result->GetDomain(1));
    EXPECT_EQ(wire.GetNbEdges(), nbEdges);
    // An arc inside an edge adds points to its curve and no edges. The last edge has two bars and
    // so three points if its corner stays sharp, and more if it is rounded.
    EXPECT_EQ(wire.GetEdge(nbEdges)->GetPolyCurve()->GetNbPoints() > 3, isRounded);
  }
}

// Two rooms, whose door is narrower than the offset.
TEST_F(DraftOffsetWire, KeepsTheLongestLoopAlone) {
  const Points rooms = {{0, 0, 1},  {10, 0, 1}, {10, 3, 1}, {11, 3, 1},  {11, 0, 1}, {17, 0, 1}, {17, 6, 1},
                        {11, 6, 1}, {11, 4, 1}, {10, 4, 1}, {10, 10, 1}, {0, 10, 1}, {0, 0, 1}};
  for (const bool removesOthers : {false, true}) {
    ZEOQDPolyDraftOffsetWireTopOper* oper = CreateToPlane(MakeWires({rooms}), pi / 4, ZEOSideLeft);
    oper->SetAdditionalJournalInfo(7);
    if (removesOthers) oper->EnableInnerLoopsRemoval();
    const ZEOBody* result = Run(oper);
    ASSERT_TRUE(result);
    // At height 1 the inset is 1. The large room shrinks from 10 by 10 to 8 by 8, with a loop of
    // 32, and the small one from 6 by 6 to 4 by 4, with a loop of 16. Together they make 48, and
    // the longest alone 32.
    EXPECT_EQ(result->GetNbDomains(), removesOthers ? 1 : 2);
    double length = 0;
    for (const ZEOCell* edge : result->GetCells(1)) length += static_cast<const ZEOEdge*>(edge)->GetLength();
    EXPECT_NEAR(length, removesOthers ? 32 : 48, 0.1);
    // The number set before the run must be found on each journal entry, also on those written
    // when loops are removed.
    for (const ZEOKVXJournal* item = journal->Next(nullptr); item; item = journal->Next(item)) {
      EXPECT_TRUE(item->GetInfo() && item->GetInfo()->GetNumber() == 7);
    }
  }

  // The ends of this frame nearly meet. Its parallel lies inside the outline of both sides.
  const Points frame = {{0, 1, 1}, {0, 10, 1}, {-20, 10, 1}, {-20, 0, 1}, {0, 0, 1}};
  ZEOQDPolyDraftOffsetWireTopOper* oper = CreateToPlane(MakeWires({frame}), pi / 4, ZEOSideLeft);
  oper->EnableInnerLoopsRemoval();
  const ZEOBody* result = Run(oper);
  ASSERT_TRUE(result);
  // The whole parallel is 8 + 18 + 8 + 19 = 53 long and crosses itself at (-1, 1). Cut there, the
  // loop measures 52. The tolerance admits both, but not the loss of a side.
  EXPECT_NEAR(support::GetLength(*result), 52.5, 1);
}

TEST_F(DraftOffsetWire, VariesAlongTheWire) {
  // The middle vertex gets no value of its own, so its image shows how values are interpolated
  // between the ends.
  ZEOBody* wires = MakeWires({{{0, 0, 2}, {5, 0, 2}, {10, 0, 2}}});
  for (const bool isPlanar : {false, true}) {
    ZEOQDPolyDraftOffsetWireTopOper* oper = CreateToPlane(wires, 0, ZEOSideLeft);
    oper->SetPlanarInterpolationMode(isPlanar);
    oper->AppendLocalDraftAngle(GetVertex(*wires, 0), 0.2);
    oper->AppendLocalDraftAngle(GetVertex(*wires, 2), 1.0);
    // Halfway, one mode takes the mean of the two offsets, 2 * (tan(0.2) + tan(1.0)) / 2 = 1.760,
    // and the other the offset at the mean angle, 2 * tan(0.6) = 1.368.
    const double middle = isPlanar ? std::tan(0.2) + std::tan(1.0) : 2 * std::tan(0.6);
    EXPECT_THAT(GetVertices(Run(oper)),
                ElementsAre(Near(0, 2 * std::tan(0.2), 0), Near(5, middle, 0), Near(10, 2 * std::tan(1.0), 0)));

    // Lengths of 1 and 3 give 2 in the middle. The general length of 0 is replaced at both ends
    // and must not show through between them.
    oper = CreateByLength(wires, pi / 2, 0, ZEOSideLeft);
    oper->AppendLocalOffsetValue(GetVertex(*wires, 0), 1);
    oper->AppendLocalOffsetValue(GetVertex(*wires, 2), 3);
    EXPECT_THAT(GetVertices(Run(oper)), ElementsAre(Near(0, 1, 2), Near(5, 2, 2), Near(10, 3, 2)));

    oper = CreateByLength(wires, 0, 0, ZEOSideLeft);
    oper->SetPlanarInterpolationMode(isPlanar);
    for (const auto& [end, angle] : {std::pair(0, 0.5), {2, 1.5}}) {
      oper->AppendLocalDraftAngle(GetVertex(*wires, end), angle);
      oper->AppendLocalOffsetValue(GetVertex(*wires, end), 2);
    }
    // The mean of two unit vectors at angles 0.5 and 1.5 points along 1.0, but its length is only
    // the cosine of half their difference, cos(0.5) = 0.878. Interpolating the angle keeps the
    // full length of 2.
    const double share = isPlanar ? std::cos(0.5) : 1;  // the middle of both ways, or the way between
    EXPECT_THAT(GetVertices(Run(oper)),
                testing::Contains(Near(5, 2 * share * std::sin(1.0), 2 - 2 * share * std::cos(1.0))));
  }
}

// On bisectors, a square in one edge stays a square, even if its angles have rounding errors.
TEST_F(DraftOffsetWire, KeepsRightAnglesOnBisectors) {
  for (int turn = 0; turn < 20; ++turn) {
    Points square;
    for (int k = 0; k <= 4; ++k) {
      // The remainder makes the fifth point exactly equal to the first. Computed from a full turn,
      // it could differ by a rounding error and leave the square open.
      const double angle = 0.1 * turn + pi / 2 * (k % 4);
      square.push_back({10 * std::cos(angle), 10 * std::sin(angle), 1});
    }
    ZEOVertex* vertex = kit.BuildPolyVertexInSpace(square.front());
    ZEOBody* wire = kit.CreateBodyFromListOfCells({Connect(square, vertex, vertex)});
    ZEOQDPolyDraftOffsetWireTopOper* oper = CreateToPlane(wire, pi / 4, ZEOSideRight);
    oper->SetRoundedMode(0);
    oper->EnableSmoothBisectorMode();
    ZEOBody* result = Run(oper);
    ASSERT_TRUE(result);
    double length = 0;
    for (const ZEOCell* edge : result->GetCells(1)) length += static_cast<const ZEOEdge*>(edge)->GetLength();
    // The sides are 10 * sqrt(2) long and grow by 1 at both ends, which gives 4 * (10 * sqrt(2) +
    // 2). Arcs or cut corners would make the total shorter.
    EXPECT_NEAR(length, 40 * std::sqrt(2) + 8, 1e-6) << turn;
  }
}

// The lines zigzag by 0.3. Seen from above, each point of the trace is as far from some point of the line as this lies
// above the plane, and no point of the line is nearer than that.
TEST_F(DraftOffsetWire, MovesRoughWires) {
  const struct {
    const char* name;
    int nbPoints;
    double rise, wave;
    bool hasCones;
  } cases[] = {{"rising slowly", 3000, 0.1, 0, false}, {"in steep waves", 500, 0, 0.7, true}};
  for (const auto& tried : cases) {
    SCOPED_TRACE(tried.name);
    Points line;
    for (int k = 0; k <= tried.nbPoints; ++k) {
      // The sine of a fast growing argument works as noise that is the same in each run. Both ends
      // stay at 0, so that they are not displaced by it.
      const double along = 20.0 * k / tried.nbPoints, aside = k % tried.nbPoints == 0 ? 0 : 0.3 * std::sin(1.7 * k * k);
      line.push_back({along, aside, 2 + tried.rise * along + tried.wave * std::sin(along)});
    }
    ZEOQDPolyDraftOffsetWireTopOper* oper =
        CreateToPlane(kit.CreateBodyFromListOfCells({Connect(line)}), pi / 4, ZEOSideLeft);
    if (tried.hasCones) oper->EnableConeEnvelopeBehavior();
    ZEOBody* result = Run(oper);
    ASSERT_TRUE(result);
    ASSERT_EQ(result->GetCells(1).Size(), 1);
    ZEOListValZEOMathPoint points;
    static_cast<ZEOEdge*>(result->GetCells(1)[1])->GetPolyCurve()->GetPoints(&points);
    EXPECT_GT(points.Size(), 10);
    for (const ZEOMathPoint& point : points) {
      EXPECT_NEAR(point.GetZ(), 0, 1e-6);
      double overlap = -10;
      for (const ZEOMathPoint& place : line) {
        const double distance = std::hypot(point.GetX() - place.GetX(), point.GetY() - place.GetY());
        // At 45 degrees, a point of the line at height h reaches h around itself on the plane. The
        // largest height minus distance is therefore 0 on the border of what is reached: at height
        // 2, a distance of 1.9 gives 0.1 and lies too far inside, while 2.1 gives -0.1 and is not
        // reached.
        overlap = std::max(overlap, place.GetZ() - distance);
      }
      EXPECT_NEAR(overlap, 0, 0.05);
    }
  }
}

// The trace is one wire without detours. It begins beside the start of the line, as far from it as this lies above the
// plane.
TEST_F(DraftOffsetWire, KeepsTheTraceOfARoughWireWhole) {
  const struct {
    const char* name;
    int nbBars;
    // The width of the noise across the line, the depth of its bend, its height at the start, and
    // its slope.
    double roughness, bend, height, rise;
    bool hasDirections, endsOnBisectors;
    // How far points are shifted along the line. With 300 bars the points are 0.067 apart, so a
    // shift of up to 0.1 can put one behind its predecessor and make the line cross itself.
    double backwards = 0;
  } cases[] = {
      {"bent", 600, 0.1, 2, 0.5, 0.1, false, false},
      {"straight and steep", 1000, 0.1, 0, 2, 0.3, false, false},
      {"on bisectors", 200, 0.2, 2, 0.5, 0.1, false, true},
      {"along local directions", 200, 0.2, 2, 2, 0, true, false},
      {"along local directions, on bisectors", 200, 0.2, 2, 2, 0, true, true},
      {"crossing itself", 300, 0.2, 2, 1, 0, false, false, 0.1},
      {"with its start among other points", 600, 0.3, 2, 1, 0.2, false, false, 0.2},
      {"crossing itself everywhere", 300, 0.3, 2, 0.7, 0, false, false, 0.2},
      {"crossing itself in loops that the offset fills", 300, 0.3, 2, 0.5, 0, false, false, 0.3},
      {"crossing itself, on bisectors", 200, 0.1, 2, 0.7, 0.1, false, true, 0.1},
  };
  for (const auto& tried : cases) {
    SCOPED_TRACE(tried.name);
    Points line;
    for (int k = 0; k <= tried.nbBars; ++k) {
      const double along = 20.0 * k / tried.nbBars;
      const double aside = tried.roughness * std::sin(1.7 * k * k) - tried.bend * std::sin(0.15 * along);
      const double place = along + tried.backwards * std::sin(2.3 * k * k);
      line.push_back({place, aside, tried.height + tried.rise * along});
    }
    ZEOBody* wire = kit.CreateBodyFromListOfCells({Connect(line)});
    ZEOQDPolyDraftOffsetWireTopOper* oper = CreateToPlane(wire, pi / 4, ZEOSideLeft);
    if (tried.hasDirections) {
      // The line is one edge, so its two ends are the only vertices that can carry a direction.
      for (const int end : {0, 1}) oper->AppendLocalPlanarDirection(GetVertex(*wire, end), {0, 1, 0});
    }
    if (tried.endsOnBisectors) oper->EnableSmoothBisectorMode();
    ZEOBody* result = Run(oper);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbDomains(), 1);
    // The line starts at (0, 0, height), above the origin, so at 45 degrees the trace begins at
    // that distance from the origin. Points shifted backwards may reach past the start, hence the
    // wider tolerance.
    EXPECT_NEAR(GetVertices(result).front().DistanceTo({0, 0, 0}), tried.height, 0.02 + 2 * tried.backwards);
    // The line covers 20 in x and bends by 2. A trace that followed its zigzags or kept loops
    // would be far longer.
    EXPECT_LT(static_cast<ZEOEdge*>(result->GetCells(1)[1])->GetLength(), 30);
  }
}

// The short part between the crossing ends is removed. The offset fills the bend, whatever bars its legs have.
TEST_F(DraftOffsetWire, RunsAroundABendWhoseEndsCross) {
  // For radius 0.4, the outer parallel turns by 225 degrees at radius 1.4, which is about 5.5. Of
  // each leg, about 0.55 stays at least 1 away from the other leg, so about 6.6 is left. For
  // radius 0.9, the offset of 1 on the inner side is larger than the bend, which leaves no arc
  // there.
  for (const auto& [radius, side, length] : {std::tuple(0.4, ZEOSideRight, 6.59), {0.9, ZEOSideLeft, 13.03}}) {
    SCOPED_TRACE(radius);
    Points bend = {{-3, -radius, 1}, {-1.5, -radius, 1}};
    for (int k = 0; k <= 20; ++k) {
      // Runs from -90 to 135 degrees. The leg that follows continues along the tangent, towards
      // (-1, -1), and so crosses the first one.
      const double angle = pi / 2 * (0.125 * k - 1);
      bend.push_back({radius * std::cos(angle), radius * std::sin(angle), 1});
    }
    for (int k = 0; k < 2; ++k) bend.push_back(bend.back() + ZEOMathVector(-1.5, -1.5, 0));
    const ZEOBody* result = Run(CreateToPlane(kit.CreateBodyFromListOfCells({Connect(bend)}), pi / 4, side));
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbDomains(), 1);
    EXPECT_NEAR(support::GetLength(*result), length, 0.01);
  }
}

// Ten successive points lie within the resolution. No parts are left over between the images of their bars.
TEST_F(DraftOffsetWire, MovesDensePointsAlongLocalDirections) {
  Points wave;
  for (int k = 0; k <= 10000; ++k) wave.push_back({1e-4 * k, 0.5 * std::sin(2e-4 * k), 0});
  ZEOVertex *start = kit.BuildPolyVertexInSpace(wave.front()), *end = kit.BuildPolyVertexInSpace(wave.back());
  auto* oper = ZEOCreatePolyDraftOffsetWireTopOper(
      factory.Get(), NewTopData(), kit.CreateBodyFromListOfCells({Connect(wave, start, end)}), ZEOMathK);
  oper->SetDraftSide(ZEOSideRight);
  oper->SetDraftAngle(pi / 2);
  oper->SetOffsetValue(1.5);
  oper->AppendLocalPlanarDirection(*start, ZEOMathDirection(1.2, -1, 0));
  oper->AppendLocalPlanarDirection(*end, ZEOMathDirection(0.3, -1, 0));
  ZEOBody* result = Run(oper);
  ASSERT_TRUE(result);
  const Points ends = GetVertices(result);
  // The argument of ZEOMathDirection is not of unit length, but the image must lie 1.5 away all
  // the same, along the local direction and not square to the wave.
  EXPECT_NEAR(ends.front().DistanceTo(wave.front() + 1.5 * ZEOMathDirection(1.2, -1, 0)), 0, 1e-3);
  EXPECT_NEAR(ends.back().DistanceTo(wave.back() + 1.5 * ZEOMathDirection(0.3, -1, 0)), 0, 1e-3);
  EXPECT_EQ(result->GetNbDomains(), 1);
}

// The angle between the direction and the plane through a bar and its image is the draft angle.
TEST_F(DraftOffsetWire, TouchesCones) {
  const double angle = 0.5;
  for (const short side : {ZEOSideLeft, ZEOSideRight}) {
    ZEOBody* wires = MakeWires({{{0, 0, 1}, {10, 0, 4}}});
    ZEOQDPolyDraftOffsetWireTopOper* byLength = CreateByLength(wires, angle, 1, side);
    ZEOQDPolyDraftOffsetWireTopOper* toPlane = CreateToPlane(wires, angle, side);
    for (ZEOQDPolyDraftOffsetWireTopOper* oper : {byLength, toPlane}) {
      oper->EnableConeEnvelopeBehavior();
      const Points vertices = GetVertices(Run(oper));
      ASSERT_EQ(vertices.size(), 2u);
      const ZEOMathVector bar(10, 0, 3);
      // The normal of the plane that holds the bar and the move of its start. If this plane makes
      // the angle a with the vertical, the normal has a vertical part of sin(a), here 0.479. Its
      // sign depends on the side, so the size alone is compared.
      const ZEOMathDirection normal(bar ^ (vertices[0] - ZEOMathPoint(0, 0, 1)));
      EXPECT_NEAR(std::abs(normal.GetZ()), std::sin(angle), 1e-6);
    }
  }
}

TEST_F(DraftOffsetWire, MovesInGivenDirections) {
  ZEOBody* wires = MakeWires({{{0, 0, 0}, {10, 0, 0}}});
  ZEOQDPolyDraftOffsetWireTopOper* oper = CreateByLength(wires, pi / 2, 1, ZEOSideLeft);
  // The direction is given at the start alone. The other end must follow it too: both move by
  // (0.6, 0.8), not by (0, 1).
  oper->AppendLocalPlanarDirection(GetVertex(*wires, 0), ZEOMathDirection(0.6, 0.8, 0));
  EXPECT_THAT(GetVertices(Run(oper)), ElementsAre(Near(0.6, 0.8, 0), Near(10.6, 0.8, 0)));
}

TEST_F(DraftOffsetWire, BringsEndsToTheirTargets) {
  // Without a target, the start of the trace would be at (0, 2). The targets lie ahead of it,
  // behind it or farther out, and the type tells how the trace gets there. Type 2 adds an edge,
  // the others reshape the one there is.
  const struct {
    const char* name;
    ZEOMathPoint target;
    int type, nbEdges;
  } cases[] = {
      {"cut", {2, 2, 0}, -1, 1},
      {"around the end", {-2, 2, 0}, 2, 2},
      {"moved", {-2, 2, 0}, 0, 1},
      {"farther away", {0, 3, 0}, 1, 1},
  };
  for (const auto& tried : cases) {
    for (const bool isStart : {true, false}) {
      SCOPED_TRACE(testing::Message() << tried.name << (isStart ? " at the start" : " at the end"));
      ZEOBody* wires = MakeWires({{{0, 0, 2}, {10, 0, 2}}});
      ZEOQDPolyDraftOffsetWireTopOper* oper = CreateToPlane(wires, pi / 4, ZEOSideLeft);
      // The same targets serve for both ends, mirrored at the middle of the wire: (-2, 2) at the
      // start becomes (12, 2) at the end.
      const ZEOMathPoint target =
          isStart ? tried.target : ZEOMathPoint(10 - tried.target.GetX(), tried.target.GetY(), tried.target.GetZ());
      oper->AppendLocalDeviation(GetVertex(*wires, isStart ? 0 : 1), target, tried.type);
      oper->EnableOffsetVerticesFiliation();
      ZEOListPtrZEOVertex traced;
      ZEORawCollPV sources[2];
      const Points vertices =
          GetVertices(Run(oper, [&] { oper->GetOffsetVerticesFiliation(traced, sources[0], sources[1]); }));
      EXPECT_EQ(traced.Size(), 2);  // the end of an arc comes from no vertex
      for (const ZEORawCollPV& points : sources) {
        for (void* point : points) ZEORef(static_cast<ZEOQDPolyPointOnWire*>(point));
      }
      ASSERT_EQ(std::ssize(vertices), tried.nbEdges + 1);
      EXPECT_LT((isStart ? vertices.front() : vertices.back()).DistanceTo(target), 1e-6);
    }
  }
}

TEST_F(DraftOffsetWire, KeepsTheOrderOfWires) {
  ZEOBody* wires = MakeWires({Rectangle(20, 0, 4, 4, 1), Rectangle(0, 0, 10, 10, 1)});
  ZEOBody* result = Run(CreateToPlane(wires, pi / 4, ZEOSideLeft));
  ASSERT_TRUE(result);
  ASSERT_EQ(result->GetNbDomains(), 2);
  EXPECT_EQ(GetVertices(result).size(), 5u);
  // The wire given first lies farther right. Inset by 1, its vertices have x from 21 to 23, while
  // those of the other stay below 10.
  EXPECT_GT(GetVertices(result)[0].GetX(), 20);
}

// In mode 1, the profiles are removed with the operator. In mode 2, they stay.
TEST_F(DraftOffsetWire, ShowsProfilesWhenTheEnvironmentAsks) {
  for (const int mode : {0, 1, 2}) {
    SCOPED_TRACE(mode);
    const support::Forced asked(ZEOQDPolyVariables::ZEOQDPolyDraftOffsetWire_CreateDbgProfileBody, mode);
    ZEOBody* wires = MakeWires({{{0, 0, 0}, {10, 0, 0}}});
    // Objects that exist before the operator is created, the input wires among them, are left out
    // of the measurement.
    ZEOListPtrZEOIKVXObject before;
    factory->GetObjects(before);
    // Owned here and run directly, because the test has to measure both before and after the
    // operator is deleted.
    std::unique_ptr<ZEOQDPolyDraftOffsetWireTopOper> oper(CreateByLength(wires, pi / 4, 2));
    // A local angle at one vertex asks for one profile, and this is as long as the offset, hence
    // the 2 expected below.
    oper->AppendLocalDraftAngle(GetVertex(*wires, 0), pi / 3);
    ZEOBody* result = nullptr;
    ASSERT_EQ(oper->RunAndGetResult(result, error.Out()), S_OK);
    const auto measureProfiles = [&] {
      ZEOListPtrZEOIKVXObject objects;
      factory->GetObjects(objects);
      double length = 0;
      for (ZEOIKVXObject* object : objects) {
        const auto* body = ZEOKVXCast<ZEOBody>(object);
        // Locate gives 0 for an object that is not in the list. The result is a new body too, so
        // it must be excluded by name.
        if (body && body != result && before.Locate(object) == 0) length += support::GetLength(*body);
      }
      return length;
    };
    EXPECT_NEAR(measureProfiles(), mode == 0 ? 0 : 2, 1e-6);
    oper.reset();
    EXPECT_NEAR(measureProfiles(), mode == 2 ? 2 : 0, 1e-6);
  }
}

TEST_F(DraftOffsetWire, RefusesWhatHasNoTrace) {
  ZEOBody* wires = MakeWires({Rectangle(0, 0, 4, 4, 3)});
  // Counted after the input is built, so that a refused run has to leave the factory as it found
  // it.
  const int nbObjects = factory->GetNbObjects();
  // At pi / 2 the move is parallel to the plane and does not reach it. At pi / 4 the height of 3
  // asks for an inset of 3, but a square of side 4 is used up at 2.
  for (const double angle : {pi / 2, pi / 4, std::nan("")}) {  // along the plane; nothing left inside; no number
    EXPECT_FALSE(Run(CreateToPlane(wires, angle, ZEOSideLeft)));
    EXPECT_EQ(code, E_FAIL);
    EXPECT_EQ(factory->GetNbObjects(), nbObjects);
  }
  // An upright triangle, on a foot shorter than the resolution.
  ZEOBody* upright = MakeWire(factory, {{0, 0, 0}, {0.0005, 0, 0}, {0, 0, 5}, {0, 0, 0}});
  EXPECT_FALSE(Run(CreateByLength(upright, 0.5, 2)));
  EXPECT_EQ(code, E_FAIL);
  // Without wires the creation itself gives no operator, so there is nothing to run.
  EXPECT_FALSE(ZEOCreatePolyDraftOffsetWireTopOper(factory.Get(), nullptr, nullptr, Ground));
}

}  // namespace
