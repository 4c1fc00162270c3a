/*
 * Joins skins, sheets and solids whose borders meet within a tolerance, and checks the shells or
 * volumes that come out. The fixture makes the sides of a cube, and its JoinBodies creates, sets
 * up and runs the operator. Many tests take cubes apart into sides, join these again in several
 * orders or groupings, and compare volume, area and number of cells with the original. Others
 * expect a refusal, such as for solids that overlap. Tests that need further options or answers
 * from the operator create it themselves.
 */
#include "public/ZEOQDPolyBodyJoinTopOper.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <random>
#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyExpertToolKit.h"
#include "framework/ZEOQDPolyVariables.h"
#include "public/ZEOQDPolyBodyBooleanTopOper.h"
#include "public/ZEOQDPolyPartingLineTopOper.h"
#include "public/ZEOQDPolyPartitioningTopOper.h"
#include "public/ZEOQDPolyShellBodyTopOper.h"
#include "support/Forced.h"
#include "support/OperatorTest.h"

namespace {

using namespace support;

class Join : public OperatorTest {
 protected:
  // Makes the sides of a cube of size 10, each moved outwards by `gap`. The first `nbTurned` of them are reversed.
  ZEOListPtrZEOBody MakeSides(double gap, int divisions, int nbTurned) {
    // This is pi / 2, a quarter of a full turn.
    const double quarter = std::acos(0.0);
    ZEOListPtrZEOBody sides;
    for (int side = 0; side < 6; ++side) {
      Triangles square = MakeSquare(10, divisions).Move(-5, -5, 5 + gap);
      // The first four sides go round the x axis in steps of 90 degrees. For sides 4 and 5 the
      // factor 2 * side - 9 is -1 and 1, which turns the square about the y axis to the two places
      // that are left.
      square.Turn(side < 4 ? ZEOMathI : ZEOMathJ, side < 4 ? side * quarter : (2 * side - 9) * quarter);
      if (side < nbTurned) square.Invert();
      sides.Append(MakeBody(factory, square, Kind::Skin));
    }
    return sides;
  }
  // Returns null if the operator can't be created and also if the join fails, so callers can't
  // tell these apart by the result. With `isMandatory` a join that doesn't close to a volume has
  // to fail; without it, open shells are an acceptable result.
  ZEOBody* JoinBodies(const ZEOListPtrZEOBody& bodies, double tolerance, bool createsVolumes,
                      bool isMandatory = false) {
    auto* oper = ZEOCreatePolyBodyJoinTopOper(factory.Get(), NewTopData(), bodies);
    if (!oper) return nullptr;
    oper->SetTolerance(tolerance);
    oper->SetVolumeCreationMode(createsVolumes, isMandatory);
    return Run(oper);
  }

  ZEOQDPolyExpertToolKit kit{*ZEOGeoPolyFactory::GetPolyFactory(factory.Get()), nullptr};
};

}  // namespace

TEST_F(Join, SidesBecomeASolid) {
  for (const bool isNumbered : {false, true}) {
    // Both values of the variable have to meet the same demands below.
    const Forced builder(ZEOQDPolyVariables::ZEOQDPoly_ForceJoinDecimateBuilder, isNumbered);
    for (const int divisions : {1, 8}) {
      for (const int nbTurned : {0, 1, 3}) {
        SCOPED_TRACE(testing::Message() << isNumbered << " " << divisions << " " << nbTurned);
        // With a gap of 0.035 the edges of neighbouring sides are 0.035 * sqrt(2), about 0.05,
        // apart. That is within the tolerance of 0.2, while even 8 divisions leave mesh edges of
        // 1.25, far above it.
        const ZEOListPtrZEOBody sides = MakeSides(0.035, divisions, nbTurned);
        ZEOBody* solid = JoinBodies(sides, 0.2, true, true);
        ASSERT_TRUE(solid);
        EXPECT_EQ(solid->GetCells(3).Size(), 1);
        EXPECT_EQ(solid->GetCells(2).Size(), 6);
        EXPECT_TRUE(kit.IsZEOBodyReady(*solid));
        // Where the joined edges end up within the gap is left open. The cube may measure from 10
        // to 10.07 across, which gives volumes from 1000 to about 1021.
        EXPECT_NEAR(GetTriangles(*solid).GetVolume(), 1010, 11);
        for (const ZEOBody* side : sides) {
          // Each side has to live on as exactly one face, including those that were reversed.
          // Lists count from 1.
          const ZEOListPtrZEOGeometry images = journal->GetLasts(*side->GetCells(2)[1]);
          ASSERT_EQ(images.Size(), 1);
          EXPECT_TRUE(solid->IsHolding(*static_cast<ZEOCell*>(images[1])));
        }
      }
    }
  }
}

