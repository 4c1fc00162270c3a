/*
 * Fills closed outlines, flat or bent, with polyhedral faces and checks the area, the side to
 * which the normals point, the number of faces and the source cells they come from. A test makes
 * wires, gets an operator from the fixture, sets holes and options on it and only then runs it. An
 * outline that can't be filled gives a null body and an error. Several tests count the objects in
 * the factory before the operator is created and again at the end, so whatever a run leaves behind
 * shows up as a difference.
 */
#include "public/ZEOQDPolyFillWireTopOper.h"

#include <cmath>
#include <numbers>

#include "QDPolyOperators/planar/PlanarTest.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "framework/ZEOQDPolyErrorLocations.h"

namespace {

const ZEOMathVector Up(0, 0, 1);

class FillWire : public PlanarTest {
 protected:
  // Hands out an operator that hasn't run yet, so a test can still add holes, a plane or a
  // distance before it passes the operator to Run. Fill is the short way for tests that need none
  // of these.
  ZEOQDPolyFillWireTopOper* Create(const ZEOListPtrZEOBody& outer) {
    return ZEOCreatePolyFillWireTopOper(factory.Get(), NewTopData(), outer);
  }
  ZEOBody* Fill(const ZEOListPtrZEOBody& outer) { return Run(Create(outer)); }

  // Returns the largest distance of a vertex of the body from the plane.
  static double GetDistance(const ZEOBody& body, const ZEOMathPlane& plane) {
    double distance = 0;
    for (const ZEOMathPoint& point : support::GetTriangles(body).points)
      distance = std::max(distance, std::fabs(plane.GetSignedDistance(point)));
    return distance;
  }
};

}  // namespace

TEST_F(FillWire, KeepsOutTheHoles) {
  // The areas are 16 for the outline and 2 and 1 for the holes, which leaves the 13 expected
  // below.
  const Points outer = Rectangle(0, 0, 4, 4), hole = Rectangle(1, 1, 2, 1), otherHole = Rectangle(1, 2.5, 1, 1);
  for (const bool isTurned : {false, true}) {
    for (const bool isHoleTurned : {false, true}) {
      for (const bool keepsEdges : {false, true}) {
        SCOPED_TRACE(testing::Message() << isTurned << isHoleTurned << keepsEdges);
        ZEOBody* wire = MakeWires({isTurned ? Reversed(outer) : outer});
        ZEOBody* holes[] = {MakeWires({isHoleTurned ? Reversed(hole) : hole}), MakeWires({otherHole})};
        ZEOListPtrZEOCell sources = wire->GetCells(1);
        for (ZEOBody* body : holes) sources.Append(body->GetCells(1));
        // Counted after the wires exist, so the comparison at the end covers only what the
        // operator and its result add.
        const int nbObjects = factory->GetNbObjects();
        ZEOQDPolyFillWireTopOper* fill = Create({wire});
        EXPECT_EQ(fill->AddInnerWireBodies({holes[0], holes[1]}), S_OK);
        if (keepsEdges) fill->EnableKeepEdges();
        ZEOBody* result = Run(fill);
        ASSERT_TRUE(result);
        for (ZEOCell* edge : result->GetCells(1)) {
          // Lists count from 1, so a position above 0 means that the edge is in the list. With
          // kept edges the result has to use the very edges of the wires. Without them it must
          // have edges of its own, which are only traced back to the wires.
          EXPECT_EQ(sources.Locate(edge) > 0, keepsEdges);
          EXPECT_TRUE(keepsEdges || ComesFrom(*edge, sources));
        }
        EXPECT_TRUE(ComesFrom(*result->GetCells(2)[1], sources));
        // Turning the outer wire turns the face. Turning a hole must not change anything, so
        // isHoleTurned plays no part in the expected value.
        EXPECT_EQ(GetSense(*result, Up), isTurned ? -1 : 1);
        EXPECT_NEAR(support::GetTriangles(*result).GetArea(), 13, 1e-9);
        factory->Remove(result);
        EXPECT_EQ(factory->GetNbObjects(), nbObjects);
      }
    }
  }
}

