/*
 * Builds meshes whose volume, area or face count follows from plain geometry, damages or overlaps
 * them, and checks that healing by overlay or repair gives these numbers back. A mesh becomes a
 * body, an operator's Run works on it, and GetResult hands out a new body that is turned into
 * triangles again and measured. Run has to succeed before there is a result to fetch, so most
 * tests stop at once if it doesn't. Where sources are checked, a Reports object collected along
 * the way links cells of the result to those they came from, and an empty list marks a face that
 * was added to fill a hole.
 */
#include <gmock/gmock.h>

#include <cmath>
#include <numbers>
#include <random>

#include "Measures.h"
#include "Reports.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyHealingWithOverlay.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyRepair.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyIsZEOBodyReady.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "support/Bodies.h"
#include "support/Grid.h"

using namespace testing;
using namespace support;

namespace {

constexpr double Pi = std::numbers::pi;

// Returns the mesh without the triangles of one group.
Triangles Without(Triangles mesh, int group) {
  // The copy is needed because corners and groups of the mesh are cleared and filled again. The
  // points stay, even those that no triangle uses any longer, so that the old corner indices
  // remain valid.
  const Triangles all = mesh;
  mesh.corners.clear();
  mesh.groups.clear();
  for (std::size_t i = 0; i < all.corners.size(); ++i) {
    const auto& [a, b, c] = all.corners[i];
    if (all.groups[i] != group) mesh.AddTriangle(a, b, c, all.groups[i]);
  }
  return mesh;
}

// Returns the six sides of a cube of size 2, separate and each moved a little.
Triangles MakeLooseCube(double shift) {
  Triangles cube;
  for (int i = 0; i < 6; ++i) {
    // Every side starts as the top of a cube around the origin. The first four are turned about x
    // by 0, 90, 180 and 270 degrees, the last two about y by 90 and -90.
    Triangles side = MakeSquare(2, 1 + i).Move(-1, -1, 1);
    side.Turn(i < 4 ? ZEOMathVector(1, 0, 0) : ZEOMathVector(0, 1, 0), (i == 5 ? -1 : i == 4 ? 1 : i) * Pi / 2);
    // The sines give each side its own offset, at most the shift along each axis. Corners that
    // belong together are thus at most 2 * sqrt(3) * shift apart, which is about 0.173 for a shift
    // of 0.05.
    cube.Append(side.Move(shift * std::sin(i + 1), shift * std::sin(2 * i), shift * std::sin(3 * i)));
  }
  return cube;
}

// The cubes have a unit cube in common, so that their union has the volume 8 + 8 - 1 = 15.
Triangles CrossingCubes() { return MakeCube(2).Append(MakeCube(2).Move(1, 1, 1)); }

int CountFacesWithoutSource(const ZEOPolyBody& body, const Reports& reports) {
  int count = 0;
  // Faces are numbered from 1. A face without any entry makes at() throw, so only faces that were
  // reported with an empty list are counted.
  for (int i = 1; i <= body.GetNbFaces(); ++i) count += reports.sources.at(body.GetFace(i)).empty();
  return count;
}

bool IsReady(ZEOPolyBody& body) { return ZEOPolyIsZEOBodyReady(&body, ZEOTolerance(), 1, nullptr, nullptr) == S_OK; }

}  // namespace

