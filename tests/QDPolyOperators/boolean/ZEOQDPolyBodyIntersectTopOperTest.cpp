/*
 * Intersects solids, skins, sheets, wires and planes, and checks the lines or points in which they
 * meet. The fixture's Intersect sets up and runs the operator, and checks that the cells of the
 * result can be traced back to both operands. The tests then compare lengths, enclosed areas and
 * numbers of domains. The last test drives the operator itself, since it needs an option that
 * Intersect doesn't offer. Where operands don't meet, neither a result nor an error is expected.
 */
#include "public/ZEOQDPolyBodyIntersectTopOper.h"

#include <cmath>
#include <numbers>

#include "TrackerTest.h"
#include "support/InnerCells.h"

namespace {

using namespace support;

class Intersection : public TrackerTest {
 protected:
  // Returns null both if the operator can't be created and if it yields no result, so callers that
  // need lines have to check for it. Origins are checked for the cells of the highest dimension,
  // which are edges where the result is lines and vertices where it is points.
  ZEOBody* Intersect(ZEOBody* first, ZEOBody* second, bool isDirect, short level = ZEOKVXDefaultLevel,
                     int maxExactDimension = -1) {
    NewTopData()->SetSoftwareConfiguration(ZEORef(GetKVXSoftwareConfiguration(level)).Get());
    auto* oper = ZEOCreatePolyBodyIntersectTopOper(factory.Get(), &topData, first, second);
    if (!oper) return nullptr;
    oper->SetDirectAxisSystem(isDirect);
    oper->SetConversionToExactResult(maxExactDimension);
    ZEOBody* result = RunWithTracker(oper);
    if (!result) return nullptr;
    for (ZEOCell* cell : result->GetCells(result->GetDimension())) {
      for (ZEOBody* operand : {first, second}) EXPECT_TRUE(HasOrigin(cell, operand, result));
    }
    return result;
  }
  // At the default height of 0.2 the plane cuts a cube of size 2 between its floor at -1 and its
  // roof at 1, clear of the vertices.
  ZEOBody* MakePlane(const ZEOMathVector& normal, double height = 0.2) {
    return MakeInfinitePlane(ZEOMathPlane({0, 0, height}, ZEOMathDirection(normal)));
  }
};

}  // namespace

// The cutter is a plane, a sheet in it, or a solid with a side in it. The wires come from a section or from the
// arrangement. The oriented normals of the cube point inwards. If a side of the cube lies in the cutter, the wires run
// in the same direction as they would beside that side.
TEST_F(Intersection, WiresRunByTheNormals) {
  ZEOBody *skin = MakeBody(factory, MakeCube(2), Kind::Skin), *solid = MakeBody(factory, MakeCube(2));
  ZEOBody* sheet = MakeBody(factory, MakeSquare(6).Move(-3, -3, 0.2), Kind::Skin);
  const struct {
    const char* name;
    ZEOBody *cube, *cutter;
    short level;
    int sense;  // of the cutter's normal along z
  } cases[] = {
      {"section", skin, MakePlane(ZEOMathK), ZEOKVXDefaultLevel, 1},
      {"section by the other side", skin, MakePlane(-ZEOMathK), ZEOKVXDefaultLevel, -1},
      {"formerly", skin, MakePlane(ZEOMathK), 8000, 1},
      {"formerly by the other side", skin, MakePlane(-ZEOMathK), 8000, -1},
      {"solid and plane", solid, MakePlane(ZEOMathK), ZEOKVXDefaultLevel, 1},
      {"solid and plane, formerly", solid, MakePlane(ZEOMathK), 8000, 1},
      {"solid and plane in its roof", solid, MakePlane(ZEOMathK, 1), ZEOKVXDefaultLevel, 1},
      {"solid and plane in its floor", solid, MakePlane(ZEOMathK, -1), ZEOKVXDefaultLevel, 1},
      {"solid and block flush with its roof", solid, MakeBody(factory, MakeBox({-3, -3, -3}, {3, 3, 1})),
       ZEOKVXDefaultLevel, -1},
      {"skin and sheet", skin, sheet, ZEOKVXDefaultLevel, -1},
  };
  for (const auto& test : cases) {
    for (const bool isDirect : {false, true}) {
      for (const bool isCutterFirst : {false, true}) {
        SCOPED_TRACE(testing::Message() << test.name << " " << isDirect << isCutterFirst);
        const int nbObjects = factory->GetNbObjects();
        ZEOBody* result = isCutterFirst ? Intersect(test.cutter, test.cube, isDirect, test.level)
                                        : Intersect(test.cube, test.cutter, isDirect, test.level);
        ASSERT_TRUE(result);
        EXPECT_EQ(result->GetNbDomains(), 1);
        EXPECT_EQ(result->GetCells(1).Size(), 4);
        EXPECT_NEAR(GetLength(*result), 8, 1e-9);
        // The cross product of up and inwards runs clockwise.
        const int sense = test.sense * (isDirect ? 1 : -1) * (isCutterFirst ? 1 : -1);
        // The section is a square of 2 by 2, hence the length of 8 and the area of 4. With a
        // normal that points up, a direct axis system and the cube first, the sense is 1 and the
        // area -4. Swapping either the operands or the axis system gives 4, and swapping both
        // gives -4 again.
        EXPECT_NEAR(GetEnclosedArea(*result), -4 * sense, 1e-9);
        factory->Remove(result);
        EXPECT_EQ(factory->GetNbObjects(), nbObjects);
      }
    }
  }
}

