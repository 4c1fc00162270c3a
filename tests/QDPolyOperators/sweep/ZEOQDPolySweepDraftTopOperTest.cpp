/*
 * Checks an operator that sweeps a profile along guide wires and returns strips, or a closed solid
 * if volume closure is enabled. A test builds a guide, creates the operator, sets a global profile
 * or profiles at vertices, chooses options and then runs it. Getters for borders, sides and
 * closing faces are called in the callback given to Run. Results are mostly compared with areas
 * and volumes that follow from plane geometry, and with the journal, which must name the origins
 * of cells. The tests go from simple outlines to strips that meet, vanish or touch, then to
 * errors, targets, constraints and diagnostic output.
 */
#include "public/ZEOQDPolySweepDraftTopOper.h"

#include <optional>
#include <tuple>

#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactSolids.h"
#include "framework/ZEOQDPolyVariables.h"
#include "public/ZEOQDPolyFillWireTopOper.h"
#include "support/ExactBodies.h"
#include "support/InnerCells.h"
#include "support/StripTest.h"
#include "support/Traces.h"

namespace {

using std::numbers::pi;

// A strip with an angle and a length leads length * sin(angle) to the left of the guide and
// -length * cos(angle) upwards. So pi / 2 is flat to the left, -pi / 2 flat to the right, pi
// straight up and 0 straight down. For example, 3 * pi / 4 with length sqrt(2) leads 1 across and
// 1 up.
class SweepDraft : public StripTest {
 protected:
  // Both overloads describe the same upward direction, one by the ground plane at height 0, the
  // other by a direction alone. Results should agree, except for strips up to a plane, which need
  // the plane. The caller passes the raw pointer to Run or puts it into a unique_ptr.
  ZEOQDPolySweepDraftTopOper* Create(ZEOBody* guide, bool isByPlane = false) {
    const ZEOMathPlane ground({0, 0, 0}, ZEOMathK);
    const ZEOMathDirection up(ZEOMathK);
    return isByPlane ? ZEOCreatePolySweepDraftTopOper(factory.Get(), NewTopData(), guide, ground)
                     : ZEOCreatePolySweepDraftTopOper(factory.Get(), NewTopData(), guide, up);
  }
  // The sign of a mesh volume depends on how its triangles are oriented, which doesn't matter
  // here, so only the size is compared.
  double GetVolume(const ZEOBody& body) { return std::fabs(support::GetTriangles(body).GetVolume()); }

  // It runs counterclockwise, so its inside lies to the left, and positive angles lead inwards.
  // The last point repeats the first to close the outline.
  const Points square = {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}, {0, 0, 0}};
  // Two rooms of 10 x 10 and 12 x 10, joined by a corridor that is 6 long and 3 wide. The area is
  // 100 + 120 + 18 = 238. Strips wider than 1.5 meet in the corridor.
  const Points waist = {{0, 0, 0},   {10, 0, 0}, {10, 4, 0}, {16, 4, 0},  {16, 0, 0}, {28, 0, 0}, {28, 10, 0},
                        {16, 10, 0}, {16, 7, 0}, {10, 7, 0}, {10, 10, 0}, {0, 10, 0}, {0, 0, 0}};
};

// Areas follow from offsets of the guide. Inwards by 2, the square of side 10 leaves one of side
// 6, so the flat strip has 100 - 36 = 64, and a wall of height 3 over the perimeter 24 adds 72.
// Outwards, round corners add a circle of radius 2, while sharp ones give a square of side 14.
TEST_F(SweepDraft, BuildsStripAfterStrip) {
  // The triangle has sides 12, 9 and 15, area 54 and an inscribed circle of radius 3. An offset by
  // 1 scales it by 2/3 to area 24, which leaves 30 for the first strip. An offset by 2 leaves 6,
  // so the slope covers 18 seen from above, times sqrt(2).
  const Points line = {{0, 0, 0}, {4, 0, 0}, {10, 0, 0}}, triangle = {{0, 0, 0}, {12, 0, 0}, {0, 9, 0}, {0, 0, 0}};
  const struct {
    const char* name;
    Points guide;
    ZEORawColldouble angles, lengths;
    bool isRounded;
    double area, tolerance;
    // Counts both ends of the strips: a square has 4 edges below and 4 above, and 4 arcs are added
    // above if outer corners are round. The open line of two legs has 2 below, 2 above and 2 at
    // its sides.
    int nbBorders;  // edges
  } cases[] = {
      {"inwards and up", square, {pi / 2, pi}, {2, 3}, true, 64 + 72, 1e-6, 8},
      {"outwards and up", square, {-pi / 2, pi}, {2, 3}, true, 80 + 4 * pi + 3 * (40 + 4 * pi), 0.5, 12},
      {"outwards with corners", square, {-pi / 2, pi}, {2, 3}, false, 96 + 3 * 56, 1e-6, 8},
      {"open, a slope", line, {pi / 4}, {2}, true, 20, 1e-6, 6},
      {"into uneven corners", triangle, {pi / 2, 3 * pi / 4}, {1, std::sqrt(2)}, true, 30 + 18 * std::sqrt(2), 1e-6, 6},
  };
  for (const auto& tried : cases) {
    // The same profile is built from a direction, from a plane and with planar profiles. All three
    // must give the same shape.
    for (const auto& [isByPlane, isPlanar] : {std::pair(false, false), {true, false}, {false, true}}) {
      SCOPED_TRACE(tried.name);
      ZEOBody* guide = MakeLegs(tried.guide);
      auto* oper = Create(guide, isByPlane);
      if (isPlanar) oper->EnablePlanarProfileBehavior();
      EXPECT_EQ(oper->SetGlobalProfile(tried.angles, tried.lengths), S_OK);
      oper->SetRoundedMode(tried.isRounded);
      ZEOBody* result = Run(oper);
      ASSERT_TRUE(result);
      EXPECT_NEAR(GetArea(result), tried.area, tried.tolerance);
      EXPECT_EQ(result->GetDomains(2).Size(), 1);
      EXPECT_EQ(GetBorder(*result).Size(), tried.nbBorders);
      // Faces must be traceable to the guide. The journal may list several origins for a face, so
      // it is enough if one of them is a cell of the guide.
      for (const ZEOCell* face : result->GetCells(2)) {
        const ZEOListPtrZEOGeometry origins = journal->GetFirsts(*face);
        EXPECT_TRUE(std::ranges::any_of(origins, [&](auto* o) { return guide->IsHolding(static_cast<ZEOCell&>(*o)); }));
      }
    }
  }
}

// The edge begins at its inner corner. The other corners lie inside it.
TEST_F(SweepDraft, FollowsAClosedEdge) {
  // The legs have a total length of 40. At the inner corner, the rectangles along its two legs
  // overlap in a square of 1 x 1, which is subtracted once. Each of the 5 outer corners adds a
  // quarter circle of radius 1, or a unit square if corners are sharp.
  for (const bool isRounded : {true, false}) {
    // The inner braces hold one list of points, so the whole outline is a single edge whose start
    // and end coincide. Corners inside an edge have no vertices of their own.
    ZEOBody* guide = MakeWire({{{4, 6, 0}, {4, 10, 0}, {0, 10, 0}, {0, 0, 0}, {10, 0, 0}, {10, 6, 0}, {4, 6, 0}}});
    auto* oper = Create(guide);
    oper->SetGlobalProfile({-pi / 2}, {1});
    oper->SetRoundedMode(isRounded);
    ZEOBody* result = Run(oper);
    ASSERT_TRUE(result);
    EXPECT_NEAR(GetArea(result), 40 - 1 + 5 * (isRounded ? pi / 4 : 1), isRounded ? 0.1 : 1e-6);
  }
}

// The corner at the start of the edge is rounded so little that its arc is removed.
TEST_F(SweepDraft, FollowsAClosedEdgeInManyStrips) {
  auto* oper = Create(MakeWire({square}));
  // The first strip leads almost straight down and only 0.062 * sin(0.088), about 0.005, outwards.
  // That is how small the radius of its arcs is. The next strip leads back inwards by 0.8.
  oper->SetGlobalProfile({-0.088, pi / 2, 1.8}, {0.062, 0.8, 0.4});
  ZEOBody* result = Run(oper);
  ASSERT_TRUE(result);
  // Each term is a strip's length times its mean perimeter. The second strip shrinks the side from
  // 10 to 8.4, so its mean is 10 - 0.8, and the third starts at 10 - 1.6. The tolerance covers the
  // tiny outward step, which is ignored.
  EXPECT_NEAR(GetArea(result), 40 * 0.062 + 0.8 * 4 * (10 - 0.8) + 0.4 * 4 * (10 - 1.6 - 0.4 * std::sin(1.8)), 0.1);
}

