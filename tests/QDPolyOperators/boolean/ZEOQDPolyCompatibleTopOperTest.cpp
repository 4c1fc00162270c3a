/*
 * Splits bodies where they meet, so that the pieces share cells, and counts the volumes and faces
 * that come out. The large table feeds cubes, sheets and infinite planes through one operator
 * setup and compares counts, size and origins. The other tests deal with parts thinner than the
 * tolerance, nearly coincident caps, touching corners, wires within mixed bodies and refused
 * inputs. Planes need a context body, while the other inputs do without one.
 */
#include "public/ZEOQDPolyCompatibleTopOper.h"

#include <cmath>

#include "QDPolyBodyServices/ZEOQDPolyExpertToolKit.h"
#include "support/OperatorTest.h"
#include "support/Origins.h"

namespace {

using namespace support;

class Compatible : public OperatorTest {
 protected:
  // The factory belongs to the base class, so it is constructed before this member uses it.
  ZEOQDPolyExpertToolKit kit{*ZEOGeoPolyFactory::GetPolyFactory(factory.Get()), nullptr};
};

}  // namespace

TEST_F(Compatible, BodiesShareCellsWhereTheyMeet) {
  // The cubes overlap in a unit cube. This gives three volumes, the overlap and two remainders,
  // with a total of 8 + 8 - 1 = 15.
  ZEOBody *cube = MakeBody(factory, MakeCube(2)), *other = MakeBody(factory, MakeCube(2).Move(1, 1, 1));
  // The sheet lies in z = 0. The wall is the same square turned by a right angle about x, so they
  // cross along the x axis and halve each other: four faces, area 8.
  ZEOBody *sheet = MakeBody(factory, MakeSquare(2).Move(-1, -1, 0), Kind::Skin),
          *wall = MakeBody(factory, MakeSquare(2).Move(-1, -1, 0).Turn(ZEOMathI, std::acos(0.0)), Kind::Skin);
  // The plane x = y runs through the overlap and both remainders, so three volumes become six.
  ZEOBody* plane = MakeInfinitePlane(ZEOMathPlane({0.5, 0.5, 0.5}, ZEOMathDirection(1, -1, 0)));
  // The squares span 0 to 2 and 1 to 3 in x and face opposite ways. Their overlap must come out
  // once, which leaves three faces of area 2.
  ZEOBody* loose = MakeBody(factory, MakeSquare(2).Append(MakeSquare(2).Move(1, 0, 0).Invert()), Kind::Skin);
  ZEOBody *level = MakeInfinitePlane(ZEOMathPlane({0, 0, 0}, ZEOMathK)),
          *upright = MakeInfinitePlane(ZEOMathPlane({0, 0, 0}, ZEOMathI)),
          *far = MakeInfinitePlane(ZEOMathPlane({0, 0, 99}, ZEOMathK));
  // Turned by 45 degrees, the context reaches 4 along (1, 1, 0) but 4 * sqrt(2) = 5.66 along x and
  // y. Its box is therefore larger than the body itself.
  ZEOBody* context = MakeBody(factory, MakeCube(8).Turn(ZEOMathK, ZEOPI / 4));
  // The distance is measured along the normalized vector. For (1, 1, 0) and 4.5, the plane is x +
  // y = 6.36, which is beyond the context at 4 but still crosses its box.
  const auto makePlane = [&](const ZEOMathVector& normal, double distance) {
    const ZEOMathDirection direction(normal);
    return MakeInfinitePlane(ZEOMathPlane(ZEOMathPoint() + distance * direction, direction));
  };
  ZEOBody* cubeAndSheets = MakeBody(factory, MakeCube(2));
  // The sheets start at x = 3, clear of both cubes. The small square covers a corner of the large
  // one, so two faces are left, the small square and an L.
  for (ZEODomain* shell :
       MakeBody(factory, Triangles(MakeSquare(2)).Append(MakeSquare(1).Invert()).Move(3, 0, 0), Kind::Skin)
           ->GetDomains()) {
    cubeAndSheets->AddDomain(*shell);
  }
  const struct {
    const char* name;
    ZEOListPtrZEOBody bodies;
    // The first flag merges volumes, which turns the three pieces of two cubes into one. The
    // second asks for space filling, which changes none of the counts here.
    bool simplifies, fills;
    int nbVolumes, nbOtherFaces;  // faces that bound no volume
    double size;                  // volume, or area without volumes
  } cases[] = {
      {"two cubes", {cube, other}, false, false, 3, 0, 15},
      {"merged", {cube, other}, true, false, 1, 0, 15},
      {"two sheets", {sheet, wall}, false, false, 0, 4, 8},
      {"loose sheets of one body that overlap and face different ways", {loose}, false, false, 0, 3, 6},
      {"cut by a plane", {cube, other, plane}, false, false, 6, 0, 15},
      {"cut by planes, of which one misses", {cube, level, upright, far}, false, false, 4, 0, 8},
      {"cut by a plane given twice and another one",
       {cube, level, MakeInfinitePlane(ZEOMathPlane({0, 0, 0}, -ZEOMathDirection(ZEOMathK))), upright},
       false,
       false,
       4,
       0,
       8},
      {"cut by one of the planes around a room, whose end lies beside the context, but within its box",
       {cube, makePlane({1, 1, 0}, 0), makePlane({1, 1, 0}, 4.5), makePlane({1, -1, 0}, -3), makePlane({1, -1, 0}, 3),
        makePlane({0, 0, 1}, -3), makePlane({0, 0, 1}, 3)},
       false,
       false,
       2,
       0,
       8},
      {"cut by a sheet", {cube, sheet}, false, false, 2, 0, 8},
      {"a sheet with a wall, and the planes in which they lie", {sheet, wall, level}, false, false, 0, 4, 8},
      {"a cube with sheets in one body that overlap and face different ways",
       {cubeAndSheets, other},
       false,
       false,
       3,
       2,
       15},
      {"cut by a sheet, filled", {cube, sheet}, false, true, 2, 0, 8},
      {"two sheets, filled", {sheet, wall}, false, true, 0, 4, 8},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    const int nbObjects = factory->GetNbObjects();
    auto* oper = ZEOCreatePolyCompatibleTopOper(factory.Get(), NewTopData(), test.bodies, context);
    ASSERT_TRUE(oper);
    oper->SetCellsJournalExpected(1, 0, 0);
    if (test.simplifies) oper->EnableVolumicSimplifMode();
    if (test.fills) oper->RequestSpaceFillingWithVolumes();
    ZEOBody* result = Run(oper);
    ASSERT_TRUE(result);
    EXPECT_TRUE(kit.IsZEOBodyReady(*result));
    EXPECT_EQ(result->GetCells(3).Size(), test.nbVolumes);
    // Faces that bound no volume are in domains of dimension 2, while the walls of volumes belong
    // to domains of dimension 3.
    int nbOtherFaces = 0;
    for (const ZEODomain* domain : result->GetDomains()) {
      if (domain->GetDimension() == 2) nbOtherFaces += domain->GetNbCells();
    }
    EXPECT_EQ(nbOtherFaces, test.nbOtherFaces);
    double size = 0;
    // Each volume is measured in a body of its own. That body must go again, or the object count
    // at the end would be off.
    for (ZEOCell* volume : result->GetCells(3)) {
      ZEOBody* alone = kit.CreateBodyFromListOfCells({volume});
      size += GetTriangles(*alone).GetVolume();
      factory->Remove(alone);
    }
    EXPECT_NEAR(test.nbVolumes > 0 ? size : GetTriangles(*result).GetArea(), test.size, 1e-9);
    ExpectOrigins(*journal, test.bodies, *result);
    factory->Remove(result);
    EXPECT_EQ(factory->GetNbObjects(), nbObjects);
  }
}