TEST_F(Intersection, OfWhatMayMeet) {
  ZEOBody* cube = MakeBody(factory, MakeCube(2));
  // Each of the three wires is 4 long, of which 2 lie over the roof of the cube, so the net adds
  // up to 6. The two cross wires are 1e-9 above the roof and still have to count.
  ZEOBody* net = MakeWire(factory, {{0.3, -2, 1}, {0.3, 2, 1}});
  for (const double y : {0.1, 0.5})
    net->AddDomain(*MakeWire(factory, {{-2, y, 1 + 1e-9}, {2, y, 1 + 1e-9}})->GetDomain(1));
  const struct {
    const char* name;
    ZEOBody* second;
    // The cubes that meet at their corners share the box from 0 to 1, and their surfaces meet in
    // six of its edges, hence 6. The ball is centred in the roof and leaves a circle of radius
    // 0.5, hence pi; its polygon is slightly shorter, which the tolerance allows for.
    double length;
    int maxExactDimension = -1;
  } cases[] = {
      {"corners", MakeBody(factory, MakeCube(2).Move(1, 1, 1)), 6},
      {"corners, as exact wires", MakeBody(factory, MakeCube(2).Move(1, 1, 1)), 6, 1},
      {"beside", MakeBody(factory, MakeCube(2).Move(3, 0, 0)), 0},
      {"inside", MakeBody(factory, MakeCube(1)), 0},
      {"a plane beside", MakePlane(ZEOMathK), 8},
      {"a net on a side, but for rounding", net, 6},
      {"ball", MakeBody(factory, MakeSphere(0.5, 64, 128).Move(0, 0, 1)), std::numbers::pi},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    ZEOBody* result = Intersect(cube, test.second, false, ZEOKVXDefaultLevel, test.maxExactDimension);
    // A missing result counts as length 0 below, but it must not come with an error.
    EXPECT_FALSE(error);
    EXPECT_NEAR(result ? GetLength(*result) : 0, test.length, 2e-3);
  }
  // The wire rises to z = 1 and comes down again. It passes z = 0.2 at x = 0.3 and 0.66, where it
  // meets the plane and the floor of the moved cube, and z = 0 at x = 0.25 and 0.7, where it meets
  // the square.
  ZEOBody* wire = MakeWire(factory, {{0, 0.3, -1}, {0.5, 0.3, 1}, {0.9, 0.3, -1}});
  for (ZEOBody* second : {MakePlane(ZEOMathK), MakeBody(factory, MakeCube(2).Move(0, 0, 1.2)),
                          MakeBody(factory, support::MakeSquare(1), Kind::Skin)}) {
    ZEOBody* points = Intersect(wire, second, false);
    ASSERT_TRUE(points);
    EXPECT_EQ(points->GetCells(0).Size(), 2);
    for (ZEOCell* point : points->GetCells(0)) {
      const ZEOListPtrZEOGeometry sources = journal->GetFirsts(*point, ZEOKVXJournal::OrItself);
      EXPECT_EQ(sources.Size(), 2);
    }
  }
  // A plane also finds the wire and the wall in the matter of a solid.
  const ZEOBody* inMatter =
      Intersect(MakeFilledCube(factory), MakeInfinitePlane(ZEOMathPlane({1.37, 0.21, 0}, {1, 1, 0})), false);
  ASSERT_TRUE(inMatter);
  EXPECT_EQ(inMatter->GetNbDomains(), 4);
}

