/*
 * These tests drive the operator that spreads a polyhedral strip along a guide wire, from a start
 * profile to an end profile. A test draws the three wires, lets Create build the operator, sets
 * any coupling mode before Run, and then compares the body with areas, lengths and face counts
 * found independently of the operator. What the operator reports about its own result is read in
 * the callback passed to Run. Where the origin of a face matters, the tests ask the journal of the
 * fixture, and where a strip must be refused, they compare the message in error.
 */
#include "public/ZEOQDPolyAdaptiveExtrusionTopOper.h"

#include "support/ExactBodies.h"
#include "support/StripTest.h"

namespace {

class AdaptiveExtrusion : public StripTest {
 protected:
  // The direction is z in all these tests, and the end orientation is fixed at 1. A test can
  // therefore turn the start profile alone: PassesGivenVerticesAtOnce draws it from its top down
  // to the guide and passes -1.
  ZEOQDPolyAdaptiveExtrusionTopOper* Create(ZEOBody* guide, ZEOBody* start, ZEOBody* end, short startOrientation = 1) {
    return ZEOCreatePolyAdaptiveExtrusionTopOper(factory.Get(), NewTopData(), guide, ZEOMathDirection(ZEOMathK), start,
                                                 end, startOrientation, 1);
  }
};

// One loop applies the same checks to all rows of the table, so a further shape needs a row and no
// code. This holds as long as every face of the shape has an origin in the guide, which the loop
// demands.
TEST_F(AdaptiveExtrusion, FitsBetweenProfiles) {
  const Points straight = {{0, 0, 0}, {10, 0, 0}}, bent = {{0, 0, 0}, {5, 3, 0}, {10, 0, 0}};
  const struct {
    const char* name;
    Points guide, start, end;
    // Without implicit coupling, the rows expect one face for each leg of the guide that doesn't
    // run along the profiles, even if a profile is bent. With it, corners of the profiles part the
    // faces as well.
    bool isImplicit;
    // How sharply a profile turns decides whether implicit coupling parts the faces there. The
    // gentle row turns by about 18 degrees, from a slope of 1 in 3 to level, and keeps one face. A
    // turn of about 34 degrees does part them. In the row with five legs that makes four faces,
    // because the vertex at height 6 lies in a straight line and parts nothing.
    int nbFaces;
    // Between heights 5 and 10, a guide of length 10 gives 10 * 7.5 = 75. In the row with a step,
    // the leg along z adds no area and takes no share of the rise from 3 to 4, so the other 5
    // units of the guide count with the mean height: 5 * 3.5 = 17.5.
    double area;
    // No profile in the table has more than five legs, so the default 9 makes every leg an edge.
    // With 0 the whole profile is one edge. With 2, as in the last row, two legs stand alone and
    // the remaining two share an edge.
    std::size_t startLegs = 9, endLegs = 9;  // number of legs that are edges; the others share one
  } cases[] = {
      {"of two heights", straight, {{0, 0, 0}, {0, 0, 5}}, {{10, 0, 0}, {10, 0, 10}}, true, 1, 75},
      {"a bent guide", bent, {{0, 0, 0}, {0, 0, 5}}, {{10, 0, 0}, {10, 0, 5}}, true, 2, 10 * std::sqrt(34)},
      {"corners at one height",
       straight,
       {{0, 0, 0}, {0, 0, 5}, {0, 3, 9}},
       {{10, 0, 0}, {10, 0, 5}, {10, 3, 9}},
       true,
       2,
       100},
      {"a corner on one side", straight, {{0, 0, 0}, {0, 0, 10}}, {{10, 0, 0}, {12, 0, 5}, {10, 0, 10}}, true, 2, 110},
      {"bent, in one strip", straight, {{0, 0, 0}, {-2, 0, 5}, {0, 0, 10}}, {{10, 0, 0}, {10, 0, 10}}, false, 1, 110},
      {"a narrow corner, and two heights",
       {{0, 0, 0}, {4, 0, 0}, {1, 1, 0}},
       {{0, 0, 0}, {0, 0, 3}},
       {{1, 1, 0}, {1, 1, 1}},
       false,
       2,
       2 * (4 + std::sqrt(10))},
      {"a step, and two heights",
       {{0, 0, 0}, {0, 2, 0}, {0, 2, 1}, {3, 2, 1}},
       {{0, 0, 0}, {0, 0, 3}},
       {{3, 2, 1}, {3, 2, 5}},
       false,
       2,
       17.5},
      {"corners between edges, and in one",
       straight,
       {{0, 0, 0}, {0, 0, 1}, {0, 2, 1}, {0, 2, 0.5}},
       {{10, 0, 0}, {10, 0, 1}, {10, 2, 1}, {10, 2, 0.5}},
       true,
       3,
       35,
       9,
       0},
      {"gentle corners between edges, and in one",
       straight,
       {{0, 0, 0}, {0, 3, -1}, {0, 6, -2}, {0, 8, -2}},
       {{10, 0, 0}, {10, 3, -1}, {10, 6, -2}, {10, 8, -2}},
       true,
       1,
       20 * (1 + std::sqrt(10)),
       9,
       0},
      {"more vertices on one side, and ends as high as the guide",
       straight,
       {{0, 0, 0}, {0, -3, -2}, {0, -6, -4}, {0, -9, 0}},
       {{10, 0, 0}, {10, -6, -4}, {10, -9, 0}},
       true,
       2,
       50 + 20 * std::sqrt(13)},
      {"a vertex in a straight line, near a corner",
       straight,
       {{0, 0, 0}, {0, 3, -1}, {0, 1, 2}, {0, 1, 6}, {0, 1, 7}, {0, 3, 5}},
       {{10, 0, 0}, {10, 3, -1}, {10, 1, 2}, {10, 1, 6}, {10, 1, 7}, {10, 3, 5}},
       true,
       4,
       50 + 10 * (std::sqrt(10) + std::sqrt(13) + std::sqrt(8)),
       9,
       0},
      {"gentle corners of legs with other lengths, before a curve",
       straight,
       {{0, 0, 0}, {0, 4, -2}, {0, 8, -2}, {0, 10, -1}, {0, 11, 0}},
       {{10, 0, 0}, {10, 6, -3}, {10, 9, -3}, {10, 11, -2}, {10, 12, -1}},
       true,
       3,
       25 * std::sqrt(5) + 3.5 * std::sqrt(101) + std::sqrt(509) + std::sqrt(204),
       2,
       2},
  };
  // Legs 1 to nbLegs + 1 begin a new line, and later legs are appended to the last one. Since the
  // first leg begins a line even if nbLegs is 0, lines.back() has something to refer to.
  const auto draw = [this](const Points& points, std::size_t nbLegs) {
    std::vector<Points> lines;
    for (std::size_t k = 1; k < points.size(); ++k) {
      if (k <= nbLegs + 1) lines.push_back({points[k - 1]});
      lines.back().push_back(points[k]);
    }
    return MakeWire(lines);
  };
  for (const auto& tried : cases) {
    SCOPED_TRACE(tried.name);
    ZEOBody *guide = MakeLegs(tried.guide), *start = draw(tried.start, tried.startLegs),
            *end = draw(tried.end, tried.endLegs);
    auto* oper = Create(guide, start, end);
    if (tried.isImplicit) oper->EnableImplicitCouplingMode(0, 0);
    // The wires and the operator exist before this count, so it must be reached again once the
    // result is removed below. Anything beyond it was left in the factory by the run.
    const int nbObjects = factory->GetNbObjects();
    ZEOListPtrZEOCell onGuide, opposite;
    ZEOBody* result = Run(oper, [&] {
      oper->GetOutputBoundaryEdgesFromInputWireBody(onGuide);
      oper->GetOutputBoundaryEdgesFromOffsetWireBody(opposite);
    });
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetDomains().Size(), 1);
    EXPECT_EQ(result->GetCells(2).Size(), tried.nbFaces);
    EXPECT_NEAR(GetArea(result), tried.area, 1e-6);
    // The border is the guide, the profiles, and the last copy of the guide.
    EXPECT_NEAR(GetLength(onGuide), GetLength(guide->GetCells(1)), 1e-6);
    // The length of the copied guide depends on the heights of both profiles, so it is taken from
    // the operator and subtracted. For the row with heights 5 and 10, the rest of the border is 10
    // + 5 + 10 = 25. A gap or an inner edge counted as border would change this sum.
    EXPECT_NEAR(GetLength(GetBorder(*result)) - GetLength(opposite),
                GetLength(guide->GetCells(1)) + GetLength(start->GetCells(1)) + GetLength(end->GetCells(1)), 1e-6);
    for (const ZEOCell* face : result->GetCells(2)) {
      const ZEOListPtrZEOGeometry origins = journal->GetFirsts(*face);
      EXPECT_TRUE(std::ranges::any_of(origins, [&](auto* o) { return guide->IsHolding(static_cast<ZEOCell&>(*o)); }));
    }
    factory->Remove(result);
    EXPECT_EQ(factory->GetNbObjects(), nbObjects) << "left by attempts that failed";
  }
}