TEST(Healing, MakesSolids) {
  // An L of area 3 + 2 = 5, which gives a prism of volume 10 with 6 sides and 2 caps. The corner
  // at (1, 1) is hollow, so that a hole in place of a cap is not convex.
  const std::vector<ZEOMathPoint> angle = {{0, 0, 0}, {3, 0, 0}, {3, 1, 0}, {1, 1, 0}, {1, 3, 0}, {0, 3, 0}};
  const struct {
    const char* name;
    Triangles mesh;
    double gap, volume;
    int nbFaces, nbFilled;
  } cases[] = {
      {"sound", MakeCube(2), 0, 8, 6, 0},
      {"turned inside out", MakeCube(2).Invert(), 0, 8, 6, 0},
      {"crossing", CrossingCubes(), 0, 15, 12, 0},
      {"loose sides", MakeLooseCube(0.05), 0.2, 8, 6, 0},
      {"one side lacks", Without(MakeCube(2), 1), 0, 8, 6, 1},
      {"hole with a corner inside", Without(MakePrism(angle, 2), 0), 0, 10, 8, 1},
      {"tube", Without(Without(MakeCylinder(5, 2, 40), 0), 1), 0, 50 * Pi, 3, 2},
  };
  for (const auto& [name, mesh, gap, volume, nbFaces, nbFilled] : cases) {
    SCOPED_TRACE(name);
    const ZEORef<ZEOPolyBody> body = MakePolyBody(mesh, Kind::Skin);
    ZEOPolyBodyHealingWithOverlayVolumicOptions options;
    // For the loose sides, the gap of 0.2 exceeds the largest possible distance of 0.173 between
    // matching corners.
    options.SetHealingGap(gap);
    ZEOPolyBodyHealingWithOverlay healing(options);
    ASSERT_EQ(healing.Run(body.Get(), nullptr), S_OK);
    ZEORef<ZEOPolyBody> healed;
    Reports reports;
    ASSERT_EQ(healing.GetResult(healed.Out(), &reports), S_OK);
    EXPECT_TRUE(IsReady(*healed));
    EXPECT_EQ(healed->GetNbFaces(), nbFaces);
    EXPECT_EQ(CountFacesWithoutSource(*healed, reports), nbFilled);
    const Triangles triangles = GetTriangles(*healed);
    EXPECT_TRUE(triangles.IsClosed());
    // The share of one percent covers the tube, whose 40 flat sides don't enclose exactly 50 * Pi.
    // The second term allows for sides that were moved: for the loose cube, the limit is 0.08 +
    // 2.4.
    EXPECT_NEAR(triangles.GetVolume(), volume, 0.01 * volume + 12 * gap);
    // Filled faces have no source, and closing gaps moves points, so the sources are compared with
    // the input only where neither happens.
    if (gap == 0 && nbFilled == 0) CheckSources(*healed, reports, {body.Get()});
  }
}

// The body is a single face that touches itself at its edges.
TEST(Healing, DividesWhatTouchesItself) {
  // The fixed seed gives the same grids in every run. Both the choice of cells, about two in five,
  // and MakeWalls draw from this generator, so an additional draw changes all later grids.
  std::mt19937 random(1);
  for (int i = 0; i < 40; ++i) {
    SCOPED_TRACE("grid " + std::to_string(i));
    Triangles mesh = Grid([&](const Grid::Cell&) { return random() % 5 < 2; }).MakeWalls(random).Invert();
    // Triangles of one group form one face, so a common number makes all walls a single face.
    std::ranges::fill(mesh.groups, 0);
    const ZEORef<ZEOPolyBody> body = MakePolyBody(mesh, Kind::Skin);
    ZEOPolyBodyHealingWithOverlay healing{ZEOPolyBodyHealingWithOverlayVolumicOptions()};
    ASSERT_EQ(healing.Run(body.Get(), nullptr), S_OK);
    ZEORef<ZEOPolyBody> healed;
    ASSERT_EQ(healing.GetResult(healed.Out(), nullptr), S_OK);
    EXPECT_TRUE(IsReady(*healed));
    EXPECT_NEAR(GetTriangles(*healed).GetVolume(), mesh.GetVolume(), 1e-9);
  }
}

TEST(Healing, MakesVolumesOfRegions) {
  const ZEORef<ZEOPolyBody> body = MakePolyBody(CrossingCubes(), Kind::Skin);
  for (const bool keepsDividing : {true, false}) {
    ZEOPolyBodyHealingWithOverlayVolumicOptions options;
    options.SetVolumePartition(1);
    options.SetKeepDividing(2, keepsDividing);
    ZEOPolyBodyHealingWithOverlay healing(options);
    ASSERT_EQ(healing.Run(body.Get(), nullptr), S_OK);
    ZEORef<ZEOPolyBody> healed;
    ASSERT_EQ(healing.GetResult(healed.Out(), nullptr), S_OK);
    EXPECT_TRUE(IsReady(*healed));
    // The crossing cubes bound three regions of volumes 7, 1 and 7. If the walls between them are
    // not kept, they merge into one.
    EXPECT_EQ(healed->GetNbVolumes(), keepsDividing ? 3 : 1);
  }
}

TEST(Healing, LeavesOnlyTheRoomBetweenVolumes) {
  // The nested cubes bound regions of 64 - 8 = 56, 8 - 1 = 7 and 1. The outer and the innermost
  // region count as matter, so only the 7 between them is left as a void.
  const ZEORef<ZEOPolyBody> body = MakePolyBody(MakeCube(4).Append(MakeCube(2)).Append(MakeCube(1)));
  ZEOPolyBodyHealingWithOverlayOptions options;
  options.SetVolumePartition(1);
  options.SetKeepDividing(2, true);
  options.SetOnlyVoids(1);
  ZEOPolyBodyHealingWithOverlay healing(options);
  ASSERT_EQ(healing.Run(body.Get(), nullptr), S_OK);
  ZEORef<ZEOPolyBody> healed;
  ASSERT_EQ(healing.GetResult(healed.Out(), nullptr), S_OK);
  EXPECT_EQ(healed->GetNbVolumes(), 1);
  EXPECT_NEAR(GetTriangles(*healed).GetVolume(), 7, 1e-9);
}

