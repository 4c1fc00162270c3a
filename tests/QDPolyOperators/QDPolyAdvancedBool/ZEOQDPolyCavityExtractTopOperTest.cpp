/*
 * Checks the operator that finds the enclosed spaces between bodies, using small scenes whose
 * volumes can be worked out by hand. A test builds its bodies, passes them to Create, sets options
 * on the operator and gives it to Run; the operator's further outputs are read in the callback
 * that Run takes. Most tests walk through a table of scenes and compare sorted volumes, and
 * several also compare the number of objects in the factory before and after. The later tests
 * force internal variables and look for words in the trace. The library's lists are indexed from
 * 1, vectors and arrays from 0.
 */
#include "public/ZEOQDPolyCavityExtractTopOper.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <numbers>
#include <string_view>

#include "QDPolyBodyServices/ZEOQDPolyExpertToolKit.h"
#include "ZEOGeometricObjects/ZEOGeoPolySurface.h"
#include "ZEOGeometricObjects/ZEOSurface.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "framework/ZEOQDPolyVariables.h"
#include "public/ZEOConverterToPolyhedralBody.h"
#include "public/ZEOQDPolyBodyBooleanTopOper.h"
#include "public/ZEOQDPolyMassProperties3DGeoOper.h"
#include "support/ExactBodies.h"
#include "support/Forced.h"
#include "support/InnerCells.h"
#include "support/OperatorTest.h"
#include "support/Traces.h"

namespace {

using namespace support;
using testing::DoubleNear;
using testing::Pointwise;

// Builds the scenes and measures the results. The bodies that the helpers make stay in the
// factory, so a test that compares numbers of objects takes its first count after its inputs are
// made, and removes the result before the second count.
class CavityExtract : public OperatorTest {
 protected:
  ZEOBody* MakeBlock(const ZEOMathPoint& low, const ZEOMathPoint& high) {
    return MakeBody(factory, MakeBox(low, high));
  }
  // Makes touching plates around a room of 10 x 10 x 10. The first one is its lid.
  ZEOListPtrZEOBody MakeRoom() {
    // The outside measures 12 x 12 x 12 = 1728, so the plates hold 728, of which the lid and the
    // floor have 144 each. Tests rely on the order: lid, floor, then the walls at low x, high x,
    // low y and high y. The last two are only 10 long because they fit between the other walls, so
    // that the plates touch without overlapping.
    return {MakeBlock({-1, -1, 10}, {11, 11, 11}), MakeBlock({-1, -1, -1}, {11, 11, 0}),
            MakeBlock({-1, -1, 0}, {0, 11, 10}),   MakeBlock({10, -1, 0}, {11, 11, 10}),
            MakeBlock({0, -1, 0}, {10, 0, 10}),    MakeBlock({0, 10, 0}, {10, 11, 10})};
  }
  // The added parts come before the plates and shift their numbers: after one part the lid is 2
  // and the floor 3, after two parts they are 3 and 4. Tests that replace a plate or keep its
  // volume count on this.
  ZEOListPtrZEOBody MakeRoomWith(ZEOListPtrZEOBody parts) {
    parts.Append(MakeRoom());
    return parts;
  }
  // Makes the room with another lid.
  ZEOListPtrZEOBody MakeRoomUnder(ZEOBody* lid) {
    // The lid is element 1 of the room. The body that is replaced stays in the factory, but is no
    // longer among the inputs.
    ZEOListPtrZEOBody room = MakeRoom();
    room[1] = lid;
    return room;
  }
  // Makes a body of each set of triangles and runs the Boolean operator directly, not through Run.
  // A failure is recorded by an expectation that doesn't end the test, so a caller can go on with
  // a null result.
  ZEOBody* Combine(ZEODynBooleanType type, const Triangles& first, const Triangles& second) {
    const std::unique_ptr<ZEOQDPolyTopOperator> oper(
        ZEOCreatePolyBooleanTopOper(factory.Get(), nullptr, type, MakeBody(factory, first), MakeBody(factory, second)));
    ZEOBody* result = nullptr;
    ZEORef<ZEOError> failure;
    EXPECT_EQ(oper->RunAndGetResult(result, failure.Out()), S_OK);
    return result;
  }
  // The operator comes back as a plain pointer, which the tests hand on to Run. What they want
  // from the operator itself they fetch in the callback of Run, not after it.
  ZEOQDPolyCavityExtractTopOper* Create(const ZEOListPtrZEOBody& bodies) {
    return ZEOCreatePolyCavityExtractTopOper(factory.Get(), NewTopData(), bodies);
  }

  // The mass properties work on a body, so the volume is put into one of its own for the
  // measurement. That body has to go again: tests call this between two counts of the factory's
  // objects, and a body left behind would make them differ. The operator is a temporary, so it is
  // gone before the body is removed.
  double GetVolumeOf(ZEOCell* volume) {
    ZEOBody* alone = kit.CreateBodyFromListOfCells({volume});
    const double size = std::unique_ptr<ZEOQDPolyMassProperties3DGeoOper>(
                            ZEOCreatePolyMassProperties3DGeoOper(factory.Get(), nullptr, alone))
                            ->GetVolume();
    factory->Remove(alone);
    return size;
  }
  // Returns the volumes in ascending order.
  std::vector<double> GetVolumes(const ZEOBody& body) {
    std::vector<double> volumes;
    for (ZEOCell* volume : body.GetCells(3)) volumes.push_back(GetVolumeOf(volume));
    // Pointwise compares element by element, and the order of the volumes in a body isn't what is
    // tested. Expected lists must therefore be written in ascending order too, or sorted before
    // the comparison.
    std::ranges::sort(volumes);
    return volumes;
  }

  // Checks the sources that the operator returns, and those in the journal.
  void CheckSources(ZEOQDPolyCavityExtractTopOper& oper, const ZEOListPtrZEOBody& bodies) {
    // Without a result there are no faces to trace. The tests that call this switch on
    // EnableCellTracker before they run the operator, since the sources are asked of the operator
    // as well as of the journal.
    if (!oper.GetResult()) return;
    ZEOListPtrZEOFace additional;
    oper.GetOutputListOfAdditionalFaces(additional, nullptr);
    for (ZEOCell* face : oper.GetResult()->GetCells(2)) {
      ZEOListPtrZEOCell sources;
      oper.RetrieveSourceCellsFromImageCell(face, sources);
      const ZEOListPtrZEOGeometry reported = journal->GetFirsts(*face, ZEOKVXJournal::OrItself);
      // Locate gives a position that starts at 1, and 0 for what isn't in the list. A face that
      // closes an opening or gap may lack a source; any other face needs one from the operator and
      // one from the journal.
      const bool isNew = additional.Locate(static_cast<ZEOFace*>(face)) != 0;
      EXPECT_TRUE(isNew || (sources.Size() > 0 && reported.Size() > 0));
      for (ZEOCell* source : sources) {
        // A source has to be a cell of a body that the test passed in. A cell of some intermediate
        // body would fail here, even if it had the right shape.
        EXPECT_TRUE(std::ranges::any_of(bodies, [&](ZEOBody* body) { return body->IsHolding(*source); }));
        EXPECT_TRUE(reported.Locate(source));
      }
    }
  }

  ZEOQDPolyExpertToolKit kit{*ZEOGeoPolyFactory::GetPolyFactory(factory.Get()), nullptr};
};

}  // namespace

TEST_F(CavityExtract, RoomBetweenParts) {
  const struct {
    const char* name;
    ZEOListPtrZEOBody bodies;
    std::vector<double> volumes;
  } cases[] = {
      {"empty", MakeRoom(), {1000}},
      {"parts on each other and a pillar",
       MakeRoomWith(
           {MakeBlock({1, 1, 0}, {4, 4, 3}), MakeBlock({1, 1, 3}, {4, 4, 5}), MakeBlock({7, 7, 0}, {8, 8, 10})}),
       {1000 - 27 - 18 - 10}},
      {"two rooms", MakeRoomWith({MakeBlock({4, 0, 0}, {5, 10, 10})}), {400, 500}},
      {"overlapping parts",
       MakeRoomWith({MakeBlock({1, 1, -0.5}, {3, 3, 2}), MakeBlock({2, 1, -0.5}, {5, 3, 2})}),
       {1000 - 16}},
      {"foil", MakeRoomWith({MakeBlock({1, 1, 5}, {3, 3, 5.005})}), {1000}},
      {"hollow part", {MakeBody(factory, MakeCube(4).Append(MakeCube(2)))}, {8}},
      {"closed skin", {MakeBody(factory, MakeCube(3), Kind::Skin)}, {27}},
      {"closed skin with a patch on it that faces the other way",
       {MakeBody(factory, MakeCube(3), Kind::Skin),
        MakeBody(factory, MakeSquare(1).Move(0, 0, 1.5).Invert(), Kind::Skin)},
       {27}},
      {"lid that is a skin", MakeRoomUnder(MakeBody(factory, MakeSquare(14).Move(-2, -2, 10), Kind::Skin)), {1000}},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    // The inputs of all cases exist by now, so this count includes them. Once the result is
    // removed the number must be the same again, which shows that the run leaves nothing else
    // behind.
    const int nbObjects = factory->GetNbObjects();
    ZEOBody* result = Run(Create(test.bodies));
    ASSERT_TRUE(result);
    EXPECT_TRUE(kit.IsZEOBodyReady(*result));
    EXPECT_THAT(GetVolumes(*result), Pointwise(DoubleNear(1e-6), test.volumes));
    // The faces of the body must be as many as those of its volumes added up. This fails if two
    // volumes share a face, or if a face belongs to no volume. The two rooms on either side of a
    // partition thus have separate faces.
    EXPECT_EQ(result->GetCells(2).Size(), [&] {
      int count = 0;
      for (const ZEOCell* volume : result->GetCells(3)) count += volume->GetCells(2).Size();
      return count;
    }());
    // The journal leads back from the result to the inputs.
    for (const ZEOCell* face : result->GetCells(2)) {
      const ZEOListPtrZEOGeometry sources = journal->GetFirsts(*face, ZEOKVXJournal::OrItself);
      EXPECT_GT(sources.Size(), 0);
    }
    factory->Remove(result);
    EXPECT_EQ(factory->GetNbObjects(), nbObjects);
  }
}