TEST_F(FillWire, HolesMayTouchWhatIsAroundThem) {
  const struct {
    const char* name;
    std::vector<Points> holes;
    // Zero stands for a run without a result. The others are 16 less the holes: 16 - 4 in the
    // corner, 16 - 2 for the diamond with diagonals of 2, and 16 - 1 - 2 for the two side by side.
    // The last hole reaches from x = 3 to 5, beyond the border at 4.
    double area;
  } cases[] = {{"in a corner", {Rectangle(0, 0, 2, 2)}, 12},
               {"with a corner on the border", {{{0, 2, 0}, {1, 1, 0}, {2, 2, 0}, {1, 3, 0}, {0, 2, 0}}}, 14},
               {"side by side", {Rectangle(1, 1, 1, 1), Rectangle(2, 1, 1, 2)}, 13},
               {"across the border", {Rectangle(3, 1, 2, 2)}, 0}};
  for (const auto& test : cases) {
    for (const bool isTurned : {false, true}) {
      SCOPED_TRACE(testing::Message() << test.name << isTurned);
      const Points outer = Rectangle(0, 0, 4, 4);
      ZEOBody *wire = MakeWires({isTurned ? Reversed(outer) : outer}), *holes = MakeWires(test.holes);
      ZEOListPtrZEOCell sources = wire->GetCells(1);
      sources.Append(holes->GetCells(1));
      const int nbObjects = factory->GetNbObjects();
      ZEOQDPolyFillWireTopOper* fill = Create({wire});
      fill->AddInnerWireBodies({holes});
      ZEOBody* result = Run(fill);
      // Stops the test on a mismatch in either direction, so the checks below run only where a
      // face is expected.
      ASSERT_EQ(result != nullptr, test.area > 0);
      if (result) {
        for (const int dimension : {1, 2}) EXPECT_TRUE(ComesFrom(*result->GetCells(dimension)[1], sources));
        EXPECT_EQ(GetSense(*result, Up), isTurned ? -1 : 1);
        EXPECT_NEAR(support::GetTriangles(*result).GetArea(), test.area, 1e-9);
        factory->Remove(result);
      }
      // The case across the border ends with an error. What it keeps in the factory has to go
      // before the objects are counted.
      ZEOQDPolyRemoveLocations(error.Get());
      EXPECT_EQ(factory->GetNbObjects(), nbObjects);
    }
  }
}

// The wire has no vertex where it touches itself. If it crosses itself, it isn't clear what it encloses.
TEST_F(FillWire, AWireMayTouchItself) {
  const struct {
    Points wire;
    // Zero stands for no result. The first wire cuts a triangle of 2 out of a square of 36 and
    // touches its own left side at y = 3. The second cuts out a triangle of 6, whose tip touches
    // the lower side at x = 4. In the third, the edge from (6, 0) to (0, 4) crosses the diagonal.
    double area;
  } cases[] = {
      {{{0, 0, 0}, {6, 0, 0}, {6, 6, 0}, {0, 6, 0}, {0, 3, 0}, {2, 4, 0}, {2, 2, 0}, {0, 3, 0}, {0, 0, 0}}, 34},
      {{{0, 0, 0}, {6, 0, 0}, {6, 6, 0}, {4, 6, 0}, {4, 0, 0}, {2, 6, 0}, {0, 6, 0}, {0, 0, 0}}, 30},
      {{{0, 0, 0}, {6, 6, 0}, {6, 0, 0}, {0, 4, 0}, {0, 0, 0}}, 0}};
  for (const auto& [wire, area] : cases) {
    const ZEOBody* result = Run(Create({support::MakeWire(factory, wire)}));
    ASSERT_EQ(result != nullptr, area > 0);
    if (!result) continue;
    EXPECT_NEAR(support::GetTriangles(*result).GetArea(), area, 1e-9);
  }
}