TEST_F(Join, MakesWhatIsAskedFor) {
  const auto skin = [&](double size) { return MakeBody(factory, MakeCube(size), Kind::Skin); };
  ZEOListPtrZEOBody open = MakeSides(0, 1, 0);
  // This takes away the last of the six sides, since lists count from 1. Five sides of 100 remain,
  // hence the area of 500.
  open.RemoveAt(6);
  const auto ball = [&](double x) { return MakeBody(factory, MakeSphere(3, 100).Move(x, 0, 0), Kind::Skin); };
  const auto turned = [&](double x) { return MakeBody(factory, MakeCube(10).Move(x, 0, 0).Invert(), Kind::Skin); };
  const auto cup = [&](double x) {
    Triangles mesh = MakeCube(10).Move(x, 0, 0);
    // Two triangles make a side, so the first 10 of 12 leave five sides and an opening.
    mesh.corners.resize(10);
    mesh.groups.resize(10);
    return MakeBody(factory, mesh, Kind::Skin);
  };
  // Makes two cubes that touch, each in parts. The arguments give the part of each side.
  const auto getParts = [&](const std::array<int, 6>& ofOne, const std::array<int, 6>& ofTwo) {
    ZEOListPtrZEOBody parts;
    for (const auto& [x, partOf] : {std::pair(0, ofOne), std::pair(10, ofTwo)}) {
      const Triangles cube = MakeCube(10).Move(x, 0, 0);
      for (int number = 0; number <= std::ranges::max(partOf); ++number) {
        Triangles part;
        // The part gets all points of the cube, even those that its triangles don't use, so the
        // indices in `corners` stay valid.
        part.points = cube.points;
        for (int t = 0; t < 12; ++t) {
          const auto& [a, b, c] = cube.corners[t];
          // Triangles 2 * k and 2 * k + 1 form side k, hence the division by 2.
          if (partOf[t / 2] == number) part.AddTriangle(a, b, c, cube.groups[t]);
        }
        parts.Append(MakeBody(factory, part, Kind::Skin));
      }
    }
    return parts;
  };
  const ZEOListPtrZEOBody sides = getParts({0, 1, 2, 3, 4, 5}, {0, 1, 2, 3, 4, 5});
  ZEOListPtrZEOBody mixed, sidesAndCup = sides;
  sidesAndCup.Append(cup(50));
  // Each of the 12 positions occurs once, so this has the same sides as `sides`, with the two
  // cubes mixed.
  for (const int position : {1, 7, 3, 4, 11, 9, 12, 2, 6, 10, 8, 5}) mixed.Append(sides[position]);
  const auto makeLoose = [&](const ZEOListPtrZEOBody& bodies) {
    Triangles mesh;
    // Each body brings its own points, so sides that touch have no vertices in common and the join
    // has to connect them within one body.
    for (const ZEOBody* body : bodies) mesh.Append(GetTriangles(*body));
    return MakeBody(factory, mesh, Kind::Skin);
  };
  ZEOBody *solid = MakeBody(factory, MakeCube(10)), *corner = MakeBody(factory, MakeCube(2).Move(5, 5, 5));
  // Removing the same corner twice gives two solids in the same place. The corner cube spans 4 to
  // 6 and the solid ends at 5, so a volume of 1 is cut off. Filling the notch with the whole
  // corner cube gives 999 + 8 = 1007.
  ZEOListPtrZEOBody cutTwice;
  for (int k = 0; k < 2; ++k) {
    cutTwice.Append(Run(ZEOCreatePolyBooleanTopOper(factory.Get(), NewTopData(), ZEOBoolRemoval, solid, corner)));
  }
  ZEOBody* solidAndWire = factory->CreateBody();
  for (const ZEOBody* body : {solid, MakeWire(factory, {{20, 0, 0}, {21, 0, 0}})}) {
    solidAndWire->AddDomain(*body->GetDomain(1));
  }
  ZEOBody* round = MakeBody(factory, MakeSphere(3, 100));
  // The same ball is parted twice, which gives two bodies in one place.
  ZEOListPtrZEOBody parted;
  for (int k = 0; k < 2; ++k) {
    parted.Append(Run(ZEOCreatePolyPartingLineTopOper(factory.Get(), NewTopData(), round, ZEOMathK, 0)));
  }
  const struct {
    const char* name;
    ZEOListPtrZEOBody bodies;
    bool createsVolumes, isMandatory;
    int dimension;  // of the result; 0 if there is none
    // A skin inside another one bounds a cavity, so sizes 10 and 4 give 1000 - 64 = 936 as a
    // volume. As shells they keep both areas, 600 + 96 = 696.
    double size;    // volume or area
    // A value of 0 leaves the error unchecked; it doesn't mean that none is expected.
    int error = 0;  // its number, where it matters
  } cases[] = {
      {"skin in a skin", {skin(10), skin(4)}, true, true, 3, 936},
      {"a skin beside one that is turned", {skin(10), turned(20)}, true, true, 3, 2000},
      {"a skin in its own copy, turned", {skin(10), turned(0)}, true, true, 0, 0, 9203},
      {"a skin beside a solid", {skin(10), MakeBody(factory, MakeCube(4).Move(9, 0, 0))}, true, true, 3, 1064},
      {"a skin around a solid", {skin(10), MakeBody(factory, MakeCube(4))}, true, true, 0, 0, 9203},
      {"shells", {skin(10), skin(4)}, false, false, 2, 696},
      {"open", open, true, false, 2, 500},
      {"open, but a solid is wanted", open, true, true, 0, 0},
      {"a cup in its own copy", {cup(0), cup(0)}, true, true, 0, 0},
      {"a ball's skin in another one that lies there too", {ball(0), ball(1e-4)}, true, false, 0, 0},
      {"skins that overlap with four sides in common",
       {skin(10), MakeBody(factory, MakeCube(10).Move(5, 0, 0), Kind::Skin)},
       true,
       false,
       0,
       0},
      {"halves of cubes that touch", getParts({0, 0, 1, 1, 1, 1}, {0, 0, 1, 1, 1, 1}), true, true, 3, 2000},
      {"halves whose ends alone touch", getParts({0, 0, 1, 1, 1, 1}, {1, 1, 0, 0, 1, 1}), true, true, 3, 2000},
      {"sides of cubes that touch", sides, true, true, 3, 2000},
      {"the same in another order", mixed, true, true, 3, 2000},
      {"sides beside something open", sidesAndCup, true, false, 2, 1700},
      {"one skin", {skin(10)}, true, true, 3, 1000},
      {"one shell", {skin(10)}, false, false, 2, 600},
      {"one open shell", {open[1]}, true, false, 2, 100},
      {"one open shell, but a solid is wanted", {open[1]}, true, true, 0, 0},
      {"loose sides in one body", {makeLoose(MakeSides(0, 1, 2))}, true, true, 3, 1000},
      {"loose sides and their lid", {makeLoose(open), MakeSides(0, 1, 0)[6]}, true, true, 3, 1000},
      {"sheets that cross in one body",
       {MakeBody(factory, MakeSquare(4).Append(MakeSquare(4).Turn(ZEOMathI, std::acos(0.0)).Move(0, 2, -1)),
                 Kind::Skin)},
       false,
       false,
       2,
       32},
      {"one skin twice", {MakeBody(factory, MakeCube(10).Append(MakeCube(10)), Kind::Skin)}, true, true, 0, 0, 9203},
      {"one solid", {solid}, true, true, 3, 1000},
      {"one solid beside a wire", {solidAndWire}, true, true, 3, 1000},
      {"one solid twice", {solid, solid}, false, false, 3, 1000},
      {"solids in one place, which share some faces", cutTwice, false, false, 0, 0, 9203},
      {"a solid in its own copy with parted faces", {round, parted[1]}, false, false, 0, 0, 9203},
      {"two copies with parted faces", parted, false, false, 0, 0, 9203},
      {"solids that overlap, whose sides run a little beside each other",
       {solid, MakeBody(factory, MakeCube(10).Move(0.0005, 5, 0.0005))},
       false,
       false,
       0,
       0,
       9203},
      {"a solid in the notch that it left", {cutTwice[1], corner}, false, false, 3, 1007},
      {"a wire", {MakeWire(factory, {{0, 0, 0}, {1, 0, 0}})}, false, false, 0, 0},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    const int nbObjects = factory->GetNbObjects();
    ZEOBody* result = JoinBodies(test.bodies, 0.01, test.createsVolumes, test.isMandatory);
    // A missing result is counted as dimension 0, which matches the table.
    ASSERT_EQ(result ? result->GetDimension() : 0, test.dimension);
    if (!result) {
      // A join that fails must leave no objects behind in the factory.
      EXPECT_EQ(factory->GetNbObjects(), nbObjects);
      EXPECT_TRUE(test.error == 0 || (error && error->GetId() == test.error));
      continue;
    }
    const Triangles mesh = GetTriangles(*result);
    EXPECT_NEAR(test.dimension == 3 ? mesh.GetVolume() : mesh.GetArea(), test.size, 1e-6);
  }
}

