/*
 * Divides volumes and faces by planes, skins and lines, and compares the pieces with numbers
 * worked out from simple shapes. The fixture builds the operands from meshes and hands them to
 * Create, which makes the operator and asks it to record where its pieces come from. A test may
 * then narrow down what is divided, before Run carries it out. What the operator knows about its
 * pieces is read in the callback of Run, and the returned body is checked afterwards. The later
 * tests turn to overlaps, rounding, repeated division and refused input.
 */
#include "public/ZEOQDPolyPartitioningTopOper.h"

#include <algorithm>
#include <functional>
#include <numbers>

#include "QDPolyBodyServices/ZEOQDPolyExpertToolKit.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactSolids.h"
#include "public/ZEOQDPolyMassProperties3DGeoOper.h"
#include "support/ExactBodies.h"
#include "support/OperatorTest.h"
#include "support/Origins.h"
#include "support/Row.h"

namespace {

using namespace support;

// Returns a point inside a convex piece: the mean of its vertices.
ZEOMathPoint GetCentre(const ZEOCell& volume) {
  // The vertices are added up as vectors from the default point, and their mean is applied to that
  // same point, so the choice of that point cancels out. There must be at least one vertex, or the
  // factor below divides by zero.
  ZEOMathVector sum;
  const ZEOListPtrZEOCell vertices = volume.GetCells(0);
  for (ZEOCell* vertex : vertices) {
    ZEOMathPoint point;
    static_cast<ZEOVertex*>(vertex)->GetPoint(point);
    sum = sum + (point - ZEOMathPoint());
  }
  return ZEOMathPoint() + sum * (1.0 / vertices.Size());
}

class Partitioning : public OperatorTest {
 protected:
  // A large square. Its oriented normal is that of the plane.
  struct Plane {
    // Point and normal serve to work out the expected side of a piece, while the body is what the
    // operator gets. Just the sign of a product with the normal is used, so its length doesn't
    // matter.
    ZEOMathPoint point;
    ZEOMathVector normal;
    ZEOBody* body;
  };
  Plane MakePlane(const ZEOMathPoint& point, const ZEOMathVector& axis = {1, 0, 0}, double angle = 0) {
    // The square is turned while its centre is at the origin and moved afterwards, so `point` ends
    // up in its middle. In the other order the turn would carry it away from there.
    Triangles square = MakeSquare(40).Move(-20, -20, 0).Turn(axis, angle);
    square.Move(point.GetX(), point.GetY(), point.GetZ());
    const auto& [a, b, c] = square.corners[0];
    // With c before b, the product is opposite to (b - a) ^ (c - a). Swapping the factors would
    // flip the expected side of every piece that lies beside such a plane.
    return {point, (square.points[c] - square.points[a]) ^ (square.points[b] - square.points[a]),
            MakeBody(factory, square, Kind::Skin)};
  }

  // This overload returns the body alone. A case that uses it as a divider has to add point and
  // normal itself.
  ZEOBody* MakePlane(double z) { return MakeInfinitePlane(ZEOMathPlane({0, 0, z}, ZEOMathK)); }

  // Returns the volume of solids, and the area of shells.
  double GetSize(ZEOBody* body) {
    const std::unique_ptr<ZEOQDPolyMassProperties3DGeoOper> measure(
        ZEOCreatePolyMassProperties3DGeoOper(factory.Get(), nullptr, body));
    return body->GetDimension() == 3 ? measure->GetVolume() : measure->GetWetArea();
  }

  // A refused input gives null, which is passed on because RefusesWhatItCannotDivide tests for it.
  // The settings have to be made before Run, and the tests that ask for the origin of pieces rely
  // on the request made here.
  ZEOQDPolyPartitioningTopOper* Create(ZEOBody* body, const ZEOListPtrZEOBody& dividing) {
    auto* oper = ZEOCreatePolyPartitioningTopOper(factory.Get(), NewTopData(), body, dividing);
    if (!oper) return nullptr;
    oper->EnableResultCellsFiliationInfoRequest();
    // These settings only change the record.
    oper->SetExtrapolationMode(ZEODynTangentExtrapolation);
    oper->SetExtrapolationLimit(ZEODynThruNextConnected);
    oper->SetImprintFollowUpMode(1);
    oper->SetProjectionMode(1);
    return oper;
  }

