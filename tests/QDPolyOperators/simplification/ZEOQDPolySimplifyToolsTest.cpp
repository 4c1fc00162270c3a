/*
 * Checks how volumes are merged across the faces between them, and how loose shells are grouped
 * into closed ones. Bodies come from a row of boxes, from meshes, or from a partition of skins
 * whose tool kit tells which faces lie inside. The callers name either the volumes to merge or the
 * walls to keep, and the tests compare the removed faces, the map from old to new volumes and the
 * topology of the result. Object counts of the factory show whether temporary objects were left
 * behind.
 */
#include "simplification/ZEOQDPolySimplifyTools.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <memory>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyCheckUp.h"
#include "ZEOQDPolyUtilities/ZEOVolumePartitionBodyToolKit.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOQDPoly3DPartitionTopOper.h"
#include "support/Grid.h"
#include "support/InnerCells.h"
#include "support/Row.h"

namespace {

using testing::ElementsAre;

TEST(SimplifyTools, MergesVolumes) {
  // Without any list, all volumes are merged. Lists that share a volume act as one: {0, 1} and {2,
  // 1} give a single box of length 3. Boxes 0 and 2 have no common face, so they stay apart, and
  // so does box 1, which gives three lengths of 1. The order of the lengths matters too: a box in
  // no list comes before the merged ones, while {1, 2} and {0} give 2 and then 1.
  struct {
    std::vector<std::vector<int>> toMerge;  // of three boxes in a row
    std::vector<double> lengths;            // of the resulting volumes
    std::vector<int> removedFaces;
  } const cases[] = {{{}, {3}, {1, 2}},
                     {{{0, 1}}, {1, 2}, {1}},
                     {{{0, 1}, {2, 1}}, {3}, {1, 2}},
                     {{{0, 2}}, {1, 1, 1}, {}},
                     {{{1, 2}, {0}}, {2, 1}, {2}}};
  for (const auto& test : cases) {
    SCOPED_TRACE(testing::PrintToString(test.toMerge));
    support::Factory factory;
    const support::Row row(factory);
    // Counted after the row is made, so that the comparison at the end covers just the objects
    // that the merge adds.
    const int nbObjects = factory->GetNbObjects();

    ZEOQDPolySimplifyTools tools(*row.body, nullptr);
    for (const std::vector<int>& list : test.toMerge) {
      ZEOListPtrZEOCell volumes;
      for (const int k : list) volumes.Append(row.volumes[k]);
      tools.AddListOfVolumesToMerge(volumes);
    }
    ZEOListPtrZEOFace removed;
    ZEOMapOfPtrToPtr map;
    ZEOBody* result = tools.BuildSimplifiedVolumicBody(&removed, &map);
    ASSERT_TRUE(result);
    EXPECT_EQ(ZEOQDPolyCheckUp::CheckTopo(result), S_OK);

    const ZEOListPtrZEOCell volumes = result->GetCells(3);
    std::vector<double> lengths;
    for (const ZEOCell* volume : volumes) {
      ZEOMathBox box;
      volume->GetBoundingBox(box);
      lengths.push_back(box.GetHigh().GetX() - box.GetLow().GetX());
    }
    EXPECT_EQ(lengths, test.lengths);
    ZEOListPtrZEOFace expected;
    for (const int k : test.removedFaces) expected.Append(row.faces[k]);
    // Lists are compared with their order, so the faces must come out in the order of the row,
    // even if the second list names its volumes backwards.
    EXPECT_EQ(removed, expected);
    for (ZEOVolume* volume : row.volumes) {
      // The image starts as the volume itself. A volume that was not replaced has no entry in the
      // map, and is then looked up in the result unchanged.
      void* image = volume;
      map.Locate(volume, image);
      EXPECT_TRUE(volumes.Locate(static_cast<ZEOCell*>(image))) << "each volume, or what replaced it, is in the result";
    }
    // Removing the result must also remove what was created for it, otherwise the count stays
    // higher than before.
    factory->Remove(result);
    EXPECT_EQ(factory->GetNbObjects(), nbObjects);
  }
}

// A lump may contain volumes that lie apart. Walls in the matter are removed, wires and vertices stay.
TEST(SimplifyTools, KeepsVolumesApart) {
  support::Factory factory;
  const support::Row row(factory);
  ZEOBody* filled = support::MakeFilledCube(factory);
  // The lump now holds the three boxes and the volume of the filled cube, which shares no face
  // with them.
  row.body->GetDomain(1)->AddCell(*filled->GetCells(3)[1], 1);
  // The first domain is the outer shell, so the others are what lies inside the volume. One of
  // them, the wall, is gone in the result, which explains the further - 1 below.
  const int nbInner = filled->GetCells(3)[1]->GetNbDomains() - 1;
  ZEOMapOfPtrToPtr map;
  ZEOBody* result = ZEOQDPolySimplifyTools::SimplifyVolumicBody(*row.body, nullptr, nullptr, &map);
  ASSERT_TRUE(result);
  const ZEOListPtrZEOCell volumes = result->GetCells(3);
  ASSERT_EQ(volumes.Size(), 2);
  EXPECT_EQ(volumes[2]->GetNbDomains() - 1, nbInner - 1);
  // Three boxes of volume 1 and a cube of volume 1000. Removing a wall in the matter must not
  // change the sum.
  EXPECT_NEAR(support::GetTriangles(*result).GetVolume(), 3 + 1000, 1e-9);
  // The old volumes lead to the merged ones by way of the map: the boxes to the first volume, the
  // cube to the second one.
  EXPECT_EQ(map.Get(row.volumes[0]), volumes[1]);
  EXPECT_EQ(map.Get(filled->GetCells(3)[1]), volumes[2]);
}

TEST(SimplifyTools, NothingToMerge) {
  support::Factory factory;
  const support::Row row(factory);
  const std::unique_ptr<ZEOVolumePartitionBodyToolKit> kit(ZEOCreateVolumePartitionBodyToolKit(row.body, nullptr));
  ZEOListPtrZEOFace removed;
  // Both inner walls are to be kept, so nothing is left to merge, and the input body itself comes
  // back instead of a copy.
  EXPECT_EQ(ZEOQDPolySimplifyTools::SimplifyPartitionBody(*kit, {row.faces[1], row.faces[2]}, &removed, nullptr),
            row.body);

  ZEOBody* cube = support::MakeBody(factory, support::MakeCube(1));
  ZEOBody* copy = ZEOQDPolySimplifyTools::SimplifyVolumicBody(*cube, nullptr, nullptr, nullptr);
  ASSERT_TRUE(copy && copy != cube);
  // Here the body is new, but it shares the lump of the old one, as nothing in it changes.
  EXPECT_EQ(copy->GetDomain(1), cube->GetDomain(1));

  ZEOBody* skin = support::MakeBody(factory, support::MakeCube(1), support::Kind::Skin);
  EXPECT_FALSE(ZEOQDPolySimplifyTools::SimplifyVolumicBody(*skin, nullptr, nullptr, nullptr));
}

// Two boxes with a common wall of two faces. They are merged across one of these faces, and the other one stays inside.
TEST(SimplifyTools, KeepsAWall) {
  support::Factory factory;
  support::Triangles mesh;
  // Each x adds a square of four points, so a is 4 * x. The two triangles of a square get face
  // numbers of their own, 2 * x and 2 * x + 1, which makes the wall at x = 1 consist of faces 2
  // and 3.
  for (int x = 0; x <= 2; ++x) {
    const int a = mesh.AddPoint(ZEOMathPoint(x, 0, 0));
    mesh.AddPoint(ZEOMathPoint(x, 1, 0));
    mesh.AddPoint(ZEOMathPoint(x, 1, 1));
    mesh.AddPoint(ZEOMathPoint(x, 0, 1));
    mesh.AddTriangle(a, a + 1, a + 2, 2 * x);
    mesh.AddTriangle(a, a + 2, a + 3, 2 * x + 1);
    for (int side = 0; side < 4 && x > 0; ++side) {
      // The sides join a square to the one before it, whose points have numbers lower by 4. For x
      // = 1 and side 3, from is 7 and to wraps around to 4, so the quad is 3, 0, 4, 7. Side faces
      // count from 10 or 20 and don't collide with the walls.
      const int from = a + side, to = a + (side + 1) % 4;
      mesh.AddQuad(from - 4, to - 4, to, from, 10 * x + side);
    }
  }
  ZEOTopData topData;
  // The skin has edges with more than two faces. The partition turns it into volumes, from which
  // the tool kit can tell the inner walls.
  ZEOQDPolySubOperator partition(topData, [&](ZEOTopData* data) {
    return ZEOCreatePoly3DPartitionTopOper(factory.Get(), data, support::MakeBody(factory, mesh, support::Kind::Skin));
  });
  ASSERT_EQ(partition.Run(), S_OK);
  const std::unique_ptr<ZEOVolumePartitionBodyToolKit> kit(
      ZEOCreateVolumePartitionBodyToolKit(partition.GetResult(), nullptr));
  ZEOListPtrZEOFace walls, removed;
  kit->GetInternalFaces(walls);
  ASSERT_EQ(walls.Size(), 2);

  // The list names the walls to keep, not those to remove. One open face between the boxes is
  // enough to make them one volume.
  ZEOBody* merged = ZEOQDPolySimplifyTools::SimplifyPartitionBody(*kit, {walls[1]}, &removed, nullptr);
  ASSERT_TRUE(merged);
  EXPECT_EQ(removed, ZEOListPtrZEOFace({walls[2]}));
  const ZEOListPtrZEOCell volumes = merged->GetCells(3);
  ASSERT_EQ(volumes.Size(), 1);
  // The merged volume now lies on both sides of the kept face, so this face cannot belong to the
  // outer shell. The volume has a second domain, whose location is checked.
  short side = 0;
  EXPECT_TRUE(walls[1]->IsBounding(*volumes[1], side));
  short location = 0;
  volumes[1]->GetDomain(2, &location);
  EXPECT_EQ(location, 2);
}

// Walls that stay may meet in any way, also as a one-sided surface.
TEST(SimplifyTools, KeepsAnyWalls) {
  for (unsigned int seed = 1; seed <= 12; ++seed) {
    SCOPED_TRACE(seed);
    support::Factory factory;
    // One generator supplies the numbers of the cells, the walls and the choice of walls to keep,
    // in this order. The seed makes a failure repeatable, but a further draw anywhere changes all
    // that follows it.
    std::mt19937 random(seed);
    const support::Grid grid([&](support::Grid::Cell) { return 1 + random() % 3; });
    ZEOBody* skins = support::MakeBody(factory, grid.MakeWalls(random), support::Kind::Skin);
    ZEOQDPolySubOperator partition(
        ZEOTopData(), [&](ZEOTopData* data) { return ZEOCreatePoly3DPartitionTopOper(factory.Get(), data, skins); });
    ASSERT_EQ(partition.Run(), S_OK);
    const std::unique_ptr<ZEOVolumePartitionBodyToolKit> kit(
        ZEOCreateVolumePartitionBodyToolKit(partition.GetResult(), nullptr));
    ZEOListPtrZEOFace walls, kept, removed;
    kit->GetInternalFaces(walls);
    for (ZEOFace* wall : walls) {
      // About two walls in three are kept, so that many of them stay next to removed ones.
      if (random() % 3 > 0) kept.Append(wall);
    }
    ZEOBody* merged = ZEOQDPolySimplifyTools::SimplifyPartitionBody(*kit, kept, &removed, nullptr);
    ASSERT_TRUE(merged);
    EXPECT_EQ(ZEOQDPolyCheckUp::CheckTopo(merged), S_OK);
    // Each inner wall is either kept or reported as removed, even if it has the same volume on
    // both sides once others are gone.
    EXPECT_EQ(removed.Size(), walls.Size() - kept.Size());
    EXPECT_TRUE(std::all_of(kept.begin(), kept.end(), [&](const ZEOFace* wall) { return merged->IsHolding(*wall); }));
  }
}

// Makes open shells from the faces of three cubes.
class ClosedShells : public testing::Test {
 protected:
  // Faces of the first cube count from 0, of the second one from 6, and so on.
  ZEOListPtrZEODomain MakeShells(const std::vector<std::vector<int>>& groups, int turnedFace = -1) {
    // The three cubes have 18 faces, numbered by the groups from 0. The list of cells counts from
    // 1, hence face + 1 below.
    support::Triangles cubes = support::MakeCube(3);
    cubes.Append(support::MakeCube(1)).Append(support::MakeCube(1).Move(5, 0, 0));
    ZEOListPtrZEOCell faces;
    support::MakeBody(factory, cubes, support::Kind::Skin)->GetCells(faces, 2);
    ZEOListPtrZEODomain shells;
    for (const std::vector<int>& group : groups) {
      shells.Append(factory->CreateShell());
      // A turned face keeps its place in the shell, but is added with the opposite orientation, so
      // it no longer fits its neighbours.
      for (const int face : group) shells.Last()->AddCell(*faces[face + 1], face == turnedFace ? -1 : 1);
    }
    return shells;
  }