// The given vertices lie at height 3 on the start and at height 6 on the end. They part the strip
// into two trapezoids of 10 * (3 + 6) / 2 = 45 each, below and above, which make 90 together.
TEST_F(AdaptiveExtrusion, PassesGivenVerticesAtOnce) {
  const Points along = {{0, 0, 0}, {10, 0, 0}}, down = {{0, 0, 9}, {0, 0, 3}, {0, 0, 0}},
               up = {{10, 0, 0}, {10, 0, 6}, {10, 0, 9}};
  // The same points are tried as polyhedral wires and as exact ones. The vertices must be found on
  // the wires that were passed in, whichever kind they are.
  for (const bool isExact : {false, true}) {
    const auto make = [&](const Points& points) {
      return isExact ? support::MakeExactWire(factory, points) : MakeLegs(points);
    };
    ZEOBody *guide = make(along), *start = make(down), *end = make(up);
    auto* oper = Create(guide, start, end, -1);
    // A vertex needs a partner on the other profile, so lists of different lengths are refused.
    // The refusal must leave the operator usable, because the next line calls it again with
    // complete lists.
    EXPECT_EQ(oper->EnableExplicitCouplingMode(start, end, {&GetVertex(*start, 1)}, {}), E_FAIL);
    EXPECT_EQ(oper->EnableExplicitCouplingMode(start, end, {&GetVertex(*start, 1)}, {&GetVertex(*end, 1)}), S_OK);
    ZEOBody* result = Run(oper);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetCells(2).Size(), 2);
    EXPECT_NEAR(GetArea(result), 90, 1e-6);
    EXPECT_FALSE(IsJournalWrong(*result));
    for (const ZEOCell* face : result->GetCells(2)) {
      const ZEOListPtrZEOGeometry origins = journal->GetFirsts(*face);
      EXPECT_TRUE(std::ranges::any_of(origins, [&](auto* o) { return guide->IsHolding(static_cast<ZEOCell&>(*o)); }));
    }
  }
}