// The sheets are connected to a ring that has only one side.
TEST_F(Join, SheetsShareAllEdgesAtWhichTheyMeet) {
  ZEOListPtrZEOBody sheets;
  for (const Triangles& sheet :
       {MakeBox({0, 2, 2}, {3, 3, 2}), MakeBox({1, 2, 2}, {1, 3, 3}), MakeBox({3, 1, 1}, {3, 3, 2}),
        MakeBox({1, 2, 2}, {2, 2, 3}), MakeBox({1, 3, 1}, {3, 3, 3})}) {
    // Two sides of a box without thickness coincide, and the others have no area.
    for (int first = 0; first < 12; first += 2) {
      // This picks the two triangles of one side and keeps the full list of points, to which the
      // corners refer.
      const Triangles side{sheet.points, {sheet.corners.begin() + first, sheet.corners.begin() + first + 2}, {0, 0}};
      if (side.GetArea() == 0) continue;
      sheets.Append(MakeBody(factory, side, Kind::Skin));
      break;
    }
  }
  ZEOBody* result = JoinBodies(sheets, 0.001, false);
  ASSERT_TRUE(result);
  EXPECT_TRUE(kit.IsZEOBodyReady(*result));
  double length = 0;
  for (ZEOCell* edge : result->GetCells(1)) {
    // An edge counts if it bounds exactly two faces of the result. A free border bounds one. Where
    // two sheets met without being joined, there would be two such borders, and the sum would come
    // out too short.
    const bool isCommon = edge->GetBoundedTopObjects(result, nullptr, nullptr, 0) == 2;
    length += isCommon ? static_cast<ZEOEdge*>(edge)->GetLength() : 0;
  }
  EXPECT_NEAR(length, 5, 1e-9);
}