  support::Factory factory;
};

TEST_F(ClosedShells, FromOpenOnes) {
  // A group may mix faces of two cubes, as in the third case, and is then split between two closed
  // shells. One set of faces that cannot be closed spoils everything: in the fifth case the second
  // cube is complete, but the first one lacks two faces, so nothing is returned. An empty input
  // fails as well.
  struct {
    std::vector<std::vector<int>> groups;
    int nbClosed;
    int turnedFace = -1;
  } const cases[] = {{{{0, 1, 2}, {3, 4, 5}}, 1},
                     {{{0}, {1}, {2}, {3}, {4}, {5}}, 1},
                     {{{0, 1, 2, 6, 7, 8}, {3, 4, 5}, {9, 10, 11}}, 2},
                     {{{0, 1, 2, 3, 4}}, 0},
                     {{{0, 1}, {2, 3}, {6, 7, 8}, {9, 10, 11}}, 0},
                     {{{0, 1, 2}, {3, 4, 5}}, 0, 4},
                     {{}, 0}};
  for (const auto& test : cases) {
    SCOPED_TRACE(testing::PrintToString(test.groups));
    const ZEOListPtrZEODomain open = MakeShells(test.groups, test.turnedFace);
    const int nbObjects = factory->GetNbObjects();
    ZEOListPtrZEODomain closed;
    const HRESULT code = ZEOQDPolySimplifyTools::GroupIntoClosedShells(nullptr, open, closed);
    EXPECT_EQ(code, test.nbClosed ? S_OK : E_FAIL);
    EXPECT_EQ(closed.Size(), test.nbClosed);
    // Success adds one object for each closed shell. A failure must leave the factory as it was,
    // even if some shells could have been closed.
    EXPECT_EQ(factory->GetNbObjects(), nbObjects + test.nbClosed);
    for (const ZEODomain* shell : closed) EXPECT_TRUE(ZEOKVXCast<ZEOShell>(shell)->IsClosed());
  }
}

// Four bowls with a common rim, so each of its edges has four faces.
TEST_F(ClosedShells, ThatTouchAllAround) {
  support::Triangles bowls;
  for (const ZEOMathPoint& corner :
       {ZEOMathPoint(1, 0, 0), ZEOMathPoint(0, 1, 0), ZEOMathPoint(-1, 0, 0), ZEOMathPoint(0, -1, 0)}) {
    bowls.AddPoint(corner);
  }
  for (int bowl = 0; bowl < 4; ++bowl) {
    const int apex = bowls.AddPoint(ZEOMathPoint(0, 0, bowl + 1));
    for (int k = 0; k < 4; ++k) {
      // Neighbouring bowls run around the rim in opposite directions. For k = 0, bowls 1 and 3 go
      // from point 0 to 1, and bowls 0 and 2 from 1 to 0. Each rim edge is thus used twice in
      // either direction, which allows more than one pairing.
      const int from = bowl % 2 ? k : (k + 1) % 4, to = bowl % 2 ? (k + 1) % 4 : k;
      bowls.AddTriangle(from, to, apex, bowl);
    }
  }
  ZEOListPtrZEODomain open, closed;
  support::MakeBody(factory, bowls, support::Kind::Skin)->GetDomains(open, 2);
  ASSERT_EQ(open.Size(), 4);
  EXPECT_EQ(ZEOQDPolySimplifyTools::GroupIntoClosedShells(nullptr, open, closed), S_OK);
  // Two shells of two bowls would also be closed, but the expected grouping is one shell with all
  // four.
  EXPECT_EQ(closed.Size(), 1);
}

TEST_F(ClosedShells, BoundOneVolume) {
  // A cube with a void, and another cube. Their boundaries are given in pieces.
  support::Triangles mesh = support::MakeCube(3);
  mesh.Append(support::MakeCube(1).Invert()).Append(support::MakeCube(1).Move(5, 0, 0));
  ZEOBody* solid = support::MakeBody(factory, mesh);
  const std::unique_ptr<ZEOVolumePartitionBodyToolKit> kit(ZEOCreateVolumePartitionBodyToolKit(solid, nullptr));
  const ZEOListPtrZEODomain shells = solid->GetDomains(2);
  ASSERT_EQ(shells.Size(), 3);
  const auto makeBoundary = [&](std::initializer_list<ZEODomain*> whole) {
    ZEOBody* boundary = factory->CreateBody();
    for (const ZEODomain* shell : whole) {
      for (int rank = 1; rank <= shell->GetNbCells(); ++rank) {
        // A new shell starts at faces 1 and 4, so the six faces of a cube arrive as two open
        // shells of three faces. They have to be grouped before a volume can be built.
        if (rank % 3 == 1) boundary->AddDomain(*factory->CreateShell());
        short orientation = 0;
        ZEOCell* face = shell->GetCell(rank, &orientation);
        boundary->GetDomain(boundary->GetNbDomains())->AddCell(*face, orientation);
      }
    }
    return boundary;
  };
  const auto build = [&](std::initializer_list<ZEODomain*> whole) {
    return ZEOQDPolySimplifyTools::BuildLogicalVolumicBody(nullptr, *solid, *makeBoundary(whole), *kit);
  };

  // The volume is 27 - 1 = 26. The other pair, shells 1 and 3, bounds two separate cubes and
  // therefore no single volume.
  const ZEOBody* body = build({shells[2], shells[1]});
  ASSERT_TRUE(body);
  EXPECT_EQ(ZEOQDPolyCheckUp::CheckTopo(const_cast<ZEOBody*>(body)), S_OK);
  EXPECT_NEAR(support::GetTriangles(*body).GetVolume(), 26, 1e-9);
  EXPECT_TRUE(build({shells[2]})) << "a single shell is the outer one";
  EXPECT_FALSE(build({shells[1], shells[3]}));
}

}  // namespace