// The given vertices divide the faces into two groups. The corners of the first group divide it into two strips.
TEST_F(AdaptiveExtrusion, NumbersStrips) {
  for (const auto& [mode, numbers] :
       {std::pair(0, std::vector<int>{}), {1, std::vector<int>{1, 2, 3}}, {2, std::vector<int>{1, 1, 2}}}) {
    // The vertex at height 6 is the given one, and the corner at height 3 is left to the implicit
    // coupling. This makes three strips: 0 to 3 and 3 to 6 in the first group, 6 to 9 in the
    // second. Mode 1 counts the strips through, mode 2 gives strips of one group the same number,
    // and mode 0 writes no numbers.
    ZEOBody *start = MakeLegs({{0, 0, 0}, {0, 1, 3}, {0, 0, 6}, {0, 0, 9}}),
            *end = MakeLegs({{10, 0, 0}, {10, 1, 3}, {10, 0, 6}, {10, 0, 9}});
    auto* oper = Create(MakeLegs({{0, 0, 0}, {10, 0, 0}}), start, end);
    oper->EnableExplicitCouplingMode(start, end, {&GetVertex(*start, 2)}, {&GetVertex(*end, 2)});
    oper->EnableImplicitCouplingMode(0, 0);
    oper->SetAddInfoMode(mode);
    ASSERT_TRUE(Run(oper));
    std::vector<int> found;
    // Next takes the previous item, begins with null and returns null behind the last item. The
    // numbers are compared in the order of the journal, so this order is part of what the test
    // expects.
    for (const ZEOKVXJournal* item = journal->Next(nullptr); item; item = journal->Next(item)) {
      ZEOListPtrZEOGeometry lasts;
      item->GetLastObjs(lasts);
      // Items about edges or about several objects carry no strip number of interest here. Lists
      // of this library count from 1, hence lasts[1].
      const bool isOfFace = lasts.Size() == 1 && ZEOKVXCast<ZEOFace>(lasts[1]);
      if (isOfFace && item->GetInfo()) found.push_back(item->GetInfo()->GetNumber());
    }
    EXPECT_EQ(found, numbers);
  }
}