TEST_F(CavityExtract, ContainerVolumesStandBesideCavitiesOrAlone) {
  // The block passes through the floor, which has the higher priority there. The foil is too thin to be matter.
  ZEOListPtrZEOBody bodies = MakeRoomWith({MakeBlock({1, 1, -0.5}, {3, 3, 2}), MakeBlock({5, 5, 5}, {7, 7, 5.005})});
  // The block is body 1, the foil 2, the lid 3 and the floor 4, because added parts come first.
  // The floor holds 12 x 12 x 1 = 144. The block holds 2 x 2 x 2.5 = 10, of which 2 x 2 x 0.5 = 2
  // lie in the floor.
  const auto volumeOf = [&](int body) { return static_cast<ZEOVolume*>(bodies[body]->GetCells(3)[1]); };
  const ZEOListPtrZEOVolume volumes = {volumeOf(1), volumeOf(4)};
  for (const bool alone : {false, true}) {
    SCOPED_TRACE(alone);
    ZEOQDPolyCavityExtractTopOper* oper = Create(bodies);
    // The numbers are priorities in the order of the volumes, and the smaller number wins: the
    // floor with 1 keeps its 144, while the block with 2 loses the shared part, shrinks to 8 and
    // is reported as trimmed.
    oper->SetContainerVolumesToKeep(volumes, {2, 1}, alone);
    oper->SetVolumeJournalMode(1);
    ZEOBody* result = Run(oper, [&] {
      for (int rank = 1; rank <= 2; ++rank) {
        ZEOListPtrZEOVolume images;
        ZEOListValZEOBoolean gapFilled;
        unsigned char trimmed = 0;
        EXPECT_EQ(oper->GetImagesOfContainerVolumeToKeep(volumes[rank], images, gapFilled, trimmed), S_OK);
        ASSERT_EQ(images.Size(), 1);
        EXPECT_NEAR(GetVolumeOf(images[1]), rank == 1 ? 8 : 144, 1e-6);
        EXPECT_EQ(trimmed, rank == 1);
        const ZEOListPtrZEOGeometry last = journal->GetLasts(*volumes[rank], ZEOKVXJournal::OrItself);
        EXPECT_TRUE(last.Locate(images[1]));
      }
      ZEOListPtrZEOVolume none;
      ZEOListValZEOBoolean flags;
      unsigned char trimmed = 0;
      // Body 5 is a wall that was never asked to be kept, so the query for its images has to fail
      // instead of returning an empty success.
      EXPECT_EQ(oper->GetImagesOfContainerVolumeToKeep(volumeOf(5), none, flags, trimmed), E_FAIL);
    });
    ASSERT_TRUE(result);
    // The cavity is 1000 - 8 = 992, since the block stands in the room with 8 and the foil takes
    // nothing. With alone set, only the kept containers remain in the result.
    const std::vector<double> expected = alone ? std::vector<double>{8, 144} : std::vector<double>{8, 144, 992};
    EXPECT_THAT(GetVolumes(*result), Pointwise(DoubleNear(1e-6), expected));
  }
}

TEST_F(CavityExtract, ExteriorWrapIsAllThatIsEnclosed) {
  ZEOQDPolyCavityExtractTopOper* oper = Create(MakeRoom());
  // The wrap counts the plates as well as the room, so the volume is that of the outer box.
  oper->SetExteriorWrap(1);
  ZEOBody* result = Run(oper);
  ASSERT_TRUE(result);
  EXPECT_THAT(GetVolumes(*result), Pointwise(DoubleNear(1e-6), std::vector<double>{12 * 12 * 12}));
}

TEST_F(CavityExtract, ExactBodiesAreTheSourcesOfTheCavity) {
  ZEOListPtrZEOBody bodies = MakeRoom();
  // Only the lid is an exact body; the other plates are polyhedral. The cells of the cavity must
  // lead back to cells of this very body, and not to those of a polyhedral copy made of it on the
  // way.
  bodies[1] = MakeExactBody(factory, MakeBox({-1, -1, 10}, {11, 11, 11}));
  ZEOQDPolyCavityExtractTopOper* oper = Create(bodies);
  oper->EnableCellTracker();
  ZEOBody* result = nullptr;
  Run(oper, [&] {
    result = oper->GetResult();
    ASSERT_TRUE(result);
    // The check on each source would also pass if the lid never appeared among them. This flag
    // makes sure that at least one vertex, edge or face of the cavity comes from the exact body.
    bool comesFromLid = false;
    for (const int dimension : {0, 1, 2}) {
      for (ZEOCell* cell : result->GetCells(dimension)) {
        ZEOListPtrZEOCell sources;
        EXPECT_EQ(oper->RetrieveSourceCellsFromImageCell(cell, sources), S_OK);
        for (const ZEOCell* source : sources) {
          EXPECT_TRUE(std::ranges::any_of(bodies, [&](ZEOBody* body) { return body->IsHolding(*source); }));
          comesFromLid |= bodies[1]->IsHolding(*source);
        }
      }
    }
    EXPECT_TRUE(comesFromLid);
  });
  ASSERT_TRUE(result);
  EXPECT_THAT(GetVolumes(*result), Pointwise(DoubleNear(1e-6), std::vector<double>{1000}));
}

TEST_F(CavityExtract, FacesOfInputsKeepWhatLiesInThem) {
  const Triangles room = MakeSphere(2, 12, 16);
  // A ball with a radius of 4 around a hollow with a radius of 2. The expected volume is that of
  // the triangles of the hollow, not of a true ball, which is why so small a tolerance works.
  ZEOBody* hollow = MakeBody(factory, MakeSphere(4, 12, 16).Append(room));
  ZEOFace& face = *ZEOKVXCast<ZEOFace>(hollow->GetCells(2)[2]);
  const ZEOPolyMeshView view = face.GetPolySurface()->GetMesh()->GetView();
  const std::array<int, 3> corners = view.GetVertices(view.GetTriangleId(0));
  // The slit runs along one side of a triangle of the face, so its ends are vertices that the mesh
  // already has. The run mustn't clean it away: the result holds the input's own face, not a copy
  // of it, and afterwards the input still holds the slit.
  const ZEOEdge* slit = AddSlit(factory, face, {corners[0], corners[1]});
  const ZEOBody* result = Run(Create({hollow}));
  ASSERT_TRUE(result);
  EXPECT_THAT(GetVolumes(*result), Pointwise(DoubleNear(1e-9), std::vector<double>{room.GetVolume()}));
  EXPECT_TRUE(result->IsHolding(face));
  EXPECT_TRUE(hollow->IsHolding(*slit));
}

TEST_F(CavityExtract, SheetsThatTouchLeaveNoEdges) {
  Triangles sheet = MakeSquare(2);
  // The sheet now covers x from 1 to 3 and y from 4 to 6 at z = 2, so one of its sides lies in the
  // middle of the box's wall at y = 4.
  sheet.Move(1, 4, 2);
  ZEOBody* beside =
      Run(ZEOCreateConverterToPolyhedralBody(factory.Get(), nullptr, MakeExactBody(factory, sheet, Kind::Skin)));
  const ZEOBody* result = Run(Create({MakeBody(factory, MakeBox({0, 0, 0}, {4, 4, 4}), Kind::Skin), beside}));
  ASSERT_TRUE(result);
  // A plain box has 12 edges. One more would mean that the line where the sheet touches the wall
  // has been left in the cavity's face.
  EXPECT_EQ(result->GetCells(1).Size(), 12);
}

// Scenes that enclose nothing. The run must give no result, set an error, and report all faces of
// the inputs as unused lids: 5 x 6 = 30 for the five plates, 6 for a block, 1 for a sheet and 0
// for a wire. An infinite plane is refused with an error of its own.
TEST_F(CavityExtract, OpenRoomIsNoCavity) {
  ZEOListPtrZEOBody open = MakeRoom();
  open.RemoveAt(1);
  const struct {
    ZEOListPtrZEOBody bodies;
    int nbFaces;
    const char* error = "TopOpInCavityExtract_ERR_7418";
  } cases[] = {{open, 5 * 6},
               {{MakeBlock({0, 0, 0}, {1, 1, 1})}, 6},
               {{MakeBody(factory, MakeSquare(2), Kind::Skin)}, 1},
               {{MakeWire(factory, {{0, 0, 0}, {1, 0, 0}})}, 0},
               {{MakeInfinitePlane(ZEOMathPlane({0, 0, 0}, ZEOMathK))}, 0, "QDPolyInOutOfRange_Input_ERR_9248"}};
  for (const auto& test : cases) {
    ZEOQDPolyCavityExtractTopOper* oper = Create(test.bodies);
    EXPECT_FALSE(Run(oper, [&] {
      ZEOListPtrZEOFace lids;
      EXPECT_EQ(oper->GetOutputListOfUnusedLids(lids, nullptr, nullptr), test.nbFaces);
    }));
    // The lines below read the error, so the test has to stop here if there is none.
    ASSERT_TRUE(error);
    EXPECT_EQ(error->GetMsgId(), test.error);
    EXPECT_TRUE(error->GetNLSAdviceParams().IsEmpty());
  }
  EXPECT_FALSE(ZEOCreatePolyCavityExtractTopOper(factory.Get(), nullptr, {}));

  ZEOQDPolyCavityExtractTopOper* tooSmall = Create(open);
  // The first cases set no size and get no advice. With an opening size that doesn't suffice, the
  // advice names the size that was tried.
  tooSmall->SetOpeningSize(0.1);
  EXPECT_FALSE(Run(tooSmall));
  EXPECT_THAT(error->GetNLSAdviceParams().CStr(), testing::EndsWith("above 0.1."));
}