// If the walls were joined to one, it would pass through the floor.
TEST_F(Join, WallsOnBothSidesOfAFloorDivideIt) {
  // The wall stands on the line from (x, 0) to (x + y, 10 - y), and a negative height makes it
  // hang down. With y = 0 it spans the whole floor, so the areas are 100 + 40 + 30 = 170. The wall
  // made with (2, 6, 4) runs from (2, 0) to (8, 4) and passes x = 5 at y = 2, in the middle of the
  // others.
  const auto makeWall = [&](double x, double y, double height) {
    Triangles wall;
    wall.points = {{x, 0, 0}, {x + y, 10 - y, 0}, {x + y, 10 - y, height}, {x, 0, height}};
    wall.AddQuad(0, 1, 2, 3, 0);
    return MakeBody(factory, wall, Kind::Skin);
  };
  ZEOBody *floor = MakeBody(factory, MakeSquare(10), Kind::Skin), *up = makeWall(5, 0, 4), *down = makeWall(5, 0, -3);
  ZEOBody* result = JoinBodies({up, floor, down}, 0.001, false);
  ASSERT_TRUE(result);
  EXPECT_TRUE(kit.IsZEOBodyReady(*result));
  EXPECT_NEAR(GetTriangles(*result).GetArea(), 170, 1e-6);
  // These are the two walls and the two halves of the floor. The journal has to name both halves
  // as images of the one floor.
  EXPECT_EQ(result->GetCells(2).Size(), 4);
  EXPECT_EQ(journal->GetLasts(*floor->GetCells(2)[1]).Size(), 2);
  EXPECT_FALSE(JoinBodies({up, floor, down, makeWall(2, 6, 4)}, 0.001, false));  // two walls cross
}