  ZEOQDPolyExpertToolKit kit{*ZEOGeoPolyFactory::GetPolyFactory(factory.Get()), nullptr};
};

// Runs a table of divisions and checks each piece by geometry: a point inside it must lie in the
// box of its source, and on the reported side of the bodies that divided it.
TEST_F(Partitioning, PiecesKnowWhereTheyComeFrom) {
  const Row row(factory);
  ZEOBody* cube = MakeBody(factory, MakeBox({0, 0, 0}, {4, 4, 4}));
  ZEOBody* tiles = MakeBody(factory, MakeSquare(4, 2, 1), Kind::Skin);  // four of them, which face down
  const ZEOMathVector up(0, 0, 1);
  const double quarter = std::numbers::pi / 2;
  // The row consists of three unit cubes along x, so `flat` halves them and `wall` lies in the
  // face that the first two share. `turned` is the plane of `flat` after half a turn, so it has
  // the opposite normal and reports opposite sides.
  const Plane flat = MakePlane({0, 0, 0.5}), low = MakePlane({0, 0, 0.25}),
              wall = MakePlane({1, 0, 0}, {0, 1, 0}, quarter), turned = MakePlane({0, 0, 0.5}, {1, 0, 0}, 2 * quarter);
  // The row is 1 high, so the plane at 5 misses it. Together the two still make 6 pieces and not
  // 9.
  const Plane infinite{{0, 0, 0.5}, up, MakePlane(0.5)}, beside{{0, 0, 5}, up, MakePlane(5)};
  // The square reaches from -1 to 5 and covers the tiles in their own plane. Its upright copy at x
  // = 1 is the part that divides them, which is why point and normal below are those of the wall.
  const Triangles floor = MakeSquare(6).Move(-1, -1, 0);
  const Plane wallAndFloor{
      {1, 0, 0},
      {1, 0, 0},
      MakeBody(factory, Triangles(floor).Append(Triangles(floor).Turn({0, 1, 0}, -quarter).Move(1, 0, 0)), Kind::Skin)};
  // Three planes across each axis, a little tilted.
  std::vector<Plane> planes;
  // Planes of one axis are parallel, so they cut the cube into four layers. Layers of three axes
  // make 4 * 4 * 4 = 64 pieces. The extra 0.1 keeps the planes from being parallel to the faces of
  // the cube.
  for (const ZEOMathVector& axis : {ZEOMathVector(1, 0, 0), ZEOMathVector(0, 1, 0), ZEOMathVector(1, 1, 1)}) {
    const double angle = axis == ZEOMathVector(1, 1, 1) ? 0.1 : quarter + 0.1;
    for (const double x : {1, 2, 3}) planes.push_back(MakePlane({x, x, x}, axis, angle));
  }
  // Lines, each with the direction to its left.
  const Plane line{{3, 0, 0}, {1, 0, 0}, MakeWire(factory, {{3, 0, 0}, {3, 4, 0}})},
      exactLine{{0, 1, 0}, {0, -1, 0}, MakeExactWire(factory, {{0, 1, 0}, {4, 1, 0}})},
      corner{{1, 1, 0}, {-1, -1, 0}, MakeWire(factory, {{0, 1, 0}, {1, 1, 0}, {1, 0, 0}})},
      shortLine{{1, 0, 0}, {1, 0, 0}, MakeWire(factory, {{1, 0, 0}, {1, 1, 0}})};

  using Oper = ZEOQDPolyPartitioningTopOper;
  const auto divide = [](const ZEOListPtrZEOCell& cells) {
    // The cells are captured by value because this function is called long after the list in the
    // table is gone.
    return [cells](Oper& oper) { oper.SetListOfSpecCellsToDivide(cells); };
  };
  const struct {
    const char* name;
    ZEOBody* body;
    std::vector<Plane> planes;
    std::function<void(Oper&)> configure;
    // The pieces include cells that stay whole. With one volume of the row cut by two planes, 3 +
    // 2 = 5 are expected, and the null in that list adds nothing. The row has 3 * 6 - 2 = 16
    // faces, of which 10 stand upright, so dividing them all at half height gives 26.
    int dimension, nbPieces;
  } cases[] = {
      {"volumes by nothing", row.body, {}, nullptr, 3, 3},
      {"all at half height", row.body, {flat}, nullptr, 3, 6},
      {"the same plane turned round", row.body, {turned}, nullptr, 3, 6},
      {"in a common wall", row.body, {wall}, nullptr, 3, 3},
      {"two planes", row.body, {flat, low}, nullptr, 3, 9},
      {"one plane twice", row.body, {flat, turned}, nullptr, 3, 6},
      {"infinite planes", row.body, {infinite, beside}, nullptr, 3, 6},
      {"many planes", cube, planes, nullptr, 3, 64},
      {"one volume", row.body, {flat, low}, divide({row.volumes[1], nullptr}), 3, 5},
      {"own planes",
       row.body,
       {},
       [&](Oper& oper) {
         // The first volume falls into 2 pieces, the last into 3, and the middle one stays whole,
         // which makes 6. Neither the null body here nor the entry without a cell adds a piece.
         oper.AddCellToDivide(row.volumes[0], {flat.body, nullptr});
         oper.AddCellToDivide(nullptr, {wall.body});
         oper.AddCellToDivide(row.volumes[2], {flat.body, low.body});
       },
       3,
       6},
      {"own planes beside common ones",
       row.body,
       {flat},
       [&](Oper& oper) {
         // The listed volume is halved by the common plane and the second one by its own. The
         // third is in neither list and stays whole, so 2 + 2 + 1 = 5.
         oper.SetListOfSpecCellsToDivide({row.volumes[0]});
         oper.AddCellToDivide(row.volumes[1], {low.body});
       },
       3,
       5},
      {"own planes, and a common one for the others",
       row.body,
       {flat},
       [&](Oper& oper) {
         // Without a list of cells, the common plane still applies to the volumes that have no
         // planes of their own: 2 + 3 + 2 = 7.
         oper.AddCellToDivide(row.volumes[1], {flat.body, low.body});
       },
       3,
       7},
      {"faces by a line", tiles, {line}, nullptr, 2, 6},
      {"by a line that ends inside", tiles, {shortLine}, nullptr, 2, 4},
      {"by lines that cross", tiles, {line, exactLine}, nullptr, 2, 9},
      {"off a corner", tiles, {corner}, nullptr, 2, 5},
      {"by planes", tiles, {wall, infinite}, nullptr, 2, 6},
      {"by the plane in which they lie", tiles, {MakePlane({0, 0, 0})}, nullptr, 2, 4},
      {"by a wall through that plane", tiles, {wallAndFloor}, nullptr, 2, 6},
      {"one face", tiles, {line}, divide({tiles->GetCells(2)[4]}), 2, 5},
      {"all faces of volumes", row.body, {flat}, divide(row.body->GetCells(2)), 2, 26},
      {"the wall between two volumes", row.body, {flat}, divide({row.faces[1]}), 2, 17},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    std::vector<Plane> all = test.planes;
    // Planes that a configure function assigns to single cells aren't in the table's list, so the
    // search for a reported body below would miss them without these two.
    all.insert(all.end(), {flat, low});
    ZEOListPtrZEOBody dividing;
    for (const Plane& plane : test.planes) dividing.Append(plane.body);
    Oper* oper = Create(test.body, dividing);
    ASSERT_TRUE(oper);
    if (test.configure) test.configure(*oper);
    ZEOListPtrZEOCell cells;
    ZEOBody* result = Run(oper, [&] {
      ZEORawCollPV filiations;
      oper->GetResultCellsAndFiliation(cells, filiations);
      for (int i = 1; i <= cells.Size(); ++i) {
        const auto& filiation = *static_cast<ZEOQDPolyPartitioningCellFiliation*>(filiations[i]);
        ZEOMathPoint inside = GetCentre(*cells[i]);
        // Faces needn't be convex. Once the corner is cut off a tile, the mean of the six vertices
        // of the rest is (1, 1), which lies on its border and has no clear side.
        if (test.dimension == 2) cells[i]->GetInnerPoint(inside);
        ZEOMathBox box;
        ZEOCell* source = nullptr;
        ZEOListPtrZEOBody bodies;
        ZEORawCollint sides;
        // The same facts can be asked for one cell at a time. Both ways have to agree.
        oper->GetFiliationInfoFromResultCell(cells[i], source, bodies, sides);
        EXPECT_TRUE(source == filiation.sourceCell && bodies == filiation.dividingBodies && sides == filiation.sides);
        ASSERT_TRUE(filiation.sourceCell);
        filiation.sourceCell->GetBoundingBox(box);
        EXPECT_TRUE(box.IsContaining(inside, 1e-9));
        for (int k = 1; k <= filiation.dividingBodies.Size(); ++k) {
          const auto plane = std::ranges::find(all, filiation.dividingBodies[k], &Plane::body);
          // For the infinite plane at 0.5 with its normal upwards, the upper half of a cube has
          // its centre at 0.75. The product is 0.25, so side 1 is expected, and -1 for the lower
          // half.
          EXPECT_EQ(filiation.sides[k], (inside - plane->point) * plane->normal > 0 ? 1 : -1);
        }
      }
    });
    ASSERT_TRUE(result);
    EXPECT_TRUE(kit.IsZEOBodyReady(*result));
    ZEOListPtrZEOBody operands{test.body};
    for (const Plane& plane : all) operands.Append(plane.body);
    ExpectOrigins(*journal, operands, *result);
    // Division must not change the total: 3 unit cubes, a cube of 4 * 4 * 4, or tiles of 4 * 4.
    // The row is measured by volume even where its faces are divided.
    EXPECT_NEAR(GetSize(result), test.body == row.body ? 3 : test.body == cube ? 64 : 16, 1e-6);
    EXPECT_EQ(result->GetCells(test.dimension).Size(), test.nbPieces);
    EXPECT_EQ(cells.Size(), test.nbPieces);
    // Dividing faces must leave the number of volumes as it was, which is zero for the tiles.
    EXPECT_EQ(result->GetCells(3).Size(), test.dimension == 3 ? test.nbPieces : test.body->GetCells(3).Size());
  }
}

// A face also lists bodies that divided its source and don't bound it.
TEST_F(Partitioning, FacesKnowAllBodiesThatPartedThem) {
  const ZEOListPtrZEOBody lines = {MakeWire(factory, {{1, 0, 0}, {1, 4, 0}}),
                                   MakeWire(factory, {{3, 0, 0}, {3, 4, 0}})};
  auto* oper = Create(MakeBody(factory, MakeSquare(4), Kind::Skin), lines);
  Run(oper, [&] {
    for (ZEOCell* face : oper->GetResult()->GetCells(2)) {
      ZEOMathPoint inside;
      face->GetInnerPoint(inside);
      ZEOCell* source = nullptr;
      ZEOListPtrZEOBody bodies;
      ZEORawCollint sides;
      oper->GetFiliationInfoFromResultCell(face, source, bodies, sides);
      // Side 1 is the one of greater x. The strip left of x = 1 names the first line alone. The
      // strip right of x = 3 names both, although the line at x = 1 is nowhere near it.
      const double x = inside.GetX();
      EXPECT_EQ(bodies, x < 1 ? ZEOListPtrZEOBody{lines[1]} : lines);
      EXPECT_EQ(sides, x < 1 ? ZEORawCollint{-1} : x < 3 ? ZEORawCollint({1, -1}) : ZEORawCollint({1, 1}));
    }
  });
}

// Some lines cross nearly on a bar of the mesh.
TEST_F(Partitioning, FacesFallApartUnderLinesThatCross) {
  constexpr int count = 10;
  for (const double angle : {0.5, 1.1}) {
    const auto place = [&](Triangles mesh) { return mesh.Turn({1, 2, 3}, angle); };
    ZEOListPtrZEOBody lines;
    const auto addLine = [&](const ZEOMathPoint& from, const ZEOMathPoint& to) {
      Triangles ends;
      ends.points = {from, to};
      lines.Append(MakeWire(factory, place(ends).points));
    };
    for (int k = 0; k < count; ++k) {
      // The lines of one direction are 1.11 apart and their ends shift by at most 0.2, so they
      // don't meet each other. They run from -1 to 13, right across the square of 12, so ten each
      // way leave 11 * 11 = 121 faces.
      const double at = 1 + k / 0.9;
      addLine({at + 0.2 * std::sin(k), -1, 0}, {at - 0.2 * std::cos(3 * k), 13, 0});
      addLine({-1, at + 0.2 * std::cos(k), 0}, {13, at + 0.2 * std::sin(2 * k), 0});
    }
    const ZEOBody* result = Run(Create(MakeBody(factory, place(MakeSquare(12, 30)), Kind::Skin), lines));
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetCells(2).Size(), (count + 1) * (count + 1)) << angle;
  }
}