// Each scene leaks through a hole, slot, door or slit, and the test states the volume that must
// come out once leaks up to the given size are closed. Many helpers turn, tile or round the same
// shapes, so that the operator can't rely on faces that are parallel to the axes, on large
// triangles or on exact coordinates.
TEST_F(CavityExtract, OpeningsAndGapsUpToASizeAreClosed) {
  // The number low is the height of the lid's underside: 10 rests on the walls, and 10.5 leaves a
  // slit of 0.5 all around. The number hole is a diameter, and 0 means none. The cylinder reaches
  // from z = -20 to 20, so it passes right through the lid wherever that lies.
  const auto makeRoom = [&](double low, double hole) {  // with a round hole in the lid
    const Triangles plate = MakeBox({-1, -1, low}, {11, 11, low + 1});
    return MakeRoomUnder(hole > 0 ? Combine(ZEOBoolRemoval, plate, MakeCylinder(hole / 2, 40, 48).Move(5, 5, -20))
                                  : MakeBody(factory, plate));
  };
  // The space between the sheets is 12.4 x 18.4 x 6.4. Neighbours miss each other by 0.17 one way
  // and 0.2 the other, so they are about 0.26 apart, less than the gap of 0.44 in the table. The
  // turn sets all of it oblique to the axes.
  ZEOListPtrZEOBody plates;  // of sheet metal, with slits between them
  for (const Triangles& plate :
       {MakeBox({-0.03, -0.03, 6.2}, {12.03, 18.03, 6.23}), MakeBox({-0.03, -0.03, -0.23}, {12.03, 18.03, -0.2}),
        MakeBox({-0.23, -0.03, 0}, {-0.2, 18.03, 6}), MakeBox({12.2, -0.03, 0}, {12.23, 18.03, 6}),
        MakeBox({0, -0.23, 0}, {12, -0.2, 6}), MakeBox({0, 18.2, 0}, {12, 18.23, 6})}) {
    plates.Append(MakeBody(factory, Triangles(plate).Turn({1, 1, 1}, 0.5)));
  }
  ZEOListPtrZEOBody apart = makeRoom(10.5, 0);  // and a wall a little apart from the others
  apart[3] = MakeBlock({-1.03, -1, 0}, {-0.03, 11, 10});
  const auto makeLooseRoom = [&](const std::array<double, 6>& gap) {  // each plate of the room moved outwards
    // The directions stand in the order of the plates in MakeRoom, and so do the gaps. The size of
    // the growing list serves as the index of the plate in hand, which is right only as long as it
    // is read before the plate is appended. For {0.6, 0.4, 0.5, 0, 0.5, 0.5} the room becomes 10.5
    // x 11 x 11.
    const ZEOMathVector outwards[] = {{0, 0, 1}, {0, 0, -1}, {-1, 0, 0}, {1, 0, 0}, {0, -1, 0}, {0, 1, 0}};
    ZEOListPtrZEOBody room;
    for (const ZEOBody* plate : MakeRoom()) {
      const ZEOMathVector way = gap[room.Size()] * outwards[room.Size()];
      room.Append(MakeBody(factory, GetTriangles(*plate).Move(way.GetX(), way.GetY(), way.GetZ())));
    }
    return room;
  };
  const auto cutIntoTiles = [&](const ZEOListPtrZEOBody& blocks) {
    ZEOListPtrZEOBody tiled;
    for (const ZEOBody* block : blocks) {
      ZEOMathBox box;
      block->GetBoundingBox(box);
      // Points of the tiled cube run from -0.5 to 0.5. Adding 0.5 and scaling by the size of the
      // block's bounding box gives the same block with many faces. That works only for blocks
      // parallel to the axes, which fill their bounding boxes.
      Triangles tiles = MakeTiledCube(1, 3, 1);
      for (ZEOMathPoint& point : tiles.points) {
        for (int axis = 0; axis < 3; ++axis) {
          point.SetCoord(axis, box.GetLow().GetCoord(axis) + (point.GetCoord(axis) + 0.5) * box.GetSize(axis));
        }
      }
      tiled.Append(MakeBody(factory, tiles));
    }
    return tiled;
  };
  const auto makeLooseRoomWith = [&](const std::array<double, 6>& gap, ZEOBody* part) {
    ZEOListPtrZEOBody room = makeLooseRoom(gap);
    room.Append(part);
    return room;
  };
  const auto makeRoomWithPin = [&](const Triangles& pin) {  // in a hole with 48 sides
    ZEOListPtrZEOBody room = makeRoom(10, 3);
    room.Append(MakeBody(factory, pin));
    return room;
  };
  // From z = 8 to 14, so 2 of its 6 units are inside the room and a third of its volume is
  // subtracted from 1000. It leaves a ring 0.3 wide in the hole, whose radius is 1.5. The bar
  // below has the same heights.
  const Triangles pin = MakeCylinder(1.2, 6, 48).Move(5, 5, 8);
  std::vector<ZEOMathPoint> octagon;
  for (int i = 0; i < 8; ++i) {
    const double angle = 0.1 + i * std::numbers::pi / 4;
    octagon.emplace_back(5 + std::cos(angle), 5 + std::sin(angle), 0);
  }
  const Triangles bar = MakePrism(octagon, 6).Move(0, 0, 8);
  const auto makeGroovedRoom = [&](double gap, double depth) {  // with a block above the floor
    ZEOListPtrZEOBody room = MakeRoomWith({MakeBlock({1, 1, gap}, {9, 9, 5})});
    // The floor is element 3 because the block comes first. The groove is 1 wide and runs under
    // the whole block. The gap below the block is closed, so the block counts down to z = 0 with 8
    // x 8 x 5. Of the groove, only the two ends of length 1 beyond the block stay in the cavity:
    // for a depth of 0.2 they add 0.2 x 2.
    room[3] = Combine(ZEOBoolRemoval, MakeBox({-1, -1, -1}, {11, 11, 0}), MakeBox({3, -2, -depth}, {4, 12, 1}));
    return room;
  };
  const auto makeUpright = [&](const std::vector<ZEOMathPoint>& outline, double from, double to) {
    // The prism rises along z, and the quarter turn about x maps (x, y, z) to (x, -z, y). So the
    // outline's y becomes the height, and the depth runs from -(to - from) to 0 until the move
    // brings it to the range from "from" to "to".
    return MakeBody(factory, MakePrism(outline, to - from).Turn(ZEOMathI, std::numbers::pi / 2).Move(0, to, 0));
  };
  ZEOListPtrZEOBody folded =  // a floor with a flat ridge, oblique to the block above it
      MakeRoomWith({MakeBody(factory, MakeBox({-2, -2, 0.1}, {2, 2, 5}).Turn(ZEOMathK, 0.4).Move(5, 5, 0))});
  // The floor falls from z = 0 at x = 5 to -0.3 at x = -1 and 11, that is 0.05 per unit. Inside
  // the room the valleys hold 0.05 x 25 x 10 = 12.5, which the table adds; the 0.8 it takes off is
  // the part of them under the block.
  folded[3] = makeUpright({{-1, -1, 0}, {11, -1, 0}, {11, -0.3, 0}, {5, 0, 0}, {-1, -0.3, 0}}, -1, 11);
  const auto makeHills = [&](int nbTiles, int tile, const std::function<double(double, double)>& getHeight) {
    Triangles hills = MakeTiledCube(1, nbTiles, tile);
    for (ZEOMathPoint& point : hills.points) {
      const double x = 12 * point.GetX() + 5, y = 12 * point.GetY() + 5;
      // Turns the tiled cube into a floor from -1 to 11. Only points at the top, with z above
      // 0.49, get the height of the function; the others move down by 1 and end at -0.51 or lower.
      // A height must stay above that, or the floor would turn inside out. The heights used here
      // lie between -0.4 and 0.
      point = {x, y, point.GetZ() > 0.49 ? getHeight(x, y) : point.GetZ() - 1};
    }
    return MakeBody(factory, hills);
  };
  ZEOListPtrZEOBody hilly = MakeRoomWith({MakeBlock({3.3, 3.4, 0.1}, {7.3, 7.4, 5})});
  hilly[3] = makeHills(12, 1, [](double x, double y) { return -0.05 * (1 + std::sin(x) * std::cos(y)); });
  ZEOListPtrZEOBody gentle = MakeRoomWith({MakeBlock({2.9, 3.2, 0.1}, {6.9, 7.2, 5})});
  gentle[3] = makeHills(16, 0, [](double x, double y) { return -0.05 * (1 + std::sin(0.5 * x) * std::cos(0.4 * y)); });
  // The block hangs 0.4 above z = 0 and the floor dips to about -0.4, so the distance varies
  // between about 0.4 and 0.8. With a gap of 0.6 the ridges are closed off, while the middles of
  // the valleys remain open.
  ZEOListPtrZEOBody deep = MakeRoomWith({MakeBlock({3.9, 3.6, 0.4}, {7.9, 7.6, 5})});
  deep[3] = makeHills(30, 0, [](double x, double y) {  // the middle of a valley is wide enough for a cavity
    return -0.2 * (1 + std::sin(0.6 * x + 3.5) * std::cos(0.8 * y));
  });
  ZEOListPtrZEOBody slotted;
  for (const ZEOBody* plate : MakeRoomUnder(Combine(ZEOBoolRemoval, MakeBox({-1, -1, 10}, {11, 11, 10.5}),
                                                    MakeBox({0.5, 1.5, -20}, {0.75, 4.75, 20})))) {
    slotted.Append(MakeBody(factory, GetTriangles(*plate).Turn({1, 2, 3}, 0.7)));
  }
  ZEOListPtrZEOBody filled =
      MakeRoomUnder(Combine(ZEOBoolRemoval, MakeBox({-1, -1, 10.5}, {11, 11, 11.5}), MakeBox({4, 4, 9}, {6, 6, 13})));
  filled.Append(MakeBlock({1, 6, 0}, {4, 8, 9}));
  ZEOListPtrZEOBody filledAndTurned;
  for (const ZEOBody* part : filled) {
    filledAndTurned.Append(MakeBody(factory, GetTriangles(*part).Turn(ZEOMathK, std::numbers::pi / 4)));
  }
  const Triangles bore = MakeCylinder(0.5, 9, 12).Move(5, 5, 5);
  // Bores through a lid and a pipe on top of it, each 1 high. The bore has 12 sides and an area of
  // 0.75, hence the 0.75 x 2 in the table. Rounding comes after the turn, because only then do the
  // coordinates have decimals to lose; faces that touched in one plane are then slightly off it.
  const auto makeRoomWithPipe = [&](double radius, double angle, double stepsPerUnit) {  // turned, and rounded
    ZEOListPtrZEOBody parts = MakeRoomUnder(Combine(ZEOBoolRemoval, MakeBox({-1, -1, 10}, {11, 11, 11}), bore));
    parts.Append(Combine(ZEOBoolRemoval, MakeCylinder(radius, 1, 12).Move(5, 5, 11), bore));
    ZEOListPtrZEOBody turned;
    for (const ZEOBody* part : parts) {
      Triangles rounded = GetTriangles(*part).Turn({1, 2, 3}, angle);
      for (ZEOMathPoint& point : rounded.points) {
        for (int axis = 0; axis < 3; ++axis)
          point.SetCoord(axis, std::round(stepsPerUnit * point.GetCoord(axis)) / stepsPerUnit);
      }
      turned.Append(MakeBody(factory, rounded));
    }
    return turned;
  };
  ZEOListPtrZEOBody ofBlocks =  // on a wider floor
      MakeRoomWith({MakeBlock({0, -1, 0}, {3.5, 0, 10}), MakeBlock({3.5, -1, 1.5}, {10, 0, 10})});
  // Two blocks precede the room, so 4 is the floor and 7 the wall at low y. That wall is now made
  // of three blocks that leave a door from x = 3.5 to 6.4 with a height of 1.5, and nothing in the
  // scene has an edge that ends exactly at every corner of it.
  ofBlocks[4] = MakeBlock({-4, -4, -1}, {14, 14, 0});
  ofBlocks[7] = MakeBlock({6.4, -1, 0}, {10, 0, 1.5});
  ZEOBody* tube = Combine(ZEOBoolRemoval, MakeCylinder(1.5, 10, 60), MakeCylinder(1.2, 12, 90).Move(0, 0, -1));
  Triangles open = MakeBox({0, 0, 0}, {10, 10, 10});
  // Drops the last two triangles of the box, which are its side at x = 10. The sheets in the two
  // scenes that use it stand beyond that side, at 10.4 and 10.3.
  open.corners.resize(10);
  const Triangles sheet = MakeSquare(14).Turn(ZEOMathJ, std::numbers::pi / 2).Move(10.4, -2, 12);
  const ZEOListPtrZEOBody sheets = {MakeBody(factory, open, Kind::Skin), MakeBody(factory, sheet, Kind::Skin)};
  ZEOListPtrZEOBody ribbed = makeRoom(10, 3);
  ribbed.Append(MakeBlock({6.8, 0, 11}, {8, 10, 13}));
  const ZEOListPtrZEOBody tiledLid =
      MakeRoomUnder(Combine(ZEOBoolRemoval, MakeTiledCube(12, 12, 1).Move(5, 5, 16), MakeBox({4, 2, 9}, {6, 8, 23})));
  const ZEOListPtrZEOBody roofed = {
      MakeBody(factory, open, Kind::Skin),
      MakeBody(factory, MakeSquare(10.6).Turn(ZEOMathJ, std::numbers::pi / 2).Move(10.3, -0.3, 10.3), Kind::Skin)};
  Triangles sheetsWithDoor = MakeTiledCube(6, 3, 1).Invert();
  // Goes backwards, so that an erased triangle doesn't shift those still to be visited. Corners
  // and groups are parallel lists and must lose the same entry. The cube has tiles of 2 x 2, and
  // the triangles that go are those of the lower middle tile at x = 3: y from -1 to 1, z from -3
  // to -1.
  for (std::size_t t = sheetsWithDoor.corners.size(); t-- > 0;) {
    const auto isAtDoor = [&](int corner) {
      const ZEOMathPoint& point = sheetsWithDoor.points[corner];
      return point.GetX() > 2.9 && std::abs(point.GetY()) < 1.1 && point.GetZ() < -0.9;
    };
    if (!std::ranges::all_of(sheetsWithDoor.corners[t], isAtDoor)) continue;
    sheetsWithDoor.corners.erase(sheetsWithDoor.corners.begin() + t);
    sheetsWithDoor.groups.erase(sheetsWithDoor.groups.begin() + t);
  }
  const ZEOListPtrZEOBody sheetHouse = {MakeBody(factory, sheetsWithDoor, Kind::Skin),
                                        MakeBlock({-8, -8, -4}, {8, 8, -3})};
  ZEOBody* tray = Combine(ZEOBoolRemoval, MakeTiledCube(6, 6, 1), MakeTiledCube(4, 4, 1).Move(0, 0, 1));
  const auto makeHouse = [&](const Triangles& door) {  // on a wider floor
    // Walls and roof are 1 thick around a room of 4 x 4 x 4 = 64, open below until the floor
    // closes it. The boxes for doors reach past the wall on both sides, so a door adds just its
    // width times its height: 1 x 3 = 3 for the first.
    const ZEOBody* hood = Combine(ZEOBoolRemoval, MakeBox({0, 0, 0}, {6, 6, 5}), MakeBox({1, 1, -1}, {5, 5, 4}));
    return ZEOListPtrZEOBody{MakeBlock({-4, -4, -1}, {10, 10, 0}), Combine(ZEOBoolRemoval, GetTriangles(*hood), door)};
  };
  const Triangles room = MakeCylinder(5, 8, 24).Move(0, 0, -1);
  const ZEOBody* wall = Combine(ZEOBoolRemoval, MakeCylinder(5.1, 7.1, 24), room);
  // The room's cylinder starts at z = -1, but the floor covers that part. The wall stands from 0
  // to 7.1, so the room is 7 of 8 units high, hence the 7/8 in the table, and the roof is 0.1
  // thick.
  const ZEOListPtrZEOBody tower = {Combine(ZEOBoolRemoval, GetTriangles(*wall), MakeBox({0, -1.5, -1}, {6, 1.5, 3})),
                                   MakeBlock({-9, -9, -1}, {9, 9, 0})};
  const ZEOBody* tub = Combine(ZEOBoolRemoval, MakeBox({-1, -1, -1}, {11, 11, 10}), MakeBox({0, 0, 0}, {10, 10, 12}));
  const ZEOListPtrZEOBody notched = {Combine(ZEOBoolRemoval, GetTriangles(*tub), MakeBox({4, -2, 9}, {4.5, 0, 12})),
                                     MakeBlock({-3, -3, 10.5}, {13, 13, 11})};
  const Triangles inTank = MakeCylinder(2, 3, 60), aboveRim = MakeCylinder(2.5, 0.1, 60).Move(0, 0, 3);
  const ZEOListPtrZEOBody tank = {Combine(ZEOBoolRemoval, MakeCylinder(2.5, 3.5, 60).Move(0, 0, -0.5), inTank),
                                  MakeBody(factory, MakeCylinder(3, 0.3, 60).Move(0, 0, 3.1))};
  // The side of the door is a little more than the resolution away from a ridge.
  const Triangles doorAtRidge = MakeBox({0, -0.5, 0}, {3, 0.5, 2}).Turn(ZEOMathK, 0.344506);
  const ZEOBody* silo = Combine(ZEOBoolRemoval, MakeCylinder(2.1, 3.2, 60).Move(0, 0, -0.1), inTank);
  ZEOBody* siloWithDoor = Combine(ZEOBoolRemoval, GetTriangles(*silo), doorAtRidge);
  const Triangles sky = MakeSphere(3, 24, 48);
  const Triangles doorOfDome = MakeBox({0, -0.75, -1}, {6, 0.75, 1.5});
  const ZEOBody* hull = Combine(ZEOBoolRemoval, MakeSphere(3.3, 24, 48), sky);
  const ZEOBody* half = Combine(ZEOBoolRemoval, GetTriangles(*hull), MakeBox({-9, -9, -9}, {9, 9, 0}));
  const ZEOListPtrZEOBody dome = {Combine(ZEOBoolRemoval, GetTriangles(*half), doorOfDome),
                                  MakeBlock({-9, -9, -1}, {9, 9, 0})};
  // Removes all that lies below the height, and returns triangles so that the piece can go into
  // the next Boolean. The outer ball is cut at -0.2 and the inner one at 0, which gives the dome a
  // floor 0.2 thick.
  const auto cutBelow = [&](const Triangles& ball, double height) {
    return GetTriangles(*Combine(ZEOBoolRemoval, ball, MakeBox({-20, -20, -20}, {20, 20, height})));
  };
  const Triangles vault = cutBelow(MakeSphere(10, 14, 41), 0);
  const ZEOBody* igloo = Combine(ZEOBoolRemoval, cutBelow(MakeSphere(10.2, 14, 41), -0.2), vault);
  ZEOBody* iglooWithDoor = Combine(ZEOBoolRemoval, GetTriangles(*igloo), MakeBox({0, -1.5, 0}, {20, 1.5, 3}));
  const struct {
    const char* name;
    ZEOListPtrZEOBody bodies;
    // The two sizes close a leak in different places. An opening is closed at its outer end: a lid
    // 0.5 above the rim adds 0.5 x 12 x 12, the space above the walls included. A gap is closed
    // where it meets the room: the same lid adds 0.5 x 10 x 10 = 50. Likewise the slit around the
    // pin adds 2.537 as an opening and nothing as a gap. For 0 the setter isn't called.
    double opening, gap;
    // For the gap that widens, the block's underside rises from 0.1 at x = 3 to 1.3 at x = 7 and
    // passes the gap of 0.7 at x = 5. The block takes 4 x 17.2, and the closed wedge below it
    // takes (0.1 + 0.7) / 2 x 2 = 0.8 over a depth of 4.
    double volume;  // 0 if there is no cavity
    double tolerance;
    int mostFaces;  // that close openings or gaps; 0 if the parts are near enough to count as touching
  } cases[] = {
      {"hole", makeRoom(10, 3), 3.2, 0, 1000 + 7, 0.5, 2},
      {"hole beside a rib", ribbed, 4, 0, 1000 + 7, 0.5, 2},
      {"wider hole", makeRoom(10, 3), 2.5, 0, 0, 0, 0},
      {"slot longer than wide",
       MakeRoomUnder(Combine(ZEOBoolRemoval, MakeBox({-1, -1, 10}, {11, 11, 11}), MakeBox({4, 2, 9}, {6, 7.5, 12}))), 3,
       0, 1000 + 11, 1e-6, 1},
      {"slot as wide as asked, in a lid of many faces", tiledLid, 2, 0, 1000 + 12 * 12, 1e-6, 2},
      {"slot a little wider than asked", slotted, 0.225, 0, 0, 0, 0},
      {"hole in a lid just above the rim", makeRoom(10.012, 3), 3.2, 0, 1000 + 7 + 1.7, 0.5, 2},
      {"lid above the rim", makeRoom(10.5, 0), 0, 1, 1000 + 50, 1e-6, 2},
      {"lid above the rim, and a slit", apart, 0, 1, 10.03 * 10 * 10.5, 0.1, 2},
      {"narrow slit", makeRoom(10.05, 0), 0, 0.08, 1000, 1, 0},
      {"gaps that cross", makeLooseRoom({0.6, 0.4, 0.5, 0, 0.5, 0.5}), 0, 0.75, 11 * 10.5 * 11, 1e-6, 2},
      {"a wide gap under a wall", makeLooseRoom({0, 0.396, 0.317, 0.249, 0, 0.008}), 0, 0.447, 10.396 * 10.566 * 10.008,
       1e-6, 2},
      {"thin gaps beside wide ones", makeLooseRoom({0.464, 0, 0.009, 0.096, 0.004, 0.389}), 0, 0.504,
       10.464 * 10.105 * 10.393, 1e-6, 4},
      {"a block between gaps", makeLooseRoomWith({0, 0.587, 0, 0, 0, 0}, MakeBlock({0, 0.521, -0.587}, {8, 10, 10})), 0,
       0.897, 2 * 10 * 10.587, 1e-6, 2},
      {"plates of many faces", cutIntoTiles(makeLooseRoom({0.364, 0.115, 0, 0, 0.006, 0.323})), 0, 0.414,
       10.479 * 10 * 10.329, 1e-6, 4},
      {"a pin in a hole", makeRoomWithPin(pin), 0, 0.5, 1000 - pin.GetVolume() / 3, 1e-6, 1},
      {"a bar in a round hole", makeRoomWithPin(bar), 0, 0.7, 1000 - bar.GetVolume() / 3, 1e-6, 1},
      {"a groove under a block", makeGroovedRoom(0.2, 0.2), 0, 0.5, 1000 - 8 * 8 * 5 + 0.2 * 2, 1e-6, 4},
      {"a deep groove", makeGroovedRoom(0.08, 0.68), 0, 0.8, 1000 - 8 * 8 * 5 + 0.68 * 2, 1e-6, 4},
      {"a ridge under a block", folded, 0, 0.5, 1000 + 12.5 - 4 * 4 * 5 - 0.8, 0.2, 20},
      {"hills under a block", hilly, 0, 0.5, 1000 + 4.95 - 4 * 4 * 5 - 0.71, 0.3, 100},
      {"gentle hills under a block", gentle, 0, 0.8, 924.25, 0.1, 100},
      {"valleys under a block", deep, 0, 0.6, 942, 0.3, 100},
      {"a gap that widens", MakeRoomWith({makeUpright({{3, 0.1, 0}, {7, 1.3, 0}, {7, 5, 0}, {3, 5, 0}}, 3, 7)}), 0, 0.7,
       1000 - 4 * 17.2 - 4 * 0.8, 1e-6, 4},
      {"a sharp corner", MakeRoomWith({makeUpright({{0, 0, 0}, {10, 5, 0}, {10, 10, 0}, {0, 10, 0}}, 0, 10)}), 0, 0.7,
       250, 1e-6, 0},
      {"a sheet that faces away from an open box", sheets, 0, 0.7, 10 * 10 * 10.4, 1e-6, 4},
      {"a sheet that reaches out over an open box", roofed, 0.45, 0, 1030, 1e-6, 1},
      {"a lid that reaches out above the rim", MakeRoomUnder(MakeBlock({-3, -3, 10.5}, {13, 13, 11})), 3, 0,
       1000 + 0.5 * 12 * 12, 1e-6, 1},
      {"a lid that reaches out above a notch in the rim", notched, 0.7, 0, 1000 + 0.5 * 12 * 12 + 0.5, 1e-6, 2},
      {"a lid that reaches out above a round rim", tank, 1.3, 0, inTank.GetVolume() + aboveRim.GetVolume(), 1e-3, 1},
      {"thin plates apart", plates, 0, 0.44, 12.4 * 18.4 * 6.4, 10, 400},
      {"tube with short edges", {tube}, 3, 0, 45.2, 0.1, 2},
      {"a block that nearly reaches the lid, oblique to the axes", filledAndTurned, 3.5, 0,
       1000 + 0.5 * 12 * 12 + 4 - 54, 1e-6, 2},
      {"a door", makeHouse(MakeBox({2.5, -1, -1}, {3.5, 2, 3})), 1.5, 0, 64 + 3, 1e-6, 1},
      {"a door in a corner, as high as the room", makeHouse(MakeBox({1, -1, -1}, {2, 2, 4})), 1.5, 0, 64 + 4, 1e-6, 1},
      {"a door between blocks that are longer than its sides", ofBlocks, 1.5, 0, 1000 + 2.9 * 1.5, 1e-6, 1},
      {"a pipe with rounded coordinates on a lid", makeRoomWithPipe(0.6, 0.7, 1e5), 1.5, 0, 1000 + 0.75 * 2, 1e-3, 1},
      {"a thin pipe with four decimals", makeRoomWithPipe(0.52, 0.5, 1e4), 1.5, 0, 1000 + 0.75 * 2, 0.01, 1},
      {"a door beside a window, and gaps",
       makeHouse(MakeBox({1, -1, -1}, {2.5, 2, 2.5}).Append(MakeBox({3, -1, 2}, {4, 2, 3.5}))), 0, 2, 64 + 3.75 + 1.5,
       1e-6, 3},
      {"a door in a thin round wall", tower, 3.3, 0, 7 * room.GetVolume() / 8 + 0.9, 0.9, 1},
      {"a door beside a ridge", {siloWithDoor}, 1.3, 0, inTank.GetVolume() + 0.2, 0.06, 10},
      {"a door in a dome", dome, 2, 0, sky.GetVolume() / 2 + 0.5, 0.5, 1},
      {"a door in a thin dome that has a floor", {iglooWithDoor}, 5, 0, vault.GetVolume() + 0.9, 0.9, 1},
      {"a door in sheets that face inwards", sheetHouse, 2.5, 0, 216, 1e-6, 1},
      {"an open box a little wider than asked", {tray}, 3.6, 0, 0, 0, 0},
      {"a slit around a pin", makeRoomWithPin(pin), 1, 0, 1000 - pin.GetVolume() / 3 + 2.537, 1e-3, 1},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    ZEOQDPolyCavityExtractTopOper* oper = Create(test.bodies);
    if (test.opening > 0) oper->SetOpeningSize(test.opening);
    if (test.gap > 0) oper->SetInternalGapSize(test.gap);
    ZEOListPtrZEOFace additional;
    ZEORawCollint types;
    ZEOBody* result = Run(oper, [&] { oper->GetOutputListOfAdditionalFaces(additional, &types); });
    ASSERT_EQ(result != nullptr, test.volume > 0);
    if (!result) continue;
    EXPECT_THAT(GetVolumes(*result), Pointwise(DoubleNear(test.tolerance), std::vector<double>{test.volume}));
    for (const ZEOFace* face : additional) EXPECT_TRUE(result->IsHolding(*face));
    // A closed leak must be reported with at least one face, and a scene that counts as touching
    // with none. The limit on the next line catches results that are right in volume but patched
    // together from many splinters.
    EXPECT_EQ(additional.Size() > 0, test.mostFaces > 0);
    EXPECT_LE(additional.Size(), test.mostFaces);
  }
}