// If the volumes beside a wall are thinner than the tolerance, the wall doesn't stay as a surface.
TEST_F(Compatible, ThinVolumesLeaveNoWall) {
  const auto makePlate = [&](double low, double high) { return MakeBody(factory, MakeBox({0, 0, low}, {1, 1, high})); };
  const auto create = [&](const ZEOListPtrZEOBody& bodies) {
    return ZEOCreatePolyCompatibleTopOper(factory.Get(), NewTopData(), bodies, nullptr);
  };
  // The first run uses the default tolerance. The second one has 0.05, more than the 0.021 of the
  // thickest plate, so all volumes beside the wall at 0.01 are too thin.
  ZEOBody* plates = Run(create({makePlate(0, 0.01), makePlate(0.01, 0.02)}));
  auto* oper = create({plates, makePlate(0, 0.021)});
  oper->SetTolerance(0.05);
  EXPECT_TRUE(Run(oper)->IsHomogeneous(3));
}

// The tip of one of two mitred bars lies just beside the other one. What is too thin there leaves no wire.
TEST_F(Compatible, TipsLeaveNoWire) {
  Triangles bar = MakePrism({{0, 0, 0}, {10, 0, 0}, {8, 2, 0}, {0, 2, 0}}, 2),
            other = MakePrism({{10, 0, 0}, {10, 10, 0}, {8, 10, 0}, {8, 2, 0}}, 2);
  // The outline of the second bar has its tip at (10, 0), on the corner of the first one. The
  // unequal shifts keep the two from matching exactly, and the differences are tiny compared with
  // the width of 2.
  other.points[0].SetCoord(1, -0.0015);
  other.points[4].SetCoord(1, -0.001);
  const ZEOBody* result = Run(ZEOCreatePolyCompatibleTopOper(
      factory.Get(), NewTopData(), {MakeBody(factory, bar), MakeBody(factory, other)}, nullptr));
  ASSERT_TRUE(result);
  EXPECT_TRUE(result->IsHomogeneous(3));
}