// Volumes that aren't to be divided keep their faces, even where a wall lies on them.
TEST_F(Partitioning, OtherVolumesKeepTheirFaces) {
  ZEOBody* boxes = MakeBody(factory, MakeBox({0, 0, 0}, {2, 2, 2}).Append(MakeBox({2, 0, 1}, {4, 2, 2})));
  auto* oper = Create(boxes, {MakeBody(factory, MakeSquare(5).Move(-1, -1, 1), Kind::Skin)});
  // Lists count from 1, so this is the larger box. The wall at z = 1 halves it and also covers the
  // bottom of the other one. Three boxes of 6 faces share the cut and the face at x = 2, so 18 - 2
  // = 16 are left.
  oper->SetListOfSpecCellsToDivide({boxes->GetCells(3)[1]});
  const ZEOBody* result = Run(oper);
  ASSERT_TRUE(result);
  EXPECT_EQ(result->GetCells(3).Size(), 3);
  EXPECT_EQ(result->GetCells(2).Size(), 16);  // two are common

  // Except for rounding, this wall lies on a side of a volume that it must not divide.
  const auto place = [](Triangles mesh) { return mesh.Turn({0, 0, 1}, 0.3).Turn({1, 0, 0}, 0.5); };
  Triangles wall = MakeSquare(30);
  // This puts the wall upright at x = 1, in a side of the first box. The second box begins at x =
  // 2 and isn't reached, so nothing is divided and both boxes keep their 12 edges.
  for (ZEOMathPoint& point : wall.points) point = {1, point.GetX(), point.GetY()};
  boxes = MakeBody(factory, place(MakeBox({0, 0, 1}, {1, 3, 4}).Append(MakeBox({2, 3, 3}, {5, 4, 6}))));
  oper = Create(boxes, {MakeBody(factory, place(wall), Kind::Skin)});
  oper->SetListOfSpecCellsToDivide({boxes->GetCells(3)[2]});
  result = Run(oper);
  ASSERT_TRUE(result);
  EXPECT_EQ(result->GetCells(1).Size(), 24);
}