// The guide is a single vertex, so the strip shrinks to a triangle between the two profiles. It is
// 10 wide at height 10, which gives 10 * 10 / 2 = 50.
TEST_F(AdaptiveExtrusion, BeginsAtAVertex) {
  ZEOBody* tip = kit.CreateBodyFromListOfCells({kit.BuildPolyVertexInSpace({0, 0, 0})});
  ZEOBody* result = Run(Create(tip, MakeLegs({{0, 0, 0}, {-5, 0, 10}}), MakeLegs({{0, 0, 0}, {5, 0, 10}})));
  ASSERT_TRUE(result);
  EXPECT_NEAR(GetArea(result), 50, 1e-6);
}

TEST_F(AdaptiveExtrusion, PassesDoublePoints) {
  // The repeated point makes a bar of length zero within the edge. It must add neither area nor a
  // wrong entry in the journal, so the result equals that of a plain guide: 10 * 5.
  ZEOBody* guide = MakeWire({{{0, 0, 0}, {5, 0, 0}, {5, 0, 0}, {10, 0, 0}}});
  ZEOBody* result = Run(Create(guide, MakeLegs({{0, 0, 0}, {0, 0, 5}}), MakeLegs({{10, 0, 0}, {10, 0, 5}})));
  ASSERT_TRUE(result);
  EXPECT_NEAR(GetArea(result), 50, 1e-6);
  EXPECT_FALSE(IsJournalWrong(*result));
}

// In every projection, the border crosses itself.
TEST_F(AdaptiveExtrusion, BendsFacesBesideZigzags) {
  // There is no formula for the area of such twisted faces. The test relies on the state of the
  // body and on the length of its border, with the straight guide and with one that has two
  // corners.
  for (const Points& points : {Points{{0, 0, 0}, {20, 0, 0}}, Points{{0, 0, 0}, {7, -3, 0}, {13, -2, 0}, {20, 0, 0}}}) {
    ZEOBody* guide = MakeLegs(points);
    ZEOBody *start = MakeLegs({{0, 0, 0}, {0, 1.39, 0}, {0, 4.14, 0}}),
            *end = MakeLegs({{20, 0, 0}, {20, -0.33, 2.15}, {20, 0.27, 1.35}});
    auto* oper = Create(guide, start, end);
    oper->EnableImplicitCouplingMode(0, 0);
    ZEOListPtrZEOCell opposite;
    ZEOBody* result = Run(oper, [&] { oper->GetOutputBoundaryEdgesFromOffsetWireBody(opposite); });
    ASSERT_TRUE(result);
    EXPECT_TRUE(kit.IsZEOBodyReady(*result));
    EXPECT_NEAR(GetLength(GetBorder(*result)) - GetLength(opposite),
                GetLength(guide->GetCells(1)) + GetLength(start->GetCells(1)) + GetLength(end->GetCells(1)), 1e-6);
  }
}

// This holds for any number of edges in the guide.
TEST_F(AdaptiveExtrusion, FollowsCurvedProfiles) {
  Points arc, corner = {{0, 0, 0}, {0, 0, 5}, {0, 5, 5}};
  // The arc begins at the angle pi, where x is -10. Shifted by 10, its first point is the origin,
  // where the guide begins.
  for (const ZEOMathPoint& point : Arc(10, std::numbers::pi, 0, 60))
    arc.emplace_back(0, 10 + point.GetX(), point.GetY());
  for (const Points& profile : {arc, corner}) {
    for (const ZEOMathVector& way : {ZEOMathVector(10, 0, 0), {10, 0, 2}}) {
      double area = 0;
      // A bar of the profile that moves along a straight way covers a parallelogram, whose area is
      // the norm of the cross product. For the corner and the way (10, 0, 2) this gives 50 for the
      // upright leg and the root of 2600 for the level one, about 101 together.
      for (std::size_t k = 1; k < profile.size(); ++k) area += ((profile[k] - profile[k - 1]) ^ way).Norm();
      // Both lists describe the same straight guide, once as one edge and once as three. The area
      // must not depend on this, but the number of faces follows the edges.
      for (const std::vector<double>& shares : {std::vector<double>{0, 1}, {0, 0.4, 0.7, 1}}) {
        Points along, opposite = profile;
        for (const double share : shares) along.push_back(ZEOMathPoint(0, 0, 0) + share * way);
        for (ZEOMathPoint& point : opposite) point = point + way;
        ZEOBody *guide = MakeLegs(along), *first = MakeWire({profile}), *last = MakeWire({opposite});
        ZEOBody* result = Run(Create(guide, first, last));
        ASSERT_TRUE(result);
        EXPECT_EQ(result->GetCells(2).Size(), guide->GetCells(1).Size());
        EXPECT_NEAR(GetArea(result), area, 1e-3);
      }
    }
  }
}