// Caps that lie on each other need the same triangles. Otherwise, slivers stay between them.
TEST_F(Compatible, CylindersShareAFaceWithoutSlivers) {
  // Two sides, two outer caps and one common cap make five faces. A hexagon in a circle of radius
  // 4 leaves 4 * (1 - cos 30°) = 0.54 at each side, more than the tolerance of 0.3, so six
  // segments are added: 11. With 32 sides, the gap is just 0.02.
  const struct {
    int nbSidesBelow, nbSidesAbove, nbFaces;
  } cases[] = {{6, 48, 11}, {32, 56, 5}, {66, 32, 5}};  // the round cap sticks out over each side of the hexagon
  for (const auto& [nbSidesBelow, nbSidesAbove, nbFaces] : cases) {
    // The upper cylinder starts 0.09 above the lower one, which the tolerance bridges. The turn
    // keeps the corners of the caps from lining up.
    ZEOBody *lower = MakeBody(factory, MakeCylinder(4, 2, nbSidesBelow)),
            *upper = MakeBody(factory, MakeCylinder(4, 2, nbSidesAbove).Turn(ZEOMathK, 0.3).Move(0, 0, 2.09));
    auto* oper = ZEOCreatePolyCompatibleTopOper(factory.Get(), NewTopData(), {lower, upper}, nullptr);
    oper->SetTolerance(0.3);
    const ZEOBody* result = Run(oper);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetCells(2).Size(), nbFaces);
  }
}

TEST_F(Compatible, SolidsOfOneBodyShareTheCornerWhereTheyTouch) {
  ZEOBody* cubes = MakeBody(factory, MakeBox({0, 0, 0}, {2, 2, 2}).Append(MakeBox({2, 2, 2}, {4, 4, 4})));
  const ZEOBody* result = Run(ZEOCreatePolyCompatibleTopOper(factory.Get(), NewTopData(), {cubes}, nullptr));
  ASSERT_TRUE(result);
  // Two boxes have 16 corners, and the one at (2, 2, 2) counts once.
  EXPECT_EQ(result->GetCells(0).Size(), 15);
}

TEST_F(Compatible, KeepsWiresThatLieInABodyWithOthers) {
  ZEOBody* other = MakeBody(factory, MakeCube(2).Move(1, 1, 1));
  for (const Kind kind : {Kind::Solid, Kind::Skin}) {
    ZEOBody* mixed = MakeBody(factory, MakeCube(2), kind);
    // The wire lies far from both cubes, so nothing may cut it, and its two edges must come back
    // as one domain.
    for (ZEODomain* wire : MakeWire(factory, {{5, 0, 0}, {6, 0, 0}, {6, 1, 0}})->GetDomains()) mixed->AddDomain(*wire);
    ZEOBody* result = Run(ZEOCreatePolyCompatibleTopOper(factory.Get(), NewTopData(), {mixed, other}, nullptr));
    ASSERT_TRUE(result);
    ASSERT_EQ(result->GetDomains(1).Size(), 1);
    EXPECT_EQ(result->GetDomains(1)[1]->GetNbCells(), 2);
  }
}

// If the faces of the thin box met the wires, one of its upper corners would move, far from the other body.
TEST_F(Compatible, WiresDoNotMeetFacesOfTheirOwnBody) {
  ZEOBody* mixed = MakeBody(factory, MakeBox({0, 0, 0}, {0.001, 0.001, 2}));
  // The wire is a diagonal of the face y = 0, from a lower corner to an upper one, and is added
  // twice. The other body ends at z = 1, halfway up the box.
  for (int i = 0; i < 2; ++i) mixed->AddDomain(*MakeWire(factory, {{0, 0, 0}, {0.001, 0, 2}})->GetDomain(1));
  ZEOBody* other = MakeBody(factory, MakeBox({-1, -1, 0}, {1, 1, 1}));
  EXPECT_TRUE(Run(ZEOCreatePolyCompatibleTopOper(factory.Get(), NewTopData(), {mixed, other}, nullptr)));
}

TEST_F(Compatible, RefusesOtherBodies) {
  ZEOBody* cube = MakeBody(factory, MakeCube(2));
  ZEOBody* plane = MakeInfinitePlane(ZEOMathPlane());
  const auto create = [&](const ZEOListPtrZEOBody& bodies, ZEOBody* context) {
    // These operators are never run, so the pointer deletes those that are created.
    return std::unique_ptr<ZEOQDPolyTopOperator>(
        ZEOCreatePolyCompatibleTopOper(factory.Get(), nullptr, bodies, context));
  };
  // Planes need a context and at least one body that is not a plane. An empty list, a null entry
  // or a body of wires alone is refused as well.
  EXPECT_TRUE(create({cube, plane}, cube));
  EXPECT_FALSE(create({cube, plane}, nullptr));
  EXPECT_FALSE(create({plane}, cube));
  EXPECT_FALSE(create({}, cube));
  EXPECT_FALSE(create({cube, nullptr}, cube));
  EXPECT_FALSE(create({cube, MakeWire(factory, {{0, 0, 0}, {1, 0, 0}})}, cube));
}