// Sheets and wall cross where both have bars.
TEST_F(Partitioning, SheetsThatCross) {
  Triangles sheets = MakeSquare(4, 4).Turn({0, 1, 0}, std::numbers::pi / 2);
  sheets.Append(MakeSquare(2, 2).Move(-1, 1, -3));
  ZEOBody* wall = MakeBody(factory, MakeSquare(9).Move(-4, -1, -1), Kind::Skin);
  ZEOBody* result = Run(Create(MakeBody(factory, sheets, Kind::Skin), {wall}));
  ASSERT_TRUE(result);
  // The wall at z = -1 crosses the upright sheet of 4 * 4 along a row of its bars. The sheet of 2
  // * 2 at z = -3 isn't touched by it. No area may get lost or count twice.
  EXPECT_NEAR(GetSize(result), 16 + 4, 1e-6);
}

// The walls end inside the matter. They overlap, and parts of their borders coincide.
TEST_F(Partitioning, WallsThatOverlap) {
  const Triangles wall = MakeSquare(4);
  ZEOBody *first = MakeBody(factory, wall, Kind::Skin),
          *second = MakeBody(factory, Triangles(wall).Move(2, 0, 0), Kind::Skin);
  const ZEOBody* result = Run(Create(MakeBody(factory, MakeCube(20)), {first, second}));
  ASSERT_TRUE(result);
  // The walls cover x from 0 to 4 and from 2 to 6. They leave three faces, 0 to 2, 2 to 4 and 4 to
  // 6, because the common part must appear once.
  EXPECT_EQ(result->GetCells(2).Size(), 6 + 3);
}