// Each profile lies in a plane with the leg beside it. The corners between still follow the profiles. Also corners
// within an edge of the guide, and between profiles with different points.
TEST_F(AdaptiveExtrusion, FollowsCurvedProfilesAroundCorners) {
  const Points guide = {{0, 0, 0}, {4, 0, 0}, {4, 3, 0}, {1, 3, 0}};
  const auto makeProfile = [](const ZEOMathPoint& start, int nbBars) {
    Points profile;
    for (const ZEOMathPoint& point : Arc(3, 0, std::numbers::pi / 2, nbBars)) {
      // The profile leans by up to 3 / 5 along x while it rises by 3. At the first point of the
      // arc x is 3, so the profile begins exactly at the given start.
      profile.push_back(start + ZEOMathVector((3 - point.GetX()) / 5, 0, point.GetY()));
    }
    return profile;
  };
  const Points profile = makeProfile(guide.front(), 20);
  double area = 0;
  for (std::size_t leg = 1; leg < guide.size(); ++leg) {
    for (std::size_t k = 1; k < profile.size(); ++k) {
      area += ((profile[k] - profile[k - 1]) ^ (guide[leg] - guide[leg - 1])).Norm();
    }
  }
  // With 20 bars on both sides the points match, and the sum of parallelograms is nearly exact.
  // With 14 bars opposite, points have to be matched between unlike polygons, so a larger error is
  // allowed.
  for (const auto& [nbBars, error] : {std::pair(20, 1e-3), {14, 0.1}}) {
    // The guide is tried as three edges and as one edge with corners inside, which gives three
    // faces or one.
    for (ZEOBody* wire : {MakeLegs(guide), MakeWire({guide})}) {
      ZEOBody* opposite = MakeWire({makeProfile(guide.back(), nbBars)});
      ZEOBody* result = Run(Create(wire, MakeWire({profile}), opposite));
      EXPECT_NEAR(GetArea(result), area, error);
      ASSERT_TRUE(result);
      EXPECT_EQ(result->GetCells(2).Size(), wire->GetCells(1).Size());
    }
  }
}

// Such legs have no face of their own. If one is as long as the profiles, or longer, the faces on both sides of it have
// no common edge.
TEST_F(AdaptiveExtrusion, PassesLegsAlongTheProfiles) {
  // The zero vector stands for a guide that ends with the upright leg, so that there is a face on
  // one side of it only.
  for (const ZEOMathVector& last : {ZEOMathVector(2, 0, 0), {0, 2, 0}, {0, 0, 0}}) {
    // The profiles are 4 high. A leg of 3 leaves the neighbouring faces a common part of 1, at 4
    // they touch in a point, and at 5 they are 1 apart. With -4 the leg goes down.
    for (const double leg : {-4, 3, 4, 5}) {
      for (const bool isOneEdge : {false, true}) {
        Points along = {{100.5, -37.1, 12}, {103.5, -37.1, 12}, {103.5, -37.1, 12 + leg}};
        if (last.Norm() > 0) along.push_back(along.back() + last);
        ZEOBody* guide = isOneEdge ? MakeWire({along}) : MakeLegs(along);
        const ZEOMathVector up(0, 0, 4);
        auto* oper =
            Create(guide, MakeLegs({along.front(), along.front() + up}), MakeLegs({along.back(), along.back() + up}));
        ZEOListPtrZEOCell onGuide, opposite;
        ZEOBody* result = Run(oper, [&] {
          oper->GetOutputBoundaryEdgesFromInputWireBody(onGuide);
          oper->GetOutputBoundaryEdgesFromOffsetWireBody(opposite);
        });
        ASSERT_TRUE(result);
        const double width = 3 + last.Norm();
        EXPECT_TRUE(kit.IsZEOBodyReady(*result));
        EXPECT_NEAR(support::GetTriangles(*result).GetArea(), 4 * width, 1e-6);
        EXPECT_FALSE(IsJournalWrong(*result));
        // The part of the leg, or of its copy, that lies beside one of the other faces.
        const double beside = std::min(std::abs(leg), 4.0);
        // A rising leg lies beside the face before it, and a falling one beside the face behind
        // it, if there is any. For the copy it is the other way round. With a leg of 5 and a last
        // leg of 2, the width is 5 and both lengths are 5 + 4 = 9.
        EXPECT_NEAR(GetLength(onGuide), width + (leg > 0 || last.Norm() > 0 ? beside : 0), 1e-6);
        EXPECT_NEAR(GetLength(opposite), width + (leg < 0 || last.Norm() > 0 ? beside : 0), 1e-6);
      }
    }
  }
}