TEST_F(CavityExtract, RoomsDontHangTogetherOverASlotBesideThem) {
  // Two chambers of 3 x 3 x 3 open through holes of 1 x 1 x 1 into a slot between the housing and
  // a plate. The holes are narrower than the opening size of 1.5, and so is the slot with its
  // width of 1. Each chamber must come out alone with its hole, 27 + 1, and the slot by itself
  // with 9 x 5 x 1 = 45.
  ZEOBody* housing = MakeBody(
      factory,
      MakeBox({0, 0, 0}, {9, 5, 5}).Append(MakeBox({1, 1, 1}, {4, 4, 4})).Append(MakeBox({5, 1, 1}, {8, 4, 4})));
  const ZEOBody* drilled = Combine(ZEOBoolRemoval, GetTriangles(*housing), MakeBox({2, 3, 2}, {3, 6, 3}));
  ZEOQDPolyCavityExtractTopOper* oper =
      Create({Combine(ZEOBoolRemoval, GetTriangles(*drilled), MakeBox({6, 3, 2}, {7, 6, 3})),
              MakeBlock({0, 6, 0}, {9, 7, 5})});
  oper->SetOpeningSize(1.5);
  ZEORawCollint types;
  const ZEOBody* result = Run(oper, [&] {
    ZEOListPtrZEOFace additional;
    oper->GetOutputListOfAdditionalFaces(additional, &types);
  });
  ASSERT_TRUE(result);
  EXPECT_THAT(GetVolumes(*result), Pointwise(DoubleNear(1e-6), std::vector<double>{28, 28, 45}));
  // Only an opening size is set here, and the closing faces are all of type 1. The tests further
  // down that set a gap size instead expect type 2.
  EXPECT_THAT(types, testing::Each(1));
}

