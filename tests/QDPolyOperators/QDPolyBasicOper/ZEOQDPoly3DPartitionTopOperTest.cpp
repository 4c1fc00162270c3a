/*
 * Fills closed shells and the spaces between them with volumes, and compares the sizes of these
 * volumes with sizes worked out by hand or by a grid. A test builds a skin from triangle meshes or
 * existing faces and hands it to the fixture, which sets up and runs the operator. The fixture
 * also checks the topology of a result, or that a failed run leaves the number of objects in the
 * factory unchanged. Sizes are then measured volume by volume, so a test sees how space was
 * divided and not just its sum. Random input comes from fixed seeds, so a case can be repeated.
 */
#include "public/ZEOQDPoly3DPartitionTopOper.h"

#include <functional>
#include <random>

#include "QDPolyBodyServices/ZEOQDPolyBasicToolKit.h"
#include "ZEOQDPolyObjects/ZEOQDPolyCheckUp.h"
#include "framework/ZEOQDPolyVariables.h"
#include "support/Forced.h"
#include "support/Grid.h"
#include "support/OperatorTest.h"
#include "support/Row.h"

namespace {

using support::Grid;
using support::Kind;
using support::MakeCube;
using support::Triangles;
using testing::ElementsAre;

// Filter modes as the tests show them: 0 keeps the spaces on both sides of a nested shell, 1 takes
// matter and void by turns from the outside inwards, 2 goes by the direction of the normals. An
// unknown value such as 7 gives the same as 0.
constexpr int All = 0, Alternating = 1, MatterSide = 2;

class Partition : public support::OperatorTest {
 protected:
  // The objects are counted after the caller has built the input, so the input isn't taken for
  // something left behind. The checks are EXPECT because ASSERT can't be used in a function that
  // returns a value.
  ZEOBody* Run(ZEOBody* body, int mode, const ZEOListPtrZEODomain& full = {}, const ZEOListPtrZEOBody& smart = {}) {
    const int nbObjects = factory->GetNbObjects();
    ZEOQDPoly3DPartitionTopOper* oper = ZEOCreatePoly3DPartitionTopOper(factory.Get(), NewTopData(), body);
    oper->SetVolumeFilterMode(mode);
    oper->SetListOfFullDomains(full);
    oper->SetSmartVolumeBodies(smart);
    ZEOBody* result = OperatorTest::Run(oper);
    if (result) {
      EXPECT_EQ(ZEOQDPolyCheckUp::CheckTopo(result), S_OK);
    } else {
      EXPECT_EQ(factory->GetNbObjects(), nbObjects) << "nothing stays of a failed run";
    }
    return result;
  }

