/*
 * Cuts polyhedral bodies with walls, infinite planes, skins and solids, and checks how much volume
 * stays on the requested side and in how many cells. Most tests build a body and a cutter with the
 * fixture's helpers, run the operator through Split, and measure the result with GetVolume. Tests
 * that need further settings create the operator themselves and set it up before they pass it to
 * Run. Expected volumes follow from the coordinates, so a changed box or wall also needs new
 * numbers. The factory, journal and error used here come from the base fixture and reflect the
 * runs of the current test.
 */
#include "public/ZEOQDPolySplitVolumeTopOper.h"

#include <numbers>

#include "ZEOQDModelInterfaces/ZEOTopOpInError.h"
#include "public/ZEOQDPolyMassProperties3DGeoOper.h"
#include "public/ZEOQDPolyPartitioningTopOper.h"
#include "support/ExactBodies.h"
#include "support/OperatorTest.h"
#include "support/Origins.h"
#include "support/Row.h"
#include "support/Traces.h"

namespace {

using namespace support;

// Cutters stand across x and face lower x.
class SplitVolume : public OperatorTest {
 protected:
  // The square is centred before it is turned, so that it stays centred on y = 2 and z = height.
  // With the defaults it spans -8 to 12 in y and z, well beyond a cube from 0 to 4. A size of 2
  // makes it span 1 to 3 in both, so that it ends inside such a cube.
  ZEOBody* MakeWall(double x, double size = 20, double height = 2) {
    Triangles wall = MakeSquare(size).Move(-size / 2, -size / 2, 0).Turn(ZEOMathVector(0, 1, 0), std::numbers::pi / 2);
    return MakeBody(factory, wall.Move(x, 2, height), Kind::Skin);
  }
  // The direction points to lower x, as the walls do, so the positive side is the part below x for
  // both kinds of cutter.
  ZEOBody* MakePlane(double x) { return MakeInfinitePlane(ZEOMathPlane({x, 0, 0}, ZEOMathDirection(-1, 0, 0))); }
  // The selection mode decides what happens to volumes that the splitter does not cut. By default
  // they are kept whole, whichever side is asked for. The mode is only set if an operator was
  // created.
  ZEOBody* Split(ZEOBody* volume, ZEOBody* splitter, ZEODynSplitType side, ZEODynSelectionMode mode = ZEODynKeepMode) {
    auto* oper = ZEOCreatePolySplitVolumeTopOper(factory.Get(), NewTopData(), volume, splitter, side);
    if (oper) oper->SetSelectionMode(mode);
    return Run(oper);
  }
  // A missing body counts as 0, so that a side on which nothing stays can be compared or added
  // like the others. The measuring operator is deleted as soon as the volume is read.
  double GetVolume(ZEOBody* body) {
    if (!body) return 0;
    return std::unique_ptr<ZEOQDPolyMassProperties3DGeoOper>(
               ZEOCreatePolyMassProperties3DGeoOper(factory.Get(), nullptr, body))
        ->GetVolume();
  }
};

// The wall at x = 4 leaves pieces from 0 to 4 and from 4 to 10, whose middles are at x = 2 and x =
// 7. The cuts of a piece must agree: all 6 vote for side 1 below the wall, and all 6 against it
// above.
TEST_F(SplitVolume, TracesTellHowTheCutsOfAPieceVoted) {
  ZEOBody* box = MakeBody(factory, MakeBox({0, 0, 0}, {10, 2, 3}));
  const Traces traces;
  ASSERT_TRUE(Split(box, MakeWall(4), ZEOSplitPositiveSideOnly));
  EXPECT_THAT(traces.GetText(), testing::HasSubstr("around (2, 1, 1.5) has 6 of its cuts on side 1, 0 on the other"));
  EXPECT_THAT(traces.GetText(), testing::HasSubstr("around (7, 1, 1.5) has 0 of its cuts on side 1, 6 on the other"));
}

TEST_F(SplitVolume, BothSidesMakeTheWhole) {
  const Row row(factory);
  // The inner box is inverted to make a void, so hollow has a volume of 64 - 8 = 56. A wall at x =
  // 1 then runs along one side of the void, and leaves 1 * 4 * 4 = 16 below it.
  const Triangles hollow = MakeBox({0, 0, 0}, {4, 4, 4}).Append(MakeBox({1, 1, 1}, {3, 3, 3}).Invert()),
                  apart = MakeBox({0, 0, 0}, {1, 1, 1}).Append(MakeBox({5, 0, 0}, {6, 1, 1})),
                  touching = MakeBox({0, 0, 0}, {1, 1, 1}).Append(MakeBox({1, 0, 0}, {2, 1, 1})),
                  slabs = MakeBox({0, 0, 0}, {4, 4, 5}).Append(MakeBox({0, 0, 1}, {4, 4, 4}));
  // A void separates the slabs. A wall in the plane x = 3 ends inside the cube. The box follows the wall and continues
  // beyond its end.
  Triangles wall = MakeSquare(6).Turn(ZEOMathVector(0, 1, 0), -std::numbers::pi / 2).Move(3, 2, -1);
  // Partitioning puts the wall into the matter of the cube, which spans 0 to 6. Inside the cube
  // the wall covers y from 2 to 6 and z from 0 to 5, so it divides nothing and the volume stays
  // one cell. The box shares 3 * 3 * 4 = 36 with the cube.
  ZEOBody* walled = Run(ZEOCreatePolyPartitioningTopOper(factory.Get(), NewTopData(),
                                                         MakeBody(factory, MakeTiledCube(6, 6, 6).Move(3, 3, 3)),
                                                         {MakeBody(factory, wall, Kind::Skin)}));
  // The box called low reaches z = 3, in the void between the slabs, so it cuts the lower slab and
  // leaves the upper one alone.
  ZEOBody *box = MakeBody(factory, MakeBox({3, 0, -1}, {8, 3, 4})),
          *low = MakeBody(factory, MakeBox({-1, -1, -1}, {2, 5, 3}));
  // Two sheets around a corner that share no edge.
  const Triangles corner = MakeSquare(6).Move(-4, -1, 2).Append(
      MakeSquare(6).Turn(ZEOMathVector(0, 1, 0), -std::numbers::pi / 2).Move(2, -1, 2));
  // The sheets meet along x = 2, z = 2. They part the cube into a corner of 2 * 4 * 2 = 16 and the
  // remaining 48.
  ZEOBody *cube = MakeBody(factory, MakeBox({0, 0, 0}, {4, 4, 4})), *sheets = MakeBody(factory, corner, Kind::Skin);
  // Two solids that touch, and make a step.
  ZEOBody* steps = MakeBody(factory, MakeBox({-1, -1, 2}, {2, 5, 5}).Append(MakeBox({2, -1, 1}, {5, 5, 5})));
  // The middle one of three rooms in a row comes last. Its end walls coincide with walls of the others.
  Triangles rooms = MakeBox({1, -1, -1}, {2, 5, 5});
  rooms.Append(MakeBox({3, -1, -1}, {5, 5, 5})).Append(MakeBox({2, -1, -1}, {3, 5, 5}));
  // In keep mode an uncut volume counts on both sides, so positive and negative may add up to more
  // than the whole. For the slabs, each side has half of the lower slab and the whole upper one, 8
  // + 16 = 24, while the whole is 32. Remove mode drops uncut volumes. The mode named after the
  // plane gives them a side instead: with a plane at 0.25, the lump at 5 joins the negative side,
  // 0.75 + 1 = 1.75.
  const struct {
    const char* name;
    ZEOBody *volume, *splitter;
    ZEODynSelectionMode mode;
    double positive, negative, whole;
    // Pieces on one side may fuse where both sides together keep them apart. The steps take 16 and
    // 24 from the cube, which make one volume of 40 on the positive side, but stay two cells
    // beside the remaining 24 if both sides are kept.
    int nbVolumes[3];  // on each side, and for both sides
  } cases[] = {
      {"flush with a void", MakeBody(factory, hollow), MakeWall(1), ZEODynKeepMode, 16, 40, 56, {1, 1, 2}},
      {"in a common wall", row.body, MakeWall(1), ZEODynKeepMode, 1, 2, 3, {1, 2, 3}},
      {"through one volume", row.body, MakeWall(0.5), ZEODynKeepMode, 0.5, 2.5, 3, {1, 3, 4}},
      {"a wall that ends inside", walled, box, ZEODynKeepMode, 36, 180, 216, {1, 1, 2}},
      {"beside a wall that ends inside", walled, MakeWall(5), ZEODynKeepMode, 180, 36, 216, {1, 1, 2}},
      {"one of two slabs of a volume", MakeBody(factory, slabs), low, ZEODynKeepMode, 24, 24, 32, {2, 2, 3}},
      {"one of two lumps", MakeBody(factory, apart), MakeWall(0.25), ZEODynKeepMode, 1.25, 1.75, 2, {2, 2, 3}},
      {"one of two lumps alone", MakeBody(factory, apart), MakeWall(0.25), ZEODynRemoveMode, 0.25, 0.75, 1, {1, 1, 2}},
      {"one of two that touch", MakeBody(factory, touching), MakeWall(0.25), ZEODynKeepMode, 0.25, 1.75, 2, {1, 2, 3}},
      {"sheets that touch", cube, sheets, ZEODynKeepMode, 48, 16, 64, {1, 1, 2}},
      {"solids that touch", cube, steps, ZEODynKeepMode, 40, 24, 64, {1, 1, 3}},
      {"skins that touch", cube, MakeBody(factory, rooms, Kind::Skin), ZEODynKeepMode, 48, 16, 64, {1, 1, 4}},
      {"one in skins that touch, and one beside them",
       MakeBody(factory, MakeBox({1.5, 0, 0}, {3.5, 1, 1}).Append(MakeBox({9, 0, 0}, {10, 1, 1}))),
       MakeBody(factory, rooms, Kind::Skin),
       ZEODynPositionVsPlaneMode,
       2,
       1,
       3,
       {1, 1, 4}},
      {"inside solids that touch",
       MakeBody(factory, MakeBox({1, 1, 3}, {3, 3, 4})),
       steps,
       ZEODynKeepMode,
       4,
       4,
       4,
       {1, 1, 1}},
      {"plane through", MakeBody(factory, apart), MakePlane(0.25), ZEODynPositionVsPlaneMode, 0.25, 1.75, 2, {1, 2, 3}},
      {"plane between", MakeBody(factory, apart), MakePlane(3), ZEODynPositionVsPlaneMode, 1, 1, 2, {1, 1, 2}},
      {"plane that touches", MakeBody(factory, apart), MakePlane(6), ZEODynPositionVsPlaneMode, 2, 0, 2, {2, 0, 2}},
      {"plane beside", MakeBody(factory, apart), MakePlane(9), ZEODynPositionVsPlaneMode, 2, 0, 2, {2, 0, 2}},
      {"plane beside, all stays", MakeBody(factory, apart), MakePlane(9), ZEODynKeepMode, 2, 2, 2, {2, 2, 2}},
  };
  for (const auto& test : cases) {
    const double volumes[] = {test.positive, test.negative};
    // The lookups below rely on the values of the sides: 0 for both, 1 for positive and 2 for
    // negative. So side - 1 finds the entry for a single side, and both sides use the last count
    // and the whole volume.
    for (const ZEODynSplitType side : {ZEOSplitPositiveSideOnly, ZEOSplitNegativeSideOnly, ZEOSplitBothSides}) {
      SCOPED_TRACE(testing::Message() << test.name << ", side " << side);
      const int nbObjects = factory->GetNbObjects(), nbVolumes = test.nbVolumes[side == 0 ? 2 : side - 1];
      ZEOBody* result = Split(test.volume, test.splitter, side, test.mode);
      EXPECT_FALSE(error);
      // If no volume is expected, there must be no body at all, rather than an empty one. A plane
      // at x = 6 only touches the second lump, so its negative side is such a case.
      ASSERT_EQ(result != nullptr, nbVolumes > 0);
      if (!result) continue;
      EXPECT_NEAR(GetVolume(result), side ? volumes[side - 1] : test.whole, 1e-9);
      EXPECT_EQ(result->GetCells(3).Size(), nbVolumes);
      ExpectOrigins(*journal, {test.volume, test.splitter}, *result);
      // An edge may have several images or none, but the journal must not lead to a cell that the
      // result lacks.
      for (const ZEOCell* edge : test.volume->GetCells(1)) {
        for (ZEOGeometry* image : journal->GetLasts(*edge))
          EXPECT_TRUE(result->IsHolding(static_cast<ZEOCell&>(*image)));
      }
      // The sources in the journal must outlive the run, since later rows of the table use the
      // same bodies again.
      for (const Item& item : GetItems()) {
        for (const ZEOGeometry* source : item.firsts) EXPECT_FALSE(source->IsRemoved());
      }
      // Once the result is gone, the count must be back where it was before the run, or the
      // operator has left temporary objects in the factory.
      factory->Remove(result);
      EXPECT_EQ(factory->GetNbObjects(), nbObjects);
    }
  }
}

// Such as -1, which is a valid side for shells.
TEST_F(SplitVolume, KeepsNothingOnAnUnknownSide) {
  // Such a side gives no result, but does not count as an error either.
  EXPECT_FALSE(Split(MakeBody(factory, MakeBox({0, 0, 0}, {4, 4, 4})), MakeWall(1), -1));
  EXPECT_FALSE(error);
}

TEST_F(SplitVolume, ShowsWhereTheSplitterEnds) {
  ZEOBody* cube = MakeBody(factory, MakeBox({0, 0, 0}, {4, 4, 4}));
  for (const bool isInside : {true, false}) {
    // At height 2 the wall spans 1 to 3 in z and ends within the cube. At height 4 it spans 3 to 5
    // and sticks out of the top. Neither divides the cube.
    ZEOBody* wall = MakeWall(1, 2, isInside ? 2 : 4);
    EXPECT_FALSE(Split(cube, wall, ZEOSplitPositiveSideOnly));
    ASSERT_TRUE(error);
    EXPECT_STREQ(error->GetMsgId().CStr(), "QDPolyInPolySolidSplitBadSplitter_ERR_9233");
    // The diagnosis lists one entry if the wall passes through the skin of the cube, and none if
    // it lies wholly inside.
    EXPECT_EQ(dynamic_cast<const ZEOTopOpInError&>(*error).GetDiagnosisList().Size(), isInside ? 0 : 1);
    // Keeping both sides needs no decision about sides, so the same wall is accepted and the whole
    // 4 * 4 * 4 remains.
    EXPECT_NEAR(GetVolume(Split(cube, wall, ZEOSplitBothSides)), 64, 1e-9);
  }
}

TEST_F(SplitVolume, CutsTheCellsThatAreGiven) {
  const Row row(factory);
  // Along the row, at half height.
  ZEOBody* flat = MakeBody(factory, MakeSquare(20).Move(-10, -10, 0.5), Kind::Skin);
  auto* oper = ZEOCreatePolySplitVolumeTopOper(factory.Get(), NewTopData(), row.body, flat, ZEOSplitBothSides);
  // The sheet would cut all three volumes of the row. With one of them listed, there are two
  // halves and two whole neighbours, so 4. The null entry must not disturb this.
  oper->SetListOfSpecCellsToDivide({row.volumes[1], nullptr});
  const ZEOBody* result = Run(oper);
  ASSERT_TRUE(result);
  EXPECT_EQ(result->GetCells(3).Size(), 4);
}

TEST_F(SplitVolume, KeepsThePieceWithASelectedFace) {
  const Triangles bar = MakeBox({0, 0, 0}, {4, 2, 2});
  for (ZEOBody* body : {MakeBody(factory, bar), MakeExactBody(factory, bar)}) {
    ZEOListPtrZEOCell none, selected;
    for (ZEOCell* face : body->GetCells(2)) {
      ZEOMathBox box;
      face->GetBoundingBox(box);
      // Only the end face at x = 0 passes, because the other faces reach x = 4.
      if (box.GetHigh().GetX() < 1) selected.Append(face);
    }
    auto* oper = ZEOCreatePolySplitVolumeTopOper(factory.Get(), NewTopData(), body, MakeWall(1), ZEOSplitBothSides);
    // Both sides are asked for, so the selection alone picks the piece. The second list names
    // cells to keep, and the piece below the wall has 1 * 2 * 2 = 4.
    oper->SetSelectedCells(none, selected);
    EXPECT_NEAR(GetVolume(Run(oper)), 4, 1e-9);
  }
}

// The neighbour of the cut volume stays whole, whichever side is kept.
TEST_F(SplitVolume, CutsOneOfTwoThatTouch) {
  ZEOBody* boards = MakeBody(factory, MakeBox({0, 0, 0}, {4, 2, 2}).Append(MakeBox({0, 0, 2}, {4, 2, 3})));
  ZEOBody* wall = MakeWall(1);
  for (const ZEODynSplitType side : {ZEOSplitPositiveSideOnly, ZEOSplitNegativeSideOnly}) {
    auto* oper = ZEOCreatePolySplitVolumeTopOper(factory.Get(), NewTopData(), boards, wall, side);
    // The lists of cells start at 1, so this is the lower board, of which 4 or 12 remain. The
    // upper one adds its 8 to either side, although the wall passes through it too.
    oper->SetListOfSpecCellsToDivide({boards->GetCells(3)[1]});
    EXPECT_NEAR(GetVolume(Run(oper)), 8 + (side == ZEOSplitPositiveSideOnly ? 4 : 12), 1e-9);
  }
}

// The wall lies in a joint that is narrower than the resolution, and begins at a corner of the upper box, so that only
// the lower box has a side. The other one lies on the other side.
TEST_F(SplitVolume, LosesNoNeighbourBehindANarrowJoint) {
  ZEOBody* boxes = MakeBody(factory, MakeBox({0, 0, 0}, {2, 2, 2}).Append(MakeBox({2.0001, 0, 0.5}, {4.0001, 2, 2.5})));
  ZEOBody* wall = MakeBody(
      factory, MakeSquare(3).Turn(ZEOMathVector(0, 1, 0), -std::numbers::pi / 2).Move(2.0001, 0, 0.5), Kind::Skin);
  double volume = 0;
  for (const ZEODynSplitType side : {ZEOSplitPositiveSideOnly, ZEOSplitNegativeSideOnly}) {
    // The sides are added up rather than checked one by one. Each box has a volume of 8, so a sum
    // of 16 shows that none was lost or kept twice.
    volume += GetVolume(Split(boxes, wall, side));
  }
  EXPECT_NEAR(volume, 16, 0.01);
  EXPECT_NEAR(GetVolume(Split(boxes, wall, ZEOSplitBothSides)), 16, 0.01);
}

// A row of three boxes cuts out pieces with common walls.
TEST_F(SplitVolume, KeepsWallsBetweenPiecesOnRequest) {
  const Row row(factory);
  ZEOBody* cube = MakeBody(factory, MakeBox({0.5, 0.5, 0.5}, {5, 5, 5}));
  for (const bool isSimplified : {true, false}) {
    SCOPED_TRACE(isSimplified);
    auto* oper = ZEOCreatePolySplitVolumeTopOper(factory.Get(), NewTopData(), cube, row.body, ZEOSplitPositiveSideOnly);
    // The row covers x from 0.5 to 3 in the cube, with walls at 1 and 2. Simplification removes
    // these walls and leaves one cell. Without it there are three, with the same volume of 2.5 *
    // 0.5 * 0.5.
    if (!isSimplified) oper->DisableSimplifMode();
    ZEOBody* result = Run(oper);
    ASSERT_TRUE(result);
    EXPECT_NEAR(GetVolume(result), 2.5 * 0.5 * 0.5, 1e-9);
    EXPECT_EQ(result->GetCells(3).Size(), isSimplified ? 1 : 3);
  }
}

// A wall divides the lower cube, and ends at the upper one, most of which stands on one piece.
TEST_F(SplitVolume, LeavesACubeWithThePieceUnderIt) {
  for (const int tile : {0, 1}) {
    Triangles upper = MakeTiledCube(4, 4, tile).Move(3, 3, 3);
    // Shifts the groups of the upper cube, so that they do not coincide with those of the lower
    // one when both are in one body.
    for (int& group : upper.groups) group += 1000;
    ZEOBody* cubes = MakeBody(factory, MakeTiledCube(4, 4, tile).Move(2, 2, -1).Append(upper));
    for (const bool isUpperThere : {true, false}) {
      const ZEODynSplitType side = isUpperThere ? ZEOSplitNegativeSideOnly : ZEOSplitPositiveSideOnly;
      // The wall stops at z = 1, where the upper cube begins, and halves the lower cube at x = 2
      // into 32 and 32. The upper cube covers x from 1 to 4 of the lower one, so two thirds of the
      // contact lie beyond the wall. Its 64 therefore go to the negative side, 32 + 64 = 96.
      EXPECT_NEAR(GetVolume(Split(cubes, MakeWall(2, 8, -3), side)), isUpperThere ? 96 : 32, 1e-6) << tile;
    }
  }
}

// A plane passes through one of two boxes, or between them. On request, the journal reports a plane that cut nothing as
// deleted.
TEST_F(SplitVolume, TellsWhatWasCut) {
  ZEOBody* boxes = MakeBody(factory, MakeBox({0, 0, 0}, {1, 1, 1}).Append(MakeBox({5, 0, 0}, {6, 1, 1})));
  for (const bool isThrough : {true, false}) {
    for (const bool isFollowed : {false, true}) {
      SCOPED_TRACE(testing::Message() << isThrough << ", " << isFollowed);
      ZEOBody* plane = MakePlane(isThrough ? 0.25 : 3);
      auto* oper = ZEOCreatePolySplitVolumeTopOper(factory.Get(), NewTopData(), boxes, plane, ZEOSplitPositiveSideOnly);
      if (isFollowed) oper->EnableCopyModeForCutting();
      oper->DisableOperandsPersistency();
      const ZEOBody* result = Run(oper, [&] {
        ZEOListPtrZEOCell untouched;
        oper->GetUnknownPositionCells(untouched);
        EXPECT_EQ(oper->GetCutVolumeDiagnosis(), isThrough);
        // A box that was not cut is reported with all its cells: 8 vertices, 12 edges, 6 faces and
        // the volume. That is 27 for a plane through the first box, and 54 for one between them.
        EXPECT_EQ(untouched.Size(), (isThrough ? 1 : 2) * (8 + 12 + 6 + 1));
      });
      ASSERT_TRUE(result);
      ZEOCell* face = plane->GetCells(2)[1];
      const ZEOListPtrZEOGeometry images = journal->GetLasts(*face, ZEOKVXJournal::OrItself);
      EXPECT_EQ(journal->IsDeleted(face), isFollowed && !isThrough);
      // A plane that cut has one image, the face it left in the result. The size is checked first
      // because a deleted plane may have no image to look at.
      EXPECT_EQ(images.Size() == 1 && result->IsHolding(static_cast<ZEOCell&>(*images[1])), isThrough);
    }
  }
}

}  // namespace