// A side of the tool lies in the common wall of two solids, which are turned.
TEST_F(Intersection, TellsLinesInCommonWallsOnce) {
  const struct {
    int nbTiles;
    double turn;
    ZEOMathPoint low, high;  // of the tool
    // Before the turn, the lines of the first case are three of length 2 on the side at y = 2, and
    // the outline of the 1 by 2 patch in the wall at x = 2, which is 6. A patch told once for each
    // solid would give more than 12.
    double length;
  } cases[] = {
      {4, 0.9, {0, 1, -1.7}, {2, 3, 0.3}, 12},
      {2, 3.72, {2, 1.1, -3.2}, {4.2, 3.2, 0.4}, 13.8},
  };
  for (const auto& [nbTiles, turn, low, high, length] : cases) {
    const ZEOMathVector axis(1, 2, 3);
    const Triangles cube = MakeTiledCube(4, nbTiles, 1);
    // Append, Move and Turn change the object they are called on, so copies are taken. The second
    // cube is lifted by 0.5, so the two walls overlap only in part.
    const Triangles row = Triangles(cube).Append(Triangles(cube).Move(4, 0, 0.5)).Turn(axis, turn);
    const ZEOBody* lines =
        Intersect(MakeBody(factory, row), MakeBody(factory, MakeBox(low, high).Turn(axis, turn), Kind::Skin), true);
    ASSERT_TRUE(lines);
    EXPECT_NEAR(GetLength(*lines), length, 1e-6);
  }
}

// Where the plane cuts the diagonals of a wedge, its sides are nearer to each other than the resolution.
TEST_F(Intersection, OfAWedgeIsAClosedWire) {
  ZEOBody* wedge = MakeBody(factory, MakePrism({{0, 0, 0}, {10, 0, 0}, {10, 0.3, 0}}, 60));
  // A diagonal that starts at the thin end is only 10 * 0.1 / 60 = 0.017 away from it at this
  // height, where the sides are 0.017 * 0.3 / 10 = 0.0005 apart. The second height covers a
  // diagonal that starts at the other end of the prism.
  for (const double height : {0.1, 59.9}) {
    const ZEOBody* lines = Intersect(wedge, MakePlane({0, 0, 1}, height), false);
    ASSERT_TRUE(lines);
    EXPECT_EQ(lines->GetNbDomains(), 1) << height;
  }
}

TEST_F(Intersection, LiesOnWhatIsAskedFor) {
  ZEOBody *cube = MakeBody(factory, MakeCube(2)), *other = MakeBody(factory, MakeCube(2).Move(1, 1, 1));
  auto* oper = ZEOCreatePolyBodyIntersectTopOper(factory.Get(), NewTopData(), cube, other);
  oper->SetLyingOnOperand(1, 1);
  oper->SetLyingOnOperand(1, 3);
  ZEOBody* result = Run(oper);
  ASSERT_TRUE(result);
  // By their place the lines are on the surfaces of both cubes, but the edges have to be tied to
  // the first one alone.
  for (const ZEOCell* edge : result->GetCells(1)) {
    EXPECT_TRUE(edge->IsLyingOn(*cube));
    EXPECT_FALSE(edge->IsLyingOn(*other));
  }
}