// The boxes fill a corner of a room, and meet there with walls of many sizes.
TEST_F(Join, TellsSolidsApartWhateverTheOrderOfTheirSides) {
  // The volumes are 4, 2, 1 and 2, which add up to the 9 below.
  const Triangles boxes[] = {MakeBox({1, 0, 1}, {3, 1, 3}), MakeBox({0, 1, 1}, {1, 3, 2}),
                             MakeBox({1, 2, 1}, {2, 3, 2}), MakeBox({1, 1, 1}, {3, 2, 2})};
  std::vector<ZEOBody*> sides;
  for (const Triangles& box : boxes) {
    for (int side = 0; side < 6; ++side) {
      // Two triangles in a row form a side, so the four boxes give 24 bodies with one face each.
      const auto first = box.corners.begin() + 2 * side;
      sides.push_back(MakeBody(factory, {box.points, {first, first + 2}, {0, 0}}, Kind::Skin));
    }
  }
  // The default seed makes each run of the test start from the same state. The eight rounds
  // shuffle on from the order before, so they differ from each other.
  std::mt19937 random;
  for (int k = 0; k < 8; ++k) {
    std::ranges::shuffle(sides, random);
    ZEOListPtrZEOBody bodies;
    for (ZEOBody* side : sides) bodies.Append(side);
    const ZEOBody* solids = JoinBodies(bodies, 0.001, true, true);
    ASSERT_TRUE(solids);
    EXPECT_EQ(solids->GetCells(3).Size(), 4);
    EXPECT_NEAR(GetTriangles(*solids).GetVolume(), 9, 1e-9);
  }
}

// One body holds sides of both cubes, with the vertex where these touch; two others hold the rest of each.
TEST_F(Join, ClosesSolidsThatTouchInACorner) {
  // The cubes have only the point (1, 1, 1) in common.
  ZEOBody* cubes = Run(ZEOCreatePolyBooleanTopOper(factory.Get(), nullptr, ZEOBoolUnion,
                                                   MakeBody(factory, MakeBox({0, 0, 0}, {1, 1, 1})),
                                                   MakeBody(factory, MakeBox({1, 1, 1}, {2, 2, 2}))));
  ASSERT_TRUE(cubes);
  ZEOListPtrZEOFace sides[3];
  for (ZEOCell* face : cubes->GetCells(2)) {
    ZEOMathPoint place;
    face->GetInnerPoint(place);
    // Faces across the x axis have a whole number as x, such as 0 or 1 for the first cube, and go
    // to the first list. That list thus holds faces of both cubes, among them the two at x = 1
    // that touch in the common vertex. The other faces are sorted by cube: x is below 1 in the
    // first and above 1 in the second.
    const bool isUpright = place.GetX() == std::round(place.GetX());
    sides[isUpright ? 0 : place.GetX() < 1 ? 1 : 2].Append(static_cast<ZEOFace*>(face));
  }
  ZEOListPtrZEOBody parts;
  for (const ZEOListPtrZEOFace& faces : sides) {
    // The last argument of 1 keeps the given faces; the next test passes 0 to get the others.
    parts.Append(Run(ZEOCreatePolyShellBodyTopOper(factory.Get(), nullptr, cubes, faces, 1)));
  }
  const ZEOBody* solids = JoinBodies(parts, 0.001, true, true);
  ASSERT_TRUE(solids);
  EXPECT_NEAR(GetTriangles(*solids).GetVolume(), 2, 1e-9);
}