// A wall that ends inside the cube stays there. With the skin of a box it closes off a part of it.
TEST_F(Partitioning, OneAfterTheOther) {
  ZEOBody* cube = MakeBody(factory, support::MakeTiledCube(6, 6, 6).Move(3, 3, 3));
  // The wall stands at x = 4 and begins at y = 1, so the matter stays connected through the gap
  // below that. The box then cuts off 6 * 2 * 4 = 48, which the wall splits into 32 and 16. With
  // the remaining 168 that makes three volumes.
  const Triangles wall = MakeSquare(9).Turn({0, 1, 0}, -std::numbers::pi / 2).Move(4, 1, -1);
  ZEOBody* walled = Run(Create(cube, {MakeBody(factory, wall, Kind::Skin)}));
  ASSERT_TRUE(walled);
  EXPECT_EQ(walled->GetCells(3).Size(), 1);
  ZEOBody* divided = Run(Create(walled, {MakeBody(factory, MakeBox({-2, 4, 2}, {8, 8, 7}), Kind::Skin)}));
  ASSERT_TRUE(divided);
  EXPECT_EQ(divided->GetCells(3).Size(), 3);
  EXPECT_NEAR(GetSize(divided), 216, 1e-6);
}

TEST_F(Partitioning, RefusesWhatItCannotDivide) {
  const Row row(factory);
  ZEOBody* cube = MakeBody(factory, MakeCube(2));
  ZEOBody* skin = MakeBody(factory, MakeCube(2), Kind::Skin);
  ZEOBody* wire = MakeWire(factory, {{0, 0, 0}, {1, 0, 0}});
  ZEOBody* ball = GetResultOf(ZEOPQDTopCreateSolidSphere(factory.Get(), nullptr, {0, 0, 0}, 1));
  ZEOBody* mixed = MakeBody(factory, MakeCube(2));
  mixed->AddDomain(*wire->GetDomain(1));
  const struct {
    const char* name;
    ZEOBody* body;
    ZEOListPtrZEOBody dividing;
    bool isAccepted;
  } cases[] = {
      {"nothing", nullptr, {}, false},
      {"a wire", wire, {}, false},
      {"volumes and wires", mixed, {skin}, false},
      {"volumes by volumes", cube, {cube}, false},
      {"by nothing", cube, {nullptr}, false},
      {"by bodies of several dimensions", cube, {skin, wire}, false},
      {"by a curved surface", cube, {ball}, false},
      {"by a skin", cube, {skin}, true},
      {"without bodies", cube, {}, true},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    // These operators are never run, so the test has to delete them itself.
    const std::unique_ptr<ZEOQDPolyPartitioningTopOper> oper(Create(test.body, test.dividing));
    EXPECT_EQ(oper != nullptr, test.isAccepted);
  }
  // Wires divide no volumes.
  EXPECT_FALSE(Run(Create(cube, {wire})));
  EXPECT_EQ(code, E_FAIL);
  // A skin without bodies comes back as it is.
  EXPECT_EQ(Run(Create(skin, {})), skin);
  // In configurations from before the splitter for many surfaces, single volumes can't have planes of their own.
  const ZEORef old(GetKVXSoftwareConfiguration(8000));
  // The data refers to the old configuration, so `old` has to outlive the operators made with it.
  topData = ZEOTopData(old.Get());
  auto* former = ZEOCreatePolyPartitioningTopOper(factory.Get(), &topData, cube, {});
  former->AddCellToDivide(cube->GetCells(3)[1], {MakePlane({0, 0, 0}).body});
  EXPECT_FALSE(Run(former));
  EXPECT_EQ(code, S_FALSE);
  // A plane for the whole body still works in that configuration.
  const ZEOBody* halves = Run(ZEOCreatePolyPartitioningTopOper(factory.Get(), &topData, cube, {MakePlane(0)}));
  ASSERT_TRUE(halves);
  EXPECT_EQ(halves->GetCells(3).Size(), 2);
  // Edges can't be divided.
  auto* oper = Create(cube, {skin});
  oper->SetListOfSpecCellsToDivide({cube->GetCells(1)[1]});
  EXPECT_FALSE(Run(oper));
  EXPECT_EQ(code, E_FAIL);
}

}  // namespace