// The strips are wider than some details of the outlines. From the corners there, the opposite border isn't visible, or
// only along a leg.
TEST_F(SweepDraft, PassesOverNarrowDetails) {
  // The guide's area minus what lies inside the opposite border gives the strip's area. The step
  // encloses 4 + 30 * 23 = 694, and an offset by 3 leaves 24 * 17 = 408, so the strip has 286. For
  // the notch, 11 * 18 remains of the plate, less a piece of 1 x 6 that the notch's own strip
  // covers.
  const struct {
    const char* name;
    Points guide;
    double area, volume;
  } cases[] = {{"step", {{0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {30, 2, 0}, {30, 25, 0}, {0, 25, 0}, {0, 0, 0}}, 286, 407},
               {"notch beside a corner",
                {{0, 0, 0}, {17, 0, 0}, {17, 24, 0}, {0, 24, 0}, {0, 6, 0}, {1, 6, 0}, {1, 3, 0}, {0, 3, 0}, {0, 0, 0}},
                17 * 24 - 3 - 11 * 18 + 6,
                299.25},
               {"begins where nothing is seen",
                {{-1, 17, 0},
                 {0, 17, 0},
                 {0, 0, 0},
                 {12, 0, 0},
                 {12, 18, 0},
                 {5, 18, 0},
                 {5, 21, 0},
                 {3, 21, 0},
                 {3, 23, 0},
                 {-1, 23, 0},
                 {-1, 17, 0}},
                171,
                228.75}};
  for (const auto& [name, guide, area, volume] : cases) {
    for (const bool isOneEdge : {false, true}) {
      SCOPED_TRACE(name);
      // Rounding is off in both runs, because the expected numbers assume sharp corners.
      auto* flat = Create(isOneEdge ? MakeWire({guide}) : MakeLegs(guide));
      flat->SetGlobalProfile({pi / 2}, {3});
      flat->SetRoundedMode(0);
      EXPECT_NEAR(GetArea(Run(flat)), area, 1e-6);
      auto* solid = Create(isOneEdge ? MakeWire({guide}) : MakeLegs(guide));
      // Across by 3 and up by 3, closed by a slope of 45 degrees, the solid is as high at a point
      // as that point is far from the guide. For the step, the area left by an offset t, minus
      // 408, integrated from 0 to 3, is 1631 - 1224 = 407.
      solid->SetGlobalProfile({pi / 2, pi}, {3, 3});
      solid->SetRoundedMode(0);
      solid->EnableVolumeClosure();
      const ZEOBody* result = Run(solid);
      ASSERT_TRUE(result);
      EXPECT_NEAR(GetVolume(*result), volume, 1e-3);
      EXPECT_FALSE(IsJournalWrong(*result));
    }
  }
}

// Where the guide is narrower than two strips, the first strip meets itself, and has two holes. The next strip
// continues from both.
TEST_F(SweepDraft, PartsAtAWaist) {
  // A strip 1.6 wide closes the corridor of width 3. It leaves 10 - 3.2 = 6.8 by 6.8 in the left
  // room and 12 - 3.2 = 8.8 by 6.8 in the right one. Their perimeters, 27.2 + 31.2 = 58.4, are the
  // length of the border from which a wall of height 5 rises.
  const double flat = 238 - 6.8 * 6.8 - 8.8 * 6.8, around = 2 * (6.8 + 6.8 + 8.8 + 6.8);
  for (const bool isOneEdge : {false, true}) {
    for (const bool goesUp : {false, true}) {
      ZEOBody* guide = isOneEdge ? MakeWire({waist}) : MakeLegs(waist);
      auto* oper = Create(guide);
      if (goesUp) {
        oper->SetGlobalProfile({pi / 2, pi}, {1.6, 5});
      } else {
        oper->SetGlobalProfile({pi / 2}, {1.6});
      }
      oper->SetRoundedMode(0);
      ZEOListPtrZEOCell first, last;
      ZEORawCollint orientations;
      // The reference border lies along the guide and the opposite one at the far end of the last
      // strip. Both are asked for in the callback, while the operator is at hand.
      ZEOBody* result = Run(oper, [&] {
        oper->GetOutputReferenceBoundaryEdges(first, orientations, nullptr);
        oper->GetOutputOppositeBoundaryEdges(last, orientations, nullptr);
      });
      ASSERT_TRUE(result);
      EXPECT_NEAR(GetArea(result), flat + (goesUp ? 5 * around : 0), 1e-6);
      // The corridor joins both rooms, so the result stays in one piece although its opposite
      // border is in two.
      EXPECT_EQ(result->GetDomains().Size(), 1);
      EXPECT_NEAR(GetLength(first), GetLength(guide->GetCells(1)), 1e-6);
      EXPECT_NEAR(GetLength(last), around, 1e-6);
      // The guide is closed, so there are no side edges. The free border has to consist of just
      // these two lists, without an edge missing or left open between the strips.
      EXPECT_EQ(first.Size() + last.Size(), GetBorder(*result).Size());
      EXPECT_FALSE(IsJournalWrong(*result));
    }
  }
}

// At the step, the first offset touches itself in a point. The second guide loses its hole, and a room behind a narrow
// entry gets an offset of its own.
TEST_F(SweepDraft, PartsWhereOffsetsTouchOrVanish) {
  // The first guide has area 24 + 18 - 1 = 41. An offset by 0.5 leaves rectangles of 5 x 3 and 5 x
  // 2, which touch at (5.5, 3.5), so the strip has 41 - 25 = 16 and the border is 16 + 14 = 30
  // long.
  const struct {
    std::vector<Points> guide;
    double angle, width, flat, around;
  } cases[] = {{{{{0, 0, 0}, {6, 0, 0}, {6, 3, 0}, {11, 3, 0}, {11, 6, 0}, {5, 6, 0}, {5, 4, 0}, {0, 4, 0}, {0, 0, 0}}},
                pi / 2,
                0.5,
                16,
                30},
               {{{{0, 0, 0},
                  {8, 0, 0},
                  {8, 2, 0},
                  {6, 2, 0},
                  {6, 5, 0},
                  {11, 5, 0},
                  {11, 2, 0},
                  {9, 2, 0},
                  {9, 0, 0},
                  {15, 0, 0},
                  {15, 6, 0},
                  {0, 6, 0},
                  {0, 0, 0}},
                 {{4, 1, 0}, {4, 2, 0}, {5, 2, 0}, {5, 1, 0}, {4, 1, 0}}},
                -pi / 2,
                1,
                61,
                58}};
  // The second guide encloses 72, without its room, entry and hole. Outwards by 1, the outline
  // becomes 17 x 8 = 136, and a rectangle of 3 x 1 stays open in the room. That gives 136 - 3 - 72
  // = 61, and a border of 50 + 8 = 58.
  for (const auto& [guide, angle, width, flat, around] : cases) {
    for (const bool isOneEdge : {false, true}) {
      const auto make = [&, &wires = guide] {
        ZEOBody* body = polyFactory.CreateBody();
        // Several wires become domains of one body, so their strips are computed together and can
        // meet. The same guide is made once from edges per leg and once from one edge per wire.
        for (const Points& wire : wires) body->AddDomain(GetWire(*(isOneEdge ? MakeWire({wire}) : MakeLegs(wire))));
        return body;
      };
      auto* alone = Create(make());
      alone->SetGlobalProfile({angle}, {width});
      alone->SetRoundedMode(0);
      ZEOBody* result = Run(alone);
      ASSERT_TRUE(result);
      EXPECT_NEAR(GetArea(result), flat, 1e-6);
      EXPECT_FALSE(IsJournalWrong(*result));
      auto* withWalls = Create(make());
      // A wall of height 2 stands on the whole opposite border, so it adds twice the length of
      // that border. This fails if a part of the border is lost or doubled.
      withWalls->SetGlobalProfile({angle, pi}, {width, 2});
      withWalls->SetRoundedMode(0);
      result = Run(withWalls);
      ASSERT_TRUE(result);
      EXPECT_NEAR(support::GetTriangles(*result).GetArea(), flat + 2 * around, 1e-6);
      EXPECT_FALSE(IsJournalWrong(*result));
    }
  }
}

// The strips along both borders meet between the hole and the border beside it.
TEST_F(SweepDraft, FillsNarrowWallsOfFrames) {
  ZEOBody* frame = MakeLegs({{0, 0, 0}, {12, 0, 0}, {12, 10, 0}, {0, 10, 0}, {0, 0, 0}});
  // The hole runs clockwise, so the left side of its wire is the material of the frame, as for the
  // outer wire. One angle then leads into the frame from both.
  ZEOBody* hole = MakeLegs({{8, 2, 0}, {8, 8, 0}, {10, 8, 0}, {10, 2, 0}, {8, 2, 0}});
  frame->AddDomain(*hole->GetDomain(1));
  auto* oper = Create(frame);
  oper->SetGlobalProfile({pi / 2, pi}, {2, 2});
  oper->SetRoundedMode(0);
  ZEOBody* result = Run(oper);
  ASSERT_TRUE(result);
  // The frame has 120 - 12 = 108. Right of the hole, above it and below it, the walls are 2 wide,
  // so strips of width 2 cover them. Only 4 x 6 remains on the left, with a perimeter of 20 for
  // the wall of height 2.
  EXPECT_NEAR(GetArea(result), 108 - 4 * 6 + 2 * 20, 1e-6);
  EXPECT_FALSE(IsJournalWrong(*result));
}

// The parallel has tips so narrow that their sides become one before they meet.
TEST_F(SweepDraft, ClosesVolumesAlongNarrowTeeth) {
  Points rack;
  const auto add = [&](double radius, int k) {
    rack.emplace_back(radius * std::cos(2 * pi * k / 1000), radius * std::sin(2 * pi * k / 1000), 0);
  };
  // Points come in pairs at the same radius, alternating between 100 and 110. With a step of 2 *
  // pi / 1000, a tooth is about 0.69 wide at its tip, which is less than two strips of 0.5. So
  // strips from both of its sides meet inside it.
  for (int k = 614; k < 644; ++k) add(k / 2 % 2 == 0 ? 110 : 100, k);
  // These two points at radius 80 close the rack from behind, and the loop needs its first point
  // again at the end.
  add(80, 642);
  add(80, 614);
  rack.push_back(rack.front());
  auto* oper = Create(MakeLegs(rack));
  oper->SetGlobalProfile({pi / 2, pi}, {0.5, 0.5});
  oper->SetRoundedMode(0);
  oper->EnableVolumeClosure();
  ZEOBody* result = Run(oper);
  ASSERT_TRUE(result);
  EXPECT_NEAR(GetVolume(*result), 24.354, 2e-3);
  EXPECT_FALSE(IsJournalWrong(*result));
}

// All walls are as wide as two strips. If one is a little narrower, there is no result. A square beside them keeps its
// own offset.
TEST_F(SweepDraft, FillsFramesThatAreTwoStripsWide) {
  // The frame is 30 x 16 and has holes of 8 x 8 and, if right is 26, of 10 x 8. Its walls are then
  // 4 wide everywhere. A larger value narrows only the wall on the right.
  const auto make = [&](double right, bool hasSquare) {
    ZEOBody* frame = MakeLegs({{0, 0, 0}, {30, 0, 0}, {30, 16, 0}, {0, 16, 0}, {0, 0, 0}});
    std::vector<Points> others = {{{4, 4, 0}, {4, 12, 0}, {12, 12, 0}, {12, 4, 0}, {4, 4, 0}},
                                  {{16, 4, 0}, {16, 12, 0}, {right, 12, 0}, {right, 4, 0}, {16, 4, 0}}};
    if (hasSquare) others.push_back({{40, 0, 0}, {50, 0, 0}, {50, 10, 0}, {40, 10, 0}, {40, 0, 0}});
    for (const Points& wire : others) frame->AddDomain(*MakeLegs(wire)->GetDomain(1));
    return frame;
  };
  for (const double angle : {pi / 2, 3 * pi / 4, 35 * pi / 36}) {
    for (const bool hasSquare : {false, true}) {
      SCOPED_TRACE(testing::Message() << angle << " " << hasSquare);
      const auto run = [&](double right) {
        auto* oper = Create(make(right, hasSquare));
        // Dividing by the sine keeps the strip 2 wide seen from above, whatever its slope. At 35 *
        // pi / 36 it is nearly upright, and about 23 long.
        oper->SetGlobalProfile({angle}, {2 / std::sin(angle)});
        oper->SetRoundedMode(0);
        return Run(oper);
      };
      ZEOBody* result = run(26);
      ASSERT_TRUE(result);
      // The frame is covered completely: 480 - 64 - 80 = 336. The square of side 10 keeps a square
      // of side 6 open, which adds 100 - 36 = 64. Slopes are larger than their plan by 1 /
      // sin(angle).
      EXPECT_NEAR(support::GetTriangles(*result).GetArea(), (336 + (hasSquare ? 64 : 0)) / std::sin(angle), 1e-5);
      EXPECT_FALSE(IsJournalWrong(*result));
      // The run with the narrower wall happens only without the square, since the square's own
      // strip would still give a result.
      EXPECT_TRUE(hasSquare || !run(26.2));
    }
  }
}

// Legs along the direction have no faces. If they are as long as the strip is high, or longer, the strip has gaps.
TEST_F(SweepDraft, GoesUpAlongSteps) {
  // Only legs across the direction carry walls. For the open guide they are 9 + 2 + 4 + 5 = 20
  // long, for the second 5 + 6 + 1 + 2 + 2 = 16, and for the closed one 64. Vertical legs add
  // nothing, also where one is at the end or leads down.
  const Points open = {{0, 0, 0}, {9, 0, 0}, {9, 0, 3}, {11, 0, 3}, {15, 0, 3}, {15, 5, 3}, {15, 5, 4}},
               corners = {{0, 0, 0}, {5, 0, 0}, {5, 0, 3}, {11, 0, 3}, {12, 0, 3}, {12, 2, 3}, {12, 2, 2}, {12, 4, 2}},
               closed = {{9, 0, 3},  {18, 0, 3}, {18, 14, 3}, {9, 14, 3}, {9, 14, 0},
                         {0, 14, 0}, {0, 0, 0},  {9, 0, 0},   {9, 0, 3}};
  for (const auto& [guide, length] : {std::pair(open, 20.0), {corners, 16.0}, {closed, 64.0}}) {
    for (const double height : {2.0, 3.0, 4.0}) {
      for (const bool isOneEdge : {false, true}) {
        SCOPED_TRACE(testing::Message() << length << " " << height << " " << isOneEdge);
        auto* oper = Create(isOneEdge ? MakeWire({guide}) : MakeLegs(guide));
        oper->SetGlobalProfile({pi}, {height});
        ZEOBody* result = Run(oper);
        ASSERT_TRUE(result);
        EXPECT_NEAR(support::GetTriangles(*result).GetArea(), length * height, 1e-6);
        // The steps are 3 high. A wall of height 2 or 3 on the lower level doesn't overlap the one
        // on the upper level along a line, so the result falls apart. At height 4, they share an
        // edge of length 1.
        EXPECT_EQ(result->GetDomains().Size() > 1, height <= 3);
        EXPECT_FALSE(IsJournalWrong(*result));
      }
    }
  }
}

// The second strip has no face at the leg that runs in its direction. There, the border belongs to the first strip.
TEST_F(SweepDraft, NamesBordersBesideGaps) {
  // The vertical leg is 3 long. The first strip leads flat across by 1, and the second goes up by
  // 2, parallel to that leg. The journal must still give an origin for the border there.
  auto* oper = Create(MakeLegs({{0, 0, 0}, {9, 0, 0}, {9, 0, 3}, {15, 0, 3}}));
  oper->SetGlobalProfile({pi / 2, pi}, {1, 2});
  ZEOBody* result = Run(oper);
  ASSERT_TRUE(result);
  EXPECT_FALSE(IsJournalWrong(*result));
}

// The strip ends before its guide does, because the last leg leads back beside it.
TEST_F(SweepDraft, PassesOverBentEnds) {
  for (const bool isOneEdge : {false, true}) {
    const Points guide = {{0, 0, 0}, {8, 0, 0}, {8, 1, 0}, {5, 1, 0}};
    // As one edge, the guide has the corner (8, 0, 0) twice, so the edge also contains a piece
    // without length. It must give the same strip as separate legs.
    auto* oper = Create(isOneEdge ? MakeWire({{guide[0], guide[1], guide[1], guide[2], guide[3]}}) : MakeLegs(guide));
    oper->SetGlobalProfile({pi / 2}, {3});
    oper->SetRoundedMode(0);
    ZEOBody* result = Run(oper);
    ASSERT_TRUE(result);
    EXPECT_NEAR(GetArea(result), 15.775, 1e-3);
    EXPECT_FALSE(IsJournalWrong(*result));
  }
}

// The profile and its closing strip form a triangle that is 2 wide and 3 high. At a distance t
// from the guide, the solid is 1.5 * t high. Inwards, the perimeter there is 40 - 8 * t, and the
// integral from 0 to 2 is 88. Outwards with round corners it is 40 + 2 * pi * t, which gives 120 +
// 8 * pi.
TEST_F(SweepDraft, ClosesVolumes) {
  Points withDoublePoint = square;
  // Repeats the second corner, so that the edge has a piece of length zero.
  withDoublePoint.insert(withDoublePoint.begin() + 1, square[1]);
  for (const bool isByPlane : {false, true}) {
    for (const auto& [angle, volume] : {std::pair(pi / 2, 88.0), std::pair(-pi / 2, 120 + 8 * pi)}) {
      for (ZEOBody* guide : {MakeLegs(square), MakeWire({square}), MakeWire({withDoublePoint})}) {
        auto* oper = Create(guide, isByPlane);
        oper->SetGlobalProfile({angle, pi}, {2, 3});
        oper->EnableVolumeClosure();
        ZEOBody* result = Run(oper);
        ASSERT_TRUE(result);
        // One cell of dimension 3 and no free edges mean that the strips and the closing faces
        // form one closed solid.
        EXPECT_EQ(result->GetCells(3).Size(), 1);
        EXPECT_EQ(GetBorder(*result).Size(), 0);
        // Inner corners stay sharp, so the inward volume is exact. Outer corners are arcs made of
        // short straight pieces, which needs a wider tolerance.
        EXPECT_NEAR(GetVolume(*result), volume, angle > 0 ? 1e-6 : 0.3);
        EXPECT_FALSE(IsJournalWrong(*result));
      }
    }

    // An open guide needs a face at either end as well. The section has the area 2 * 3 / 2 = 3, so
    // a line of 10 gives a volume of 30.
    auto* open = Create(MakeLegs({{0, 0, 0}, {4, 0, 0}, {10, 0, 0}}), isByPlane);
    open->SetGlobalProfile({pi / 2, pi}, {2, 3});
    open->EnableVolumeClosure();
    ZEOListPtrZEOVertex vertices;
    ZEOListPtrZEOFace faces;
    ZEORawCollint kinds;
    ZEOBody* result = Run(open, [&] { open->GetOutputClosureFacesFromGuideExtremities(vertices, faces, &kinds); });
    ASSERT_TRUE(result);
    EXPECT_NEAR(GetVolume(*result), 30, 1e-6);
    // Each end of the guide gives one entry, the start with kind 0 and the other end with kind 1.
    EXPECT_EQ(kinds, (ZEORawCollint{0, 1}));
  }
}

// Walls inside a room. They fill its corridor, and their profile leads back.
TEST_F(SweepDraft, ClosesVolumesWhoseProfilesLeadBack) {
  for (const bool isByPlane : {false, true}) {
    auto* oper =
        Create(MakeLegs({{4, 0, 0}, {8, 0, 0}, {8, 2, 0}, {1, 2, 0}, {1, 1, 0}, {4, 1, 0}, {4, 0, 0}}), isByPlane);
    // Across, up and back by the same width, so the closing strip stands upright over the guide
    // and the section is a rectangle of 0.5 x 1.
    oper->SetGlobalProfile({pi / 2, pi, -pi / 2}, {0.5, 1, 0.5});
    oper->SetRoundedMode(0);
    oper->EnableVolumeClosure();
    const ZEOBody* result = Run(oper);
    ASSERT_TRUE(result);
    // The room has 8 + 3 = 11. Its corridor is 1 wide and filled by both strips, and 3 x 1 stays
    // open in the larger part. The remaining area of 8 is 1 high.
    EXPECT_NEAR(GetVolume(*result), 8, 1e-6);
  }
}

// The first outline begins in a part that is narrower than the strips, behind a notch. The strips around the second one
// close two notches.
TEST_F(SweepDraft, ClosesVolumesWhereverTheOutlineBegins) {
  const Points narrow = {{0, 0, 0},  {12, 0, 0}, {12, 6, 0}, {15, 6, 0}, {15, 12, 0}, {12, 12, 0}, {12, 15, 0},
                         {0, 15, 0}, {0, 7, 0},  {3, 7, 0},  {3, 2, 0},  {0, 2, 0},   {0, 0, 0}},
               notched = {{0, 0, 0},  {12, 0, 0},  {12, 5, 0},  {11, 5, 0},  {11, 6, 0}, {12, 6, 0}, {12, 7, 0},
                          {11, 7, 0}, {11, 10, 0}, {12, 10, 0}, {12, 11, 0}, {0, 11, 0}, {0, 0, 0}};
  // In the first case the solid is 3 wide and 3 high, so it rises by 45 degrees. In the second it
  // is 1.5 wide and 3 high, and lies outside the outline, where strips of 1.5 close the notches of
  // width 1.
  for (const auto& [guide, angle, width, volume] :
       {std::tuple(narrow, pi / 2, 3.0, 201.0), {notched, -pi / 2, 1.5, 126.5}}) {
    for (const bool isOneEdge : {false, true}) {
      auto* oper = Create(isOneEdge ? MakeWire({guide}) : MakeLegs(guide));
      oper->SetGlobalProfile({angle, pi}, {width, 3});
      oper->SetRoundedMode(0);
      oper->EnableVolumeClosure();
      ZEOBody* result = Run(oper);
      ASSERT_TRUE(result);
      EXPECT_NEAR(GetVolume(*result), volume, 0.02);
    }
  }
}

// Strips meet at a waist, between a hole and the border beside it, and in a slot as wide as two strips. A slope has a
// face for each leg of which something is left.
TEST_F(SweepDraft, ClosesVolumesWhereStripsMeet) {
  // Width and height are 2, so the height at a point is its distance from the guide. For the
  // frame, an offset t leaves 108 - 60 * t up to t = 1, and then (8 - 2 * t) * (10 - 2 * t).
  // Integrated to 2 this is 113 1/3, and 24 * 2 is subtracted for what stays open, which gives 65
  // 1/3.
  const struct {
    const char* name;
    std::vector<Points> guide;
    double angle, volume;
    int nbFaces;  // of the slope alone
  } cases[] = {{"waist", {waist}, pi / 2, 141 + 1.0 / 12, 10},
               {"frame",
                {{{0, 0, 0}, {12, 0, 0}, {12, 10, 0}, {0, 10, 0}, {0, 0, 0}},
                 {{8, 2, 0}, {8, 8, 0}, {10, 8, 0}, {10, 2, 0}, {8, 2, 0}}},
                pi / 2,
                65 + 1.0 / 3,
                8},
               {"slot",
                {{{0, 0, 0}, {4, 0, 0}, {4, 6, 0}, {8, 6, 0}, {8, 0, 0}, {12, 0, 0}, {12, 9, 0}, {0, 9, 0}, {0, 0, 0}}},
                -pi / 2,
                129 + 1.0 / 3,
                8},
               {"small wire",
                {{{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}, {0, 0, 0}},
                 {{4, 4, 0}, {5, 4, 0}, {5, 5, 0}, {4, 5, 0}, {4, 4, 0}}},
                pi / 2,
                58 + 5.0 / 6,
                8},
               {"bent slot that closes",
                {{{0, 0, 0}, {20, 0, 0}, {20, 20, 0}, {0, 20, 0}, {0, 0, 0}},
                 {{6, 6, 0}, {6, 14, 0}, {10, 14, 0}, {10, 10, 0}, {14, 10, 0}, {14, 6, 0}, {6, 6, 0}}},
                -pi / 2,
                224,
                10}};
  // The small wire runs counterclockwise, so its strip leads into its own square and closes it
  // with a pyramid of height 0.5 and volume 1/6. Together with 58 2/3 along the outer square, this
  // is 58 5/6.
  for (const auto& [name, guide, angle, volume, nbFaces] : cases) {
    for (const bool isOneEdge : {false, true}) {
      SCOPED_TRACE(name);
      const auto make = [&, &wires = guide] {
        ZEOBody* body = polyFactory.CreateBody();
        for (const Points& wire : wires) body->AddDomain(GetWire(*(isOneEdge ? MakeWire({wire}) : MakeLegs(wire))));
        return body;
      };
      auto* solid = Create(make());
      solid->SetGlobalProfile({angle, pi}, {2, 2});
      solid->SetRoundedMode(0);
      solid->EnableVolumeClosure();
      const ZEOBody* result = Run(solid);
      ASSERT_TRUE(result);
      EXPECT_NEAR(GetVolume(*result), volume, 0.02);
      EXPECT_EQ(GetBorder(*result).Size(), 0);
      EXPECT_FALSE(IsJournalWrong(*result));
      auto* slope = Create(make());
      // The angle becomes 3 * pi / 4 with the sign of the side, and the length gives 2 across and
      // 2 up. The single slope therefore covers the same plan as the flat strip of the solid.
      slope->SetGlobalProfile({1.5 * angle}, {2 * std::sqrt(2)});
      slope->SetRoundedMode(0);
      result = Run(slope);
      ASSERT_TRUE(result);
      // A wire that is one edge gives one face for that edge. With an edge per leg, a leg counts
      // only if its slope isn't cut away: the waist has 12 legs, of which 10 have a face.
      EXPECT_EQ(result->GetCells(2).Size(), isOneEdge ? static_cast<int>(guide.size()) : nbFaces);
      EXPECT_FALSE(IsJournalWrong(*result));
    }
  }
}

// Where the walls around the hole are narrowest, nothing is left of them. The second plate has round corners, and its
// outline is one edge, whose parallel is a little less exact.
TEST_F(SweepDraft, RisesBesideARoundHole) {
  // Appends 25 points, with both ends of the arc. Successive calls with different centers form the
  // round corners of the plate, joined by straight legs.
  const auto makeArc = [](const ZEOMathPoint& center, double radius, double start, double turn, Points& points) {
    for (int k = 0; k <= 24; ++k) {
      const double angle = start + turn * k / 24;
      points.push_back(center + radius * ZEOMathVector(std::cos(angle), std::sin(angle), 0));
    }
  };
  Points hole, plate;
  // A negative turn runs clockwise, which puts the plate on the left of the hole's wire.
  makeArc({1, 1, 0}, 0.5, 0, -2 * pi, hole);
  for (const auto& [corner, x, y] : {std::tuple(0, 1.6, 1.6), {1, 0.4, 1.6}, {2, 0.4, 0.4}, {3, 1.6, 0.4}}) {
    makeArc({x, y, 0}, 0.4, corner * pi / 2, pi / 2, plate);
  }
  for (Points* closed : {&hole, &plate}) {
    // After a full turn, rounding leaves the last point a tiny distance from the first. It is
    // replaced by an exact copy, because otherwise the wire would end in a minute extra leg. The
    // plate's last point is far from its first, so there only the closing point is added.
    if (closed->back().DistanceTo(closed->front()) < 1e-6) closed->pop_back();
    closed->push_back(closed->front());
  }
  for (const bool isRound : {false, true}) {
    ZEOBody* guide = isRound ? MakeWire({plate}) : MakeLegs({{0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 2, 0}, {0, 0, 0}});
    guide->AddDomain(GetWire(*MakeLegs(hole)));
    auto* oper = Create(guide);
    oper->SetGlobalProfile({3 * pi / 4}, {0.25 * std::sqrt(2)});
    // Seen from above, the strip is 0.25 wide. Along the square it covers 4 - 1.5 * 1.5 = 1.75,
    // and around the hole about pi * (0.75 * 0.75 - 0.5 * 0.5) = 0.98. The sum is near 2.73.
    // Dividing by sqrt(2) turns the slope's area into its plan.
    EXPECT_NEAR(GetArea(Run(oper)) / std::sqrt(2), isRound ? 2.6137 : 2.7292, 5e-3);
  }
}

// The corners of this edge have a larger radius than the strip's width. Beside its notch, the room is as wide as two
// strips.
TEST_F(SweepDraft, RisesAlongRoundCornersOfOneEdge) {
  // The outline is 6 long and 2 wide. Its notch is 1 high, so a passage of width 1 is left above
  // it, which two strips of 0.5 fill.
  Points guide;
  const auto addCorner = [&](double x, double y, int quarter) {
    for (const ZEOMathPoint& point : Arc(0.75, quarter * pi / 2, (quarter + 1) * pi / 2, 12)) {
      guide.push_back(point + ZEOMathVector(x, y, 0));
    }
  };
  addCorner(0.75, 0.75, 2);
  for (const ZEOMathPoint& point : Points{{4, 0, 0}, {4, 1, 0}, {5, 1, 0}, {5, 0, 0}, {6, 0, 0}})
    guide.push_back(point);
  addCorner(5.25, 1.25, 0);
  addCorner(0.75, 1.25, 1);
  guide.push_back(guide.front());
  double areas[2];
  for (const bool isSlope : {false, true}) {
    auto* oper = Create(MakeWire({guide}));
    // The slope leads 0.5 across and 2 up, and the flat strip 0.5 across. Both have the same plan.
    oper->SetGlobalProfile({isSlope ? pi - std::atan2(0.5, 2) : pi / 2}, {isSlope ? std::hypot(0.5, 2) : 0.5});
    areas[isSlope] = GetArea(Run(oper));
  }
  // Every part of the slope is equally steep, so its area times 0.5 / hypot(0.5, 2) must be the
  // flat area. This needs no expected number for the outline itself.
  EXPECT_NEAR(areas[1] * 0.5 / std::hypot(0.5, 2), areas[0], 0.05);
}

// Only slivers of the ring are left, and the walls between them are straight. Beside the hole, the parallel passes
// through one point twice.
TEST_F(SweepDraft, ClosesVolumesAroundRoundHoles) {
  // The hole turns clockwise around (1, 2), once it is moved. Its left end is 0.5 away from the
  // side of the square at x = 0, which is twice the strip's width of 0.25.
  Points hole = Arc(0.5, 0, -2 * pi, 24);
  for (ZEOMathPoint& point : hole) point = point + ZEOMathVector(1, 2, 0);
  // The ring between radius 3 and 4 is exactly two strips wide. With true circles, the solid would
  // have 3.5 * pi, about 11, which is slightly more than the polygons give. The plate would have
  // 1.833 along its outline and 0.524 around the hole, together 2.357.
  const struct {
    Points outline, hole;
    double width, volume;
  } cases[] = {{Arc(4, 0, 2 * pi, 48), Arc(3, 0, -2 * pi, 36), 0.5, 10.97},
               {{{0, 4, 0}, {0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {0, 4, 0}}, hole, 0.25, 2.355}};
  for (const auto& [outline, hole, width, volume] : cases) {
    ZEOBody* guide = MakeWire({outline});
    guide->AddDomain(GetWire(*MakeWire({hole})));
    auto* oper = Create(guide);
    oper->SetGlobalProfile({pi / 2, pi}, {width, 1});
    oper->EnableVolumeClosure();
    const ZEOBody* result = Run(oper);
    ASSERT_TRUE(result);
    EXPECT_NEAR(GetVolume(*result), volume, 0.005 * volume);
  }
}

// The offsets touch each other or themselves in a point, the second one beside a slot that is filled, the third one in
// two points. Slopes rise to such a point from both sides. Volumes have walls there, which touch in a line.
TEST_F(SweepDraft, RisesToOffsetsThatTouchInAPoint) {
  // In the first case the guide has area 6 + 9 - 1 = 14. Inwards by 0.5, rectangles of 2 x 1 and 2
  // x 2 remain, which touch at (2.5, 1.5), so the strip has 8. An offset t leaves 14 - 18 * t + 4
  // * t * t. Integrated to 0.5, less 6 * 0.5, this gives 23/12.
  const struct {
    std::vector<Points> guide;
    double side, width, area, volume;
  } cases[] = {{{{{0, 0, 0}, {3, 0, 0}, {3, 1, 0}, {5, 1, 0}, {5, 4, 0}, {2, 4, 0}, {2, 2, 0}, {0, 2, 0}, {0, 0, 0}}},
                1,
                0.5,
                8,
                23.0 / 12},
               {{{{0, 0, 0}, {3, 0, 0}, {3, 2, 0}, {0, 2, 0}, {0, 0, 0}},
                 {{0, 6, 0},
                  {4, 6, 0},
                  {4, 3, 0},
                  {10, 3, 0},
                  {10, 6, 0},
                  {5, 6, 0},
                  {5, 7, 0},
                  {7, 7, 0},
                  {7, 8, 0},
                  {0, 8, 0},
                  {0, 6, 0}}},
                -1,
                0.5,
                24,
                37.0 / 6},
               {{{{7, 0, 0},
                  {8, 0, 0},
                  {8, 5, 0},
                  {7, 5, 0},
                  {7, 7, 0},
                  {6, 7, 0},
                  {6, 8, 0},
                  {3, 8, 0},
                  {3, 6, 0},
                  {2, 6, 0},
                  {2, 2, 0},
                  {3, 2, 0},
                  {3, 5, 0},
                  {4, 5, 0},
                  {4, 3, 0},
                  {5, 3, 0},
                  {5, 1, 0},
                  {7, 1, 0},
                  {7, 0, 0}}},
                1,
                1,
                25,
                127.0 / 12},
               {{{{1, 5, 0}, {2, 5, 0}, {2, 8, 0}, {1, 8, 0}, {1, 5, 0}},
                 {{3, 7, 0}, {4, 7, 0}, {4, 8, 0}, {3, 8, 0}, {3, 7, 0}},
                 {{4, 1, 0}, {8, 1, 0}, {8, 3, 0}, {4, 3, 0}, {4, 1, 0}}},
                -1,
                1,
                33,
                53.0 / 3},
               {{{{1, 2, 0},
                  {4, 2, 0},
                  {4, 0, 0},
                  {5, 0, 0},
                  {5, 2, 0},
                  {8, 2, 0},
                  {8, 5, 0},
                  {6, 5, 0},
                  {6, 3, 0},
                  {3, 3, 0},
                  {3, 6, 0},
                  {5, 6, 0},
                  {5, 7, 0},
                  {2, 7, 0},
                  {2, 4, 0},
                  {1, 4, 0},
                  {1, 2, 0}}},
                -1,
                0.5,
                19,
                29.0 / 6}};
  for (const auto& [guide, side, width, area, volume] : cases) {
    // Used for both shapes of a case. A body is built anew for each run, so no run depends on what
    // another did to its guide.
    const auto run = [&, &wires = guide](const ZEORawColldouble& angles, const ZEORawColldouble& lengths,
                                         bool isSolid) {
      ZEOBody* body = polyFactory.CreateBody();
      for (const Points& wire : wires) body->AddDomain(GetWire(*MakeLegs(wire)));
      auto* oper = Create(body);
      oper->SetGlobalProfile(angles, lengths);
      oper->SetRoundedMode(0);
      if (isSolid) oper->EnableVolumeClosure();
      return Run(oper);
    };
    // Across and up by the same width. Its area is sqrt(2) times the plan, also where slopes from
    // both sides end in the common point.
    const ZEOBody* slope = run({side * 3 * pi / 4}, {width * std::sqrt(2)}, false);
    ASSERT_TRUE(slope);
    EXPECT_NEAR(support::GetTriangles(*slope).GetArea(), area * std::sqrt(2), 1e-3);
    EXPECT_FALSE(IsJournalWrong(*slope));
    // The wall is as high as the strip is wide, and a slope of 45 degrees closes the solid. Where
    // the offset touches itself, two walls share a vertical line, and the journal must still tell
    // them apart.
    const ZEOBody* solid = run({side * pi / 2, pi}, {width, width}, true);
    ASSERT_TRUE(solid);
    EXPECT_NEAR(GetVolume(*solid), volume, 1e-3);
    EXPECT_FALSE(IsJournalWrong(*solid));
  }
}

// Two squares in one closed wire, which passes through their common corner twice.
TEST_F(SweepDraft, BuildsWallsOverAWireThatTouchesItself) {
  const Points squares = {{0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {4, 2, 0}, {4, 4, 0},
                          {2, 4, 0}, {2, 2, 0}, {0, 2, 0}, {0, 0, 0}};
  // Two squares of side 2 have a perimeter of 16, which a wall of height 3 turns into 48. Walls
  // have no width, so they touch only above the common corner.
  for (ZEOBody* guide : {MakeLegs(squares), MakeWire({squares})}) {
    auto* oper = Create(guide);
    oper->SetGlobalProfile({pi}, {3});
    const ZEOBody* result = Run(oper);
    ASSERT_TRUE(result);
    EXPECT_NEAR(support::GetTriangles(*result).GetArea(), 48, 1e-6);
    EXPECT_FALSE(IsJournalWrong(*result));
  }
}

// The strip fills a notch, and its arcs meet above it.
TEST_F(SweepDraft, RisesOverANotchBetweenRoundCorners) {
  const Points guide = {{0, 0, 0}, {8, 0, 0}, {4, 3, 0}, {8, 2, 0}, {8, 8, 0}, {0, 8, 0}, {0, 0, 0}};
  const auto getArea = [&](double angle) {
    auto* oper = Create(MakeLegs(guide));
    // The strip is 1.5 wide in plan for either angle. At pi / 2 it is flat, at 3 * pi / 4 it is
    // larger by sqrt(2), so the two runs check each other.
    oper->SetGlobalProfile({-angle}, {1.5 / std::sin(angle)});
    return GetArea(Run(oper));
  };
  EXPECT_NEAR(getArea(3 * pi / 4), getArea(pi / 2) * std::sqrt(2), 0.05);
}

// The distance between two round corners is twice the width of the strip. There, the parallel nearly touches itself, or
// touches itself in a point.
TEST_F(SweepDraft, PassesBetweenRoundCorners) {
  const Points nearly = {{0, 0, 0}, {1, 7, 0}, {1, 6, 0}, {2, 1, 0}, {4, 2, 0},
                         {2, 7, 0}, {7, 9, 0}, {1, 9, 0}, {0, 0, 0}};
  const Points inAPoint = {{5, 6, 0}, {1, 6, 0}, {1, 0, 0}, {8, 0, 0}, {8, 8, 0}, {5, 8, 0}, {5, 7, 0},
                           {7, 7, 0}, {7, 3, 0}, {4, 3, 0}, {4, 5, 0}, {5, 5, 0}, {5, 6, 0}};
  const struct {
    const Points& guide;
    double side, area;
  } cases[] = {{nearly, 1, 12.46}, {inAPoint, -1, 20 + pi / 2}};
  for (const auto& [guide, side, area] : cases) {
    double areas[2];
    for (const bool isSlope : {false, true}) {
      auto* oper = Create(MakeLegs(guide));
      // The flat strip and the slope both lead 0.5 across, since sqrt(0.5) * sin(3 * pi / 4) is
      // 0.5. The flat area is compared with a known value, the slope with the flat area.
      oper->SetGlobalProfile({side * (isSlope ? 3 * pi / 4 : pi / 2)}, {isSlope ? std::sqrt(0.5) : 0.5});
      areas[isSlope] = GetArea(Run(oper));
    }
    EXPECT_NEAR(areas[0], area, 0.05);
    EXPECT_NEAR(areas[1], areas[0] * std::sqrt(2), 0.05);
  }
}

// The second strip leads back over round corners, from where the first strips met.
TEST_F(SweepDraft, ComesBackOverRoundCorners) {
  const Points guide = {{100, 80, 0}, {100, 100, 0}, {20, 100, 0}, {20, 80, 0}, {40, 80, 0},  {40, 0, 0},  {60, 0, 0},
                        {60, 20, 0},  {100, 20, 0},  {100, 0, 0},  {120, 0, 0}, {120, 80, 0}, {100, 80, 0}};
  for (ZEOBody* wire : {MakeLegs(guide), MakeWire({guide})}) {
    auto* oper = Create(wire);
    // The first strip leads in by 15, and the second back by 7.5 and up by 15. The parts of the
    // room that are 20 wide are filled by the first strip, so the second starts from where strips
    // met there.
    oper->SetGlobalProfile({pi / 2, std::atan2(-7.5, -15)}, {15, std::hypot(7.5, 15)});
    oper->EnableVolumeClosure();
    const ZEOBody* result = Run(oper);
    ASSERT_TRUE(result);
    EXPECT_NEAR(GetVolume(*result), 39094, 20);
  }
}

// One leg inside the edge is as long as two strips are wide, so its slope ends in a point.
TEST_F(SweepDraft, RisesFromALegThatEndsInAPoint) {
  Points guide = {{40, 60, 0}, {80, 60, 0}, {80, 80, 0}, {160, 80, 0}, {160, 160, 0}, {40, 160, 0}};
  for (std::size_t k = 0; k < guide.size(); ++k) {
    // Moves the start of the edge on by one corner, so each of the six corners is the start once.
    // The result mustn't depend on where a closed edge begins.
    std::ranges::rotate(guide, guide.begin() + 1);
    Points edge = guide;
    edge.push_back(guide.front());
    auto* oper = Create(MakeWire({edge}));
    oper->SetGlobalProfile({3 * pi / 4}, {20 * std::sqrt(2)});
    // The guide encloses 800 + 9600 = 10400. Inside, 80 x 40 = 3200 remains, and beside the arc
    // around (80, 80) also 400 - 100 * pi, about 86. So the slope's plan is 7114. That second part
    // narrows to a point over the middle of the short leg.
    EXPECT_NEAR(GetArea(Run(oper)), 7114 * std::sqrt(2), 2) << k;
  }
}

// The room is as wide as two strips. Only a part between two round corners is left of it. Its tips end along a straight
// side.
TEST_F(SweepDraft, LeavesTipsBetweenRoundCorners) {
  const Points guide = {{40, 60, 0}, {40, 80, 0}, {60, 80, 0}, {60, 100, 0}, {20, 100, 0}, {20, 60, 0},
                        {0, 60, 0},  {0, 20, 0},  {60, 20, 0}, {60, 60, 0},  {40, 60, 0}};
  for (const bool isOneEdge : {false, true}) {
    const auto run = [&](const ZEORawColldouble& angles, const ZEORawColldouble& lengths, bool isSolid) {
      auto* oper = Create(isOneEdge ? MakeWire({guide}) : MakeLegs(guide));
      oper->SetGlobalProfile(angles, lengths);
      if (isSolid) oper->EnableVolumeClosure();
      return Run(oper);
    };
    // The outline encloses 3600. In its lower room, which is 40 high, strips of 20 meet at half
    // height. Between the arcs around (20, 60) and (40, 60), a piece of about 17.4 stays open,
    // with tips where the arcs touch the line at half height.
    EXPECT_NEAR(GetArea(run({pi / 2}, {20}, false)), 3582.5, 1);
    EXPECT_NEAR(GetArea(run({3 * pi / 4}, {20 * std::sqrt(2)}, false)), 3582.5 * std::sqrt(2), 2);
    const ZEOBody* solid = run({pi / 2, pi}, {20, 20}, true);
    ASSERT_TRUE(solid);
    EXPECT_NEAR(GetVolume(*solid), 24804, 10);
  }
}

// The bends of a wavy outline are narrower than the strip, so many slopes end side by side.
TEST_F(SweepDraft, RisesFromNarrowBends) {
  Points guide;
  for (int k = 0; k <= 150; ++k) {
    // The remainder makes the last point equal to the first, bit for bit, so the outline is closed
    // without a tiny gap.
    const double angle = 2 * pi * (k % 150) / 150, radius = 100 + 10 * std::sin(8 * angle);
    guide.emplace_back(radius * std::cos(angle), radius * std::sin(angle), 0);
  }
  const auto getArea = [&](double angle) {
    auto* oper = Create(MakeLegs(guide));
    oper->SetGlobalProfile({angle}, {40 / std::sin(angle)});
    oper->SetRoundedMode(0);
    const ZEOBody* result = Run(oper);
    // A failed run counts as area 0. The comparison then fails with a message instead of crashing
    // on a null result.
    return result ? support::GetTriangles(*result).GetArea() : 0;
  };
  EXPECT_NEAR(getArea(3 * pi / 4), getArea(pi / 2) * std::sqrt(2), 10);
}

// Behind the bends of a curve, its strips meet. This also holds if the curve is one edge.
TEST_F(SweepDraft, ClosesVolumesAlongAWavyEdge) {
  Points guide;
  for (int k = 0; k <= 400; ++k) {
    // The wave has 8 bends, and a strip of width 40 is far wider than their depth. The remainder
    // brings the last point exactly back to the first.
    const double angle = 2 * pi * (k % 400) / 400, radius = 100 + 10 * std::sin(8 * angle);
    guide.emplace_back(radius * std::cos(angle), radius * std::sin(angle), 0);
  }
  for (ZEOBody* wire : {MakeLegs(guide), MakeWire({guide})}) {
    auto* oper = Create(wire);
    oper->SetGlobalProfile({pi / 2, pi}, {40, 40});
    oper->SetRoundedMode(0);
    oper->EnableVolumeClosure();
    const ZEOBody* result = Run(oper);
    ASSERT_TRUE(result);
    EXPECT_NEAR(GetVolume(*result), 409434, 200);
  }
}

// Solids along different wires touch: two plates outside in a line, and both borders of a frame everywhere between
// them.
TEST_F(SweepDraft, ClosesVolumesSideBySide) {
  // The plates reach (3.5, 2.5) from both sides. At a distance t the solid is 6 * t high and the
  // perimeters add up to 24 + 16 * t, so the integral to 0.5 is 22. In the frame, perimeters of 40
  // - 8 * t and 24 + 8 * t add up to 64, and 3 * t integrated to 1 gives 96.
  const struct {
    std::vector<Points> guide;
    double angle, width, volume;
  } cases[] = {{{{{0, 0, 0}, {3, 0, 0}, {3, 2, 0}, {0, 2, 0}, {0, 0, 0}},
                 {{4, 3, 0}, {8, 3, 0}, {8, 6, 0}, {4, 6, 0}, {4, 3, 0}}},
                -pi / 2,
                0.5,
                22},
               {{{{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}, {0, 0, 0}},
                 {{2, 2, 0}, {2, 8, 0}, {8, 8, 0}, {8, 2, 0}, {2, 2, 0}}},
                pi / 2,
                1,
                96}};
  for (const auto& [guide, angle, width, volume] : cases) {
    ZEOBody* body = polyFactory.CreateBody();
    for (const Points& wire : guide) body->AddDomain(GetWire(*MakeLegs(wire)));
    auto* oper = Create(body);
    oper->SetGlobalProfile({angle, pi}, {width, 3});
    oper->SetRoundedMode(0);
    oper->EnableVolumeClosure();
    const ZEOBody* result = Run(oper);
    ASSERT_TRUE(result);
    EXPECT_NEAR(GetVolume(*result), volume, 1e-3);
    // Solids that only touch stay separate domains, one for each wire.
    EXPECT_EQ(result->GetDomains().Size(), 2);
    EXPECT_FALSE(IsJournalWrong(*result));
  }
}

// The tooth of the first wire is lower than the strip is wide. The other wires run into their own strips, which reach
// around their starts, the last one to the other side of the first leg.
TEST_F(SweepDraft, RisesOverDetailsOfOpenWires) {
  // The areas are seen from above. The first strip covers 14 x 2, and 5 x 1 more above the tooth,
  // less the tooth itself: 28 + 5 - 1 = 32. In the second wire, the strips of the first two legs
  // lie within the strip of the last one, which has 5 x 2 = 10.
  const struct {
    Points guide;
    double area, volume, tolerance;
  } cases[] = {{{{0, 0, 0}, {6, 0, 0}, {6, 1, 0}, {7, 1, 0}, {7, 0, 0}, {14, 0, 0}}, 32, 32, 1e-3},
               {{{0, 0, 0}, {-2, 0, 0}, {-2, -2, 0}, {3, -2, 0}}, 10, 6.778, 0.01},
               {{{0, 0, 0}, {0, 4, 0}, {-1, 4, 0}, {-1, -1, 0}, {3, -1, 0}}, 10, 5.274, 0.01}};
  for (const auto& [guide, area, volume, tolerance] : cases) {
    for (const auto& [isOneEdge, isSolid] : {std::pair(false, false), {false, true}, {true, false}, {true, true}}) {
      auto* oper = Create(isOneEdge ? MakeWire({guide}) : MakeLegs(guide));
      oper->SetRoundedMode(0);
      if (isSolid) {
        oper->SetGlobalProfile({pi / 2, pi}, {2, 2});
        oper->EnableVolumeClosure();
      } else {
        oper->SetGlobalProfile({3 * pi / 4}, {2 * std::sqrt(2)});
      }
      ZEOListPtrZEOCell side;
      ZEORawCollint orientations;
      ZEOBody* result = Run(oper, [&] {
        // The vertex is taken from the guide as the operator holds it among its inputs. Asking for
        // the first vertex of its first wire gives the side at the start.
        ZEOVertex* end = ZEOKVXCast<ZEOWire>(oper->GetInputBodies()[1]->GetDomain(1))->GetVertex(0);
        oper->GetOutputBoundaryEdgesFromInputVertex(end, side, orientations, nullptr, nullptr, nullptr);
      });
      ASSERT_TRUE(result);
      EXPECT_NEAR(isSolid ? GetVolume(*result) : GetArea(result) / std::sqrt(2), isSolid ? volume : area, tolerance);
      // The side of the solid consists of both strips and the closing strip, and the side of the
      // slope of one strip. A side that is cut by another strip must still not lose any of them.
      EXPECT_EQ(side.Size(), isSolid ? 3 : 1);
      EXPECT_FALSE(IsJournalWrong(*result));
    }
  }
}

// Guides in one body that are far from each other give the same as each guide alone.
TEST_F(SweepDraft, RisesOverDetailsOfSeveralOpenWires) {
  const Points guide = {{0, 0, 0}, {0, 4, 0}, {-1, 4, 0}, {-1, -1, 0}, {3, -1, 0}};
  for (const bool isSolid : {false, true}) {
    ZEOBody* guides = MakeLegs(guide);
    Points moved = guide;
    // The copy is moved by 20, so its strips of width 2 can't reach the first wire.
    for (ZEOMathPoint& point : moved) point = point + ZEOMathVector(20, 0, 0);
    for (ZEODomain* wire : MakeLegs(moved)->GetDomains()) guides->AddDomain(*wire);
    auto* oper = Create(guides);
    oper->SetRoundedMode(0);
    if (isSolid) {
      oper->SetGlobalProfile({pi / 2, pi}, {2, 2});
      oper->EnableVolumeClosure();
    } else {
      oper->SetGlobalProfile({3 * pi / 4}, {2 * std::sqrt(2)});
    }
    ZEOBody* result = Run(oper);
    ASSERT_TRUE(result);
    // Twice the values of a single guide, 2 * 5.274 for the solid and 2 * 10 for the plan of the
    // slope.
    EXPECT_NEAR(isSolid ? GetVolume(*result) : GetArea(result) / std::sqrt(2), isSolid ? 10.548 : 20, 0.02);
    EXPECT_FALSE(IsJournalWrong(*result));
  }
}

// Strips along open wires, or along wires at different heights, don't meet each other, but each may meet itself.
TEST_F(SweepDraft, BuildsStripsThatCannotMeetAlone) {
  const Points corridor = {{4, 0, 0}, {8, 0, 0}, {8, 2, 0}, {1, 2, 0}, {1, 1, 0}, {4, 1, 0}, {4, 0, 0}},
               hook = {{0, 0, 0}, {-4, 0, 0}, {-4, 4, 0}, {-6, 4, 0}, {-6, 7, 0}, {-4, 7, 0}, {-4, 5, 0}, {0, 5, 0}};
  Points upstairs = corridor;
  // Moves the second corridor aside and up by 1, so that the guide has no common plane.
  for (ZEOMathPoint& point : upstairs) point = point + ZEOMathVector(10, 0, 1);
  // A corridor encloses 11 and keeps 3 x 1 open, so two of them have strips of 8 each. In the
  // other case, the straight wire adds 4 * 0.75 = 3 to the hook's strip.
  const struct {
    Points guides[2];
    double angle, width, area;  // of the strips, seen from above
  } cases[] = {{{corridor, upstairs}, 3 * pi / 4, 0.5, 16}, {{hook, {{20, 0, 0}, {24, 0, 0}}}, -pi / 2, 0.75, 16.875}};
  for (const auto& [guides, angle, width, area] : cases) {
    ZEOBody* guide = MakeLegs(guides[0]);
    guide->AddDomain(GetWire(*MakeLegs(guides[1])));
    auto* oper = Create(guide);
    // The angle may be negative, but lengths are positive, so only the size of the quotient is
    // used.
    oper->SetGlobalProfile({angle}, {std::abs(width / std::sin(angle))});
    oper->SetRoundedMode(0);
    ZEOBody* result = Run(oper);
    ASSERT_TRUE(result);
    EXPECT_NEAR(GetArea(result) * std::abs(std::sin(angle)), area, 1e-3);
    EXPECT_FALSE(IsJournalWrong(*result));
  }
}

// The strip in the first wire leaves two rooms without a connection.
TEST_F(SweepDraft, GivesEachWireItsOwnProfile) {
  ZEOBody* guide = MakeLegs({{0, 0, 0},
                             {3, 0, 0},
                             {3, 1, 0},
                             {4, 1, 0},
                             {4, 0, 0},
                             {7, 0, 0},
                             {7, 3, 0},
                             {4, 3, 0},
                             {4, 2, 0},
                             {3, 2, 0},
                             {3, 3, 0},
                             {0, 3, 0},
                             {0, 0, 0}});
  guide->AddDomain(GetWire(*MakeLegs({{20, 0, 0}, {24, 0, 0}, {24, 4, 0}, {20, 4, 0}, {20, 0, 0}})));
  auto* oper = Create(guide);
  for (const int wire : {1, 2}) {
    for (ZEOCell* vertex : guide->GetDomain(wire)->GetCells(0)) {
      // The first wire gets a width of 0.5 and the second a width of 1. The vertices of a wire
      // agree with each other, so no strip changes its width along its way.
      oper->SetLocalProfileAtVertex(static_cast<ZEOVertex*>(vertex), {pi / 2}, {0.5 * wire});
    }
  }
  oper->SetRoundedMode(0);
  // The first wire encloses 19, and its passage of width 1 is filled. Two squares of 2 x 2 remain,
  // which leaves 11. The second strip has 16 - 4 = 12.
  EXPECT_NEAR(GetArea(Run(oper)), 11 + 12, 1e-6);
}

// Around a plate, and in its hole, which one of the strips fills.
TEST_F(SweepDraft, FillsHolesWithStripsOfTheirOwn) {
  // Outside, the strip has 32 * 32 - 900 = 124. The hole is 10 x 6. A strip of width 1 leaves 8 x
  // 4 of it open and so covers 28, and one of 3.5 covers all 60, since twice its width is more
  // than 6.
  for (const auto& [inHole, area] : {std::pair(1.0, 124 + 28.0), {3.5, 124 + 60.0}}) {
    ZEOBody* guide = MakeLegs({{0, 0, 0}, {30, 0, 0}, {30, 30, 0}, {0, 30, 0}, {0, 0, 0}});
    guide->AddDomain(GetWire(*MakeLegs({{5, 5, 0}, {5, 11, 0}, {15, 11, 0}, {15, 5, 0}, {5, 5, 0}})));
    auto* oper = Create(guide);
    for (const auto& [wire, width] : {std::pair(1, 1.0), {2, inHole}}) {
      for (ZEOCell* vertex : guide->GetDomain(wire)->GetCells(0)) {
        // The hole runs clockwise, so the negative angle leads into the hole there, but away from
        // the plate along its outer wire.
        oper->SetLocalProfileAtVertex(static_cast<ZEOVertex*>(vertex), {-pi / 2}, {width});
      }
    }
    oper->SetRoundedMode(0);
    EXPECT_NEAR(GetArea(Run(oper)), area, 1e-6);
  }
}

// The first room lies behind a passage as wide as two strips, the second one behind a narrower neck.
TEST_F(SweepDraft, LeavesRoomsAlongOpenWires) {
  const struct {
    Points guide;
    double width, area, volume;
  } cases[] = {
      {{{4, 8, 0}, {8, 8, 0}, {8, 4, 0}, {5, 4, 0}, {5, 5, 0}, {1, 5, 0}, {1, 3, 0}, {7, 3, 0}, {7, 2, 0}},
       0.5,
       12.75,
       77.0 / 24},
      {{{-3, 0, 0}, {4, 0, 0}, {4, -6, 0}, {14, -6, 0}, {14, 2, 0}, {5, 2, 0}, {5, 1, 0}, {0, 1, 0}, {0, 5, 0}},
       1,
       43,
       19.75}};
  for (const auto& [guide, width, area, volume] : cases) {
    // Runs one guide as a flat strip, as a slope and as a solid. The slope and the solid use the
    // same plan width as the flat strip, so an error in how a room is separated shows in all of
    // them.
    const auto run = [&, &wire = guide](const ZEORawColldouble& angles, const ZEORawColldouble& lengths, bool isSolid) {
      auto* oper = Create(MakeLegs(wire));
      oper->SetGlobalProfile(angles, lengths);
      oper->SetRoundedMode(0);
      if (isSolid) oper->EnableVolumeClosure();
      return Run(oper);
    };
    EXPECT_NEAR(GetArea(run({pi / 2}, {width}, false)), area, 1e-3);
    EXPECT_NEAR(GetArea(run({3 * pi / 4}, {width * std::sqrt(2)}, false)), area * std::sqrt(2), 1e-3);
    const ZEOBody* solid = run({pi / 2, pi}, {width, width}, true);
    ASSERT_TRUE(solid);
    EXPECT_NEAR(GetVolume(*solid), volume, 1e-3);
    EXPECT_FALSE(IsJournalWrong(*solid));
  }
}

// The first strip fills the gap up to the other side of its wire, the second one the gap between two legs. The third
// wire ends in its own strip, and begins where this strip passes behind it. The last strip ends in a point where it
// touches itself.
TEST_F(SweepDraft, FillsGapsAlongOpenWires) {
  // The legs of the first wire carry 4 + 2 + 5 + 1 + 4 = 16, and four outer corners add a full
  // circle of radius 1. The last strip covers 11 and two quarter circles. It touches itself at (3,
  // 3).
  const struct {
    Points guide;
    double width, area;
  } cases[] = {{{{0, 2, 0}, {4, 2, 0}, {4, 0, 0}, {-1, 0, 0}, {-1, 1, 0}, {3, 1, 0}}, 1, 16 + pi},
               {{{4, 4, 0}, {0, 4, 0}, {0, 2, 0}, {1, 2, 0}, {1, 3, 0}, {4, 3, 0}}, 0.5, 4.75 + pi / 16},
               {{{5, 6, 0}, {0, 6, 0}, {0, 2, 0}, {5, 2, 0}, {5, 4, 0}, {2, 4, 0}, {2, 3, 0}, {1, 3, 0}}, 1, 15},
               {{{0, 5, 0}, {2, 5, 0}, {2, 3, 0}, {1, 3, 0}, {1, 0, 0}, {4, 0, 0}, {4, 3, 0}}, 1, 11 + pi / 2}};
  for (const auto& [guide, width, area] : cases) {
    for (const double angle : {pi / 2, 3 * pi / 4}) {
      auto* oper = Create(MakeLegs(guide));
      oper->SetGlobalProfile({angle}, {width / std::sin(angle)});
      ZEOBody* result = Run(oper);
      ASSERT_TRUE(result);
      // The tolerance is relative, because arcs made of straight pieces lose a little area in
      // proportion to the strip.
      EXPECT_NEAR(support::GetTriangles(*result).GetArea() * std::sin(angle), area, 2e-3 * area);
      EXPECT_FALSE(kit.IsSelfIntersecting(*result));
      EXPECT_FALSE(IsJournalWrong(*result));
    }
  }
}

// The strip at the end of a hook comes near the first leg, but from behind. Around a neck, the parallel touches itself
// in a point.
TEST_F(SweepDraft, ClosesVolumesOfHooksWithRoundCorners) {
  // The first hook has legs of 6 + 8 + 6 + 4 + 4 = 28. The section is a triangle with area 3 * 3 /
  // 2, which gives 126. Its four corners turn outwards and form a full circle, where the solid
  // adds 18 * pi.
  const struct {
    Points guide;
    double width, volume;
  } cases[] = {{{{2, 4, 0}, {2, 10, 0}, {10, 10, 0}, {10, 4, 0}, {6, 4, 0}, {6, 8, 0}}, 3, 126 + 18 * pi},
               {{{0, 7, 0}, {1, 7, 0}, {1, 3, 0}, {5, 3, 0}, {5, 1, 0}, {7, 1, 0}, {7, 3, 0}, {6, 3, 0}, {6, 4, 0}},
                0.5,
                2.125 + pi / 16 - 1 / 3.0}};
  for (const auto& [guide, width, volume] : cases) {
    auto* oper = Create(MakeLegs(guide));
    oper->SetGlobalProfile({pi / 2, pi}, {width, width});
    oper->EnableVolumeClosure();
    ZEOBody* result = Run(oper);
    ASSERT_TRUE(result);
    EXPECT_NEAR(GetVolume(*result), volume, 0.01 * volume);
    EXPECT_FALSE(IsJournalWrong(*result));
  }
}

// Around a wheel with fine teeth, thousands of slopes end in the arcs of the parallel. All are equally steep.
TEST_F(SweepDraft, RisesEvenlyAroundFineTeeth) {
  Points wheel;
  for (int k = 0; k <= 400; ++k) {
    // Radii alternate by 8 from point to point, which gives the teeth, on top of three wide waves.
    // The strip's width of 30 is much more than the distance between two teeth.
    const double angle = k % 400 * pi / 200, radius = 500 + 8 * (k % 2) + 30 * std::sin(3 * angle);
    wheel.push_back({radius * std::cos(angle), radius * std::sin(angle), 0});
  }
  double areas[2];
  for (const int isSlope : {0, 1}) {
    auto* oper = Create(MakeLegs(wheel));
    oper->SetGlobalProfile({isSlope ? -3 * pi / 4 : -pi / 2}, {isSlope ? 30 * std::sqrt(2) : 30});
    areas[isSlope] = GetArea(Run(oper));
  }
  // No area is known in advance for such a wheel. The test relies on equal steepness: a slope at
  // 45 degrees has sqrt(2) times the area of the flat strip with the same plan.
  EXPECT_NEAR(areas[1] / std::sqrt(2), areas[0], 1e-3 * areas[0]);
}

// The first strip leads only 0.2 * sin(1), about 0.17, to one side. The second leads back by 1.5 *
// sin(1.98), about 1.38, and so ends on the other side of the guide. Both directions are tried,
// since the wire bends differently on its two sides.
TEST_F(SweepDraft, LeadsBackOverRoundCornersOfAnOpenWire) {
  for (const auto& [first, second, area] : {std::tuple(1.0, -1.98, 16.700), std::tuple(-1.0, 1.98, 19.314)}) {
    auto* oper = Create(MakeLegs({{0, 0, 0}, {0, 3, 0}, {1, 3, 0}, {1, 7, 0}, {4, 7, 0}}));
    oper->SetRoundedMode(1);
    oper->SetGlobalProfile({first, second}, {0.2, 1.5});
    ZEOBody* result = Run(oper);
    ASSERT_TRUE(result);
    EXPECT_NEAR(GetArea(result), area, 0.01);
  }
}

// A slight draft fills slits of a few resolutions, over which no roof can be computed.
TEST_F(SweepDraft, RisesOverTinySlits) {
  // The slit is 0.01 wide and 2 deep, between the points at x = 2.99 and x = 3.
  const Points guide = {{0, 0, 0},    {5, 0, 0},    {5, 3, 0}, {3, 3, 0}, {3, 1, 0},
                        {2.99, 1, 0}, {2.99, 3, 0}, {0, 3, 0}, {0, 0, 0}};
  auto* oper = Create(MakeLegs(guide));
  // The sine of this angle is -0.009, so the strip leads outwards by 0.009 while it rises by
  // nearly 1.
  oper->SetGlobalProfile({std::asin(0.009) - pi}, {1});
  // The outer sides are 5 + 3 + 5 + 3 = 16 long and rise by 1. In the slit, both walls meet after
  // 0.005 across, which is at 5/9 of the height, so its two sides of length 2 add 4 * 5/9.
  EXPECT_NEAR(GetArea(Run(oper)), 16 + 4 * 5.0 / 9, 0.3);
}

// The closed square gives 88 and the open line of 10 gives 30, as they do alone. The order of the
// wires is swapped, because closed and open wires are closed differently and neither may depend on
// being first.
TEST_F(SweepDraft, ClosesVolumesAroundClosedAndOpenWires) {
  for (const bool isClosedFirst : {false, true}) {
    ZEOBody *closed = MakeLegs(square), *open = MakeLegs({{0, 20, 0}, {10, 20, 0}});
    ZEOBody* guide = isClosedFirst ? closed : open;
    guide->AddDomain(*(isClosedFirst ? open : closed)->GetDomain(1));
    auto* oper = Create(guide);
    oper->SetGlobalProfile({pi / 2, pi}, {2, 3});
    oper->EnableVolumeClosure();
    const ZEOBody* result = Run(oper);
    ASSERT_TRUE(result);
    EXPECT_NEAR(GetVolume(*result), 88 + 30, 1e-6);
  }
}

TEST_F(SweepDraft, BuildsWallsFromACommonVertex) {
  // One vertex is shared by three edges, so this guide isn't a simple chain: at the middle, three
  // walls meet in one vertical edge.
  ZEOVertex* middle = kit.BuildPolyVertexInSpace({0, 0, 0});
  ZEOListPtrZEOCell edges;
  for (const ZEOMathPoint& end : Points{{10, 0, 0}, {0, 10, 0}, {-10, 0, 0}}) {
    ZEOVertex* ends[] = {middle, kit.BuildPolyVertexInSpace(end)};
    edges.Append(kit.BuildLinearEdgeBetweenPolyVertices(ends));
  }
  auto* oper = Create(kit.CreateBodyFromListOfCells(edges));
  oper->SetGlobalProfile({pi}, {2});
  const ZEOBody* result = Run(oper);
  ASSERT_TRUE(result);
  // Three edges of length 10 carry walls of height 2, and none may be dropped at the common
  // vertex.
  EXPECT_NEAR(support::GetTriangles(*result).GetArea(), 60, 1e-6);
}

// Two squares with a common corner, either in one closed wire, which passes through it twice, or in two wires.
TEST_F(SweepDraft, GoesAroundWiresThatTouch) {
  const Points both = {{0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {4, 2, 0}, {4, 4, 0},
                       {2, 4, 0}, {2, 2, 0}, {0, 2, 0}, {0, 0, 0}},
               first = {{0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 2, 0}, {0, 0, 0}},
               second = {{2, 2, 0}, {4, 2, 0}, {4, 4, 0}, {2, 4, 0}, {2, 2, 0}};
  for (const std::vector<Points>& wires : {std::vector<Points>{both}, {first, second}}) {
    // Inwards, each square of side 2 keeps one of side 1, so the strips have 2 * 3 = 6. Outwards,
    // squares of side 3 overlap in 1 x 1 around the common corner: 9 + 9 - 1 - 8 = 9. The inner
    // solids have 2/3 each.
    for (const auto& [side, area, volume] : {std::tuple(1, 6.0, 4.0 / 3), {-1, 9.0, 7.0 / 3}}) {
      SCOPED_TRACE(testing::Message() << wires.size() << " " << side);
      const auto run = [&, side = side](const ZEORawColldouble& angles, const ZEORawColldouble& lengths, bool isSolid) {
        ZEOBody* guide = polyFactory.CreateBody();
        for (const Points& wire : wires) guide->AddDomain(GetWire(*MakeLegs(wire)));
        auto* oper = Create(guide);
        ZEORawColldouble signedAngles;
        for (const double angle : angles) signedAngles.Append(side * angle);
        oper->SetGlobalProfile(signedAngles, lengths);
        oper->SetRoundedMode(0);
        if (isSolid) oper->EnableVolumeClosure();
        ZEOBody* result = Run(oper);
        // The check is inside the helper, so it holds for the flat strip, the slope and the solid
        // alike.
        EXPECT_TRUE(result && !IsJournalWrong(*result));
        return result;
      };
      EXPECT_NEAR(support::GetTriangles(*run({pi / 2}, {0.5}, false)).GetArea(), area, 1e-6);
      EXPECT_NEAR(support::GetTriangles(*run({3 * pi / 4}, {0.5 * std::sqrt(2)}, false)).GetArea(), area * std::sqrt(2),
                  1e-3);
      EXPECT_NEAR(GetVolume(*run({pi / 2, pi}, {0.5, 0.5}, true)), volume, 1e-3);
    }
  }
}

// The notch is filled before the first strip ends. The closing strip must not run over its corners to its former
// position. Profiles may change a little along the wire.
TEST_F(SweepDraft, ClosesVolumesBehindANotch) {
  const Points notched = {{0, 0, 0},   {20, 0, 0},  {20, 20, 0}, {15, 20, 0}, {15, 17, 0},
                          {13, 17, 0}, {13, 20, 0}, {0, 20, 0},  {0, 0, 0}};
  // The first strip leads 2 outwards and 1 up, the second 2 further outwards. With the closing
  // strip back to the guide, the section is a thin triangle with area 1. The notch is only 2 wide,
  // so strips fill it halfway along the first strip.
  const ZEORawColldouble angles = {std::atan2(-2, -1), -pi / 2}, lengths = {std::sqrt(5), 2};
  for (const bool isByPlane : {false, true}) {
    // Without a value, the profile is set globally. With 0 it is set at each vertex but is equal
    // everywhere, and with 1e-4 lengths grow by at most 0.2 percent, at x = 20. The three ways
    // take different input but must give nearly the same solid.
    for (const std::optional<double>& growth : {std::optional<double>(), {0.0}, {1e-4}}) {
      ZEOBody* guide = MakeLegs(notched);
      auto* oper = Create(guide, isByPlane);
      oper->SetRoundedMode(0);
      if (!growth) oper->SetGlobalProfile(angles, lengths);
      // The list is empty if the profile is global, so then no vertex gets a profile of its own.
      for (ZEOCell* cell : growth ? guide->GetCells(0) : ZEOListPtrZEOCell()) {
        auto* vertex = static_cast<ZEOVertex*>(cell);
        ZEOMathPoint point;
        vertex->GetPoint(point);
        ZEORawColldouble grown = lengths;
        for (double& length : grown) length *= 1 + *growth * point.GetX();
        oper->SetLocalProfileAtVertex(vertex, angles, grown);
      }
      oper->EnableVolumeClosure();
      ZEOBody* result = Run(oper);
      ASSERT_TRUE(result);
      EXPECT_EQ(GetBorder(*result).Size(), 0);
      EXPECT_NEAR(GetVolume(*result), 96.75, 0.5);
      EXPECT_FALSE(IsJournalWrong(*result));
    }
  }
}

// Here, strips would cross others if they followed the wire between them: the closing strip, and in the second volume
// one that leads back.
TEST_F(SweepDraft, ClosesVolumesStraightWhereShortBarsAreGone) {
  // In the second case the guide lies in a plane that rises by 1 over 4. Its profile leads 1 in
  // and 1 up, 1 back, 2 in and 1 up, and then 2 down. It thus ends 2 beside the guide at the
  // guide's own height, and the closing strip is flat across.
  const struct {
    Points guide;
    int roundedMode;
    ZEORawColldouble angles, lengths;
    double volume, precision;
  } cases[] = {{{{4.76, 1.26, 0},
                 {4.39, 2.32, 0},
                 {3.70, 2.89, 0},
                 {2.88, 2.83, 0},
                 {1.63, 2.33, 0},
                 {1.19, 2.18, 0},
                 {0.90, 0.97, 0},
                 {0.55, 0.63, 0},
                 {-0.36, 0.36, 0},
                 {-1.44, 0.12, 0},
                 {4.76, 1.26, 0}},
                0,
                {-0.333, 0.802},
                {0.973, 1.046},
                7.8530,
                1e-4},
               {{{0, 0, 0},
                 {2, 0, 0.5},
                 {2, 2, 0.5},
                 {2.5, 2, 0.625},
                 {2.5, 0, 0.625},
                 {12, 0, 3},
                 {12, 10, 3},
                 {0, 10, 0},
                 {0, 0, 0}},
                1,
                {0.75 * pi, -pi / 2, std::atan2(2, -1), 0},
                {std::sqrt(2), 1, std::sqrt(5), 2},
                86.4,
                0.2}};
  for (const auto& [guide, roundedMode, angles, lengths, volume, precision] : cases) {
    auto* oper = Create(MakeLegs(guide));
    oper->SetRoundedMode(roundedMode);
    oper->SetGlobalProfile(angles, lengths);
    oper->EnableVolumeClosure();
    ZEOBody* result = Run(oper);
    ASSERT_TRUE(result);
    EXPECT_EQ(GetBorder(*result).Size(), 0);
    EXPECT_NEAR(GetVolume(*result), volume, precision);
    EXPECT_FALSE(IsJournalWrong(*result));
  }
}

// Where the guide curves, and beside its neck, the solid has faces that are narrower than the resolution.
TEST_F(SweepDraft, ClosesVolumesWithNarrowFaces) {
  Points waves;
  for (int k = 0; k <= 150; ++k) {
    const double angle = 2 * pi * (k % 150) / 150, radius = 100 + 10 * std::sin(8 * angle);
    waves.push_back({radius * std::cos(angle), radius * std::sin(angle), 0});
  }
  const Points neck = {{0, 8, 0}, {6, 2, 0}, {10, 9, 0}, {8, 8, 0}, {7, 10, 0}, {7, 4, 0}, {0, 8, 0}};
  // The width of 40 is larger than the bends of the wave, while 0.5 is small but fills the neck.
  // The tolerance is relative, so that a missing sliver doesn't matter but a missing face does.
  for (const auto& [points, width, volume] : {std::tuple(waves, 40.0, 30671.8), {neck, 0.5, 16.596}}) {
    auto* oper = Create(MakeLegs(points));
    oper->SetGlobalProfile({pi / 2, pi}, {width, 3});
    oper->EnableVolumeClosure();
    const ZEOBody* result = Run(oper);
    ASSERT_TRUE(result);
    EXPECT_NEAR(GetVolume(*result), volume, 1e-4 * volume);
  }
}

// The volume has the surface's own edges at its border.
TEST_F(SweepDraft, ClosesVolumesAroundSurfaces) {
  // Fills the square with a surface first. The sweep then gets a guide that has a face, and has to
  // follow the border of that face. The volume is that along the plain wire.
  const std::unique_ptr<ZEOQDPolyTopOperator> fill(
      ZEOCreatePolyFillWireTopOper(factory.Get(), nullptr, MakeLegs(square)));
  fill->Run();
  auto* oper = Create(fill->GetResult());
  oper->SetGlobalProfile({pi / 2, pi}, {2, 3});
  oper->EnableVolumeClosure();
  ZEOBody* result = Run(oper);
  ASSERT_TRUE(result);
  EXPECT_NEAR(GetVolume(*result), 88, 1e-6);
  EXPECT_FALSE(IsJournalWrong(*result));
}

// By themselves, the additional strips would enclose nothing.
TEST_F(SweepDraft, ClosesVolumesBehindAdditionalStrips) {
  auto* oper = Create(MakeLegs(square));
  oper->SetGlobalProfile({pi / 2}, {2});
  // The added strips go up by 1 and then by 2, which makes the wall of 3 from the other tests.
  // Added strips must be part of the closed section, since the flat strip alone has no height.
  for (const double height : {1, 2}) oper->AddStripWithLength(ZEOSideLeft, pi, height);
  oper->EnableVolumeClosure();
  ZEOBody* result = Run(oper);
  ASSERT_TRUE(result);
  EXPECT_NEAR(GetVolume(*result), 88, 1e-6);
}

// This also holds around corners, and where strips meet.
TEST_F(SweepDraft, TakesEqualLocalProfilesForOne) {
  ZEOBody* narrow = MakeLegs(waist);
  auto* flat = Create(narrow);
  for (ZEOCell* vertex : narrow->GetCells(0)) {
    // With a width of 2, the corridor is filled, and 6 x 6 and 8 x 6 stay open: 238 - 36 - 48 =
    // 154.
    flat->SetLocalProfileAtVertex(static_cast<ZEOVertex*>(vertex), {pi / 2}, {2});
  }
  flat->SetRoundedMode(0);
  EXPECT_NEAR(GetArea(Run(flat)), 154, 1e-6);

  std::vector<double> volumes;
  // No volume is known for this steep profile, so the global and the local way are compared with
  // each other.
  for (const bool isLocal : {false, true}) {
    ZEOBody* guide = MakeLegs(square);
    auto* oper = Create(guide);
    const ZEORawColldouble angles = {-2.8, -2.9}, lengths = {2.7, 2.1};
    if (!isLocal) oper->SetGlobalProfile(angles, lengths);
    for (ZEOCell* vertex : isLocal ? guide->GetCells(0) : ZEOListPtrZEOCell()) {
      oper->SetLocalProfileAtVertex(static_cast<ZEOVertex*>(vertex), angles, lengths);
    }
    oper->EnableVolumeClosure();
    ZEOBody* result = Run(oper);
    ASSERT_TRUE(result);
    volumes.push_back(GetVolume(*result));
  }
  EXPECT_NEAR(volumes[0], volumes[1], 1e-6 * volumes[0]);
}

TEST_F(SweepDraft, RefusesWhatGivesNoStrips) {
  const auto* invalidProfile = "QDPolyInPolySweepDraftBadProfile_ERR_9232";
  // No profile was set at all. Each refused case must return no result and leave an error with a
  // certain message.
  EXPECT_FALSE(Run(Create(MakeLegs(square))));
  EXPECT_STREQ(error->GetMsgId().CStr(), invalidProfile);

  auto* late = Create(MakeLegs(square));
  late->SetGlobalProfile({pi / 2}, {2});
  // The profile has only one strip, so starting from the second leaves nothing to build.
  late->StartRibbonFromRank(2);
  EXPECT_FALSE(Run(late));
  EXPECT_STREQ(error->GetMsgId().CStr(), invalidProfile);

  ZEOBody* guide = MakeLegs(square);
  for (const bool isPlanar : {false, true}) {
    auto* toBothSides = Create(guide);
    if (isPlanar) toBothSides->EnablePlanarProfileBehavior();
    // One vertex asks for the left side and another for the right. Between them the strip would
    // have to change sides, in both ways of building profiles.
    toBothSides->SetLocalProfileAtVertex(&GetVertex(*guide, 0), {pi / 2}, {2});
    toBothSides->SetLocalProfileAtVertex(&GetVertex(*guide, 2), {-pi / 2}, {2});
    EXPECT_FALSE(Run(toBothSides));
    EXPECT_STREQ(error->GetMsgId().CStr(), invalidProfile);
  }

  ZEOBody* floors = MakeLegs(square);
  // The second wire lies 5 higher and is not connected to the square. The profile is set only at a
  // vertex of the square, so this wire has none, which makes the whole input invalid.
  floors->AddDomain(GetWire(*MakeLegs({{0, 0, 5}, {10, 0, 5}})));
  auto* ofOneFloor = Create(floors);
  ofOneFloor->SetLocalProfileAtVertex(&GetVertex(*floors, 0), {pi / 2}, {2});
  EXPECT_FALSE(Run(ofOneFloor));
  EXPECT_STREQ(error->GetMsgId().CStr(), invalidProfile);

  for (const bool isPlanar : {false, true}) {
    // The square has side 1, so strips from its sides meet after 0.5. With a width of 1, nothing
    // is left inside from which the second strip could rise.
    auto* tooWide = Create(MakeLegs({{4, 2, 0}, {5, 2, 0}, {5, 3, 0}, {4, 3, 0}, {4, 2, 0}}));
    tooWide->SetGlobalProfile({pi / 2, pi}, {1, 1});
    isPlanar ? tooWide->EnablePlanarProfileBehavior() : tooWide->EnableVolumeClosure();
    EXPECT_FALSE(Run(tooWide));
    EXPECT_STREQ(error->GetMsgId().CStr(), "QDPolyInOffsetWithoutResult");
  }

  // The last leg ends in the strip along the second one, on its other side.
  for (const double angle : {pi / 2, 3 * pi / 4}) {
    auto* crossed = Create(MakeLegs({{4, 6, 0}, {6, 2, 0}, {0, 6, 0}, {1, 1, 0}, {5, 0, 0}, {3, 3, 0}}));
    crossed->SetGlobalProfile({angle}, {1 / std::sin(angle)});
    EXPECT_FALSE(Run(crossed));
    EXPECT_STREQ(error->GetMsgId().CStr(), "QDPolyInPolyRibbonWireWireIntersectionInRes_ERR_9242");
  }

  // A wire without edges has nothing to sweep. No message is expected here, only that there is no
  // result.
  ZEOBody* withoutEdges = polyFactory.CreateBody();
  withoutEdges->AddDomain(*polyFactory.CreateWire());
  auto* oper = Create(withoutEdges);
  oper->SetGlobalProfile({pi / 2}, {2});
  EXPECT_FALSE(Run(oper));
}

TEST_F(SweepDraft, VariesBetweenLocalProfiles) {
  ZEOBody* guide = MakeLegs({{0, 0, 0}, {10, 0, 0}});
  auto* oper = Create(guide);
  oper->SetLocalProfileAtVertex(&GetVertex(*guide, 0), {pi / 2, pi}, {1, 2});
  oper->SetLocalProfileAtVertex(&GetVertex(*guide, 1), {pi / 2, pi}, {3, 2});
  ZEOBody* result = Run(oper);
  ASSERT_TRUE(result);
  // The width grows from 1 to 3 along the line of 10, so the flat strip has 20. Its far edge is
  // hypot(10, 2) long, and the wall on it is 2 high.
  EXPECT_NEAR(GetArea(result), 20 + 2 * std::hypot(10, 2), 1e-3);
}

// There are more of them than other fields in a record.
TEST_F(SweepDraft, TakesAnyNumberOfProfilesAndStrips) {
  constexpr int Many = 40;
  Points line;
  for (int k = 0; k < Many; ++k) line.push_back({static_cast<double>(k), 0, 0});
  ZEOBody* guide = MakeLegs(line);
  auto* local = Create(guide);
  for (int k = 0; k < Many; ++k) local->SetLocalProfileAtVertex(&GetVertex(*guide, k), {pi / 2}, {1 + 0.1 * k});
  // Widths grow evenly from 1 to 4.9 along a line of 39. The mean is 1 + 0.05 * 39 = 2.95, which
  // gives about 115.
  EXPECT_NEAR(GetArea(Run(local)), (Many - 1) * (1 + 0.05 * (Many - 1)), 1e-3);

  auto* global = Create(MakeLegs({{0, 0, 0}, {10, 0, 0}}));
  ZEORawColldouble angles, lengths;
  for (int k = 0; k < Many; ++k) {
    // Across and up in turn, so the profile is a staircase that never meets itself. Each of the 40
    // strips has 10 x 1.
    angles.Append(k % 2 == 0 ? pi / 2 : pi);
    lengths.Append(1);
  }
  global->SetGlobalProfile(angles, lengths);
  EXPECT_NEAR(GetArea(Run(global)), 10 * Many, 1e-3);
}

// The profile leads across by 1, then up by 2, along a line of 10.
TEST_F(SweepDraft, TakesProfilesInEveryWay) {
  using Set = std::function<void(ZEOQDPolySweepDraftTopOper&, ZEOBody & guide)>;
  const std::pair<const char*, Set> ways[] = {
      {"at vertices",
       [&](auto& oper, auto& guide) {
         oper.SetLocalProfileAtVertices({&GetVertex(guide, 0), &GetVertex(guide, 1)}, {pi / 2, pi}, {1, 2});
       }},
      {"with an angle of more than half a turn",
       [](auto& oper, auto&) {
         // A full turn less is the same direction as pi / 2, but the value is below -pi and has to
         // be brought back into range.
         oper.SetGlobalProfile({pi / 2 - 2 * pi, pi}, {1, 2});
       }},
      {"strip with length",
       [](auto& oper, auto&) {
         oper.SetGlobalProfile({pi / 2}, {1});
         // The rank counts only added strips. The one strip of the global profile isn't included,
         // so the first added strip has rank 1.
         EXPECT_EQ(oper.AddStripWithLength(ZEOSideLeft, pi, 2), 1);
       }},
      {"strip up to plane",
       [](auto& oper, auto&) {
         oper.SetGlobalProfile({pi / 2}, {1});
         EXPECT_EQ(oper.AddStripUpToPlane(ZEOSideLeft, pi, 2), 1);
       }},
  };
  for (const auto& [name, set] : ways) {
    SCOPED_TRACE(name);
    ZEOBody* guide = MakeLegs({{0, 0, 0}, {10, 0, 0}});
    // Created from the ground plane, because a strip up to a plane needs one from which heights
    // are measured. The other ways work with it as well.
    auto* oper = Create(guide, true);
    set(*oper, *guide);
    ZEOListPtrZEOCell border;
    ZEORawCollint orientations;
    ZEOBody* result = Run(oper, [&] { oper->GetOutputReferenceBoundaryEdges(border, orientations, nullptr); });
    ASSERT_TRUE(result);
    EXPECT_NEAR(GetArea(result), 30, 1e-6);
    // The guide is one edge, so its reference border is one edge, too, however the profile was
    // set.
    EXPECT_EQ(border.Size(), 1);
  }
}

// The guide is divided where a vertex of the other body lies on it.
TEST_F(SweepDraft, VariesAtVerticesOfAnotherBody) {
  ZEOBody* guide = MakeLegs({{0, 0, 0}, {10, 0, 0}});
  ZEOBody* middle = support::MakeLoneVertices(factory, {{5, 0, 0}});
  auto* oper = Create(guide);
  oper->SetBodyOfVerticesWithLocalProfiles(middle);
  for (const int end : {0, 1}) oper->SetLocalProfileAtVertex(&GetVertex(*guide, end), {pi / 2}, {1});
  // Lists of cells count from 1, so this is the only vertex of the other body.
  oper->SetLocalProfileAtVertex(ZEOKVXCast<ZEOVertex>(middle->GetCells(0)[1]), {pi / 2}, {3});
  ZEOBody* result = Run(oper);
  ASSERT_TRUE(result);
  // The width goes from 1 at the ends to 3 in the middle, with a mean of 2 over a length of 10.
  EXPECT_NEAR(GetArea(result), 20, 1e-3);
}

// The target is a plate above the guide, or above a part of it. The strip ends 0.1 beyond it.
TEST_F(SweepDraft, GoesOnToTheTarget) {
  const auto makePlate = [](double from, double height) {
    return Points{{from, -5, height}, {15, -5, height}, {15, 15, height}, {from, 15, height}};
  };
  const Points line = {{0, 0, 0}, {4, 0, 0}, {6, 0, 0}, {10, 0, 0}};
  const double slope = std::sqrt(0.5);
  const struct {
    const char* name;
    Points guide, plate;
    double angle;
    bool isByExtrusion;
    // The plate at height 5 is passed by 0.1, so a wall over the perimeter 40 is 5.1 high. By the
    // angle, a strip at 45 degrees rises by 2.1 and moves in by 2.1, so its mean perimeter is 4 *
    // (10 - 2.1). Then straight up, only the first strip of length 1 leans, and the rest is
    // vertical.
    double area;
  } cases[] = {
      {"straight up", square, makePlate(-5, 5), pi, false, 40 * 5.1},
      {"by the angle", square, makePlate(-5, 2), 3 * pi / 4, false, 4 * (10 - 2.1) * 2.1 * std::sqrt(2)},
      {"then straight up", square, makePlate(-5, 2), 3 * pi / 4, true,
       4 * (10 - slope) + 4 * (10 - 2 * slope) * (2.1 - slope)},
      {"out of reach", square, makePlate(-5, -9), pi, false, 40},
      {"over one end", line, makePlate(7, 5), pi, false, 10 + 2 * (1 + 3.1) + (3.1 + 4.1) + 4 * 4.1},
  };
  for (const auto& tried : cases) {
    for (const auto& [isByPlane, isPlanar] : {std::pair(false, false), {true, false}, {false, true}}) {
      SCOPED_TRACE(tried.name);
      support::Triangles mesh;
      for (const ZEOMathPoint& point : tried.plate) mesh.AddPoint(point);
      mesh.AddQuad(0, 1, 2, 3, 0);
      auto* oper = Create(MakeLegs(tried.guide), isByPlane);
      if (isPlanar) oper->EnablePlanarProfileBehavior();
      oper->SetGlobalProfile({tried.angle}, {1});
      oper->EnableExtrapolationBeyondTarget(support::MakeBody(factory, mesh, support::Kind::Skin), 1,
                                            tried.isByExtrusion);
      ZEOListPtrZEOCell extension;
      HRESULT status = E_FAIL;
      // A status is reported besides the faces: S_OK if an extension was built, and S_FALSE if the
      // target lies behind the start of the strip and so isn't reached.
      ZEOBody* result = Run(oper, [&] { status = oper->GetOutputExtrapolationFaces(extension); });
      ASSERT_TRUE(result);
      EXPECT_NEAR(GetArea(result), tried.area, 1e-3);
      const bool isReached = tried.plate[0].GetZ() > 0;
      EXPECT_EQ(status, isReached ? S_OK : S_FALSE);
      // The extension has one face for each leg, which is one less than the number of points. If
      // the target is out of reach, the list stays empty.
      EXPECT_EQ(extension.Size(), isReached ? static_cast<int>(tried.guide.size()) - 1 : 0);
    }
  }
}

// The edges between the strip and its extension are in the result, too.
TEST_F(SweepDraft, ShowsItsWayBeyondTheTargetWithoutFaces) {
  auto* oper = Create(MakeLegs({{0, 0, 0}, {10, 0, 0}}));
  oper->SetGlobalProfile({pi}, {1});
  oper->EnableSkeletonMode();
  // The cuboid lies between heights 4 and 5. The strip must leave it at the top, so it ends at 5.1
  // and not just above the lower side.
  oper->EnableExtrapolationBeyondTarget(support::GetResultOf(ZEOPQDTopCreateSolidCuboid(
                                            factory.Get(), nullptr, {-9, -9, 4}, {19, -9, 4}, {-9, 9, 4}, {-9, -9, 5})),
                                        0, 0);
  ZEOBody* result = Run(oper);
  ASSERT_TRUE(result);
  // Three edges along the line of 10: the guide, the end of the strip at height 1 and the end of
  // the extension. Both sides go up to 5.1.
  EXPECT_NEAR(GetLength(result->GetCells(1)), 3 * 10 + 2 * 5.1, 1e-6);
}

// Each corner has a profile of its own. So sharp corners lie far out, and the end of the first strip rises and falls.
// Still, the whole border ends beyond the plate, which is an exact body.
TEST_F(SweepDraft, GetsPastTheTargetWithChangingAngles) {
  ZEOBody* plate = support::GetResultOf(
      ZEOPQDTopCreateSolidCuboid(factory.Get(), nullptr, {-99, -99, 7}, {99, -99, 7}, {-99, 99, 7}, {-99, -99, 8}));
  const struct {
    Points guide;
    std::vector<std::pair<double, double>> profiles;  // angle and length
  } cases[] = {
      {{{19.3, 5.2, 0}, {-2.5, 19.8, 0}, {-19.8, 3, 0}, {-5.2, -19.3, 0}, {19.3, 5.2, 0}},
       {{-2.083, 0.75}, {-2.813, 0.489}, {-2.204, 0.56}, {-2.703, 0.686}}},
      {{{0.36, -20, 0}, {-19.7, -3.4, 0}, {-4.4, 19.5, 0}, {19.2, -5.6, 0}, {0.36, -20, 0}},
       {{2.445, 0.599}, {2.794, 0.7}, {2.185, 0.463}}},
  };
  for (const auto& [points, profiles] : cases) {
    ZEOBody* guide = MakeLegs(points);
    auto* oper = Create(guide, false);
    oper->SetRoundedMode(0);
    // Sets as many corners as there are profiles. In the second case this leaves the last corner
    // without one of its own.
    for (int k = 0; k < std::ssize(profiles); ++k) {
      oper->SetLocalProfileAtVertex(&GetVertex(*guide, k), {profiles[k].first}, {profiles[k].second});
    }
    oper->EnableExtrapolationBeyondTarget(plate, 0, 0);
    ZEOListPtrZEOCell border;
    ZEORawCollint orientations;
    ASSERT_TRUE(Run(oper, [&] { oper->GetOutputOppositeBoundaryEdges(border, orientations, nullptr); }));
    EXPECT_EQ(border.Size(), 4);
    for (const ZEOCell* edge : border) {
      ZEOMathPoint start;
      static_cast<const ZEOEdge*>(edge)->GetStartVertex()->GetPoint(start);
      // The upper side of the plate is at height 8. The strips are less than 1 long, so the start
      // of each border edge can be above 8 only if the extension passed the plate everywhere.
      EXPECT_GT(start.GetZ(), 8);
    }
  }
}

// Swept one by one, the edges give the same as together.
TEST_F(SweepDraft, GoesEdgeByEdgeWhenTheEnvironmentAsks) {
  const Points open = {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}};
  for (const auto& [points, hasLocalProfiles] : {std::pair(square, false), {square, true}, {open, false}}) {
    double areas[2] = {};
    for (const int isByEdges : {0, 1}) {
      ZEOBody* guide = MakeLegs(points);
      auto* oper = Create(guide, false);
      oper->EnablePlanarProfileBehavior();
      oper->SetRoundedMode(0);
      if (hasLocalProfiles) {
        // Only two opposite corners get a profile, so the two others must take theirs from the
        // neighbours, also if edges are swept one by one.
        for (const int vertex : {0, 2}) oper->SetLocalProfileAtVertex(&GetVertex(*guide, vertex), {2}, {1});
      } else {
        oper->SetGlobalProfile({2, pi}, {1, 2});
      }
      // This variable is global. It is reset before the first assertion that can leave the test,
      // so that later tests don't run in this mode.
      ZEOQDPolyVariables::PolySweepDraft_EdgeByEdgeMode = isByEdges;
      ZEOBody* result = Run(oper);
      ZEOQDPolyVariables::PolySweepDraft_EdgeByEdgeMode = 0;
      ASSERT_TRUE(result);
      // Strips of neighbouring edges must be joined at their common corner. Otherwise the result
      // would be in several pieces.
      EXPECT_EQ(result->GetDomains().Size(), 1);
      areas[isByEdges] = GetArea(result);
    }
    EXPECT_NEAR(areas[1], areas[0], 1e-3);
  }
}

// Thin profiles rotate from corner to corner. So the strips between them aren't planar, and lie near each other.
TEST_F(SweepDraft, EnclosesVolumesBetweenTurningProfiles) {
  const std::pair<double, double> profiles[][2] = {{{-2.117, 0.601}, {-2.79, 0.505}},
                                                   {{-1.901, 0.433}, {-2.419, 0.776}},
                                                   {{-2.014, 0.781}, {-2.716, 0.516}},
                                                   {{-1.771, 0.456}, {-2.871, 0.758}}};
  for (const bool isByPlane : {false, true}) {
    ZEOBody* guide =
        MakeLegs({{19.55, 4.218, 0}, {-4.384, 19.514, 0}, {-19.675, 3.593, 0}, {-3.52, -19.688, 0}, {19.55, 4.218, 0}});
    auto* oper = Create(guide, isByPlane);
    oper->SetRoundedMode(0);
    oper->EnableVolumeClosure();
    // Each corner gets two strips, with angles and lengths of its own. Between corners, both ends
    // of a strip change, so four corner points of a strip don't lie in one plane.
    for (int k = 0; k < 4; ++k) {
      const auto& [first, second] = profiles[k];
      oper->SetLocalProfileAtVertex(&GetVertex(*guide, k), {first.first, second.first}, {first.second, second.second});
    }
    ZEOBody* result = Run(oper);
    ASSERT_TRUE(result);
    EXPECT_EQ(GetBorder(*result).Size(), 0);
    // A closed border alone would not show that two strips pass through each other, so this is
    // checked separately.
    EXPECT_FALSE(kit.IsSelfIntersecting(*result, 1));
  }
}

// The strips above and below are twisted, and run side by side.
TEST_F(SweepDraft, EnclosesSlabsAlongARamp) {
  constexpr double width = 30, height = 2;
  // Seen from above, the legs are 100, 70 * sqrt(2) and 100 long. The guide bends to the left
  // twice by 45 degrees. At each bend a sharp corner takes width * width * tan(pi / 8), about 373,
  // from the left side and adds as much to the right side.
  const double legs = (200 + 70 * std::sqrt(2)) * width, corners = 2 * width * width * std::tan(pi / 8);
  for (const int side : {1, -1}) {
    auto* oper = Create(MakeLegs({{0, 0, 0}, {100, 0, 10}, {170, 70, 20}, {170, 170, 30}}));
    oper->SetGlobalProfile({side * pi / 2, side * pi, -side * pi / 2}, {width, height, width});
    oper->SetRoundedMode(0);
    oper->EnableVolumeClosure();
    const ZEOBody* result = Run(oper);
    ASSERT_TRUE(result);
    // The profile goes across, up by 2 and back, so the slab is 2 high everywhere, measured
    // upwards. Its volume is its plan times 2, although the guide rises.
    EXPECT_NEAR(GetVolume(*result), height * (legs - side * corners), 0.1);
  }
}

// The profile rotates so much that strips would cross if they were divided along the wrong diagonals.
TEST_F(SweepDraft, EnclosesVolumesAlongEitherDiagonal) {
  // The profiles change places between the two ends, which mirrors the solid. The better diagonal
  // of a strip changes with it, while the volume stays the same.
  for (const int steepEnd : {0, 1}) {
    ZEOBody* guide = MakeLegs({{0, 0, 0}, {10, 0, 0}});
    auto* oper = Create(guide);
    oper->SetLocalProfileAtVertex(&GetVertex(*guide, steepEnd), {2.004, 2.891, 3.1}, {0.583, 0.714, 0.689});
    oper->SetLocalProfileAtVertex(&GetVertex(*guide, 1 - steepEnd), {1.926, 2.359, 2.47}, {0.429, 0.687, 0.768});
    oper->EnableVolumeClosure();
    ZEOBody* result = Run(oper);
    ASSERT_TRUE(result);
    EXPECT_EQ(GetBorder(*result).Size(), 0);
    EXPECT_NEAR(GetVolume(*result), 3.3, 0.01);
  }
}

// The profile leads back a little, where a short leg of the guide has already vanished. So the first strip follows the
// wires in two parts.
TEST_F(SweepDraft, JoinsStripsInParts) {
  auto* oper = Create(MakeLegs({{0, 0, 0}, {1.204, 0.816, 0}, {1.296, 0.994, 0}}));
  // The second strip leads back by 0.446 * sin(3.255 - pi), about 0.05. The last leg of the guide
  // is only 0.2 long, while the first strip is 0.86 wide in plan.
  oper->SetGlobalProfile({2.282, 3.255, 2.118}, {1.136, 0.446, 0.918});
  oper->SetRoundedMode(0);
  oper->EnablePlanarProfileBehavior();
  ZEOBody* result = Run(oper);
  ASSERT_TRUE(result);
  EXPECT_EQ(result->GetNbDomains(), 1);
}

// Between two near vertices, the profile rotates so much that strips come nearer to each other than the resolution.
TEST_F(SweepDraft, RefusesSolidsThatTouchThemselves) {
  ZEOBody* vertices = support::MakeLoneVertices(factory, {{5.906, 0, 0}, {6.112, 0, 0}});
  auto* oper = Create(MakeLegs({{0, 0, 0}, {8.082, 0, 0}}));
  oper->SetBodyOfVerticesWithLocalProfiles(vertices);
  // The two vertices are about 0.2 apart on a line of 8. Their profiles have the same number of
  // strips but differ in angle and length, so the turn from one to the other is abrupt.
  const auto cells = vertices->GetCells(0);
  oper->SetLocalProfileAtVertex(ZEOKVXCast<ZEOVertex>(cells[1]), {-1.7878, -2.3907, -2.7065}, {0.5836, 0.5234, 0.5747});
  oper->SetLocalProfileAtVertex(ZEOKVXCast<ZEOVertex>(cells[2]), {-1.636, -2.3797, -3.0105}, {0.5659, 0.7546, 0.7329});
  oper->EnableVolumeClosure();
  EXPECT_FALSE(Run(oper));
  EXPECT_STREQ(error->GetMsgId().CStr(), "QDPolyInPolyRibbonWireWireIntersectionInRes_ERR_9242");
}

// The profile at the end of the guide stays in a plane that leans by 30 degrees.
TEST_F(SweepDraft, EndsInPlanes) {
  for (const bool isByPlane : {false, true}) {
    ZEOBody* guide = MakeLegs({{0, 0, 0}, {10, 0, 0}});
    ZEOBody* planarBody = nullptr;
    const ZEOMathPlane plane({10, 0, 0}, {std::cos(pi / 6), std::sin(pi / 6), 0});
    kit.BuildPlanarBody(*factory->CreatePlane(plane), planarBody);
    auto* oper = Create(guide, isByPlane);
    oper->SetGlobalProfile({pi / 2, pi}, {3, 2});
    // Ends are numbered 0 and 1. An end with number 2 is refused, and so is a body that isn't
    // planar, such as the guide itself.
    EXPECT_EQ(oper->ConstraintPlanarProfileAtWireExtremity(&GetWire(*guide), 1, planarBody, pi / 6), S_OK);
    EXPECT_EQ(oper->ConstraintPlanarProfileAtWireExtremity(&GetWire(*guide), 2, planarBody, 0), E_FAIL);
    EXPECT_EQ(oper->ConstraintPlanarProfileAtWireExtremity(&GetWire(*guide), 0, guide, 0), E_FAIL);
    ZEOListPtrZEOCell edges;
    ZEORawCollint orientations;
    ZEOBody* result = Run(oper, [&] {
      oper->GetOutputBoundaryEdgesFromInputVertex(&GetVertex(*guide, 1), edges, orientations, nullptr, nullptr,
                                                  nullptr);
    });
    ASSERT_TRUE(result);
    // The end has one edge for each of the two strips. The inner points show that whole edges lie
    // in the plane, not only their ends.
    EXPECT_EQ(edges.Size(), 2);
    for (ZEOCell* edge : edges) {
      ZEOMathPoint point;
      edge->GetInnerPoint(point);
      EXPECT_NEAR(plane.GetSignedDistance(point), 0, 1e-3);
    }
    // The flat strip is 3 wide. At its far border, the plane has moved back by 3 * tan(pi / 6),
    // about 1.73. This cuts a triangle from the strip, and shortens the wall of height 2 to 10
    // minus that length.
    const double lean = 3 * std::tan(pi / 6);
    EXPECT_NEAR(GetArea(result), 30 - 3 * lean / 2 + 2 * (10 - lean), 1e-3);
  }
}

// Each strip moves the end within an inclined plane, while the round corner beside it is moved straight outwards.
TEST_F(SweepDraft, KeepsItsCornersWhenItsEndsMoveInPlanes) {
  for (const double lean : {-0.6, -0.2, 0.2, 0.6}) {
    for (const int side : {-1, 1}) {
      SCOPED_TRACE(testing::Message() << lean << " " << side);
      ZEOBody* guide = MakeLegs({{0, 0, 0}, {15, 0, 0}, {30, 4, 0}});
      const ZEOMathPlane plane({0, 0, 0}, {std::cos(lean), std::sin(lean), 0});
      auto* oper = Create(guide);
      oper->ConstraintPlanarProfileAtWireExtremity(&GetWire(*guide), 0, MakeInfinitePlane(plane), std::fabs(lean));
      // The strips lean differently, and the last one leads further across than the first two.
      // Each of them moves the end by another amount within the plane.
      oper->SetGlobalProfile({side * 2.6, side * 2.6, side * 1.9}, {1, 1, 1});
      ZEOListPtrZEOCell edges;
      ZEORawCollint orientations;
      ZEOBody* result = Run(oper, [&] {
        oper->GetOutputBoundaryEdgesFromInputVertex(&GetVertex(*guide, 0), edges, orientations, nullptr, nullptr,
                                                    nullptr);
      });
      // The guide is about 30.5 long, so three strips of length 1 have roughly 91.6 without the
      // constraint. The bound leaves room for the inclined end, but not for a missing strip.
      EXPECT_GT(GetArea(result), 85);
      EXPECT_EQ(edges.Size(), 3);
      for (ZEOCell* edge : edges) {
        ZEOMathPoint point;
        edge->GetInnerPoint(point);
        EXPECT_NEAR(plane.GetSignedDistance(point), 0, 1e-3);
      }
    }
  }
}

// A strip is accepted only on a valid side, with an angle between 0 and pi and a length that isn't
// 0. A strip up to a plane also needs an operator created from a plane, and an angle that isn't
// parallel to it.
TEST_F(SweepDraft, TellsWhichStripsItCannotBuild) {
  const struct {
    short side;
    double angle, value;
    bool isUpToPlane, isByPlane, isGood;
  } cases[] = {{ZEOSideRight, 0, 1, false, false, true},
               {0, 1, 1, false, false, false},
               {2, 1, 1, false, false, false},
               {ZEOSideLeft, -0.1, 1, false, false, false},
               {ZEOSideLeft, pi + 0.1, 1, false, false, false},
               {ZEOSideLeft, 1, 0, false, false, false},
               {ZEOSideLeft, pi, 1, true, true, true},
               {ZEOSideLeft, pi, 1, true, false, false},
               {ZEOSideLeft, pi / 2, 1, true, true, false},
               {ZEOSideLeft, pi / 2 + 0.1, -1, true, true, true}};
  ZEOBody* guide = MakeLegs(square);
  for (const auto& [side, angle, value, isUpToPlane, isByPlane, isGood] : cases) {
    const std::unique_ptr<ZEOQDPolySweepDraftTopOper> oper(Create(guide, isByPlane));
    // A first good strip takes rank 1, so the strip under test gets rank 2 or, if it is refused,
    // 0.
    oper->AddStripWithLength(ZEOSideLeft, 1, 1);
    const int rank =
        isUpToPlane ? oper->AddStripUpToPlane(side, angle, value) : oper->AddStripWithLength(side, angle, value);
    EXPECT_EQ(rank, isGood ? 2 : 0) << side << " " << angle << " " << value;
    // A refused strip must leave no trace, so the next one takes the rank it would have had.
    EXPECT_EQ(oper->AddStripWithLength(ZEOSideLeft, 1, 1), isGood ? 3 : 2);
    // Three angles and two lengths don't form a profile.
    EXPECT_EQ(oper->SetGlobalProfile({1, 2, 3}, {1, 2}), E_FAIL);
  }
}

// The last strip passes through the first one.
TEST_F(SweepDraft, ShowsWhereAProfileCrossesItself) {
  for (const bool isPlanar : {false, true}) {
    auto* oper = Create(MakeLegs(square));
    if (isPlanar) oper->EnablePlanarProfileBehavior();
    // In by 2, up by 1, back by 1 and down by 2. The last strip goes from height 1 to height -1 at
    // a distance of 1 from the guide, and so crosses the first strip, which lies at height 0.
    oper->SetGlobalProfile({pi / 2, pi, -pi / 2, 0}, {2, 1, 1, 2});
    EXPECT_FALSE(Run(oper));
    ASSERT_TRUE(error);
    EXPECT_STREQ(error->GetMsgId().CStr(), "QDPolyInPolyOperatorCurrentRestriction_ERR_9210");
  }
}

// In this mode, each edge fails alone, and its error isn't reported.
TEST_F(SweepDraft, LeavesNothingOfProfilesThatCrossThemselvesEdgeByEdge) {
  auto* oper = Create(MakeLegs(square));
  oper->EnablePlanarProfileBehavior();
  oper->SetGlobalProfile({pi / 2, pi, -pi / 2, 0}, {2, 1, 1, 2});
  // Counted after the operator was created and before it runs. Cells and bodies made for the
  // failing edges have to be gone afterwards.
  const int nbObjects = factory->GetNbObjects();
  ZEOQDPolyVariables::PolySweepDraft_EdgeByEdgeMode = 1;
  EXPECT_FALSE(Run(oper));
  ZEOQDPolyVariables::PolySweepDraft_EdgeByEdgeMode = 0;
  EXPECT_EQ(factory->GetNbObjects(), nbObjects);
}

// The profile leads across by 2 and up by 3, along a line of 10.
TEST_F(SweepDraft, LeavesOutWhatIsNotWanted) {
  using Set = std::function<void(ZEOQDPolySweepDraftTopOper&)>;
  const struct {
    const char* name;
    Set set;
    // All edges are 3 along the line and 5 at either side, so 30 + 10. Without the first strip,
    // only the wall of 10 x 3 and its edges are left. Starting behind the last strip leaves
    // nothing, and a rank below the first is taken as the first.
    double area, length;  // of all edges
  } cases[] = {{"all", [](auto&) {}, 50, 3 * 10 + 2 * 5},
               {"no faces", [](auto& oper) { oper.EnableSkeletonMode(); }, 0, 3 * 10 + 2 * 5},
               {"no first strip", [](auto& oper) { oper.StartRibbonFromRank(2); }, 30, 2 * 10 + 2 * 3},
               {"no strip", [](auto& oper) { oper.StartRibbonFromRank(3); }, 0, 0},
               {"from before the first strip", [](auto& oper) { oper.StartRibbonFromRank(-1); }, 50, 3 * 10 + 2 * 5}};
  for (const auto& tried : cases) {
    for (const bool isPlanar : {false, true}) {
      SCOPED_TRACE(tried.name);
      auto* oper = Create(MakeLegs({{0, 0, 0}, {10, 0, 0}}));
      if (isPlanar) oper->EnablePlanarProfileBehavior();
      oper->SetGlobalProfile({pi / 2, pi}, {2, 3});
      tried.set(*oper);
      ZEOBody* result = Run(oper);
      // The case without any edges is the one that must have no result, and the loop goes on
      // before the result is used.
      ASSERT_EQ(result != nullptr, tried.length > 0);
      if (!result) continue;
      EXPECT_NEAR(support::GetTriangles(*result).GetArea(), tried.area, 1e-6);
      EXPECT_NEAR(GetLength(result->GetCells(1)), tried.length, 1e-6);
    }
  }
}

// On request, the journal contains the number of the strip for faces, and for edges across the strips.
TEST_F(SweepDraft, NumbersStripsInTheJournal) {
  for (const auto& [onFaces, onEdges] : {std::pair(true, false), {false, true}}) {
    auto* oper = Create(MakeLegs({{0, 0, 0}, {10, 0, 0}}));
    oper->SetGlobalProfile({pi / 2, pi}, {2, 3});
    oper->SetAdditionalJournalInfoPerStrip(onFaces, onEdges);
    ASSERT_TRUE(Run(oper));
    std::vector<int> numbers[2];
    for (const ZEOKVXJournal* item = journal->Next(nullptr); item; item = journal->Next(item)) {
      ZEOListPtrZEOGeometry from, to;
      item->GetFirstObjs(from);
      item->GetLastObjs(to);
      const bool isFace = ZEOKVXCast<ZEOFace>(to[1]), isSide = ZEOKVXCast<ZEOVertex>(from[1]);
      // An entry belongs to a face or to an edge that comes from a vertex, which is a side across
      // a strip. Others, such as edges along the guide, are skipped. Without information, 0 is
      // noted, so it is visible that numbers appear only where they were asked for.
      if (isFace || isSide) numbers[isSide].push_back(item->GetInfo() ? item->GetInfo()->GetNumber() : 0);
    }
    EXPECT_THAT(numbers[0], testing::ElementsAre(onFaces ? 1 : 0, onFaces ? 2 : 0));
    // Two strips with a side at both ends of the line give four entries. Their order isn't fixed,
    // unlike that of the faces.
    EXPECT_THAT(numbers[1],
                testing::UnorderedElementsAre(onEdges ? 1 : 0, onEdges ? 1 : 0, onEdges ? 2 : 0, onEdges ? 2 : 0));
  }
}

// Over a line that rises, the strip itself leans by the angle, not its edges.
TEST_F(SweepDraft, TouchesCones) {
  const double angle = 0.5;
  auto* oper = Create(MakeLegs({{0, 0, 1}, {10, 0, 4}}));
  oper->AddStripWithLength(ZEOSideLeft, angle, 1);
  oper->EnableConeEnvelopeBehavior();
  const ZEOBody* result = Run(oper);
  ASSERT_TRUE(result);
  const support::Triangles mesh = support::GetTriangles(*result);
  // The cross product of two sides of the first triangle is perpendicular to the strip. A plane
  // that leans from the vertical by the angle has a normal whose height is the sine of it, here
  // about 0.48.
  const ZEOMathDirection normal((mesh.points[1] - mesh.points[0]) ^ (mesh.points[2] - mesh.points[0]));
  EXPECT_NEAR(std::abs(normal.GetZ()), std::sin(angle), 1e-6);
}

// A skirt that is wider below.
TEST_F(SweepDraft, FindsHowASurfaceLeansAtItsBorder) {
  constexpr int NbSides = 64;
  const double lean = 0.3;
  support::Triangles skirt;
  for (const double height : {0.0, 10.0}) {
    for (int k = 0; k < NbSides; ++k) {
      // The radius falls from 20 at the bottom to about 16.9 at height 10. The second ring of
      // points starts at the index NbSides, which the quads below rely on.
      const double angle = 2 * pi * k / NbSides, radius = 20 - height * std::tan(lean);
      skirt.AddPoint({radius * std::cos(angle), radius * std::sin(angle), height});
    }
  }
  for (int k = 0; k < NbSides; ++k) {
    const int next = (k + 1) % NbSides;
    // The last value goes from 0 to 3, so the 64 sides form four faces. Each border then has four
    // vertices, 8 in all. The remainder joins the last side to the first.
    skirt.AddQuad(k, next, NbSides + next, NbSides + k, 4 * k / NbSides);
  }
  ZEOBody* body = support::MakeBody(factory, skirt, support::Kind::Skin);
  ZEOListPtrZEOVertex vertices;
  ZEORawColldouble deviations;
  const ZEOBody* border = ZEOQDPolySweepDraftTopOper::ExtractBoundaryWithAngularDeviationAtVertices(
      *body, ZEOMathK, nullptr, vertices, deviations);
  ASSERT_TRUE(border);
  EXPECT_EQ(border->GetDomains(1).Size(), 2);
  EXPECT_EQ(vertices.Size(), 8);
  // Deviations are measured from the horizontal, while lean is measured from the vertical. Their
  // sign may differ between the two borders. Flat sides only approximate the cone, hence the
  // tolerance.
  for (const double deviation : deviations) EXPECT_NEAR(std::fabs(deviation), pi / 2 - lean, 1e-2);
  // A wire has no surface and so no border with an angle. No body may be returned.
  EXPECT_FALSE(ZEOQDPolySweepDraftTopOper::ExtractBoundaryWithAngularDeviationAtVertices(
      *MakeLegs(square), ZEOMathK, nullptr, vertices, deviations));
}

// With these variables, the operator makes the profiles as wires, with the steps that lead to them. They are kept until
// the next run.
TEST_F(SweepDraft, ShowsProfilesWhenTheEnvironmentAsks) {
  ZEOBody* guide = MakeLegs(square);
  // Held by the test and run directly, because the bodies of the profiles are needed after the run
  // and before the operator is deleted.
  std::unique_ptr<ZEOQDPolySweepDraftTopOper> oper(Create(guide));
  oper->EnablePlanarProfileBehavior();
  oper->SetGlobalProfile({pi / 2, pi}, {2, 3});
  oper->SetLocalProfileAtVertex(&GetVertex(*guide, 0), {pi / 2, pi}, {2, 3});
  const support::Traces traces;
  ZEOQDPolyVariables::ZEOQDPolySweepDraft_CreateDbgProfileBody = 1;
  ZEOQDPolyVariables::PolySweepDraft_ComputeBisectorPlanes = 1;
  oper->Dump(ZEOKVXOutput::GetOut());
  ZEOBody* result = nullptr;
  EXPECT_EQ(oper->RunAndGetResult(result, error.Out()), S_OK);
  ZEOListPtrZEOIKVXObject objects;
  factory->GetObjects(objects);
  double length = 0;
  for (const ZEOIKVXObject* object : objects) {
    const auto* body = ZEOKVXCast<ZEOBody>(object);
    // Adds up the edges of bodies other than the guide and the result. These are the profiles: one
    // with strips of 2 and 3 has a length of 5.
    if (body && body != guide && body != result) length += GetLength(body->GetCells(1));
  }
  // The operator is deleted while the variables are still set. They are global, so they are reset
  // before the checks that follow.
  oper.reset();
  ZEOQDPolyVariables::ZEOQDPolySweepDraft_CreateDbgProfileBody = 0;
  ZEOQDPolyVariables::PolySweepDraft_ComputeBisectorPlanes = 0;
  EXPECT_NEAR(length, 5, 1e-6);
  // The corners of the square turn by 90 degrees, and the bisector plane reports half of that.
  EXPECT_THAT(traces.GetText(), testing::HasSubstr("Angle (degrees) = 45"));
}

}  // namespace