// When the blocks are rotated, their walls coincide except for rounding.
TEST(Healing, MakesTouchingPartsCommon) {
  Triangles blocks;
  // Six blocks form a box of size 12 with walls of thickness 2, around a room of 8 * 8 * 8 = 512.
  // The last block lies entirely within the floor and one wall, and its side is flush with the
  // room, so it must not change the result.
  const double bounds[][6] = {{0, 12, 0, 12, 0, 2},   {0, 12, 0, 12, 10, 12}, {0, 2, 0, 12, 2, 10},
                              {10, 12, 0, 12, 2, 10}, {2, 10, 0, 2, 2, 10},   {2, 10, 10, 12, 2, 10},
                              {10, 12, 2, 8, 0, 4}};
  for (const auto& [fromX, toX, fromY, toY, fromZ, toZ] : bounds)
    blocks.Append(MakeBox({fromX, fromY, fromZ}, {toX, toY, toZ}));
  for (const double angle : {0.0, 0.1, 0.2, 0.3}) {
    SCOPED_TRACE(angle);
    const ZEORef<ZEOPolyBody> body = MakePolyBody(Triangles(blocks).Turn({1, 2, 3}, angle));
    ZEOPolyBodyHealingWithOverlayOptions options;
    options.SetVolumePartition(1);
    options.SetKeepDividing(2, true);
    options.SetOnlyVoids(1);
    options.SetOverlayTolerance(0.01);
    ZEOPolyBodyHealingWithOverlay healing(options);
    ASSERT_EQ(healing.Run(body.Get(), nullptr), S_OK);
    ZEORef<ZEOPolyBody> healed;
    ASSERT_EQ(healing.GetResult(healed.Out(), nullptr), S_OK);
    EXPECT_NEAR(GetTriangles(*healed).GetVolume(), 512, 1e-6);
  }
}

// A corner between tiles of the floor lies nearer to a wall than the tolerance.
TEST(Healing, LeavesFlatWallsFlat) {
  Triangles room;
  // These are points 0 to 2, so the corners of the box follow from index 3 on. Point 0 is only
  // 0.008 away from the wall at y = 0, less than the overlay tolerance of 0.01.
  for (const auto& [x, y] : {std::pair(5.0, 0.008), {4.0, 3.0}, {6.0, 3.0}}) room.AddPoint({x, y, 0});
  const Triangles box = MakeBox({0, 0, 0}, {10, 10, 10});
  for (const ZEOMathPoint& point : box.points) room.AddPoint(point);
  const int floor[][3] = {{3, 0, 4}, {0, 2, 4}, {0, 1, 2}, {0, 3, 1}, {2, 6, 4}, {1, 6, 2}, {1, 5, 6}, {3, 5, 1}};
  // Each tile gets a group of its own, from 0 to 7. The sides of the box start above 10 to stay
  // apart from them.
  for (int i = 0; i < 8; ++i) room.AddTriangle(floor[i][0], floor[i][1], floor[i][2], i);
  for (std::size_t i = 0; i < box.corners.size(); ++i) {
    const auto& [a, b, c] = box.corners[i];
    // Group 0 of the box is its floor, which the tiles replace.
    if (box.groups[i] != 0) room.AddTriangle(3 + a, 3 + b, 3 + c, 10 + box.groups[i]);
  }
  ASSERT_TRUE(room.IsClosed());
  ZEOPolyBodyHealingWithOverlayOptions options;
  options.SetVolumePartition(1);
  options.SetOverlayTolerance(0.01);
  ZEOPolyBodyHealingWithOverlay healing(options);
  ASSERT_EQ(healing.Run(MakePolyBody(room).Get(), nullptr), S_OK);
  ZEORef<ZEOPolyBody> healed;
  ASSERT_EQ(healing.GetResult(healed.Out(), nullptr), S_OK);
  // If the wall were drawn to the near corner, a tetrahedron of about 50 * 0.008 / 3 = 0.13 would
  // be lost, far more than the limit.
  EXPECT_NEAR(GetTriangles(*healed).GetVolume(), 1000, 1e-6);
}