// The partition ends half a resolution below the lid and above the floor. There is a hole in the lid.
TEST_F(CavityExtract, RoomsDontHangTogetherOverJoints) {
  ZEOListPtrZEOBody bodies =
      MakeRoomUnder(Combine(ZEOBoolRemoval, MakeBox({-1, -1, 10}, {11, 11, 11}), MakeBox({1, 4, 9}, {2, 5, 12})));
  // The joints of 0.0005 must not join the two sides. The side with x below 4 has 400 and gains 1
  // from the hole of 1 x 1 through the lid, the other has 500.
  bodies.Append(MakeBlock({4, 0, 0.0005}, {5, 10, 9.9995}));
  ZEOQDPolyCavityExtractTopOper* oper = Create(bodies);
  oper->SetOpeningSize(2);
  const ZEOBody* result = Run(oper);
  ASSERT_TRUE(result);
  EXPECT_THAT(GetVolumes(*result), Pointwise(DoubleNear(0.1), std::vector<double>{401, 500}));
}

// A flow box limits the space and adds what is outside the parts, partitions divide it, and sides
// discard what lies beyond them. The half box holds 7 x 14 x 14 = 1372, of which 6 x 12 x 12 = 864
// belong to the room with its plates; that leaves 508 outside and 500 inside. The box around an
// open room gives a single volume, 8000 - 584, because inside and outside hang together.
TEST_F(CavityExtract, FlowIsWhatFlowBodiesLeaveOfTheRoom) {
  const auto makePlane = [&](double z) { return MakeInfinitePlane(ZEOMathPlane({1, 0, z}, ZEOMathK)); };
  ZEOListPtrZEOBody open = MakeRoom();
  open.RemoveAt(1);
  const Triangles around = MakeBox({-5, -5, -5}, {15, 15, 15}), half = MakeBox({-2, -2, -2}, {5, 12, 12});
  ZEOBody* sheet = MakeBody(factory, MakeSquare(14).Move(-2, -2, 5), Kind::Skin);
  ZEOBody* wideSheet = MakeBody(factory, MakeSquare(24).Move(-7, -7, 5), Kind::Skin);
  ZEOBody* block = MakeBlock({2, 2, 2}, {4, 4, 4});
  ZEOBody *low = makePlane(3), *high = makePlane(8), *above = makePlane(50);
  struct Flow {
    ZEOBody* box = nullptr;
    ZEOListPtrZEOBody partition = {}, sides = {};
    // With 1 the space on the side of the plane's normal is kept, with -1 the other one. Without
    // an orientation the outcome is that of -1: for the plane at z = 3 that is 300, not 700.
    ZEORawCollint orientations = {};
  };
  // The order matters: the modes that keep a container come last, since the test compares with >=
  // LidVolume.
  enum Mode { Cavities, Wrap, Lids, LidVolume, LidVolumeAlone };
  const struct {
    const char* name;
    ZEOListPtrZEOBody bodies;
    Flow flow;
    std::vector<double> volumes;
    Mode mode = Cavities;
  } cases[] = {
      {"box around all", MakeRoom(), {MakeBody(factory, around)}, {1000, 8000 - 1728}},
      {"box around a room and a part beside it",
       MakeRoomWith({MakeBlock({13, 0, 0}, {14, 1, 1})}),
       {MakeBody(factory, around)},
       {1000, 8000 - 1728 - 1}},
      {"box around an open room", open, {MakeBody(factory, around)}, {8000 - 584}},
      {"half a box", MakeRoom(), {MakeBody(factory, half)}, {500, 508}},
      {"exact box", MakeRoom(), {MakeExactBody(factory, half)}, {500, 508}},
      {"box that is a skin", MakeRoom(), {MakeBody(factory, half, Kind::Skin)}, {500, 508}},
      {"box that encloses nothing", MakeRoom(), {sheet}, {1000}},
      {"sheet", MakeRoom(), {nullptr, {sheet}}, {500, 500}},
      {"sheet in a box", MakeRoom(), {MakeBlock({0, 0, 0}, {5, 10, 10}), {sheet}}, {250, 250}},
      {"block", MakeRoom(), {nullptr, {block}}, {8, 992}},
      {"plane", MakeRoom(), {nullptr, {low}}, {300, 700}},
      {"plane that misses the room", MakeRoom(), {nullptr, {above}}, {1000}},
      {"planes in a box", MakeRoom(), {MakeBody(factory, half), {low, high}}, {100, 130, 150, 176, 202, 250}},
      {"above a plane", MakeRoom(), {nullptr, {}, {low}, {1}}, {700}},
      {"below a plane", MakeRoom(), {nullptr, {}, {low}, {-1}}, {300}},
      {"below a plane without orientation", MakeRoom(), {nullptr, {}, {low}}, {300}},
      {"between planes", MakeRoom(), {nullptr, {}, {low, high}, {1, -1}}, {500}},
      {"between planes in a box", MakeRoom(), {MakeBody(factory, half), {}, {low, high}, {1, -1}}, {130, 250}},
      {"plane that misses", MakeRoom(), {nullptr, {}, {above}, {-1}}, {1000}},
      {"on the far side", MakeRoom(), {nullptr, {}, {above}, {1}}, {}},
      {"a sheet is no side", MakeRoom(), {nullptr, {}, {sheet}, {1}}, {}},
      {"around a wrap", MakeRoom(), {MakeBody(factory, around), {wideSheet}}, {3136, 3136}, Wrap},
      {"at lids", MakeRoom(), {MakeBody(factory, half)}, {500, 508}, Lids},
      {"with a container", MakeRoom(), {nullptr, {}, {low}, {1}}, {144, 700}, LidVolume},
      {"with a container, divided", MakeRoom(), {nullptr, {sheet}}, {144, 500, 500}, LidVolume},
      {"with a container, in a box", MakeRoom(), {MakeBody(factory, half)}, {72, 500, 508}, LidVolume},
      {"a container alone", MakeRoom(), {MakeBody(factory, half)}, {72}, LidVolumeAlone},
  };
  for (const auto& test : cases) {
    // Each scene runs twice. The geometry must be the same both times; only the journal differs,
    // which mentions volumes just when it is told to.
    for (const bool namesVolumes : {false, true}) {
      SCOPED_TRACE(testing::Message() << test.name << (namesVolumes ? ", with volumes in the journal" : ""));
      const int nbObjects = factory->GetNbObjects();
      ZEOQDPolyCavityExtractTopOper* oper = Create(test.bodies);
      oper->SetFlowBox(test.flow.box);
      oper->SetFlowPartition(test.flow.partition);
      oper->SetFlowSide(test.flow.sides, test.flow.orientations);
      oper->SetExteriorWrap(test.mode == Wrap);
      oper->SetKeepOnlyCavitiesTouchingLids(test.mode == Lids);
      oper->SetVolumeJournalMode(namesVolumes);
      // Called the lid, but it is the volume of whatever body comes first. It is kept only in the
      // last two modes, whose scenes start with the real lid. In the other modes the query in the
      // callback must leave the images empty.
      auto* lid = static_cast<ZEOVolume*>(test.bodies[1]->GetCells(3)[1]);
      ZEOListPtrZEOVolume images;
      if (test.mode >= LidVolume) {
        oper->SetContainerVolumesToKeep(ZEOListPtrZEOVolume{lid}, {1}, test.mode == LidVolumeAlone);
      }
      ZEOBody* result = Run(oper, [&] {
        ZEOListValZEOBoolean gapFilled;
        unsigned char trimmed = 0;
        oper->GetImagesOfContainerVolumeToKeep(lid, images, gapFilled, trimmed);
      });
      ASSERT_EQ(result != nullptr, !test.volumes.empty());
      if (result) {
        EXPECT_TRUE(kit.IsZEOBodyReady(*result));
        EXPECT_THAT(GetVolumes(*result), Pointwise(DoubleNear(1e-6), test.volumes));
        EXPECT_EQ(images.Size(), test.mode >= LidVolume);
        for (const ZEOVolume* image : images) EXPECT_TRUE(result->IsHolding(*image));
        // The journal leads from the containers into the result, and from there back to the inputs.
        for (const ZEOBody* body : test.bodies) {
          for (const ZEOCell* volume : namesVolumes ? body->GetCells(3) : ZEOListPtrZEOCell()) {
            for (ZEOGeometry* last : journal->GetLasts(*volume, ZEOKVXJournal::OrItself))
              EXPECT_TRUE(result->IsHolding(*static_cast<ZEOCell*>(last)));
          }
        }
        ZEOListPtrZEOBody inputs = test.bodies;
        inputs.Append(test.flow.partition);
        // The box may be null, and the search below calls a method on every element, so it is
        // added only if there is one. Flow bodies count as inputs because they, too, contribute
        // faces to the result.
        if (test.flow.box) inputs.Append(test.flow.box);
        inputs.Append(test.flow.sides);
        for (const int dimension : {2, 3}) {
          for (const ZEOCell* cell : result->GetCells(dimension)) {
            ZEOListPtrZEOGeometry sources;
            journal->FindFirsts(cell, sources, dimension == 2 ? 0 : 1);
            // Faces must have sources in both rounds. Volumes must have some if the journal names
            // volumes, and none otherwise.
            EXPECT_EQ(sources.Size() > 0, dimension == 2 || namesVolumes);
            for (const ZEOGeometry* source : sources) {
              EXPECT_TRUE(std::ranges::any_of(
                  inputs, [&](ZEOBody* body) { return body->IsHolding(*static_cast<const ZEOCell*>(source)); }));
            }
          }
        }
        factory->Remove(result);
      }
      EXPECT_EQ(factory->GetNbObjects(), nbObjects);
    }
  }
}

