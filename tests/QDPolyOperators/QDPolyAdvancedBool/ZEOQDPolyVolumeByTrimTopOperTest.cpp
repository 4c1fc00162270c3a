/*
 * Tests an operator that builds the volume enclosed between a body and a tool, whose bottom is the
 * extension and whose walls are a body to join. Create makes the three sheets and keeps them in
 * the fixture, so that a test can compare the origins in the journal with them after Run. The
 * expected volumes follow from the simple shapes, mostly a pocket 6 x 6 and 1 deep in a block of
 * side 10. Further tests cover refused input, stoppers, requested faces and edges, and how far the
 * volume is reduced. Requests, stoppers and bodies to join have to be set before Run.
 */
#include "public/ZEOQDPolyVolumeByTrimTopOper.h"

#include <numbers>

#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOQDModelInterfaces/ZEOKVXDiagnosis.h"
#include "ZEOQDModelInterfaces/ZEOTopOpInError.h"
#include "framework/ZEOQDPolyVariables.h"
#include "public/ZEOQDPolyBodyBooleanTopOper.h"
#include "support/Forced.h"
#include "support/OperatorTest.h"
#include "support/Tool.h"

namespace {

using namespace support;

class VolumeByTrim : public OperatorTest {
 protected:
  // Sides of body and tool, for a volume that is cut out of the body, and for one that is filled in on it.
  static constexpr short Cut = 1, Fill = -1;

  // The same side is given for body and tool. The operator may be null, so the callers check it
  // before they use it.
  ZEOQDPolyVolumeByTrimTopOper* Create(const Triangles& body, const Tool& tool, double height, short side) {
    shell = MakeBody(factory, body, Kind::Skin);
    floor = MakeBody(factory, tool.MakeFloor(), Kind::Skin);
    walls = MakeBody(factory, tool.MakeWalls(height), Kind::Skin);
    auto* oper = ZEOCreatePolyVolumeByTrimTopOper(factory.Get(), NewTopData(), shell, floor, side, side);
    if (oper) oper->SetBodyToJoin(walls, 0, 0);
    return oper;
  }