// Triangles that coincide and face opposite ways are removed. Faces that cross get common edges.
TEST(Healing, MakesSkins) {
  // The two small squares coincide and face opposite ways, so only the area 4 of the large one
  // remains.
  Triangles flap = MakeSquare(2);
  flap.Append(MakeSquare(1).Move(2, 0, 0)).Append(MakeSquare(1).Move(2, 0, 0).Invert());
  const struct {
    Triangles mesh;
    double area;
    int nbEdges;
  } cases[] = {
      {flap, 4, 3},  // one edge also has the flap's edges as sources
      {MakeSquare(2).Append(MakeSquare(2).Move(0, -1, 0).Turn({1, 0, 0}, Pi / 2).Move(0, 1, 0)), 8, 9},
  };
  for (const auto& [mesh, area, nbEdges] : cases) {
    const ZEORef<ZEOPolyBody> body = MakePolyBody(mesh, Kind::Skin);
    ZEOPolyBodyHealingWithOverlay healing{ZEOPolyBodyHealingWithOverlaySurfacicOptions()};
    ASSERT_EQ(healing.Run(body.Get(), nullptr), S_OK);
    ZEORef<ZEOPolyBody> healed;
    Reports reports;
    ASSERT_EQ(healing.GetResult(healed.Out(), &reports), S_OK);
    EXPECT_TRUE(IsReady(*healed));
    EXPECT_NEAR(GetTriangles(*healed).GetArea(), area, 1e-6);
    EXPECT_EQ(healed->GetNbEdges(), nbEdges);
  }
}

TEST(Healing, Failures) {
  ZEOPolyBodyHealingWithOverlayVolumicOptions options;
  // Without the filling of holes, an open square can't become a solid, so Run has to fail. After
  // that, GetResult must fail as well.
  options.SetFillHoles(0);
  ZEOPolyBodyHealingWithOverlay healing(options);
  EXPECT_EQ(healing.Run(nullptr, nullptr), E_FAIL);
  const ZEORef<ZEOPolyBody> open = MakePolyBody(MakeSquare(1), Kind::Skin);
  EXPECT_EQ(healing.Run(open.Get(), nullptr), E_FAIL);
  ZEORef<ZEOPolyBody> healed;
  EXPECT_EQ(healing.GetResult(healed.Out(), nullptr), E_FAIL);
}

// Two boxes that touch keep the wall between them, but the two coinciding sides of a leaf are removed.
TEST(Repair, KeepsWhereShellsTouch) {
  Triangles leaf;
  for (const ZEOMathPoint& point : {ZEOMathPoint(0, 0, 0), ZEOMathPoint(2, 0, 0), ZEOMathPoint(2, 2, 0),
                                    ZEOMathPoint(0, 2, 0), ZEOMathPoint(4, 0, 0), ZEOMathPoint(4, 2, 0)}) {
    leaf.AddPoint(point);
  }
  leaf.AddQuad(0, 1, 2, 3, 0);
  leaf.AddQuad(1, 4, 5, 2, 1);
  // This quadrangle has the same corners as the one before in reverse order, so the two cancel out
  // and leave an area of 4.
  leaf.AddQuad(2, 5, 4, 1, 2);
  // Each cube has an area of 24. The wall where they touch counts once instead of twice, which
  // gives 48 - 4 = 44. Without this wall it would be 40.
  const std::pair<Triangles, double> cases[] = {{MakeCube(2).Append(MakeCube(2).Move(2, 0, 0)), 44}, {leaf, 4}};
  for (const auto& [mesh, area] : cases) {
    // The crossing square makes the repair necessary.
    Triangles crossed = mesh;
    crossed.Append(MakeSquare(10).Move(-5, -5, 0).Turn({1, 0, 0}, 0.3));
    const ZEORef<ZEOPolyBody> body = MakePolyBody(crossed, Kind::Skin);
    ZEOPolyBodyRepair repair{ZEOPolyBodyRepair::Options(ZEOTolerance())};
    ASSERT_EQ(repair.Run(body.Get(), nullptr, nullptr), S_OK);
    ZEORef<ZEOPolyBody> healed;
    ASSERT_EQ(repair.GetResult(healed.Out()), S_OK);
    EXPECT_NEAR(GetTriangles(*healed).GetArea(), area + 100, 1e-6);
  }
}