TEST_F(FillWire, ClosesOpenWires) {
  // This wire is closed except for rounding.
  EXPECT_EQ(DescribeFaces(Fill({MakeWires({{{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {0, 4, 0}, {0, 1e-12, 0}}})})), "16");

  // The missing side runs from the last point back to the first and gives a triangle of 3 x 4 / 2
  // = 6. The points run counterclockwise seen from above, so the normal must point up.
  ZEOBody* open = MakeWires({{{0, 0, 1}, {3, 0, 1}, {3, 4, 1}}});
  ZEOBody* result = Fill({open});
  EXPECT_EQ(DescribeFaces(result), "6");
  EXPECT_EQ(GetSense(*result, Up), 1);
  // Two wires of one body close each other.
  for (const Points& other : {Points{{3, 4, 0}, {0, 4, 0}, {0, 0, 0}}, {{0, 0, 0}, {0, 4, 0}, {3, 4, 0}}}) {
    for (const bool keepsEdges : {false, true}) {
      // Together the wires bound 3 x 4 = 12. In the second variant the other wire starts where the
      // first one starts too, so it must be followed backwards to close the outline.
      ZEOQDPolyFillWireTopOper* fill = Create({MakeWires({{{0, 0, 0}, {3, 0, 0}, {3, 4, 0}}, other})});
      if (keepsEdges) fill->EnableKeepEdges();
      result = Run(fill);
      ASSERT_TRUE(result);
      EXPECT_EQ(DescribeFaces(result), "12");
    }
  }
  // A straight wire bounds nothing, and neither does a point.
  EXPECT_FALSE(Fill({MakeWires({{{0, 0, 0}, {3, 0, 0}}})}));
  // A null body alone doesn't tell why there is none, so the error has to be set as well.
  EXPECT_TRUE(error);
}

TEST_F(FillWire, TakesAnEdgeThatIsClosedInItself) {
  ZEOVertex* vertex = kit.BuildPolyVertexInSpace({0, 0, 0});
  Points withDoublePoint = Rectangle(0, 0, 4, 3);
  // The third point now occurs twice in a row, which gives a bar without length inside the edge.
  withDoublePoint.insert(withDoublePoint.begin() + 2, withDoublePoint[2]);
  for (const Points& points : {Rectangle(0, 0, 4, 3), withDoublePoint}) {
    for (const bool keepsEdges : {false, true}) {
      // Both ends of the edge are the same vertex, so the wire consists of one edge and has no
      // other corner that is a vertex.
      ZEOBody* wire = kit.CreateBodyFromListOfCells({Connect(points, vertex, vertex)});
      ZEOQDPolyFillWireTopOper* fill = Create({wire});
      if (keepsEdges) fill->EnableKeepEdges();
      const ZEOBody* result = Run(fill);
      ASSERT_TRUE(result);
      EXPECT_EQ(DescribeFaces(result), "12");
      EXPECT_EQ(GetSense(*result, Up), 1);
    }
  }
}

// This also holds with points in the middle of the sides.
TEST_F(FillWire, BendsFacesAsLittleAsTheirCornersAllow) {
  // The copy is needed because the points are changed below. Two folds are possible, both at a
  // right angle. The one from (0, 0, 0) to (4, 3, 0) is 5 long and gives an area of 6 + 5 = 11.
  // The one from (0, 3, 0) to (4, 3, 2) is only sqrt(20) long and gives 3 * sqrt(5) + 4, about
  // 10.71, which is expected here.
  for (Points points : {Points{{0, 0, 0}, {0, 3, 0}, {4, 3, 0}, {4, 3, 2}, {0, 0, 0}},
                        {{0, 0, 0}, {0, 2, 0}, {0, 3, 0}, {4, 3, 0}, {4, 3, 1}, {4, 3, 2}, {2, 1.5, 1}, {0, 0, 0}}}) {
    for (int turn = 0; turn < 3; ++turn) {
      const ZEOBody* result = Fill({MakeWires({points})});
      ASSERT_TRUE(result);
      EXPECT_NEAR(support::GetTriangles(*result).GetArea(), 3 * std::sqrt(5) + 4, 1e-9);
      // Swaps the axes in a circle, which keeps lengths and areas. The same shape is thus filled
      // in three positions, and the result can't depend on a preferred axis.
      for (ZEOMathPoint& point : points) point = {point.GetZ(), point.GetX(), point.GetY()};
    }
  }
}

// This also holds if a sheet hides parts of itself in every view, or has points in the middle of its sides.
TEST_F(FillWire, UnrollsBentSheets) {
  constexpr int NbBars = 400;
  Points notch;
  for (int k = 0; k <= NbBars; ++k) {
    const double angle = k * std::numbers::pi / NbBars;
    // A half circle of radius 0.4 around (0, 0.5), from y = 0.9 down to 0.1. It fits between the
    // last corner of a profile of width 1, at y = 1, and the first one, at y = 0. Its bars cut off
    // NbBars triangles of 0.4 * 0.4 / 2 * sin(pi / NbBars), hence the 0.08 in the expected area.
    notch.emplace_back(0.4 * std::sin(angle), 0.5 + 0.4 * std::cos(angle), 0);
  }
  const struct {
    const char* name;
    Points profile;
    double width;
    std::vector<Points> holes;
    // Length of the profile times width, less holes and notch. The hat has (1 + 2 + 2 + 2 + 1) * 3
    // = 24, and the hole over the fold takes 2 from each side of it, 32 - 4 = 28. The gutter has
    // (5 + 1 + 5) * 20 = 220, although two ends of 15 and a lid of 180 on the same outline would
    // need only 210. The smallest area is therefore not what counts.
    double area;
    Points notch = {};  // in the side at the start
  } cases[] = {
      {"angle", {{0, 0, 0}, {1, 0, 0}, {1, 0, 1}}, 2, {}, 4},
      {"long angle", {{0, 0, 0}, {2, 0, 0}, {2, 0, 2}}, 1, {}, 4},
      {"low flange", {{0, 0, 0.05}, {0, 0, 0}, {2, 0, 0}}, 2, {}, 4.1},
      {"hat", {{0, 0, 0}, {1, 0, 0}, {1, 0, 2}, {3, 0, 2}, {3, 0, 0}, {4, 0, 0}}, 3, {}, 24},
      {"hook", {{0, 0, 0}, {3, 0, 0}, {3, 0, 2}, {1, 0, 2}, {1, 0, 1}}, 1, {}, 8},
      {"gutter, not its ends with a lid", {{0, 0, 3}, {4, 0, 0}, {5, 0, 0}, {9, 0, 3}}, 20, {}, 220},
      {"hook with a round notch of short bars",
       {{0, 0, 0}, {3, 0, 0}, {3, 0, 2}, {1, 0, 2}, {1, 0, 1}},
       1,
       {},
       8 - 0.08 * NbBars * std::sin(std::numbers::pi / NbBars),
       notch},
      {"hole over a fold",
       {{0, 0, 0}, {4, 0, 0}, {4, 0, 4}},
       4,
       {{{3, 1, 0}, {4, 1, 0}, {4, 1, 1}, {4, 3, 1}, {4, 3, 0}, {3, 3, 0}, {3, 1, 0}}},
       28},
  };
  for (const auto& test : cases) {
    for (const bool hasMiddles : {false, true}) {
      SCOPED_TRACE(testing::Message() << test.name << hasMiddles);
      Points corners = test.profile, outline;
      // The outline runs along the profile at y = 0 and comes back along it at y = width.
      for (const ZEOMathPoint& point : Reversed(test.profile)) corners.push_back(point + test.width * ZEOMathJ);
      corners.insert(corners.end(), test.notch.begin(), test.notch.end());
      for (const ZEOMathPoint& corner : corners) {
        // The last point in the outline is still the previous corner here, so this is the middle
        // of the side between the two. The closing side gets no such point.
        if (hasMiddles && !outline.empty()) outline.push_back(0.5 * (outline.back() + corner));
        outline.push_back(corner);
      }
      outline.push_back(corners.front());
      ZEOQDPolyFillWireTopOper* fill = Create({MakeWires({outline})});
      if (!test.holes.empty()) fill->AddInnerWireBodies({MakeWires(test.holes)});
      const ZEOBody* result = Run(fill);
      ASSERT_TRUE(result);
      EXPECT_NEAR(support::GetTriangles(*result).GetArea(), test.area, 1e-9);
    }
  }
}

TEST_F(FillWire, JoinsBodies) {
  ZEOBody* first = MakeWires({{{0, 0, 0}, {3, 0, 0}, {3, 4, 0}}});
  for (const double gap : {0.0, 0.005}) {
    ZEOBody* second = MakeWires({{{3, 4 + gap, 0}, {0, 4, 0}, {-gap, 0, 0}}});
    for (const bool keepsEdges : {false, true}) {
      SCOPED_TRACE(testing::Message() << gap << keepsEdges);
      ZEOQDPolyFillWireTopOper* fill = Create({first, second});
      // The ends of the second wire miss those of the first by up to 0.005, which is well below
      // this distance.
      fill->SetMaxDistanceValue(1);
      if (keepsEdges) fill->EnableKeepEdges();
      ZEOBody* result = Run(fill);
      ASSERT_TRUE(result);
      ZEOListPtrZEOCell sources = first->GetCells(1);
      sources.Append(second->GetCells(1));
      for (ZEOCell* edge : result->GetCells(1)) EXPECT_TRUE(sources.Locate(edge) > 0 || ComesFrom(*edge, sources));
      // If the gaps are filled, they add triangles of 3 * gap / 2 and 4 * gap / 2, together 3.5 *
      // gap. The tolerance of 4 * gap covers that, and without a gap only rounding is left.
      EXPECT_NEAR(support::GetTriangles(*result).GetArea(), 12, 4 * gap + 1e-9);
    }
  }
}

TEST_F(FillWire, FindsTheNearestPlane) {
  // A saddle over a circle.
  Points saddle;
  for (int k = 0; k <= 24; ++k) {
    // The remainder brings the last point back to angle 0, so it equals the first exactly and the
    // wire is closed without rounding.
    const double angle = k % 24 * std::numbers::pi / 12;
    saddle.emplace_back(5 * std::cos(angle), 5 * std::sin(angle), std::cos(2 * angle));
  }
  ZEOBody* result = Fill({MakeWires({saddle})});
  ASSERT_TRUE(result);
  EXPECT_EQ(GetSense(*result, Up), 1);
  EXPECT_EQ(result->GetCells(2).Size(), 1);
}

TEST_F(FillWire, LiesInTheGivenPlane) {
  ZEOBody* wire = MakeWires({Rectangle(0, 0, 4, 4, 0.0001)});
  const ZEOMathPlane plane({0, 0, 0}, ZEOMathDirection(0, 0, 1));
  // The null entry selects SetPlane instead of a support body. It needs the cast because the
  // entries of the list must have one type.
  for (ZEOBody* support : {MakeInfinitePlane(plane), static_cast<ZEOBody*>(nullptr)}) {
    ZEOQDPolyFillWireTopOper* fill = Create({wire});
    if (support) {
      fill->SetInfinitePlanarBodySupport(support);
    } else {
      fill->SetPlane(plane);
    }
    ZEOBody* result = Run(fill);
    ASSERT_TRUE(result);
    const auto* mesh = static_cast<ZEOFace*>(result->GetCells(2)[1])->GetPolySurface();
    ASSERT_TRUE(ZEOKVXCast<ZEOPlane>(mesh->GetBaseGeometry()));
    // The wire lies at a height of 0.0001. A plane fitted to it would not have exactly 0 here, so
    // this shows that the given plane was taken.
    EXPECT_EQ(static_cast<ZEOPlane*>(mesh->GetBaseGeometry())->GetPlane().GetOrigin().GetZ(), 0);
    EXPECT_EQ(DescribeFaces(result), "16");
  }
  // Without a given plane, the face lies in one from which no point is farther away than the resolution.
  ZEOBody* result =
      Fill({MakeWires({{{0, 0, 0}, {2, 0, 0.0015}, {4, 0, 0}, {4, 4, 0}, {2, 4, 0.0015}, {0, 4, 0}, {0, 0, 0}}})});
  ASSERT_TRUE(result);
  // The points at x = 2 are 0.0015 higher than the corners. A plane halfway between them, at
  // 0.00075, is nearer to the farthest point than one through the corners.
  EXPECT_TRUE(ZEOKVXCast<ZEOPlane>(static_cast<ZEOFace*>(result->GetCells(2)[1])->GetPolySurface()->GetBaseGeometry()));
}

TEST_F(FillWire, RefusesWhatItCannotFill) {
  ZEOBody* square = MakeWires({Rectangle(0, 0, 4, 4)});
  ZEOBody* beside = MakeWires({Rectangle(6, 0, 4, 4)});
  // The two diagonals cross at (2, 2), where the wire has no vertex.
  ZEOBody* knot = MakeWires({{{0, 0, 0}, {4, 4, 0}, {4, 0, 0}, {0, 4, 0}, {0, 0, 0}}});
  ZEOBody* line = MakeWires({{{1, 1, 0}, {2, 1, 0}}});
  const int nbObjects = factory->GetNbObjects();
  EXPECT_FALSE(Fill({square, beside}));
  EXPECT_TRUE(error);
  EXPECT_FALSE(Fill({knot}));
  ZEOQDPolyRemoveLocations(error.Get());
  // If the hole is invalid, there is no result: the square without the hole would be too large.
  ZEOQDPolyFillWireTopOper* fill = Create({square});
  EXPECT_EQ(fill->AddInnerWireBodies({}), S_FALSE);
  // An empty list is no error, and S_FALSE is still a success code. A list with a null entry
  // fails, and the operator has to remember that until it runs.
  EXPECT_EQ(fill->AddInnerWireBodies({line, nullptr}), E_FAIL);
  EXPECT_FALSE(Run(fill));
  ZEOQDPolyRemoveLocations(error.Get());
  EXPECT_EQ(factory->GetNbObjects(), nbObjects);
  // Without any outer wire there isn't even an operator, whether the list is empty or the body is
  // null.
  EXPECT_FALSE(ZEOCreatePolyFillWireTopOper(factory.Get(), nullptr, ZEOListPtrZEOBody()));
  EXPECT_FALSE(ZEOCreatePolyFillWireTopOper(factory.Get(), nullptr, static_cast<ZEOBody*>(nullptr)));
}