  // Returns the size of each volume, in order.
  std::vector<double> VolumesOf(const ZEOBody* body) {
    // A missing body gives an empty list, so a test can compare sizes before it asserts that there
    // is a result.
    std::vector<double> values;
    if (!body) return values;
    for (ZEOCell* volume : body->GetCells(3)) {
      // Each volume is measured alone, in a lump and a body made for it and removed again below.
      // Measuring the whole body would give one sum.
      ZEOLump* lump = factory->CreateLump();
      lump->AddCell(*volume, 1);
      ZEOBody* alone = factory->CreateBody();
      alone->AddDomain(*lump);
      // Rounding to six decimals lets the tests compare with EXPECT_EQ: 20 / 3 becomes 6.666667.
      values.push_back(std::round(1e6 * support::GetTriangles(*alone).GetVolume()) / 1e6);
      factory->Remove(alone);
    }
    return values;
  }
};

Triangles Append(std::initializer_list<Triangles> meshes) {
  Triangles all;
  for (const Triangles& mesh : meshes) all.Append(mesh);
  return all;
}

// Makes a closed shell without volume: two sides that coincide, with different diagonals.
Triangles MakeFlatShell(double size) {
  Triangles flat;
  for (const auto& [x, y] : {std::pair(0, 0), {1, 0}, {1, 1}, {0, 1}}) flat.AddPoint({x * size, y * size, 0});
  // The second quad runs around the same four points backwards and has a group of its own, so the
  // shell is closed but encloses nothing.
  flat.AddQuad(0, 1, 2, 3, 0);
  flat.AddQuad(3, 2, 1, 0, 1);
  return flat;
}

// The sizes follow the order of the shells: a volume stands where its outer shell stood. Nested
// cubes of 2, 4, 1 and 3 give 8 - 1 = 7, 64 - 27 = 37, 1 and 27 - 8 = 19. Alternating drops the 1
// and the 19, because they lie behind an even number of shells.
TEST_F(Partition, ClosedShells) {
  const Triangles nested = Append({MakeCube(2), MakeCube(4).Invert(), MakeCube(1), MakeCube(3)});
  // The void and the cube in it touch the skin around them with whole sides. The last cube touches it from outside.
  const Triangles touching =
      Append({MakeCube(4), MakeCube(2).Move(1, 0, 0), MakeCube(1).Move(1.5, 0, 0.5), MakeCube(2).Move(3, 0, 0)});
  // The round shape has the volume 4 / 3 of an octahedron, whose six corners touch the sides of
  // the cube from inside. Around it remain 8 - 4 / 3 = 6.666667, and between it and the small cube
  // 4 / 3 - 0.008 = 1.325333.
  const Triangles inscribed = Append({MakeCube(0.2), MakeCube(2), support::MakeSphere(1, 2, 4)});
  // In the touching case, 64 - 8 = 56 is the skin less its void, and 8 - 1 = 7 the void less the
  // cube in it. Cubes that overlap without common edges aren't cut, so they give 8 and 8 instead
  // of three parts.
  const struct {
    const char* name;
    Triangles mesh;
    int mode;
    std::vector<double> volumes;
  } cases[] = {
      {"one", MakeCube(2), Alternating, {8}},
      {"one, turned", MakeCube(2).Invert(), Alternating, {8}},
      {"nested", nested, Alternating, {7, 37}},
      {"nested, all", nested, All, {7, 37, 1, 19}},
      {"where normals point", Append({MakeCube(1), MakeCube(4), MakeCube(2).Invert()}), MatterSide, {1, 56}},
      {"normals point outside", MakeCube(2).Invert(), MatterSide, {8}},
      {"touching", touching, Alternating, {56, 1, 8}},
      {"touching, all", touching, All, {56, 7, 1, 8}},
      {"touching on all sides", inscribed, All, {0.008, 6.666667, 1.325333}},
      {"through each other, uncut", Append({MakeCube(2), MakeCube(2).Move(1, 1, 1)}), Alternating, {8, 8}},
      {"unknown mode", nested, 7, {7, 37, 1, 19}},
      {"beside a flat one", Append({MakeFlatShell(1).Move(5, 0, 0), MakeCube(2)}), All, {8}},
  };
  for (const auto& [name, mesh, mode, volumes] : cases) {
    // Both values of the setting must give the same sizes in the same order.
    for (const int forced : {0, 1}) {
      SCOPED_TRACE(testing::Message() << name << (forced ? ", by the engine" : ""));
      const support::Forced engine(ZEOQDPolyVariables::ZEOQDPoly3DPartition_ForceDisconnectEngine, forced);
      const ZEOBody* result = Run(support::MakeBody(factory, mesh, Kind::Skin), mode);
      // The comparison comes before the assertion, so a failed run also shows which sizes were
      // expected.
      EXPECT_EQ(VolumesOf(result), volumes);
      ASSERT_TRUE(result);
      EXPECT_TRUE(mode != Alternating || result->GetNbDomains() == static_cast<int>(volumes.size())) << "one lump each";
    }
  }
}

// Nested cubes, with up to four side by side in each, in any order and orientation.
TEST_F(Partition, ManyNestedShells) {
  std::mt19937 random(1);
  std::vector<Triangles> cubes;
  std::vector<double> expected;
  // A cube of 256 holds up to four of 64, and so on down to size 1 at depth 4. The centre of an
  // inner cube is a quarter of the outer size off in x and y, which leaves an eighth to the sides
  // around it and a quarter to its neighbours, so nothing touches. The type is written out because
  // the function calls itself.
  const std::function<void(double, double, double, int)> add = [&](double x, double y, double size, int depth) {
    cubes.push_back(MakeCube(size).Move(x, y, 0));
    if (random() % 2) cubes.back().Invert();
    const int nbInside = depth < 4 ? 1 + static_cast<int>(random() % 4) : 0;
    for (int k = 0; k < nbInside; ++k)
      add(x + (k % 2 - 0.5) * size / 2, y + (k / 2 - 0.5) * size / 2, size / 4, depth + 1);
    // Cubes at even depth hold matter. An inner cube has 1 / 64 of the volume around it, so a cube
    // of 16 with three inside gives 4096 * (1 - 3 / 64) = 3904. These values are exact in binary
    // and need no tolerance.
    if (depth % 2 == 0) expected.push_back(std::pow(size, 3) * (1 - nbInside / 64.0));
  };
  // The outermost cubes reach 128 to each side, so centres 300 apart leave a gap of 44.
  for (const double x : {-300, 0, 300}) add(x, 0, 256, 0);
  for (const int forced : {0, 1, 0, 1}) {
    // Each run gets another order of shells, and the volumes come in another order too. Hence both
    // lists are sorted before they are compared.
    std::shuffle(cubes.begin(), cubes.end(), random);
    Triangles all;
    for (const Triangles& cube : cubes) all.Append(cube);
    const support::Forced engine(ZEOQDPolyVariables::ZEOQDPoly3DPartition_ForceDisconnectEngine, forced);
    std::vector<double> volumes = VolumesOf(Run(support::MakeBody(factory, all, Kind::Skin), Alternating));
    std::sort(volumes.begin(), volumes.end());
    std::sort(expected.begin(), expected.end());
    EXPECT_EQ(volumes, expected);
  }
}

TEST_F(Partition, AnyContacts) {
  for (unsigned int seed = 1; seed <= 20; ++seed) {
    SCOPED_TRACE(seed);
    std::mt19937 random(seed);
    // The share of filled cells grows with the seed, from 5 percent at seed 1 to 100 at seed 20,
    // where no cell stays 0. Filled cells get 1 or 2.
    const Grid grid([&](Grid::Cell) { return random() % 100 < 5 * seed ? 1 + random() % 2 : 0; });
    const ZEOBody* result = Run(support::MakeBody(factory, grid.MakeWalls(random), Kind::Skin), All);
    std::vector<double> volumes = VolumesOf(result);
    std::sort(volumes.begin(), volumes.end());
    EXPECT_EQ(volumes, grid.GetVolumes());
  }
}

// Three boxes with no plane in common, each a closed shell, that have common edges where they cross.
TEST_F(Partition, CrossingShells) {
  constexpr int NbBoxes = 3;
  for (unsigned int seed = 1; seed <= 10; ++seed) {
    SCOPED_TRACE(seed);
    std::mt19937 random(seed);
    std::array<int, 2 * NbBoxes> boxAt[3];  // by axis: the boxes that have a side at 1, 2, 3 ...
    for (auto& boxes : boxAt) {
      // Each box takes two of the six places on an axis, so no two boxes share a plane. With {1,
      // 0, 1, 2, 0, 2}, box 1 has its sides at 1 and 3.
      boxes = {0, 0, 1, 1, 2, 2};
      std::shuffle(boxes.begin(), boxes.end(), random);
    }
    const Grid grid([&](Grid::Cell cell) {  // one bit for each box around the cell
      int bits[3] = {};
      for (int axis = 0; axis < 3; ++axis) {
        // Passing a side toggles the bit of its box: on at the first side, off at the second. In
        // the example above, cell 2 has passed boxes 1 and 0, which gives 0b011, and cell 3 has
        // passed box 1 again, which gives 0b001.
        for (int k = 0; k < cell[axis]; ++k) bits[axis] ^= 1 << boxAt[axis][k];
      }
      // A cell is in a box if it lies between the sides of that box on all three axes.
      return bits[0] & bits[1] & bits[2];
    });
    ZEOBody* boxes = ZEOGeoPolyFactory::GetPolyFactory(factory.Get())->CreateBody();
    // The shells start empty and get their faces below. As these faces come from one body, boxes
    // that cross keep their common edges.
    for (int k = 0; k < NbBoxes; ++k) boxes->AddDomain(*factory->CreateShell());
    for (ZEOCell* face : support::MakeBody(factory, grid.MakeWalls(random), Kind::Skin)->GetCells(2)) {
      ZEOMathPoint point;
      face->GetInnerPoint(point);
      for (int axis = 0; axis < 3; ++axis) {
        const double at = point.GetCoord(axis);
        // A point in a face has a whole coordinate on the axis across it, and this number tells
        // the box: a face at 3 belongs to the box in entry 2. Domains count from 1, so 1 is added
        // to the box number.
        if (std::abs(at - std::round(at)) < 1e-9)
          boxes->GetDomain(1 + boxAt[axis][std::lround(at) - 1])->AddCell(*face, 1);
      }
    }
    std::vector<double> volumes = VolumesOf(Run(boxes, All));
    std::sort(volumes.begin(), volumes.end());
    EXPECT_EQ(volumes, grid.GetVolumes());
  }
}

// The box is a single closed shell, and the wall ends on its edges.
TEST_F(Partition, WallInClosedShell) {
  const support::Row row(factory);
  const ZEOQDPolyBasicToolKit kit(*ZEOGeoPolyFactory::GetPolyFactory(factory.Get()), nullptr);
  ZEOListPtrZEOCell around = row.body->GetCells(2);
  // Without the two walls between the three unit volumes, the box around them remains. The first
  // wall then comes back as a second shell and splits 3 into 1 and 2.
  for (const int k : {1, 2}) around.Remove(row.faces[k]);
  ZEOBody* skins = kit.CreateBodyFromListOfCells(around);
  skins->AddDomain(*kit.CreateBodyFromListOfCells({row.faces[1]})->GetDomain(1));
  ASSERT_EQ(skins->GetNbDomains(), 2);
  EXPECT_THAT(VolumesOf(Run(skins, All)), testing::UnorderedElementsAre(1, 2));
}

// The wall leads from an edge of the cube to one of the void.
TEST_F(Partition, WallBetweenSkinAndVoid) {
  Triangles cubes;
  for (const double size : {2, 1}) {
    for (int k = 0; k < 8; ++k) {
      // Bits 0, 1 and 2 of k choose the side in x, y and z. Points 0 to 7 are the corners of the
      // skin, 8 to 15 those of the void.
      cubes.AddPoint({k & 1 ? size : -size, k & 2 ? size : -size, k & 4 ? size : -size});
    }
  }
  for (const int first : {0, 8}) {
    constexpr int Sides[][4] = {{0, 4, 6, 2}, {1, 3, 7, 5}, {0, 1, 5, 4}, {2, 6, 7, 3}, {0, 2, 3, 1}, {4, 5, 7, 6}};
    // The second corner differs from side to side, so first + b gives the twelve sides twelve
    // different groups.
    for (const auto& [a, b, c, d] : Sides) cubes.AddQuad(first + a, first + b, first + c, first + d, first + b);
  }
  // This wall joins edge 0-1 of the skin to edge 8-9 of the void. It divides nothing, so the
  // matter stays one volume of 64 - 8 = 56 and gets the wall as its third domain.
  cubes.AddQuad(0, 1, 9, 8, 20);
  const ZEOBody* result = Run(support::MakeBody(factory, cubes, Kind::Skin), All);
  EXPECT_THAT(VolumesOf(result), ElementsAre(56, 8));
  ASSERT_TRUE(result);
  std::vector<short> locations;
  for (const auto& [shell, location] : result->GetCells(3)[1]->GetLocatedDomains()) locations.push_back(location);
  EXPECT_THAT(locations, ElementsAre(ZEOLocationOuter, ZEOLocationVoid, ZEOLocationInside));
}

// Makes a box with two squares on each side, and a wall inside it from the middle of one side to the centre.
Triangles MakeBoxWithFin() {
  Triangles box;
  // Points run along x, then y, then z, from 0 in each direction. The middle of the top, (1, 1,
  // 1), is 9 + 3 + 1 = 13.
  const auto getPoint = [](int x, int y, int z) { return 9 * z + 3 * y + x; };
  for (int k = 0; k < 18; ++k) box.AddPoint(ZEOMathPoint(k % 3 - 1, k / 3 % 3 - 1, k / 9));
  // Squares of one side share a group. The split puts points and edges where the fin meets the
  // sides, so that it can share them.
  for (int i = 0; i < 2; ++i) {
    for (int j = 0; j < 2; ++j) {
      box.AddQuad(getPoint(i, j, 0), getPoint(i, j + 1, 0), getPoint(i + 1, j + 1, 0), getPoint(i + 1, j, 0), 0);
      box.AddQuad(getPoint(i, j, 1), getPoint(i + 1, j, 1), getPoint(i + 1, j + 1, 1), getPoint(i, j + 1, 1), 1);
    }
    box.AddQuad(getPoint(i, 0, 0), getPoint(i + 1, 0, 0), getPoint(i + 1, 0, 1), getPoint(i, 0, 1), 2);
    box.AddQuad(getPoint(i + 1, 2, 0), getPoint(i, 2, 0), getPoint(i, 2, 1), getPoint(i + 1, 2, 1), 3);
    box.AddQuad(getPoint(0, i + 1, 0), getPoint(0, i, 0), getPoint(0, i, 1), getPoint(0, i + 1, 1), 4);
    box.AddQuad(getPoint(2, i, 0), getPoint(2, i + 1, 0), getPoint(2, i + 1, 1), getPoint(2, i, 1), 5);
  }
  // The fin stands at x = 0 from y = -1 to 0. Its last edge is free in the centre, so the box
  // stays one volume.
  box.AddQuad(getPoint(1, 0, 0), getPoint(1, 1, 0), getPoint(1, 1, 1), getPoint(1, 0, 1), 6);
  return box;
}

TEST_F(Partition, WhatLiesInAndBesideVolumes) {
  // A square, a wire and a vertex inside, the same outside.
  Triangles mesh = MakeBoxWithFin();
  mesh.Append(support::MakeSquare(0.1).Move(0.5, 0.5, 0.5)).Append(support::MakeSquare(0.1).Move(9, 0, 0));
  ZEOBody* skins = support::MakeBody(factory, mesh, Kind::Skin);
  ZEOGeoPolyFactory& polyFactory = *ZEOGeoPolyFactory::GetPolyFactory(factory.Get());
  const ZEOQDPolyBasicToolKit kit(polyFactory, nullptr);
  ZEOListPtrZEODomain wires, vertices;
  // The first wire and vertex lie in the box, the second ones at x = 9 outside it. The lists count
  // from 1, so entry 2 is the outer one.
  for (const double x : {0.5, 9.0}) {
    wires.Append(support::MakeWire(factory, {{x, 0, 0.1}, {x, 0.1, 0.1}})->GetDomain(1));
    vertices.Append(polyFactory.CreateVertexInVolume());
    vertices.Last()->AddCell(*kit.BuildPolyVertexInSpace({x, 0, 0.8}), 1);
  }
  for (ZEODomain* domain : wires) skins->AddDomain(*domain);
  for (ZEODomain* domain : vertices) skins->AddDomain(*domain);

  for (const int mode : {All, Alternating, MatterSide}) {
    const ZEOBody* result = Run(skins, mode);
    ASSERT_TRUE(result);
    ASSERT_EQ(result->GetCells(3).Size(), 1);
    const ZEOCell& volume = *result->GetCells(3)[1];
    EXPECT_EQ(volume.GetNbDomains(), 5) << "skin, fin, square, wire and vertex";
    // Domain 1 is the skin, so the check of the inner pieces starts at 2.
    for (int k = 2; k <= volume.GetNbDomains(); ++k) {
      short location = 0;
      volume.GetDomain(k, &location);
      EXPECT_EQ(location, 2);
    }
    EXPECT_EQ(result->GetNbDomains(), 4) << "volume, square, wire and vertex";
    // The pieces outside must be the very domains of the input, not copies.
    EXPECT_TRUE(result->IsHolding(*wires[2]) && result->IsHolding(*vertices[2]));
  }
}

TEST_F(Partition, FullDomains) {
  // Three nested cubes. If the second one is full, there is matter on both of its sides.
  ZEOBody* skins = support::MakeBody(factory, Append({MakeCube(4), MakeCube(2), MakeCube(1)}), Kind::Skin);
  EXPECT_THAT(VolumesOf(Run(skins, Alternating)), ElementsAre(56, 1));
  // With the second cube full, the space in it counts as matter, 8 - 1 = 7, and the smallest cube
  // becomes a void.
  EXPECT_THAT(VolumesOf(Run(skins, Alternating, {skins->GetDomain(2)})), ElementsAre(56, 7));
}

TEST_F(Partition, FormerVolumesComeBack) {
  const support::Row row(factory);
  const ZEOQDPolyBasicToolKit kit(*ZEOGeoPolyFactory::GetPolyFactory(factory.Get()), nullptr);
  ZEOBody* skins = kit.CreateBodyFromListOfCells(row.body->GetCells(2));
  ASSERT_TRUE(skins);
  const ZEOBody* same = Run(skins, All, {}, {row.body});
  ASSERT_TRUE(same);
  // The lump must be the same object as before, not just an equal one.
  EXPECT_EQ(same->GetDomain(1), row.body->GetDomain(1));

  // Without the wall between two of them, the third one is still the same.
  ZEOListPtrZEOCell faces = row.body->GetCells(2);
  faces.Remove(row.faces[1]);
  const ZEOBody* other = Run(kit.CreateBodyFromListOfCells(faces), All, {}, {row.body});
  EXPECT_THAT(VolumesOf(other), ElementsAre(2, 1));
  EXPECT_TRUE(other->IsHolding(*row.volumes[2]));
  // The lump is new although it holds a former volume, because a volume of 2 replaces two of 1 in
  // it.
  EXPECT_NE(other->GetDomain(1), row.body->GetDomain(1));
}

TEST_F(Partition, NothingToFill) {
  EXPECT_FALSE(ZEOCreatePoly3DPartitionTopOper(factory.Get(), NewTopData(), nullptr));
  // Turned and far from the origin, the flat shell has rounded coordinates, so its computed volume
  // needn't be exactly zero. It still must not pass for a volume.
  const Triangles farAway = MakeFlatShell(100).Turn({1, 2, 3}, 0.7).Move(9e5, 6e5, 3e5);
  for (ZEOBody* body :
       {support::MakeBody(factory, MakeCube(1)), support::MakeBody(factory, support::MakeSquare(1), Kind::Skin),
        support::MakeWire(factory, {{0, 0, 0}, {1, 0, 0}}), support::MakeBody(factory, MakeFlatShell(1), Kind::Skin),
        support::MakeBody(factory, farAway, Kind::Skin)}) {
    for (const int mode : {All, Alternating}) {
      EXPECT_FALSE(Run(body, mode));
      EXPECT_EQ(code, E_FAIL);
    }
  }
}

}  // namespace