TEST_F(CavityExtract, NullIsNoContainer) {
  ZEOListPtrZEOBody bodies = MakeRoom();
  // A null in the list must be passed over: the volumes are the same as for the room alone in this
  // box.
  bodies.Append(nullptr);
  ZEOQDPolyCavityExtractTopOper* oper = Create(bodies);
  oper->SetFlowBox(MakeBlock({-2, -2, -2}, {5, 12, 12}));
  const ZEOBody* result = Run(oper);
  ASSERT_TRUE(result);
  EXPECT_THAT(GetVolumes(*result), Pointwise(DoubleNear(1e-6), std::vector<double>{500, 508}));
}

// A space that is nowhere wider than the closed gaps isn't a cavity: it is added to a container beside it, or left out.
TEST_F(CavityExtract, GapsBetweenContainersAreNoCavities) {
  const struct {
    const char* name;
    double distance, gap;
    bool keepsContainers;
    std::vector<double> volumes;
    std::vector<bool> gapFilled;  // by container
  } cases[] = {
      {"apart", 0.3, 0.5, true, {200, 230}, {true, false}},
      {"nearly as far as the gap", 0.48, 0.5, true, {200, 248}, {true, false}},
      {"without containers", 0.3, 0.5, false, {}, {}},
      {"touching", 0, 0.5, true, {200, 200}, {false, false}},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    const ZEOListPtrZEOBody bodies = {MakeBlock({0, 0, 0}, {10, 10, 2}),
                                      MakeBlock({0, 0, 2 + test.distance}, {10, 10, 4 + test.distance})};
    const int nbObjects = factory->GetNbObjects();
    ZEOQDPolyCavityExtractTopOper* oper = Create(bodies);
    oper->SetInternalGapSize(test.gap);
    ZEOListPtrZEOVolume volumes;
    // The space between the blocks measures 10 x 10 x distance, for 0.3 that is 30. It goes to the
    // first of the two containers, which have equal priority, so 200 becomes 230 and only the
    // first reports a filled gap. If no containers are kept, there is nothing to add it to, and
    // the run yields no result at all.
    for (ZEOBody* body : bodies) volumes.Append(static_cast<ZEOVolume*>(body->GetCells(3)[1]));
    if (test.keepsContainers) oper->SetContainerVolumesToKeep(volumes, {1, 1}, false);
    ZEOBody* result = Run(oper, [&] {
      ZEOListPtrZEOFace additional;
      EXPECT_EQ(oper->GetOutputListOfAdditionalFaces(additional, nullptr) > 0,
                !test.volumes.empty() && test.distance > 0);
      for (int rank = 1; rank <= std::ssize(test.gapFilled); ++rank) {
        ZEOListPtrZEOVolume images;
        ZEOListValZEOBoolean gapFilled;
        unsigned char trimmed = 0;
        EXPECT_EQ(oper->GetImagesOfContainerVolumeToKeep(volumes[rank], images, gapFilled, trimmed), S_OK);
        ASSERT_EQ(images.Size(), 1);
        // The flags run parallel to the images, and there is one image, so its flag is number 1.
        // The expectations are a vector and start at 0, hence rank - 1.
        EXPECT_EQ(gapFilled[1] != 0, test.gapFilled[rank - 1]);
        EXPECT_FALSE(trimmed);
      }
    });
    ASSERT_EQ(result != nullptr, !test.volumes.empty());
    if (result) {
      EXPECT_TRUE(kit.IsZEOBodyReady(*result));
      EXPECT_THAT(GetVolumes(*result), Pointwise(DoubleNear(1e-6), test.volumes));
      factory->Remove(result);
    }
    EXPECT_EQ(factory->GetNbObjects(), nbObjects);
  }
}