// A leg that slides along itself, or along one of two different profiles, leaves no part without width.
TEST_F(AdaptiveExtrusion, EndsWhereTheLastLegBegins) {
  // The last leg has the direction of the profiles and adds no face. What remains is the
  // parallelogram of the first leg, and its four edges show that no sliver was kept beside it.
  ZEOBody* square = Run(Create(MakeLegs({{0, 0, 0}, {0, 0, 3}, {4, 0, 3}}), MakeLegs({{0, 0, 0}, {2, 0, 0}}),
                               MakeLegs({{4, 0, 3}, {6, 0, 3}})));
  ASSERT_TRUE(square);
  EXPECT_EQ(square->GetCells(1).Size(), 4);
  ZEOBody* slope = Run(Create(MakeLegs({{0, 0, 0}, {0, 0, 1}, {0, 1, 1}}), MakeLegs({{0, 0, 0}, {0, 0, 3.5}}),
                              MakeLegs({{0, 1, 1}, {0, 1, 6}})));
  ASSERT_TRUE(slope);
  EXPECT_EQ(slope->GetCells(1).Size(), 5);
  EXPECT_FALSE(IsJournalWrong(*slope));
  // The first leg lifts the start profile by 4 along itself, so the wall lies over the last leg
  // alone. Its height grows from 1 to 2, which gives 4 * 1.5 = 6.
  ZEOBody* wall = Run(Create(MakeLegs({{0, 0, 0}, {0, 0, 4}, {4, 0, 4}}), MakeLegs({{0, 0, 0}, {0, 0, 1}}),
                             MakeLegs({{4, 0, 4}, {4, 0, 6}})));
  ASSERT_TRUE(wall);
  EXPECT_EQ(wall->GetCells(1).Size(), 4);
  EXPECT_NEAR(GetArea(wall), 6, 1e-6);
  EXPECT_FALSE(IsJournalWrong(*wall));
}

TEST_F(AdaptiveExtrusion, PassesAStepBehindACornerInOneEdge) {
  // One edge holds two corners, a step of 4 and a short leg behind it. The step is parallel to the
  // profiles, so the area is 2 * (3 + 3 + 2) = 16.
  const ZEOBody* result = Run(Create(MakeWire({{{0, 0, 0}, {3, 0, 0}, {3, 3, 0}, {3, 3, 4}, {1, 3, 4}}}),
                                     MakeLegs({{0, 0, 0}, {0, 0, 2}}), MakeLegs({{1, 3, 4}, {1, 3, 6}})));
  ASSERT_TRUE(result);
  EXPECT_NEAR(support::GetTriangles(*result).GetArea(), 16, 1e-6);
}

// The legs run along one part of the profiles, and have faces along the other parts.
TEST_F(AdaptiveExtrusion, PassesLegsAlongBentProfiles) {
  const Points profile = {{0, 0, 0}, {0, 0, 2}, {0, -3, 2}, {-1, -3, 2}};
  for (const double leg : {-1, 1, 2, 3}) {
    for (const bool isOneEdge : {false, true}) {
      const Points along = {{0.5, 0.5, 0}, {3.5, 0.5, 0}, {3.5, 0.5, leg}, {3.5, 2.5, leg}};
      double area = 0;
      Points first, last;
      for (std::size_t k = 0; k < profile.size(); ++k) {
        first.push_back(along.front() + ZEOMathVector(profile[k]));
        last.push_back(along.back() + ZEOMathVector(profile[k]));
        for (std::size_t l = 1; k > 0 && l < along.size(); ++l) {
          // Parallel legs have a cross product of zero, so the sum leaves out the pairs that cover
          // nothing. For a leg of 2 it is 10 for the upright part of the profile, 9 + 6 for the
          // next and 2 + 2 for the last, 29 in all.
          area += ((profile[k] - profile[k - 1]) ^ (along[l] - along[l - 1])).Norm();
        }
      }
      ZEOBody* result = Run(Create(isOneEdge ? MakeWire({along}) : MakeLegs(along), MakeLegs(first),
                                   isOneEdge ? MakeWire({last}) : MakeLegs(last)));
      ASSERT_TRUE(result);
      EXPECT_TRUE(kit.IsZEOBodyReady(*result));
      EXPECT_NEAR(support::GetTriangles(*result).GetArea(), area, 1e-6);
      EXPECT_FALSE(IsJournalWrong(*result));
    }
  }
}

