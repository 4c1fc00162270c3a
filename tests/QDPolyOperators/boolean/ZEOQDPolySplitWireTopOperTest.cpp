/*
 * Splits wire bodies with volumes, shells, planes, vertices and other wires, and compares the
 * length that remains on a side with one worked out from the coordinates. The fixture builds wires
 * and cutters, and the tests create an operator, set its options before Run, and measure the
 * result. Side 1 and side -1 ask for opposite parts, and 0 for everything. Further tests select
 * pieces by their cells, cut rings where they close, and clip dense nets against the face of a
 * box.
 */
#include "public/ZEOQDPolySplitWireTopOper.h"

#include <algorithm>
#include <numbers>

#include "ZEOQDOperatorsInterfaces/ZEOExactSolids.h"
#include "support/ExactBodies.h"
#include "support/InnerCells.h"
#include "support/OperatorTest.h"

namespace {

using namespace support;

class SplitWire : public OperatorTest {
 protected:
  // Makes a body of two open wires.
  ZEOBody* MakeWires(const std::vector<ZEOMathPoint>& one, const std::vector<ZEOMathPoint>& two) {
    // The second wire is added as a domain of its own, so the operator gets one body with two
    // separate wires.
    ZEOBody* wires = MakeWire(factory, one);
    wires->AddDomain(*MakeWire(factory, two)->GetDomain(1));
    return wires;
  }
  // Makes a wall that faces lower x.
  ZEOBody* MakeWall(double x, double size = 20) {
    // The square is centred before the turn, so the wall spans -size / 2 to size / 2 in y and z at
    // the given x.
    Triangles wall = MakeSquare(size).Move(-size / 2, -size / 2, 0).Turn(ZEOMathVector(0, 1, 0), std::numbers::pi / 2);
    return MakeBody(factory, wall.Move(x, 0, 0), Kind::Skin);
  }
  ZEOBody* MakePlane(double x) { return MakeInfinitePlane(ZEOMathPlane({x, 0, 0}, ZEOMathDirection(-1, 0, 0))); }