// The faces that close gaps beside the walls cut splinters off the rooms.
TEST_F(CavityExtract, RoomsOfBoxesThatCrossStayApart) {
  const struct {
    double turn, x, y, z;
  } cases[] = {{0.4, 3.5, 0.3, 0.8}, {1.4, 2.1, -0.4, -0.7}, {1.2, 1.3, -0.5, -0.9}};
  for (const auto& [turn, x, y, z] : cases) {
    SCOPED_TRACE(turn);
    const Triangles one = MakeBox({0, 0, 0}, {4, 4, 4});
    const Triangles two = Triangles(one).Turn(ZEOMathVector(0, 0, 1), turn).Move(x, y, z);
    // Both boxes hold 64. The walls cross and divide the space into the common part and what each
    // box has for itself, so three rooms are expected. Their order by size depends on the turn,
    // which is why the list is sorted before the comparison.
    const double common = GetVolumes(*Combine(ZEOBoolIntersection, one, two))[0];
    ZEOQDPolyCavityExtractTopOper* oper =
        Create({MakeBody(factory, one, Kind::Skin), MakeBody(factory, two, Kind::Skin)});
    oper->SetInternalGapSize(0.3);
    const ZEOBody* result = Run(oper);
    ASSERT_TRUE(result);
    std::vector<double> rooms{common, 64 - common, 64 - common};
    std::ranges::sort(rooms);
    EXPECT_THAT(GetVolumes(*result), Pointwise(DoubleNear(0.5), rooms));
  }
}

// The block nearly touches one wall, and gaps meet there.
TEST_F(CavityExtract, ContainersBetweenWhichGapsMeetStayApart) {
  ZEOListPtrZEOBody bodies = MakeRoom();
  // The block is 0.1 from the floor, the lid and the wall at high x, and 0.008 from the wall at
  // high y; these gaps are filled. The 1.3 at low x is wider than the gap size and stays a cavity.
  bodies.Append(MakeBlock({1.3, 0, 0.1}, {9.9, 9.992, 9.9}));
  ZEOQDPolyCavityExtractTopOper* oper = Create(bodies);
  oper->SetInternalGapSize(0.5);
  ZEOListPtrZEOVolume volumes;
  for (ZEOBody* body : bodies) volumes.Append(static_cast<ZEOVolume*>(body->GetCells(3)[1]));
  oper->SetContainerVolumesToKeep(volumes, {1, 1, 1, 1, 1, 1, 1}, false);
  const ZEOBody* result = Run(oper, [&] {
    for (ZEOVolume* volume : volumes) {
      ZEOListPtrZEOVolume images;
      ZEOListValZEOBoolean gapFilled;
      unsigned char trimmed = 0;
      oper->GetImagesOfContainerVolumeToKeep(volume, images, gapFilled, trimmed);
      ASSERT_EQ(images.Size(), 1);
      // A container may grow by the gaps it receives, but mustn't lose matter to a neighbour.
      // Together with the sum at the end, 1728 for the whole outer box, this shows that nothing is
      // lost or counted twice.
      EXPECT_GT(GetVolumeOf(images[1]), GetVolumeOf(volume) - 1e-3);
      EXPECT_FALSE(trimmed);
    }
  });
  ASSERT_TRUE(result);
  double all = 0.0;
  for (const double volume : GetVolumes(*result)) all += volume;
  EXPECT_NEAR(all, 12 * 12 * 12, 1e-3);
}

// Developers can let the healing close gaps before the precise wrap is tried, and get the air around the parts, too.
TEST_F(CavityExtract, DevelopersChooseTheRoute) {
  const auto makeRoom = [&](double low) { return MakeRoomUnder(MakeBlock({-1, -1, low}, {11, 11, low + 1})); };
  const auto makeSkinRoom = [&](double low) {
    return MakeRoomUnder(MakeBody(factory, MakeSquare(12).Move(-1, -1, low), Kind::Skin));
  };
  Triangles holed;
  for (const auto& [low, high] : {std::pair(-1.0, 11.0), std::pair(4.0, 7.0)}) {
    for (const auto& [x, y] :
         {std::pair(low, low), std::pair(high, low), std::pair(high, high), std::pair(low, high)}) {
      holed.AddPoint({x, y, 10});
    }
  }
  // Points 0 to 3 are the outer square and 4 to 7 the inner one, both in the same direction. Each
  // quad joins a side of one to the matching side of the other, and the remainder leads the last
  // back to the first. The hole of 3 x 3 needs the opening size of 3.2.
  for (int k = 0; k < 4; ++k) holed.AddQuad(k, (k + 1) % 4, 4 + (k + 1) % 4, 4 + k, 0);
  ZEOListPtrZEOBody twoRooms = makeRoom(10.5);
  twoRooms.Append(MakeBody(factory, MakeCube(4).Append(MakeCube(2)).Move(30, 0, 0)));
  ZEOListPtrZEOBody open = MakeRoom();
  open.RemoveAt(1);
  // With a flow box, the box lies 2 beyond the parts on every side. For the lid at 10.5 that is 16
  // x 16 x 15.5, less 584 for the plates, 1050 for the cavity and 22 for the gap above the walls,
  // which is 0.5 x (144 - 100).
  const struct {
    int level, flowBox;
    ZEOListPtrZEOBody bodies;
    double gap;
    std::vector<double> volumes;
    const char* trace;
    double opening = 0.0;
  } cases[] = {
      {0, 0, makeRoom(10.05), 0.08, {1000}, "ByPreciseWrap"},
      {2, 0, makeRoom(10.05), 0.08, {1000}, "returning the finalized result !"},
      {1, 0, makeRoom(10.05), 0.08, {1000 + 5}, "to be completed by PreciseWrap"},
      {2, 0, open, 0.08, {}, "to be rescued by PreciseWrap"},
      {3, 0, makeRoom(10.2), 0.08, {}, "throwing a final error !"},
      {1, 0, makeSkinRoom(10.5), 1, {1000 + 50}, "to be completed by PreciseWrap"},
      {2, 0, MakeRoomUnder(MakeBody(factory, holed, Kind::Skin)), 0.08, {1000}, "to be completed by PreciseWrap", 3.2},
      {1, 0, twoRooms, 1, {8, 1000 + 50}, "to be completed by PreciseWrap"},
      {1,
       1,
       makeSkinRoom(10.5),
       1,
       {1000 + 50, 16 * 16 * 15.5 - 584 - 1000 - 50 - 22},
       "to be completed by PreciseWrap",
       0.2},
      {0, 1, MakeRoom(), 0.2, {1000, 16 * 16 * 16 - 12 * 12 * 12}, "ByPreciseWrap", 0.2},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(testing::Message() << test.level << " " << test.flowBox);
    // The forced values and the traces are held in named variables so that they last for the whole
    // round. As unnamed temporaries they would be gone before Run starts.
    const Forced level(ZEOQDPolyVariables::ZEOQDPolyCavityExtract_BooleanHealingLevel, test.level);
    const Forced flowBox(ZEOQDPolyVariables::ZEOQDPolyCavityExtract_FlowBoxOnTheFly, test.flowBox);
    const int nbObjects = factory->GetNbObjects();
    ZEOQDPolyCavityExtractTopOper* oper = Create(test.bodies);
    oper->SetGapSize(test.gap);
    if (test.opening > 0) oper->SetMaxDistanceForLeak(test.opening);
    oper->EnableCellTracker();
    checksJournal = test.flowBox == 0;  // the box isn't an input
    const Traces traces;
    ZEOBody* result = Run(oper, [&] {
      if (test.flowBox == 0) CheckSources(*oper, test.bodies);
      ZEOListPtrZEOFace lids;
      const bool isHealed = std::string_view(test.trace).starts_with("returning");
      // Only the route that finishes with the healed result reports no unused lids. On the others,
      // with or without a cavity, the list isn't empty.
      EXPECT_EQ(oper->GetOutputListOfUnusedLids(lids, nullptr, nullptr) == 0, isHealed);
    });
    EXPECT_THAT(traces.GetText(), testing::HasSubstr(test.trace));
    ASSERT_EQ(result != nullptr, !test.volumes.empty());
    if (result) {
      // The tolerance of 1 still tells the routes apart: with the lid at 10.05 the space below it
      // is either left out, giving 1000, or included, giving 1005.
      EXPECT_THAT(GetVolumes(*result), Pointwise(DoubleNear(1), test.volumes));
      factory->Remove(result);
    }
    EXPECT_EQ(factory->GetNbObjects(), nbObjects);
  }
}