// Along the straight part of the profiles, the leg lies on no face, however little the fillet turns at its beginning.
TEST_F(AdaptiveExtrusion, PassesLegsBesideFineFillets) {
  Points first = Arc(5, 0, std::numbers::pi / 2, 400), last;
  // The point in front of the arc makes a straight part of length 2. The first bar of the fillet
  // turns away from it by little more than a tenth of a degree, and this must still count as a
  // corner for the leg along y.
  first.insert(first.begin(), {5, -2, 0});
  for (const ZEOMathPoint& point : first) last.push_back(point + ZEOMathVector(0, 1, 8));
  ZEOBody* result =
      Run(Create(MakeLegs({{5, -2, 0}, {5, -2, 4}, {5, -1, 4}, {5, -1, 8}}), MakeWire({first}), MakeWire({last})));
  // The two upright legs carry the whole profile over a height of 8. The middle leg moves it by 1
  // along its straight part, so only the fillet covers area there: its extent of 5 across the leg,
  // times 1.
  EXPECT_NEAR(GetArea(result), 8 * (2 + 2.5 * std::numbers::pi) + 5, 1e-3);
  ASSERT_TRUE(result);
  EXPECT_EQ(result->GetCells(2).Size(), 5);
}

// Behind such a leg, the guide has a corner within an edge. Also between profiles with different points.
TEST_F(AdaptiveExtrusion, FollowsCurvedProfilesBehindLegs) {
  const Points guide = {{0, 0, 0}, {4, 0, 0}, {4, 0, -1}, {6, 0, -1}, {6, -4, -1}};
  const auto makeProfile = [](const ZEOMathPoint& start, int nbBars) {
    Points profile = {start};
    for (const ZEOMathPoint& point : Arc(3, 0, std::numbers::pi / 2, nbBars)) {
      // The first point of the arc is 3 above the start, so the profile has an upright part before
      // it curves. The falling leg of the guide runs along this part, but still covers area along
      // the curve.
      profile.push_back(start + ZEOMathVector(0, point.GetX() - 3, 3 + point.GetY()));
    }
    return profile;
  };
  const Points profile = makeProfile(guide.front(), 8);
  double area = 0;
  for (std::size_t leg = 1; leg < guide.size(); ++leg) {
    for (std::size_t k = 1; k < profile.size(); ++k) {
      area += ((profile[k] - profile[k - 1]) ^ (guide[leg] - guide[leg - 1])).Norm();
    }
  }
  for (const auto& [nbBars, error] : {std::pair(8, 1e-3), {12, 0.1}}) {
    for (ZEOBody* wire : {MakeLegs(guide), MakeWire({guide})}) {
      ZEOBody* opposite = MakeWire({makeProfile(guide.back(), nbBars)});
      EXPECT_NEAR(GetArea(Run(Create(wire, MakeWire({profile}), opposite))), area, error);
    }
  }
}

// The profiles lean so far that a part of the guide moves over the part beside it.
TEST_F(AdaptiveExtrusion, StaysInThePlaneOfTheGuide) {
  // On the second part of the profiles, the leg from (4, 0) to (5, -2) moves to the other side
  // than its neighbours. Adding the areas of the legs would give 50. The flat region itself
  // measures 40 + 8 = 48, so covering a spot twice would be noticed.
  ZEOBody* guide = MakeWire({{{0, 0, 0}, {4, 0, 0}, {5, -2, 0}}, {{5, -2, 0}, {8, 0, 0}}});
  ZEOBody* result =
      Run(Create(guide, MakeLegs({{0, 0, 0}, {0, 5, 0}, {-1, 6, 0}}), MakeLegs({{8, 0, 0}, {8, 5, 0}, {7, 6, 0}})));
  EXPECT_NEAR(GetArea(result), 48, 1e-6);
}