  // Checks that the journal leads from the ends of the wires only to vertices of the result.
  void ExpectEndsInJournal(const ZEOBody& wires, const ZEOBody* result) const {
    for (const ZEODomain* domain : wires.GetDomains(1)) {
      ZEOVertex* ends[2] = {};
      // The ends start as null, so that a wire without ends is skipped below.
      static_cast<const ZEOWire*>(domain)->GetExtremities(ends[0], ends[1]);
      for (const ZEOVertex* end : ends) {
        ZEOListPtrZEOGeometry lasts;
        // With this option, an end that the journal does not mention leads to itself, and so must
        // still be in the result. If there is no result, no end may lead anywhere.
        if (end) journal->FindLasts(end, lasts, ZEOKVXJournal::OrItself);
        for (ZEOGeometry* last : lasts) EXPECT_TRUE(result && result->IsHolding(static_cast<ZEOVertex&>(*last)));
      }
    }
  }
};

TEST_F(SplitWire, KeepsASide) {
  ZEOBody *cube = MakeBody(factory, MakeBox({0, 0, 0}, {4, 4, 4})),
          *sheet = MakeBody(factory, MakeSquare(8), Kind::Skin);
  // The first wire runs along the top face of the cube for 4 of its 6 units, and lying on the face
  // counts as inside. The second one is away from the cube, and its 3 units count as outside.
  ZEOBody* onTop = MakeWires({{-1, 1, 4}, {5, 1, 4}}, {{9, 9, 9}, {9, 9, 12}});
  // The first wire has 2 + 3 units in the cube and 1 + 2 outside. The second one is 1 long and
  // touches none of the walls or planes, so it shows what happens to a wire that is not cut.
  ZEOBody* through = MakeWires({{-1, 1, 1}, {2, 1, 1}, {2, 6, 1}}, {{1, 1, 1}, {1, 1, 2}});
  // Touches the cube in an edge, in a corner, and runs through a face.
  ZEOBody* grazing = MakeWire(factory, {{-1, 1, 5}, {1, 1, 3}, {-1, 1, 3}, {0, 0, 4}, {-1, -1, 5}, {2, 2, 2}});
  ZEOBody *straight = MakeWire(factory, {{0, 0, 0}, {6, 0, 0}}),
          *ring = MakeWire(factory, {{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {0, 4, 0}, {0, 0, 0}});
  ZEOBody* onSheet = MakeWire(factory, {{1, 4, 0}, {7, 4, 0}});
  // The axis stands at x = 3, y = 0 and the radius is 1. A line along x at y = 0 is inside from 2
  // to 4. At y = 0.5 the chord is 2 * sqrt(1 - 0.25), the root of 3, and at y = 1 the line only
  // touches.
  ZEOBody* cylinder =
      GetResultOf(ZEOPQDTopCreateSolidCylinder(factory.Get(), nullptr, {3, 0, -1}, {3, 0, 3}, {4, 0, -1}));
  const double root2 = std::numbers::sqrt2, root3 = std::numbers::sqrt3;
  // The field left holds the length for side 1, and right the length for side -1. A shell leaves
  // an uncut wire on both sides, which is why the wall at 1.5 has + 1 twice. In half-space mode
  // the plane gives that wire to one side only. Lone vertices make the sides alternate along the
  // wire: cuts at 1 and 3 give the middle 2 to side 1, and 1 + 3 to the other.
  const struct {
    const char* name;
    ZEOBody *wire, *cutter, *support;
    bool isHalfSpace;
    double left, right;
  } cases[] = {
      {"volume that it lies on", onTop, cube, nullptr, false, 4, 2 + 3},
      {"volume that holds one", through, cube, nullptr, false, 2 + 3 + 1, 1 + 2},
      {"volume of many faces", through, MakeBody(factory, MakeTiledCube(4, 5, 1).Move(2, 2, 2)), nullptr, false,
       2 + 3 + 1, 1 + 2},
      {"volume in whose side they cross", MakeWires({{0, -2, 2}, {0, 6, 2}}, {{-3, 2, 2}, {6, 2, 2}}), cube, nullptr,
       false, 4 + 4, 4 + 5},
      {"volume with a wall in its matter", MakeWire(factory, {{1.5, 0.5, -1}, {1.5, 0.5, 1}}), MakeFilledCube(factory),
       nullptr, false, 2, 0},
      {"volume that it grazes", grazing, cube, nullptr, false, 1 * root2 + 1 + 2 * root3,
       1 * root2 + 1 + root3 + root3 + root3},
      {"shell", through, MakeWall(1.5), nullptr, false, 2.5 + 1, 5.5 + 1},
      {"plane", through, MakePlane(1.5), nullptr, true, 2.5 + 1, 5.5},
      {"plane beside", through, MakePlane(9), nullptr, true, 8 + 1, 0},
      {"curved volume", straight, cylinder, nullptr, false, 2, 4},
      {"curved volume, off its axis", MakeWire(factory, {{0, 0.5, 0}, {6, 0.5, 0}}), cylinder, nullptr, false, root3,
       6 - root3},
      {"curved volume that its middle touches", MakeWire(factory, {{0, 1, 0}, {6, 1, 0}}), cylinder, nullptr, false, 0,
       6},
      {"vertices", straight, MakeLoneVertices(factory, {{1, 0, 0}, {3, 0, 0}}), nullptr, false, 2, 4},
      {"vertices on a ring", ring, MakeLoneVertices(factory, {{1, 0, 0}, {4, 1, 0}}), nullptr, false, 4, 12},
      {"wire", straight, MakeWire(factory, {{2, -1, 0}, {2, 1, 0}}), nullptr, false, 4, 2},
      {"wire on a sheet", onSheet, MakeWire(factory, {{3, 0, 0}, {3, 8, 0}}), sheet, false, 4, 2},
      {"wire along it", straight, MakeWire(factory, {{2, -1, 0}, {2, 0, 0}, {4, 0, 0}, {4, 1, 0}}), nullptr, false, 2,
       4},
      {"wire along it on a sheet", onSheet, MakeWire(factory, {{3, 0, 0}, {3, 4, 0}, {5, 4, 0}, {5, 8, 0}}), sheet,
       false, 4, 2},
      {"exact wire and volume", MakeExactWire(factory, {{-1, 1, 1}, {2, 1, 1}, {2, 6, 1}}), cube, nullptr, false, 5, 3},
      {"exact wire that crosses itself and volume",
       MakeExactWire(factory, {{-1, 1, 1}, {5, 1, 1}, {5, 3, 1}, {2, 3, 1}, {2, -1, 1}}), cube, nullptr, false, 9, 6},
      {"exact wire and shell", MakeExactWire(factory, {{-1, 1, 1}, {2, 1, 1}, {2, 6, 1}}), MakeWall(1.5), nullptr,
       false, 2.5, 5.5},
      {"exact wire and curved volume", MakeExactWire(factory, {{0, 0, 0}, {6, 0, 0}}), cylinder, nullptr, false, 2, 4},
      {"exact wire and plane", MakeExactWire(factory, {{-1, 1, 1}, {2, 1, 1}, {2, 6, 1}}), MakePlane(1.5), nullptr,
       true, 2.5, 5.5},
  };
  for (const auto& test : cases) {
    for (const short side : {1, -1, 0}) {
      SCOPED_TRACE(testing::Message() << test.name << ", side " << side);
      const int nbObjects = factory->GetNbObjects();
      // With a support, the cutter parts the wire on the sheet, so the sheet has to be passed on
      // creation. The other cases leave the support null.
      auto* oper = test.support
                       ? ZEOCreatePolySplitWireOnSupportTopOper(factory.Get(), NewTopData(), test.wire, test.cutter,
                                                                test.support, side)
                       : ZEOCreatePolySplitWireTopOper(factory.Get(), NewTopData(), test.wire, test.cutter, side);
      ASSERT_TRUE(oper);
      oper->SetKeepHalfSpaceMode(test.isHalfSpace);
      ZEOBody* result = Run(oper);
      EXPECT_FALSE(error);
      // Side 0 keeps both parts, so the length of the uncut wire is expected.
      const double length = side == 1 ? test.left : side == -1 ? test.right : GetLength(*test.wire);
      // No body counts as a length of 0, as for a line that only touches the cylinder and has
      // nothing inside.
      EXPECT_NEAR(result ? GetLength(*result) : 0, length, 1e-3);
      ExpectEndsInJournal(*test.wire, result);
      factory->Remove(result);
      // The case leaves the factory as it found it, apart from the result removed above.
      EXPECT_EQ(factory->GetNbObjects(), nbObjects);
    }
  }
}

// A square ring is cut in the middle of two opposite edges, into a left and a right half.
TEST_F(SplitWire, KeepsPiecesOfSelectedCells) {
  // The ring is 20 long. The cutter crosses it at x = 2, which leaves 2 + 4 + 2 = 8 around the
  // left edge and 4 + 4 + 4 = 12 around the right one.
  ZEOBody *ring = MakeWire(factory, {{0, 0, 0}, {6, 0, 0}, {6, 4, 0}, {0, 4, 0}, {0, 0, 0}}),
          *cutter = MakeWire(factory, {{2, -1, 0}, {2, 5, 0}}), *other = MakeWire(factory, {{0, 0, 9}, {4, 0, 9}});
  // Finds a cell by its inner point, which for these straight edges is expected in the middle, and
  // does not depend on the order of cells in the body. Returns null if none lies within 1e-6.
  const auto find = [](ZEOBody* body, int dimension, const ZEOMathPoint& point) {
    for (ZEOCell* cell : body->GetCells(dimension)) {
      ZEOMathPoint inner;
      cell->GetInnerPoint(inner);
      if (inner.DistanceTo(point) < 1e-6) return cell;
    }
    return static_cast<ZEOCell*>(nullptr);
  };
  // The edge called cut runs from x = 0 to 6 and is divided at 2, so it belongs to both halves and
  // cannot choose between them.
  ZEOCell *left = find(ring, 1, {0, 2, 0}), *right = find(ring, 1, {6, 2, 0}), *cut = find(ring, 1, {3, 0, 0}),
          *corner = find(ring, 0, {6, 4, 0}), *elsewhere = other->GetCells(1)[1];
  const struct {
    const char* name;
    ZEOListPtrZEOCell toRemove, toKeep;
    HRESULT code;
    double length;
  } cases[] = {
      {"edge to keep", {}, {left}, S_OK, 8},
      {"edge to remove", {left}, {}, S_OK, 12},
      {"vertex to keep", {}, {corner}, S_OK, 12},
      {"one for each half", {left}, {right}, S_OK, 12},
      {"of another wire", {}, {elsewhere}, S_FALSE, 0},
      {"in two pieces", {}, {cut}, E_FAIL, 0},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    // The side is 1 in each case, yet the kept length changes from 8 to 12 with the selection, so
    // the selected cells take precedence over the side.
    auto* oper = ZEOCreatePolySplitWireTopOper(factory.Get(), NewTopData(), ring, cutter, 1);
    ZEOListPtrZEOCell toRemove = test.toRemove, toKeep = test.toKeep;
    oper->SetSelectedCells(toRemove, toKeep);
    const ZEOBody* result = Run(oper);
    // The code tells two failures apart that both leave no wire: S_FALSE for a cell that is not in
    // the ring, and E_FAIL for one that is in both halves.
    EXPECT_EQ(code, test.code);
    EXPECT_NEAR(result ? GetLength(*result) : 0, test.length, 1e-6);
  }
}

// With an odd number of cuts, the pieces of a ring only have sides if the side also changes where the ring closes. On a
// sheet, the number is odd if the cutter ends inside the ring.
TEST_F(SplitWire, CutsRingsWhereTheyCloseOnDemand) {
  // The ring starts at the origin and is 16 long. The vertices lie at 1, 5 and 7 along it, so the
  // pieces are 1, 4, 2 and 9 long. Taken in turn, they give 1 + 2 to one side and 4 + 9 to the
  // other, and the side changes at the origin, where the last piece meets the first.
  ZEOBody* ring = MakeWire(factory, {{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {0, 4, 0}, {0, 0, 0}});
  ZEOBody* vertices = MakeLoneVertices(factory, {{1, 0, 0}, {4, 1, 0}, {4, 3, 0}});
  // The cutter crosses the ring once, at (1, 0, 0), and ends inside it. If the closure also counts
  // as a cut, the pieces are 1 and 15 long.
  ZEOBody *sheet = MakeBody(factory, MakeSquare(8).Move(-2, -2, 0), Kind::Skin),
          *wire = MakeWire(factory, {{1, -1, 0}, {1, 2, 0}});
  for (const short side : {1, -1}) {
    for (const bool isOn : {false, true}) {
      auto* byVertices = ZEOCreatePolySplitWireByVtxTopOper(factory.Get(), NewTopData(), ring, vertices, side);
      byVertices->AuthorizeStopAtClosure(isOn);
      const ZEOBody* result = Run(byVertices);
      EXPECT_EQ(!error, isOn);
      EXPECT_NEAR(result ? GetLength(*result) : 0, !isOn ? 0 : side == 1 ? 4 + 9 : 1 + 2, 1e-9);
      ZEOListPtrZEOGeometry ends;
      for (const Item& item : GetItems()) {
        if (item.type == ZEOKVXJournal::Creation) ends.Append(item.lasts);
      }
      // Two open pieces remain on either side, so four ends are created. One of them lies where
      // the ring closes.
      EXPECT_EQ(ends.Size(), isOn ? 4 : 0);

      auto* onSheet = ZEOCreatePolySplitWireOnSupportTopOper(factory.Get(), NewTopData(), ring, wire, sheet, side);
      onSheet->AuthorizeStopAtClosure(isOn);
      result = Run(onSheet);
      EXPECT_EQ(!error, isOn);
      EXPECT_NEAR(result ? GetLength(*result) : 0, !isOn ? 0 : side == 1 ? 15 : 1, 1e-9);

      auto* byWire = ZEOCreatePolySplitWireByWireTopOper(factory.Get(), NewTopData(), ring, wire, side);
      byWire->AuthorizeStopAtClosure(isOn);
      // Without the sheet, a single crossing of a wire is refused even if the closure may be cut.
      EXPECT_FALSE(Run(byWire));
      EXPECT_TRUE(error);
    }
  }
}

TEST_F(SplitWire, WiresThatMeetCloseNoRing) {
  const ZEOBody* tiles = MakeBody(factory, MakeSquare(4, 2, 1), Kind::Skin);  // four of them
  ZEOListPtrZEOCell cross;
  // The inner edges of the tiles make a cross of four arms that meet in (2, 2, 0). None of them
  // closes a ring.
  for (ZEOCell* edge : tiles->GetCells(1)) {
    if (!edge->IsOnBorder(*tiles)) cross.Append(edge);
  }
  const ZEOQDPolyBasicToolKit kit(*ZEOGeoPolyFactory::GetPolyFactory(factory.Get()), nullptr);
  auto* oper = ZEOCreatePolySplitWireByVtxTopOper(factory.Get(), NewTopData(), kit.CreateBodyFromListOfCells(cross),
                                                  MakeLoneVertices(factory, {{2, 1, 0}}), 1);
  // Cutting at closures is allowed here, so a cross mistaken for a ring would show up as an
  // additional cut.
  oper->AuthorizeStopAtClosure(1);
  ASSERT_TRUE(Run(oper));
  // Only the vertex in the middle of one arm may be created, and nothing where the arms meet.
  EXPECT_EQ(std::ranges::count(GetItems(), ZEOKVXJournal::Creation, &Item::type), 1);
}

// The lines of the net cross each other near the diagonals of the face.
TEST_F(SplitWire, KeepsANetOnAFace) {
  // The numbers of lines and the sizes vary together, so that the crossings come close to the
  // diagonals in sparse, dense and oblong nets.
  const struct {
    int nbAcross, nbAlong;
    double width, height;
  } nets[] = {{3, 25, 25, 25}, {20, 100, 100, 100}, {60, 1, 24, 67}};
  for (const auto& [nbAcross, nbAlong, width, height] : nets) {
    ZEOBody* net = factory->CreateBody();
    for (int k = 1; k <= nbAcross; ++k) {
      const double x = width * k / (nbAcross + 1);
      // The lines begin and end one unit beyond the box, so that each has to be clipped at both
      // ends.
      net->AddDomain(*MakeWire(factory, {{x, -1, 0}, {x, height + 1, 0}})->GetDomain(1));
    }
    for (int k = 1; k <= nbAlong; ++k) {
      const double y = height * k / (nbAlong + 1);
      net->AddDomain(*MakeWire(factory, {{-1, y, 0}, {width + 1, y, 0}})->GetDomain(1));
    }
    // The top of the box is at z = 0, so the net lies in that face rather than inside the volume.
    ZEOBody* box = MakeBody(factory, MakeBox({0, 0, -1}, {width, height, 0}));
    const ZEOBody* result = Run(ZEOCreatePolyClipWireTopOper(factory.Get(), NewTopData(), net, box, 1));
    ASSERT_TRUE(result);
    // No piece between two crossings may be lost, so each line keeps its full length on the face.
    // The first net has 3 * 25 + 25 * 25 = 700.
    EXPECT_NEAR(GetLength(*result), nbAcross * height + nbAlong * width, 1e-2);
  }
}

TEST_F(SplitWire, KeepsLinesThatNearlyMeetOnAFace) {
  // The lines are 0.002 apart, close enough to be confused with each other. Each has 10 units on
  // the face, so a result of 20 shows that they were not merged.
  ZEOBody* lines = MakeWires({{3, -1, 0}, {3, 11, 0}}, {{3.002, -1, 0}, {3.002, 11, 0}});
  ZEOBody* box = MakeBody(factory, MakeBox({0, 0, -1}, {10, 10, 0}));
  const ZEOBody* result = Run(ZEOCreatePolyClipWireTopOper(factory.Get(), NewTopData(), lines, box, 1));
  ASSERT_TRUE(result);
  EXPECT_NEAR(GetLength(*result), 20, 1e-6);
}

}  // namespace