// Cavities that come directly from the wrap aren't analysed, so that the type of the faces that close them is unknown.
TEST_F(CavityExtract, DevelopersChooseWhetherThereIsAPartition) {
  const ZEOListPtrZEOBody bodies = MakeRoomUnder(MakeBlock({-1, -1, 10.5}, {11, 11, 11.5}));
  enum Option { None, Wrap, Lids, Container };
  const struct {
    int mode;
    Option option;
    // The lid hangs 0.5 above the walls. The cavity gains 0.5 x 10 x 10 = 50, the wrap is 12 x 12
    // x 12.5 = 1800, and a lid that is kept receives the gap above the walls, 0.5 x (144 - 100) =
    // 22.
    std::vector<double> volumes;
    int typeOfClosingFaces;
  } cases[] = {
      {0, None, {1050}, 2},
      {1, None, {1050}, 2},
      {-1, None, {1050}, 2},
      {-2, None, {1050}, 0},
      {-2, Wrap, {1800}, 2},
      {-2, Lids, {1050}, 2},
      {-2, Container, {144 + 22, 1050}, 2},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(testing::Message() << test.mode << " " << test.option);
    const Forced mode(ZEOQDPolyVariables::ZEOQDPolyCavityExtract_FullPartitionMode, test.mode);
    const int nbObjects = factory->GetNbObjects();
    ZEOQDPolyCavityExtractTopOper* oper = Create(bodies);
    oper->SetGapSize(1);
    oper->SetVolumeJournalMode(1);
    oper->SetExteriorWrap(test.option == Wrap);
    oper->SetKeepOnlyCavitiesTouchingLids(test.option == Lids);
    if (test.option == Container) oper->SetContainerVolumesToKeep(bodies[1]->GetCells(3), {1}, false);
    oper->EnableCellTracker();
    ZEORawCollint types;
    ZEOBody* result = Run(oper, [&] {
      CheckSources(*oper, bodies);
      ZEOListPtrZEOFace faces;
      oper->GetOutputListOfAdditionalFaces(faces, &types);
    });
    ASSERT_TRUE(result);
    EXPECT_TRUE(kit.IsZEOBodyReady(*result));
    EXPECT_THAT(GetVolumes(*result), Pointwise(DoubleNear(1), test.volumes));
    EXPECT_GT(types.Size(), 0);
    EXPECT_THAT(types, testing::Each(test.typeOfClosingFaces));
    factory->Remove(result);
    EXPECT_EQ(factory->GetNbObjects(), nbObjects);
  }
}

// A container lies outside the model, so there can be no partition.
TEST_F(CavityExtract, DevelopersFallBackOnCavities) {
  checksJournal = false;  // the journal is empty then
  const ZEOListPtrZEOBody bodies = MakeRoomWith({MakeBlock({2e6, 0, 0}, {2e6 + 1, 1, 1})});
  for (const int mode : {0, 1}) {
    const Forced forced(ZEOQDPolyVariables::ZEOQDPolyCavityExtract_FullPartitionMode, mode);
    const int nbObjects = factory->GetNbObjects();
    ZEOQDPolyCavityExtractTopOper* oper = Create(bodies);
    oper->SetGapSize(0.2);
    // Body 2 is the lid, because the distant block comes first. In mode 0 the run fails as a
    // whole. In mode 1 it returns the cavity only, without the container that was asked for.
    oper->SetContainerVolumesToKeep(bodies[2]->GetCells(3), {1}, false);
    ZEOBody* result = Run(oper);
    ASSERT_EQ(result != nullptr, mode == 1);
    if (result) {
      EXPECT_THAT(GetVolumes(*result), Pointwise(DoubleNear(0.01), std::vector<double>{1000}));
      factory->Remove(result);
    }
    EXPECT_EQ(factory->GetNbObjects(), nbObjects);
  }
}

// The outlines of parts that nearly touch can be imprinted on each other before the wrap closes the gaps.
TEST_F(CavityExtract, DevelopersHaveContactsImprinted) {
  // The lid is 0.3 above the walls and the first block 0.3 above the floor, both within the gap of
  // 0.5. The second block is exact and rests on the floor. The space under the first block goes to
  // the floor as 3 x 3 x 0.3 = 2.7.
  ZEOListPtrZEOBody bodies = MakeRoomUnder(MakeBlock({-1, -1, 10.3}, {11, 11, 11.3}));
  bodies.Append(MakeBlock({3, 3, 0.3}, {6, 6, 4}));
  bodies.Append(MakeExactBody(factory, MakeBox({7, 7, 0}, {9, 9, 4})));
  const ZEOListPtrZEOVolume floor = {static_cast<ZEOVolume*>(bodies[2]->GetCells(3)[1])};
  std::vector<double> volumes[2];
  for (const int imprints : {0, 1}) {
    SCOPED_TRACE(imprints);
    const Forced imprint(ZEOQDPolyVariables::ZEOQDPolyCavityExtract_ImprintContactsForPW, imprints);
    const int nbObjects = factory->GetNbObjects();
    ZEOQDPolyCavityExtractTopOper* oper = Create(bodies);
    oper->SetGapSize(0.5);
    oper->SetContainerVolumesToKeep(floor, {1}, false);
    oper->EnableCellTracker();
    const Traces traces;
    ZEOBody* result = Run(oper, [&] {
      CheckSources(*oper, bodies);
      ZEOListPtrZEOVolume images;
      ZEOListValZEOBoolean gapFilled;
      unsigned char trimmed = 0;
      EXPECT_EQ(oper->GetImagesOfContainerVolumeToKeep(floor[1], images, gapFilled, trimmed), S_OK);
      ASSERT_EQ(images.Size(), 1);
      EXPECT_NEAR(GetVolumeOf(images[1]), 144 + 3 * 3 * 0.3, 1e-6);  // with the gap below the block
      EXPECT_TRUE(gapFilled[1]);
    });
    const std::string trace = traces.GetText();
    EXPECT_EQ(trace.find("<<< OK >>> after ComputeImprint") != std::string::npos, imprints == 1);
    ASSERT_TRUE(result);
    volumes[imprints] = GetVolumes(*result);
    factory->Remove(result);
    EXPECT_EQ(factory->GetNbObjects(), nbObjects);
  }
  // Imprinting may change the route, which the trace shows, but not the outcome. The volumes of
  // the two rounds are therefore compared with each other and not with fixed numbers.
  EXPECT_THAT(volumes[1], Pointwise(DoubleNear(0.1), volumes[0]));
}

// If the wrap doesn't keep every cavity, a cavity needs faces that aren't thin, and space for a ball of the gap's size.
TEST_F(CavityExtract, DevelopersChooseWhichCavitiesCount) {
  // The channel inside is 20 x 1 x 1, so its volume is 20 whenever it counts. With a gap of 1.2 it
  // is dropped only if the body is exact and both variables are -1 and 0; with 3.5 even the
  // polyhedral body loses it, unless all cavities are kept.
  const Triangles slot = MakeBox({0, 0, 0}, {22, 3, 3}).Append(MakeBox({1, 1, 1}, {21, 2, 2}).Invert());
  const struct {
    bool isExact;
    int keepAll, thinFaces;
    double gap;
    bool isCavity;
  } cases[] = {{true, 0, 0, 1.2, true},   {true, -1, 0, 1.2, false}, {true, -1, -1, 1.2, true},
               {false, -1, 0, 1.2, true}, {true, -1, 0, 0.4, true},  {false, -1, 0, 3.5, false},
               {false, 0, 0, 3.5, true}};
  for (const auto& test : cases) {
    SCOPED_TRACE(testing::Message() << test.isExact << " " << test.keepAll << " " << test.thinFaces << " " << test.gap);
    const Forced keepAll(ZEOQDPolyVariables::ZEOQDPolyCavityExtract_KeepAllCavitiesMode, test.keepAll);
    const Forced thinFaces(ZEOQDPolyVariables::ZEOQDPolyCavityExtract_ThinFaceAnalyzer, test.thinFaces);
    ZEOBody* body = test.isExact ? MakeExactBody(factory, slot) : MakeBody(factory, slot);
    const int nbInputs = factory->GetNbObjects();
    ZEOQDPolyCavityExtractTopOper* oper = Create({body});
    oper->SetGapSize(test.gap);
    ZEOBody* result = Run(oper);
    ASSERT_EQ(result != nullptr, test.isCavity);
    if (result) {
      EXPECT_THAT(GetVolumes(*result), Pointwise(DoubleNear(1e-6), std::vector<double>{20}));
      factory->Remove(result);
    }
    EXPECT_EQ(factory->GetNbObjects(), nbInputs);
  }
}

// A wedge may be a part, or air between a part and the wall.
TEST_F(CavityExtract, DiagnosisTellsOfBlades) {
  const Forced diagnosis(ZEOQDPolyVariables::ZEOQDPolyCavityExtract_EnableGeoDiagnosis, 1);
  const struct {
    // All three are prisms from the floor to the lid. The first has a corner of about 4 degrees
    // itself, so the blade comes from the input. The second has a corner of about 15 degrees, but
    // leaves air of about 4 degrees between itself and the wall, so the blade arises in the
    // result. The third has about 30 degrees and isn't reported.
    std::vector<ZEOMathPoint> outline;
    const char* trace;
  } cases[] = {{{{1, 1, 0}, {8, 1, 0}, {8, 1.5, 0}}, "1 Output BLADE EDGES coming from the PH input with 1 BLADE BARS"},
               {{{0, 0, 0}, {9, 0.6, 0}, {9, 3, 0}}, "1 Output BLADE EDGES introduced in the result with "},
               {{{1, 1, 0}, {8, 1, 0}, {8, 5, 0}}, "GeoDiagnosis { \n } PolyCavityExtract GeoDiagnosis"}};
  for (const auto& test : cases) {
    const Traces traces;
    EXPECT_TRUE(Run(Create(MakeRoomWith({MakeBody(factory, MakePrism(test.outline, 10))}))));
    EXPECT_THAT(traces.GetText(), testing::HasSubstr(test.trace));
  }
}

// Blocks that touch along an edge, in two bodies or in one.
TEST_F(CavityExtract, DiagnosisTellsWhereFacesBranch) {
  const Forced diagnosis(ZEOQDPolyVariables::ZEOQDPolyCavityExtract_EnableTopoDiagnosis, 1);
  // The blocks share the vertical edge at x = 2, y = 2 and nothing else. In the trace the first
  // number counts such an edge if one input body already has it, as the union does, and the second
  // if it arises only where separate bodies meet.
  const Triangles block = MakeBox({1, 1, 0}, {2, 2, 1}), other = MakeBox({2, 2, 0}, {3, 3, 1});
  const struct {
    ZEOListPtrZEOBody blocks;
    const char* trace;
  } cases[] = {{{MakeBody(factory, block), MakeBody(factory, other)}, "NbNonManifoldEdges = 0 + 1\n"},
               {{Combine(ZEOBoolUnion, block, other)}, "NbNonManifoldEdges = 1 + 0\n"},
               {{}, "NbNonManifoldEdges = 0 + 0\n"}};
  for (const auto& test : cases) {
    const Traces traces;
    EXPECT_TRUE(Run(Create(MakeRoomWith(test.blocks))));
    EXPECT_THAT(traces.GetText(), testing::HasSubstr(test.trace));
  }
}