// The flange over a step rises along all legs.
TEST_F(AdaptiveExtrusion, PassesLegsBetweenBentProfilesOfTwoHeights) {
  ZEOBody* result =
      Run(Create(MakeLegs({{0, 0, 0}, {4, 0, 0}, {4, 0, 1}, {8, 0, 1}}), MakeLegs({{0, 0, 0}, {0, 0, 2}, {0, 1, 2}}),
                 MakeLegs({{8, 0, 1}, {8, 0, 4}, {8, 1, 4}})));
  ASSERT_TRUE(result);
  EXPECT_TRUE(kit.IsZEOBodyReady(*result));
  // The wall has the mean height 2.5 over 8 units. The flange is 1 wide and rises from 2 to 4: by
  // 0.5 along each level leg and by 1 at the step, hence two parallelograms of hypot(4, 0.5) and
  // one of 1.
  EXPECT_NEAR(support::GetTriangles(*result).GetArea(), 8 * 2.5 + 2 * std::hypot(4, 0.5) + 1, 1e-6);
  EXPECT_FALSE(IsJournalWrong(*result));
}

// In the first case, the profile moves the guide by 2 within its own plane, over its third leg,
// which is only 1 away. In the second, the flange moves one leg forwards and the other backwards,
// so it folds over itself.
TEST_F(AdaptiveExtrusion, RefusesStripsThatLieOnThemselves) {
  const struct {
    Points guide, start;
  } cases[] = {{{{0, 0, 0}, {3, 0, 0}, {3, 1, 0}, {0, 1, 0}}, {{0, 0, 0}, {0, 2, 0}, {0, 2, 3}}},
               {{{0, 0, 0}, {4, 0, 0}, {4, -4, 0}}, {{0, 0, 0}, {0, 0, 2}, {-3, 2, 2}}}};
  for (const auto& [guide, start] : cases) {
    Points end;
    for (const ZEOMathPoint& point : start) end.push_back(guide.back() + ZEOMathVector(point));
    EXPECT_FALSE(Run(Create(MakeLegs(guide), MakeLegs(start), MakeLegs(end))));
    ASSERT_TRUE(error);
    EXPECT_STREQ(error->GetMsgId().CStr(), "QDPolyInPolyRibbonWireWireIntersectionInRes_ERR_9242");
  }
}

// A guide can't shrink to the point where its profiles meet.
TEST_F(AdaptiveExtrusion, RefusesProfilesThatMeet) {
  // Both profiles end in (0, 0, 60), so the copy of the guide would have no length. The other
  // operator accepts such a shape, as FillsAGable shows.
  for (const Points& guide : {Points{{0, 0, 0}, {40, 0, 0}}, {{0, 0, 0}, {20, 6, 0}, {40, 0, 0}}}) {
    EXPECT_FALSE(Run(Create(MakeLegs(guide), MakeLegs({{0, 0, 0}, {0, 0, 60}}), MakeLegs({{40, 0, 0}, {0, 0, 60}}))));
    ASSERT_TRUE(error);
    EXPECT_STREQ(error->GetMsgId().CStr(), "QDPolyInProfilesThatMeet");
  }
}

TEST_F(AdaptiveExtrusion, RefusesStripsThatCross) {
  // The first and the third leg cross at (0, 2, 2). This is a fault of the wires themselves, and
  // the message differs from the one for strips that lie on themselves.
  const Points crossing = {{0, 0, 0}, {0, 4, 4}, {0, 4, 0}, {0, 0, 4}};
  Points opposite = crossing;
  for (ZEOMathPoint& point : opposite) point = point + ZEOMathVector(10, 0, 0);
  auto* oper = Create(MakeLegs({{0, 0, 0}, {10, 0, 0}}), MakeLegs(crossing), MakeLegs(opposite));
  oper->EnableImplicitCouplingMode(0, 0);
  EXPECT_FALSE(Run(oper));
  ASSERT_TRUE(error);
  EXPECT_STREQ(error->GetMsgId().CStr(), "QDPolyInPolyRibbonWireWireInvalidWires_ERR_9243");
}

// The start is 4 + 5 = 9 long, the end only 4. The area of 10 * 9 = 90 is reached if the end is
// continued by the missing leg of the start.
TEST_F(AdaptiveExtrusion, ExtendsTheShorterProfile) {
  ZEOBody* guide = MakeLegs({{0, 0, 0}, {10, 0, 0}});
  auto* oper = Create(guide, MakeLegs({{0, 0, 0}, {0, 0, 4}, {0, 3, 8}}), MakeLegs({{10, 0, 0}, {10, 0, 4}}));
  oper->EnableImplicitCouplingMode(1, 1);
  ZEOBody* result = Run(oper);
  ASSERT_TRUE(result);
  EXPECT_NEAR(GetArea(result), 90, 1e-6);
}

}  // namespace