  ZEOBody *shell = nullptr, *floor = nullptr, *walls = nullptr;
};

TEST_F(VolumeByTrim, HoldsWhatLiesBetweenBodyAndTool) {
  const Triangles block = MakeBox({0, 0, 0}, {10, 10, 10});
  // The tool spans 6 x 6, so a bottom at z = 9 under the surface at 10 gives 36. A bottom that
  // climbs from 9.1 to 10.9 crosses the surface half way, and the wedge of 0.9 * 3 / 2 * 6 = 8.1
  // is on either side of it. With two bodies, the gap from x = 4 to 6 takes a third away, which
  // leaves two lumps of 12.
  const struct {
    const char* name;
    Triangles body;
    Tool tool;
    double height;  // to which its walls reach
    short side;
    double volume;  // 0 without result
    int nbLumps = 1;
    int error = 0;
  } cases[] = {
      {"flat pocket", block, Tool::Make(9, 9), 13, Cut, 36},
      {"flat pad", block, Tool::Make(11, 11), 7, Fill, 36},
      {"pocket of a tool that leaves the body", block, Tool::Make(9.1, 10.9), 13, Cut, 8.1},
      {"pad of the same tool", block, Tool::Make(9.1, 10.9), 7, Fill, 8.1},
      {"walls that end in the surface", block, Tool::Make(9, 9), 10, Cut, 36},
      {"tool in the surface", block, Tool::Make(10, 10), 13, Cut, 0},
      {"pad in the surface, near a side", block, {{{0, 1e-5, 10}, {8, 1e-5, 10}, {8, 8, 10}, {0, 8, 10}}}, 7, Fill, 0},
      {"tool apart", block, Tool::Make(12, 12), 13, Cut, 0, 0, 6601},
      {"walls in the sides of the body", block, {{{0, 1, 9}, {6, 1, 9}, {6, 9, 9}, {0, 9, 9}}}, 13, Cut, 48},
      {"two bodies", MakeBox({0, 0, 0}, {4, 10, 10}).Append(MakeBox({6, 0, 0}, {10, 10, 10})), Tool::Make(9, 9), 13,
       Cut, 24, 2},
      {"walls that end inside", block, Tool::Make(7, 10.5), 9, Cut, 0, 0, 9217},
      {"surface that ends in the tool", MakeSquare(4).Invert().Move(5, 3, 10), Tool::Make(9, 9), 13, Cut, 0, 0, 9217},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    auto* oper = Create(test.body, test.tool, test.height, test.side);
    ASSERT_TRUE(oper);
    // Counted with the input in place. Results and the bodies of an error are removed below, so
    // the number must be the same again whether the operator succeeds or fails.
    const int nbObjects = factory->GetNbObjects();
    ZEOBody* result = Run(oper);
    EXPECT_EQ(error ? error->GetId() : 0, test.error);
    // No result isn't always an error: a tool in the surface gives neither, while a tool apart
    // gives an error.
    EXPECT_EQ(result != nullptr, test.volume > 0);
    if (result) {
      EXPECT_NEAR(GetTriangles(*result).GetVolume(), test.volume, 1e-6);
      EXPECT_TRUE(GetTriangles(*result).IsClosed());
      EXPECT_EQ(result->GetDomains(3).Size(), test.nbLumps);
      for (ZEOCell* face : result->GetCells(2)) {
        const ZEOListPtrZEOGeometry origins = journal->GetFirsts(*face);
        ASSERT_GE(origins.Size(), 1);
        // These lists count from 1, so this is the first origin, which the check above makes sure
        // of.
        const auto& origin = static_cast<const ZEOCell&>(*origins[1]);
        EXPECT_TRUE(shell->IsHolding(origin) || floor->IsHolding(origin) || walls->IsHolding(origin));
      }
      factory->Remove(result);
    }
    // The bodies that show where an error is belong to the caller.
    const auto* located = dynamic_cast<const ZEOTopOpInError*>(error.Get());
    if (test.error == 9217) {
      ASSERT_TRUE(located && located->GetDiagnosisList().Size() == 1);
      ZEOListPtrZEOBody edges, none;
      // Hands out new bodies made of edges only, which have to be removed here for the count of
      // objects to come out even.
      located->GetDiagnosisList()[1]->GetLocation(edges, none);
      EXPECT_GE(edges.Size(), 1);
      for (ZEOBody* body : edges) {
        EXPECT_TRUE(body->IsHomogeneous(1));
        factory->Remove(body);
      }
    }
    EXPECT_EQ(factory->GetNbObjects(), nbObjects);
  }
}

TEST_F(VolumeByTrim, TellsThatASheetEndsInABall) {
  // The sheet ends at x = 20, but the ball, with its centre at 19 and a radius of 3, reaches to
  // 22. So the border of the sheet runs through the ball and no closed volume can be formed.
  ZEOBody *sheet = MakeBody(factory, MakeSquare(20), Kind::Skin),
          *ball = MakeBody(factory, MakeSphere(3, 12, 18).Move(19, 10, 0.1), Kind::Skin);
  EXPECT_FALSE(Run(ZEOCreatePolyVolumeByTrimTopOper(factory.Get(), NewTopData(), sheet, ball, 1, 1)));
  ASSERT_TRUE(error);
  EXPECT_EQ(error->GetId(), 9217);
}

// So far from the origin, rounding errors are nearly as large as the tool.
TEST_F(VolumeByTrim, RefusesATinyTool) {
  const auto makeCube = [this](const ZEOMathPoint& low, double size) {
    return MakeBody(factory, MakeBox(low, low + size * ZEOMathVector(1, 1, 1)), Kind::Skin);
  };
  // Near 1e5, neighbouring doubles are about 1.5e-11 apart, so an edge of 1e-10 is only some seven
  // steps long. The tool starts on an edge of the cube, where y and z end.
  ZEOBody *cube = makeCube({1e5 - 1, 1e5 - 2, 1e5 - 2}, 2), *tool = makeCube({1e5, 1e5, 1e5}, 1e-10);
  EXPECT_FALSE(Run(ZEOCreatePolyVolumeByTrimTopOper(factory.Get(), NewTopData(), cube, tool, Fill, Fill)));
  ASSERT_TRUE(error);
  EXPECT_EQ(error->GetId(), 9217);
}

// Beside the pocket there is a cup, 1 x 1 x 1, which belongs completely to the extension or to the body to join.
TEST_F(VolumeByTrim, ChoosesVolumesByTheirFaces) {
  // The cup spans 0.5 to 1.5 in x and y and the tool 2 to 8, so they don't touch. The cup adds
  // exactly 1 to the 36 of the pocket, and the volume alone tells whether it was chosen.
  const Tool tool = Tool::Make(9, 9), cup{{{0.5, 0.5, 9}, {1.5, 0.5, 9}, {1.5, 1.5, 9}, {0.5, 1.5, 9}}};
  const struct {
    const char* name;
    bool isCupOfExtension, keepsOthers, ignoresUnconnected;
    double volume;
  } cases[] = {
      {"cup of the extension", true, false, false, 37},
      {"which nothing connects", true, true, true, 36},
      {"cup of the body to join", false, false, false, 36},
      {"which is asked for, too", false, true, false, 37},
      {"and connected", false, true, true, 37},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    Triangles floor = tool.MakeFloor(), walls = tool.MakeWalls(13);
    (test.isCupOfExtension ? floor : walls).Append(cup.MakeCup(13));
    ZEOBody* block = MakeBody(factory, MakeBox({0, 0, 0}, {10, 10, 10}), Kind::Skin);
    auto* oper = ZEOCreatePolyVolumeByTrimTopOper(factory.Get(), NewTopData(), block,
                                                  MakeBody(factory, floor, Kind::Skin), Cut, Cut);
    ASSERT_TRUE(oper);
    oper->SetBodyToJoin(MakeBody(factory, walls, Kind::Skin), test.keepsOthers, test.ignoresUnconnected);
    const ZEOBody* result = Run(oper);
    ASSERT_TRUE(result) << (error ? error->GetNLSMessage().CStr() : "");
    EXPECT_NEAR(GetTriangles(*result).GetVolume(), test.volume, 1e-6);
  }
}

// A tool that meets few faces of many, and one around a spire that ends far above it.
TEST_F(VolumeByTrim, HoldsAlsoWhatLiesFarFromTheTool) {
  const Triangles tiled = MakeTiledCube(10, 10, 1).Move(5, 5, 5);
  const ZEOBody* withSpire =
      Run(ZEOCreatePolyBooleanTopOper(factory.Get(), NewTopData(), ZEOBoolUnion, MakeBody(factory, tiled),
                                      MakeBody(factory, MakeBox({4.5, 4.5, 9.5}, {5.5, 5.5, 20}))));
  ASSERT_TRUE(withSpire);
  // The spire is 1 x 1 and rises from the surface at 10 to 20, past the walls, which end at 13. It
  // belongs to the volume in full, so 36 + 10 = 46.
  const std::pair<Triangles, double> cases[] = {{tiled, 36}, {GetTriangles(*withSpire), 46}};
  for (const auto& [body, volume] : cases) {
    const ZEOBody* result = Run(Create(body, Tool::Make(9, 9), 13, Cut));
    ASSERT_TRUE(result);
    EXPECT_NEAR(GetTriangles(*result).GetVolume(), volume, 1e-6);
    for (const ZEOCell* face : shell->GetCells(2)) {
      ZEOListPtrZEOGeometry images;
      // The journal must know images of a face exactly if it doesn't report the face as deleted. A
      // face with neither, or with both, fails.
      EXPECT_EQ(journal->FindLasts(face, images, ZEOKVXJournal::OrItself) != S_OK, journal->IsDeleted(face));
      for (const ZEOGeometry* image : images) EXPECT_TRUE(result->IsHolding(static_cast<const ZEOCell&>(*image)));
    }
  }
}

// Round halves have all their corners in the surface that divides them.
TEST_F(VolumeByTrim, HoldsRoundHalves) {
  const Triangles ring = MakeTorus(3, 1, 12, 8).Turn(ZEOMathI, 0.3);
  double volume = 0;
  // Each round takes the other side of the sheet with a new ring and a new sheet. The halves must
  // add up to the volume of the mesh, which is less than that of a true torus, so the mesh is
  // measured.
  for (const short side : {1, -1}) {
    ZEOBody* sheet = MakeBody(factory, MakeSquare(20).Move(-10, -10, 0), Kind::Skin);
    const ZEOBody* half = Run(ZEOCreatePolyVolumeByTrimTopOper(factory.Get(), NewTopData(),
                                                               MakeBody(factory, ring, Kind::Skin), sheet, side, 1));
    ASSERT_TRUE(half) << (error ? error->GetNLSMessage().CStr() : "");
    volume += GetTriangles(*half).GetVolume();
  }
  EXPECT_NEAR(volume, ring.GetVolume(), 1e-6);
}

// One of the sheets ends inside the extension, so that trimming both fails.
TEST_F(VolumeByTrim, TellsWhatBecameOfAnOpenShell) {
  // The large sheet at z = 0 divides the cube, which reaches from -2 to 2. The small one at z = 1
  // starts at x = -1 and y = -1, so its border is inside the cube and it can't close off a piece.
  const Triangles sheets = MakeSquare(20, 4, 1).Move(-10, -10, 0).Append(MakeSquare(9, 3, 1).Move(-1, -1, 1));
  ZEOBody* sheet = MakeBody(factory, sheets, Kind::Skin);
  const ZEOBody* result = Run(ZEOCreatePolyVolumeByTrimTopOper(factory.Get(), NewTopData(), sheet,
                                                               MakeBody(factory, MakeCube(4), Kind::Skin), 1, 1));
  ASSERT_TRUE(result);
  // Half of the cube, 4 * 4 * 2. The small sheet has no part in it.
  EXPECT_NEAR(GetTriangles(*result).GetVolume(), 32, 1e-6);
  for (const ZEOCell* face : sheet->GetCells(2)) {
    for (const ZEOGeometry* image : journal->GetLasts(*face, ZEOKVXJournal::OrItself))
      EXPECT_TRUE(result->IsHolding(static_cast<const ZEOCell&>(*image)));
  }
}

// Of a box that was cut out, the top comes from the body, the bottom and the sides from the tool.
TEST_F(VolumeByTrim, TellsWhereFacesAndEdgesComeFrom) {
  auto* oper = Create(MakeBox({0, 0, 0}, {10, 10, 10}), Tool::Make(9, 9), 13, Cut);
  ASSERT_TRUE(oper);
  // Each object allocates its lists when it is made, and a copy would share them. As only the
  // operator deletes them, each one has to be handed over in a request.
  struct Faces {
    ZEOListPtrZEOCell &origins = *new ZEOListPtrZEOCell, &faces = *new ZEOListPtrZEOCell;
    ZEORawCollint& orientations = *new ZEORawCollint;
  };
  struct Edges : Faces {
    ZEOListPtrZEOCell& others = *new ZEOListPtrZEOCell;
  };
  // These lists are deleted with the operator.
  Faces ofShell, ofWalls;
  Edges rim, turnedRim, bottom, none;
  const auto requestFaces = [&](ZEOBody* body, Faces& faces) {
    oper->RequestResultFacesFromBody(*body, faces.origins, faces.faces, faces.orientations, 1);
  };
  const auto requestEdges = [&](ZEOBody* body, ZEOBody* other, Edges& edges) {
    oper->RequestResultEdgesFromBodies(*body, *other, edges.origins, edges.others, edges.faces, edges.orientations, 1);
  };
  requestFaces(shell, ofShell);
  requestFaces(walls, ofWalls);
  requestEdges(shell, walls, rim);
  // The same edges as for `rim`, asked for with the two bodies exchanged, to compare both answers
  // below.
  requestEdges(walls, shell, turnedRim);
  requestEdges(floor, walls, bottom);
  requestEdges(shell, floor, none);
  // The lists are read in this callback and not after Run, because they are gone once the operator
  // is.
  const ZEOBody* result = Run(oper, [&] {
    EXPECT_EQ(ofShell.faces.Size(), 1);
    EXPECT_TRUE(shell->IsHolding(*ofShell.origins[1]));
    EXPECT_EQ(ofWalls.faces.Size(), 4);
    EXPECT_EQ(ofWalls.origins, walls->GetCells(2));
    EXPECT_EQ(bottom.faces.Size(), 4);
    // The bottom is 1 below the surface and only the walls join the two, so they share no edge.
    EXPECT_EQ(none.faces.Size(), 0);
    ASSERT_EQ(rim.faces.Size(), 4);
    ASSERT_EQ(turnedRim.faces.Size(), 4);
    for (int i = 1; i <= 4; ++i) {
      // The two answers may list the edges in different orders, so each edge is looked up. Locate
      // counts from 1, and 0 would mean that it is missing.
      const int k = turnedRim.faces.Locate(rim.faces[i]);
      ASSERT_GT(k, 0);
      EXPECT_EQ(rim.origins[i], turnedRim.others[k]);
      EXPECT_EQ(rim.others[i], turnedRim.origins[k]);
      // With the bodies exchanged, origins and others change places and the orientation is
      // reversed.
      EXPECT_EQ(rim.orientations[i], -turnedRim.orientations[k]);
    }
  });
  EXPECT_TRUE(result);
}

TEST_F(VolumeByTrim, LosesTheStopper) {
  const Forced<int> isNotMinimized(ZEOQDPolyVariables::DisableZMinimizationFromStopper, 1);
  // The pocket reaches from z = 9 to 10. The first stopper takes 2 * 1 * 1 from its 36, and the
  // second starts at 12 and misses it. The last leaves 36 * 0.25 = 9 below its underside at 9.25.
  const struct {
    const char* name;
    Triangles stopper;
    double volume;
  } cases[] = {
      {"inside", MakeBox({4, 4, 8}, {6, 5, 12}), 34},
      {"apart", MakeBox({4, 4, 12}, {6, 5, 13}), 36},
      {"over all", MakeBox({0, 0, 8}, {10, 10, 12}), 0},
      // The bottom doesn't bound the piece above the stopper, so it is left out.
      {"across", MakeBox({0, 0, 9.25}, {10, 10, 9.5}), 9},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    auto* oper = Create(MakeBox({0, 0, 0}, {10, 10, 10}), Tool::Make(9, 9), 13, Cut);
    ASSERT_TRUE(oper);
    oper->AddStopperBody(MakeBody(factory, test.stopper), 0.5, {}, {0.25, 0.5});
    const int nbObjects = factory->GetNbObjects();
    ZEOBody* result = Run(oper);
    EXPECT_EQ(result != nullptr, test.volume > 0);
    // Even a stopper that takes everything is no error; there is just no result.
    EXPECT_FALSE(error);
    if (result) {
      EXPECT_NEAR(GetTriangles(*result).GetVolume(), test.volume, 1e-6);
      factory->Remove(result);
    }
    EXPECT_EQ(factory->GetNbObjects(), nbObjects);
  }
}

// A pocket, 10 x 8 and 1 deep, in a block. The extension is its wall at y = 0, or the part of it between `from` and
// `to`.
struct Pocket {
  // The corners go counterclockwise, seen from above, and the first two bound the extension. The
  // corners (10, 0) and (0, 0) are added only if the extension ends short of them, as equal points
  // would make a wall of no width.
  Pocket(double from, double to) {
    std::vector<std::pair<double, double>> corners = {{from, 0}, {to, 0}};
    if (to < 10) corners.emplace_back(10, 0);
    corners.emplace_back(10, 8);
    corners.emplace_back(0, 8);
    if (from > 0) corners.emplace_back(0, 0);
    // The walls rise to z = 1, past the top of the block at 0, so that they cross it. The points
    // at the bottom are 0 to size - 1, and the one above point k is size + k.
    for (const double z : {-1.0, 1.0}) {
      for (const auto& [x, y] : corners) others.AddPoint({x, y, z});
    }
    wall.points = others.points;
    // The index of the corner (0, 8): 3 of 4 corners for a full wall, and 4 of 6 for a part from 2
    // to 8, where (0, 0) comes after it.
    const int size = static_cast<int>(corners.size()), last = from > 0 ? size - 2 : size - 1;
    wall.AddQuad(0, 1, size + 1, size, 0);
    for (int k = 1; k < size; ++k) others.AddQuad(k, (k + 1) % size, size + (k + 1) % size, size + k, k);
    // A fan of size - 2 triangles round the corner (0, 8) makes the bottom. From a corner on y =
    // 0, the triangles between corners on that line would be flat. Their common group differs from
    // those of the walls.
    for (int k = last + 1; k < last + size - 1; ++k) others.AddTriangle((k + 1) % size, k % size, last, size);
  }
  const Triangles block = MakeBox({-5, -5, -10}, {15, 15, 0});
  Triangles wall, others;
};

// The space behind the stopper, seen from the wall, is left out too, whichever way the pocket opens.
TEST_F(VolumeByTrim, EndsInFrontOfTheStopper) {
  for (const double angle : {0.0, std::numbers::pi / 3, std::numbers::pi / 2, std::numbers::pi}) {
    SCOPED_TRACE(angle);
    // Takes the mesh by value, so that turning it leaves the pocket as it is.
    const auto make = [&](Triangles mesh, Kind kind) { return MakeBody(factory, mesh.Turn(ZEOMathI, angle), kind); };
    const Pocket pocket(0, 10);
    auto* oper = ZEOCreatePolyVolumeByTrimTopOper(factory.Get(), NewTopData(), make(pocket.block, Kind::Skin),
                                                  make(pocket.wall, Kind::Skin), 1, 1);
    ASSERT_TRUE(oper);
    oper->SetBodyToJoin(make(pocket.others, Kind::Skin), 0, 0);
    oper->AddStopperBody(make(MakeBox({3, 2, -2}, {7, 5, 2}), Kind::Solid), 0, {}, {});
    const ZEOBody* result = Run(oper);
    ASSERT_TRUE(result);
    // Of 10 * 8 * 1, the stopper takes 4 * 3 and the space behind it, from y = 5 to 8, another 4 *
    // 3. Turning everything about the x axis must not change this.
    EXPECT_NEAR(GetTriangles(*result).GetVolume(), 56, 1e-6);
  }
}

TEST_F(VolumeByTrim, IsNoLargerThanTheExtensionNeeds) {
  const Pocket pocket(2, 8);
  // The extension covers x from 2 to 8 only. Level 0 keeps the whole pocket of 80, the others only
  // what lies straight behind the extension, 6 * 8 = 48.
  const struct {
    const char* name;
    int level;
    double angle, volume;
  } cases[] = {{"everything", 0, 0, 80}, {"upright walls", 2, 0, 48}, {"all minimised", 7, 0, 48}};
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    auto* oper =
        ZEOCreatePolyVolumeByTrimTopOper(factory.Get(), NewTopData(), MakeBody(factory, pocket.block, Kind::Skin),
                                         MakeBody(factory, pocket.wall, Kind::Skin), 1, 1);
    ASSERT_TRUE(oper);
    const double angles[] = {test.angle, 5}, minLength = 0.25;
    oper->SetConnectingShape(*MakeBody(factory, pocket.others, Kind::Skin), ZEOMathK, 0, angles, test.level, &minLength,
                             0, 0);
    const ZEOBody* result = Run(oper);
    ASSERT_TRUE(result);
    EXPECT_NEAR(GetTriangles(*result).GetVolume(), test.volume, 1e-6);
  }
}

}  // namespace