// Cracks up to the sag are closed. Nothing is added: an open solid becomes a skin at best.
TEST(Repair, MakesReadyBodies) {
  // With a shift of 0.002, matching corners are at most 0.007 apart, which is within the sag of
  // 0.01. With 0.05, the first two sides alone differ by about 0.046, so the cracks must stay and
  // the repair fails.
  const struct {
    const char* name;
    Triangles mesh;
    double sag;
    bool isSolidRemoved, isReady, isSagUsed;
    double volume;  // 0: a skin
  } cases[] = {
      {"crossing", CrossingCubes(), 0, false, true, false, 15},
      {"cracks", MakeLooseCube(0.002), 0.01, false, true, true, 8},
      {"cracks above the sag", MakeLooseCube(0.05), 0.01, false, false, false, 0},
      {"open", Without(MakeCube(2), 1), 0, false, false, false, 0},
      {"open, as a skin", Without(MakeCube(2), 1), 0, true, true, false, 0},
  };
  for (const auto& [name, mesh, sag, isSolidRemoved, isReady, isSagUsed, volume] : cases) {
    SCOPED_TRACE(name);
    const ZEORef<ZEOPolyBody> body = MakePolyBody(mesh, Kind::Skin);
    // The bodies are made as skins. Declared as solids, the open ones are not ready either, so
    // that each case gives the repair something to do.
    Poly::SetSolidType(body.Get());
    EXPECT_FALSE(IsReady(*body));
    ZEOPolyBodyRepair::Options options{ZEOTolerance()};
    options.SetSag(sag);
    if (isSolidRemoved) options.EnableSolidRemoval();
    ZEOPolyBodyRepair repair(options);
    Reports reports;
    ASSERT_EQ(repair.Run(body.Get(), nullptr, &reports), isReady ? S_OK : E_FAIL);
    EXPECT_EQ(repair.GetStatus().GlobalTolerantUsed, isSagUsed);
    ZEORef<ZEOPolyBody> healed;
    EXPECT_EQ(repair.GetResult(healed.Out()), isReady ? S_OK : E_FAIL);
    // A repair that fails must not leave entries in the reports.
    EXPECT_EQ(reports.sources.empty(), !isReady);
    if (!isReady) continue;
    EXPECT_TRUE(IsReady(*healed));
    EXPECT_EQ(CountFacesWithoutSource(*healed, reports), 0);
    EXPECT_EQ(GetTriangles(*healed).IsClosed(), volume > 0);
    if (volume > 0) {
      EXPECT_NEAR(GetTriangles(*healed).GetVolume(), volume, 0.05);
    }
  }
}

// Where volumes overlap, the first one keeps the matter.
TEST(Repair, KeepsVolumesApart) {
  // The two small ones touch back to back in the large one.
  const Triangles row =
      MakeBox({1, -1, -1}, {5, 5, 5}).Append(MakeBox({0, 0, 0}, {2, 2, 2})).Append(MakeBox({2, 0, 0}, {6, 2, 2}));
  // In the first case, one cube keeps 8 and the other 7. In the second, the large box keeps 144,
  // and the small ones keep the 4 each that stick out of it. Walls where volumes touch are faces
  // of their own: the large box has 4 whole sides and 2 divided in two, and each small one adds 5,
  // which makes 18.
  const struct {
    Triangles mesh;
    int nbVolumes, nbFaces;
    double volume;
  } cases[] = {{CrossingCubes(), 2, 15, 15}, {row, 3, 18, 152}};
  for (const auto& [mesh, nbVolumes, nbFaces, expected] : cases) {
    ZEORef<ZEOPolyBody> body = MakePolyBody(mesh);
    ASSERT_EQ(body->GetNbVolumes(), nbVolumes);
    ZEOPolyBodyRepair repair{ZEOPolyBodyRepair::Options(ZEOTolerance())};
    for (int run = 1; run <= 2; ++run) {  // the second run has nothing to repair
      ZEORef<ZEOPolyBody> healed;
      Reports reports;
      ASSERT_EQ(repair.Run(body.Get(), nullptr, &reports), S_OK);
      ASSERT_EQ(repair.GetResult(healed.Out()), S_OK);
      EXPECT_EQ(healed->GetNbVolumes(), nbVolumes);
      EXPECT_EQ(healed->GetNbFaces(), nbFaces);
      EXPECT_NEAR(GetVolume(healed), expected, 1e-6);
      // Volumes are never reported as unedited.
      EXPECT_EQ(reports.unedited.size() == reports.sources.size() - nbVolumes, run == 2);
      // The result becomes the next input. As it is sound, the second run has to report all its
      // cells except the volumes as unedited, while the first run must not.
      body = healed;
    }
  }
}