// Each of three cubes touches both others, and their sides are distributed to two bodies.
TEST_F(Join, ClosesSolidsThatTouchAlongEdges) {
  // With the two cubes added below, each pair shares one edge, and the three edges meet in (1, 1,
  // 1). This first cube and the one at (0, 1, 0), for example, touch along x = y = 1 from z = 0 to
  // 1.
  ZEOBody* cubes = MakeBody(factory, MakeBox({1, 0, 0}, {2, 1, 1}));
  for (const ZEOMathPoint& low : {ZEOMathPoint(0, 1, 0), ZEOMathPoint(0, 0, 1)}) {
    ZEOBody* cube = MakeBody(factory, MakeBox(low, low + ZEOMathVector(1, 1, 1)));
    cubes = Run(ZEOCreatePolyBooleanTopOper(factory.Get(), nullptr, ZEOBoolUnion, cubes, cube));
    ASSERT_TRUE(cubes);
  }
  // The fixed seed makes a failing run, whose number is printed, come up again.
  std::mt19937 random(1);
  for (int run = 0; run < 50; ++run) {
    ZEOListPtrZEOFace sides;
    for (ZEOCell* face : cubes->GetCells(2)) {
      if (random() % 2 == 0) sides.Append(static_cast<ZEOFace*>(face));
    }
    ZEOListPtrZEOBody parts;
    // The first part gets the chosen faces and the second one the rest, so together they hold each
    // face once and can close all three cubes.
    for (const unsigned char keep : {1, 0}) {
      parts.Append(Run(ZEOCreatePolyShellBodyTopOper(factory.Get(), nullptr, cubes, sides, keep)));
    }
    const ZEOBody* solids = JoinBodies(parts, 0.001, true, true);
    ASSERT_TRUE(solids) << run;
    EXPECT_NEAR(GetTriangles(*solids).GetVolume(), 3, 1e-9) << run;
  }
}

// Each of these sheets lies or stands on a square of 4, and has corners in common with it. The square stays one face
// whatever its triangles are. A quarter turn gives it the other diagonal.
TEST_F(Join, JoinsNothingAlongDiagonals) {
  const Triangles square = MakeSquare(4).Move(-2, -2, 0);
  const double quarter = std::acos(0.0);
  Triangles wall;
  // The wall stands on the diagonal from (-2, -2) to (2, 2), so its lower corners coincide with
  // corners of the square while its lower edge crosses the inside.
  for (const ZEOMathPoint& point : {ZEOMathPoint(-2, -2, 0), {2, 2, 0}, {2, 2, 3}, {-2, -2, 3}}) wall.AddPoint(point);
  wall.AddQuad(0, 1, 2, 3, 0);
  for (const bool isTurned : {false, true}) {
    ZEOBody* floor = MakeBody(factory, Triangles(square).Turn(ZEOMathK, isTurned ? quarter : 0), Kind::Skin);
    for (const Triangles& other : {wall, square}) {
      const ZEOBody* result = JoinBodies({floor, MakeBody(factory, other, Kind::Skin)}, 0.01, false);
      ASSERT_TRUE(result);
      // The floor and the other sheet each stay one face. This holds even for the second square,
      // which lies in the same place as the floor: the area is then 16 + 16.
      EXPECT_EQ(result->GetCells(2).Size(), 2);
      EXPECT_NEAR(GetTriangles(*result).GetArea(), 16 + other.GetArea(), 1e-9);
    }
  }
}

// A wall inside matter bounds nothing, even where it projects over the part that is joined.
TEST_F(Join, TakesWhatLiesUnderAWall) {
  // The notch starts at x = 0 and goes out through the side at x = 5, with its top at z = -1.
  ZEOBody *cube = MakeBody(factory, MakeCube(10)), *notch = MakeBody(factory, MakeBox({0, -1, -3}, {6, 1, -1}));
  ZEOBody* cut = Run(ZEOCreatePolyBooleanTopOper(factory.Get(), NewTopData(), ZEOBoolRemoval, cube, notch));
  // The wall lies at z = 0 from 0 to 4 in x and y, one above the notch and inside the matter. Seen
  // from above, it covers half of the box that is joined below, which fills the notch up to x = 3.
  ZEOBody* wall = MakeBody(factory, MakeSquare(4), Kind::Skin);
  ZEOBody* walled = Run(ZEOCreatePolyPartitioningTopOper(factory.Get(), NewTopData(), cut, {wall}));
  EXPECT_TRUE(JoinBodies({walled, MakeBody(factory, MakeBox({0, -1, -3}, {3, 1, -1}))}, 0.01, false, false));
}

// A wall stands just above the edges between the two halves of a sheet, and divides the sheet if it is joined there.
// The option isn't recorded, so the run isn't replayed here.
TEST_F(Join, JoinsEdgesInsideOnDemand) {
  Triangles wall;
  for (const ZEOMathPoint& point : {ZEOMathPoint(1, 0, 0.05), {1, 2, 0.05}, {1, 2, 1}, {1, 0, 1}}) wall.AddPoint(point);
  wall.AddQuad(0, 1, 2, 3, 0);
  // The sheet has two divisions one way, so an edge runs through it at x = 1, just below the wall.
  // The distance of 0.05 is within the tolerance of 0.1.
  const ZEOListPtrZEOBody bodies{MakeBody(factory, MakeSquare(2, 2, 1), Kind::Skin),
                                 MakeBody(factory, wall, Kind::Skin)};
  for (const bool isOn : {false, true}) {
    const std::unique_ptr<ZEOQDPolyBodyJoinTopOper> oper(
        ZEOCreatePolyBodyJoinTopOper(factory.Get(), NewTopData(), bodies));
    oper->SetTolerance(0.1);
    // Without this mode the sheet and the wall stay two domains. With it the sheet is divided
    // under the wall, which makes three.
    if (isOn) oper->EnableJoinInternalEdgesMode();
    ZEOBody* result = nullptr;
    ASSERT_EQ(oper->RunAndGetResult(result, error.Out()), S_OK);
    EXPECT_EQ(result->GetNbDomains(), isOn ? 3 : 2);
  }
}

TEST_F(Join, TellsWhatConnects) {
  const ZEOListPtrZEOBody sides = MakeSides(0, 1, 0);
  for (const bool isAsked : {false, true}) {
    auto* oper = ZEOCreatePolyBodyJoinTopOper(factory.Get(), NewTopData(), sides);
    // Numbers that name no body, here 0 and 7 to 9, must not make the request fail.
    if (isAsked) oper->CheckConnectivityBetweenOpds({1, 2, 3, 0, 7, 8, 9});  // there are only six bodies
    Run(oper, [&] {
      ZEOListPtrZEOCell images, sources;
      // The answer is asked for inside the callback, through the operator itself. Unless it was
      // requested before the run, the call has to fail and leave the lists empty.
      EXPECT_EQ(oper->GetListOfConnexionCells(images, sources), isAsked ? S_OK : E_FAIL);
      EXPECT_EQ(images.Size() > 0, isAsked);
    });
  }
}

// This builder treats single bodies like several.
TEST_F(Join, TheNumberedBuilderDoesNotTellWhatConnects) {
  const Forced builder(ZEOQDPolyVariables::ZEOQDPoly_ForceJoinDecimateBuilder, 1);
  for (const int nbBodies : {1, 6}) {
    ZEOListPtrZEOBody sides = MakeSides(0, 1, 0);
    // This keeps the first body or all six of them.
    sides.SetSize(nbBodies);
    auto* oper = ZEOCreatePolyBodyJoinTopOper(factory.Get(), NewTopData(), sides);
    oper->CheckConnectivityBetweenOpds({1, 2});
    const ZEOBody* result = Run(oper, [&] {
      ZEOListPtrZEOCell images, sources;
      // The request above is accepted but has no effect with this builder. The join itself still
      // has to succeed, with one face for each body.
      EXPECT_EQ(oper->GetListOfConnexionCells(images, sources), E_FAIL);
    });
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetCells(2).Size(), nbBodies);
  }
}
