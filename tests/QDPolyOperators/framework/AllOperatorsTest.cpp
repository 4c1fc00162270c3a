// What the framework promises for every operator, tried on real ones. A new operator is one more line in the table.

#include <gmock/gmock.h>

#include <functional>
#include <memory>
#include <new>
#include <string>
#include <thread>
#include <vector>

#include "WQ2CLAMP/ZEOError.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOGeometricObjects/ZEOKVXOrmModel.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathStream/ZEOKVXProgressBar.h"
#include "ZEOMathematics/ZEOMathPoint2D.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactSolids.h"
#include "ZEOTopologicalObjects/ZEOExtTopOperator.h"
#include "ZEOTopologicalObjects/ZEOTopJournalTools.h"
#include "public/ZEOConverterPolyToExactBody.h"
#include "public/ZEOConverterToPolyhedralBody.h"
#include "public/ZEOPolyhedralORMIsoCurves.h"
#include "public/ZEOPolyhedralORMIsoSurface.h"
#include "public/ZEOQDPoly3DPartitionTopOper.h"
#include "public/ZEOQDPolyAdaptiveExtrusionTopOper.h"
#include "public/ZEOQDPolyBodyBooleanTopOper.h"
#include "public/ZEOQDPolyBodyCellDividerTopOper.h"
#include "public/ZEOQDPolyBodyCheckerCleanerTopOper.h"
#include "public/ZEOQDPolyBodyCloseTopOper.h"
#include "public/ZEOQDPolyBodyDecimateTopOper.h"
#include "public/ZEOQDPolyBodyEnclosureTopOper.h"
#include "public/ZEOQDPolyBodyExtremumTopOper.h"
#include "public/ZEOQDPolyBodyIntersectTopOper.h"
#include "public/ZEOQDPolyBodyIntersectWireTopOper.h"
#include "public/ZEOQDPolyBodyJoinTopOper.h"
#include "public/ZEOQDPolyBodyJoinWiresTopOper.h"
#include "public/ZEOQDPolyBoundaryTopOper.h"
#include "public/ZEOQDPolyCavityExtractTopOper.h"
#include "public/ZEOQDPolyClashTopOper.h"
#include "public/ZEOQDPolyCompatibleTopOper.h"
#include "public/ZEOQDPolyDirectionalParallelTopOper.h"
#include "public/ZEOQDPolyDirectionalProjectionTopOper.h"
#include "public/ZEOQDPolyDisconnectShellBoundaryTopOper.h"
#include "public/ZEOQDPolyDisconnectShellTopOper.h"
#include "public/ZEOQDPolyDisconnectWireTopOper.h"
#include "public/ZEOQDPolyDraftOffsetWireTopOper.h"
#include "public/ZEOQDPolyExtractCellsTopOper.h"
#include "public/ZEOQDPolyExtrapolWireOnShellTopOper.h"
#include "public/ZEOQDPolyFillSweepRibbonTopOper.h"
#include "public/ZEOQDPolyFillWireTopOper.h"
#include "public/ZEOQDPolyGeoTessBodyTopOper.h"
#include "public/ZEOQDPolyIntersectByMultiBodiesTopOper.h"
#include "public/ZEOQDPolyLayDownTopOper.h"
#include "public/ZEOQDPolyLinearExtrusionTopOper.h"
#include "public/ZEOQDPolyNormalProjectionTopOper.h"
#include "public/ZEOQDPolyOffsetVtxOnShellTopOper.h"
#include "public/ZEOQDPolyOffsetVtxOnWireTopOper.h"
#include "public/ZEOQDPolyPadPocketTopOper.h"
#include "public/ZEOQDPolyPartingLineTopOper.h"
#include "public/ZEOQDPolyPartitioningTopOper.h"
#include "public/ZEOQDPolyPlanarBooleanTopOper.h"
#include "public/ZEOQDPolyPlanarParallelTopOper.h"
#include "public/ZEOQDPolyPlanarPartitionTopOper.h"
#include "public/ZEOQDPolyPlanarProjectionTopOper.h"
#include "public/ZEOQDPolyRelimitBodyTopOper.h"
#include "public/ZEOQDPolyRibbonWireWireTopOper.h"
#include "public/ZEOQDPolyRoughOffsetTopOper.h"
#include "public/ZEOQDPolySculptingTopOper.h"
#include "public/ZEOQDPolyShellBodyTopOper.h"
#include "public/ZEOQDPolyShellFromClosedWireTopOper.h"
#include "public/ZEOQDPolySilhouetteTopOper.h"
#include "public/ZEOQDPolySkinExtrapolationTopOper.h"
#include "public/ZEOQDPolySplitShellTopOper.h"
#include "public/ZEOQDPolySplitVolumeTopOper.h"
#include "public/ZEOQDPolySplitWireTopOper.h"
#include "public/ZEOQDPolySweepDraftTopOper.h"
#include "public/ZEOQDPolySweepPadPartitionTopOper.h"
#include "public/ZEOQDPolyTrimShellsTopOper.h"
#include "public/ZEOQDPolyTrimWiresTopOper.h"
#include "public/ZEOQDPolyUnfoldWireTopOper.h"
#include "public/ZEOQDPolyVolumeByTrimTopOper.h"
#include "public/ZEOQDPolyWireBodyReducerTopOper.h"
#include "public/ZEOQDPolyWireOptimizerTopOper.h"
#include "public/ZEOQDPolyWireSmootherTopOper.h"
#include "support/ExactBodies.h"
#include "support/InnerCells.h"
#include "support/Tool.h"

namespace {

using namespace support;

// A cube without its last side.
Triangles MakeCup(double size) {
  // The cube has two triangles for each of its six sides, so 10 of the 12 remain. There is one
  // group for each triangle, so both lists must be cut to the same length.
  Triangles cup = MakeCube(size);
  cup.corners.resize(10);
  cup.groups.resize(10);
  return cup;
}

// The wire itself then lies on the support.
ZEOBody* LayDown(ZEOBody* wire, ZEOBody* support) {
  const std::unique_ptr<ZEOQDPolyLayDownTopOper> oper(
      ZEOCreatePolyLayDownTopOper(wire->GetContainer(), nullptr, wire, support));
  oper->SetDuplicationMode(0);
  // Stays null if the run fails. The error is dropped here, so a failure shows up as a missing
  // body in the scene.
  ZEOBody* laid = nullptr;
  ZEORef<ZEOError> error;
  oper->RunAndGetResult(laid, error.Out());
  return laid;
}

// Bodies for all operators, in a factory of their own.
struct Scene {
  // Members are initialised in the order of their declaration. The factory must come first because
  // the others are built in it, and it is also destroyed last.
  Factory factory;
  ZEOBody* cube = MakeBody(factory, MakeCube(2));
  // The cube reaches from -1 to 1 and the ball to x = 1.9, so each has a part outside the other.
  // The operators that cut or combine the two need this.
  ZEOBody* ball = MakeBody(factory, MakeSphere(1, 500).Move(0.9, 0.2, 0.1));
  ZEOBody* skin = MakeBody(factory, MakeCube(2), Kind::Skin);
  ZEOBody* ballSkin = MakeBody(factory, MakeSphere(1, 500).Move(0.9, 0.2, 0.1), Kind::Skin);
  ZEOBody* cup = MakeBody(factory, MakeCup(2), Kind::Skin);
  ZEOBody* tiles = MakeBody(factory, MakeSquare(4, 2, 1), Kind::Skin);
  // Starts where the tiles end, at x = 4, so that the two can be joined along that border.
  ZEOBody* besideTiles = MakeBody(factory, MakeSquare(4, 2, 1).Move(4, 0, 0), Kind::Skin);
  // Two cubes in one body that overlap from 0 to 1 in all three directions, which gives the
  // cleaner something to resolve.
  ZEOBody* crossing = MakeBody(factory, MakeCube(2).Append(MakeCube(2).Move(1, 1, 1)));
  ZEOBody* onBorder = MakeWire(factory, {{0.8, 0, 0}, {2.4, 0, 0}});
  ZEOBody* wire = MakeWire(factory, {{0.2, 0.1, 0}, {1.5, 0.3, 0}, {1.7, 1.2, 0}});
  // Crosses the wire at x = 1, so both trims have a place to cut.
  ZEOBody* acrossWire = MakeWire(factory, {{1, -1, 0}, {1, 1, 0}});
  // Needs the tiles to exist, so it has to stay below them.
  ZEOBody* laidWire = LayDown(MakeWire(factory, {{0.5, 0.1, 0}, {1.5, 0.3, 0}}), tiles);
  // Is the wire's middle point, where the wire can be cut in two.
  ZEOBody* point = MakeLoneVertices(factory, {{1.5, 0.3, 0}});
  ZEOBody* outline = MakeWire(factory, {{0, 0, 0}, {2, 0, 0}, {1, 1, 0}, {0, 0, 0}});
  ZEOPlane* ground = factory->CreatePlane(ZEOMathPlane({0, 0, 0}, ZEOMathK));
  ZEOBody* startRail = MakeWire(factory, {{0.2, 0.1, 0}, {0.2, 0.1, 1}});  // From the ends of the wire.
  ZEOBody* endRail = MakeWire(factory, {{1.7, 1.2, 0}, {1.8, 1.2, 1}});
  ZEOBody* exactCube = MakeExactBody(factory, MakeCube(2));
  ZEOBody* path = MakeWire(factory, {{-0.5, -0.5, -1}, {0.5, -0.3, -1}, {0.2, 0.6, -1}});  // on its lowest face
  ZEOBody* cylinder =
      GetResultOf(ZEOPQDTopCreateSolidCylinder(factory.Get(), nullptr, {0, 0, 0}, {0, 0, 3}, {2, 0, 0}));
  // A tool that leaves the top of a block.
  ZEOBody* block = MakeBody(factory, MakeBox({0, 0, 0}, {10, 10, 10}));
  ZEOBody* floor = MakeBody(factory, Tool::Make(9, 11).MakeFloor(), Kind::Skin);
  ZEOBody* wallsUp = MakeBody(factory, Tool::Make(9, 11).MakeWalls(12), Kind::Skin);
  ZEOBody* wallsDown = MakeBody(factory, Tool::Make(9, 11).MakeWalls(8), Kind::Skin);
  // Must stay the last member: it is the count that HasLeftNothing compares with, and a body made
  // after it would look like something left behind.
  const int nbObjects = factory->GetNbObjects();
};

// Two hexahedra of side 1, with a density that rises from one to the other.
ZEORef<ZEOKVXOrmModel> MakeTwoElements() {
  ZEORef<ZEOKVXOrmModel> model(ZEOKVXOrmModel::Create(3));
  std::vector<double> xyz;
  std::vector<float> densities;
  for (int k = 0; k < 12; ++k) {
    // Each group of four nodes is a unit square at x = k / 4, listed around its border: (0, 0),
    // (1, 0), (1, 1), (0, 1) in y and z. The density is 0, 0.4 and 0.8 on the three squares.
    xyz.insert(xyz.end(), {double(k / 4), double(k % 4 == 1 || k % 4 == 2), double(k % 4 >= 2)});
    densities.push_back(0.4f * (k / 4));
  }
  // Nodes are numbered from 1. The second element begins with the nodes 5 to 8 that end the first
  // one, which makes the two neighbours.
  const int ids[] = {1, 2}, nodes[] = {1, 2, 3, 4, 5, 6, 7, 8, 5, 6, 7, 8, 9, 10, 11, 12};
  model->AddNodes(12, 1, xyz.data(), densities.data());
  model->AddElements(2, 3, ids, nodes, nullptr);
  return model;
}

ZEORef<ZEOKVXOrmModel> MakeTwoQuadrangles() {
  ZEORef<ZEOKVXOrmModel> model(ZEOKVXOrmModel::Create(2));
  // Two rows of three nodes, at y = 0 and y = 1. The density is 0.4 * x, as in the two hexahedra.
  const double xyz[] = {0, 0, 0, 1, 0, 0, 2, 0, 0, 0, 1, 0, 1, 1, 0, 2, 1, 0};
  const float densities[] = {0, 0.4f, 0.8f, 0, 0.4f, 0.8f};
  // The nodes run around each quadrangle, so the upper row is taken backwards. Nodes 2 and 5 are
  // common to both.
  const int ids[] = {1, 2}, nodes[] = {1, 2, 5, 4, 2, 3, 6, 5};
  model->AddNodes(6, 1, xyz, densities);
  model->AddElements(2, 5, ids, nodes, nullptr);
  return model;
}

struct Case {
  const char* name;
  // Creates the operator and sets its options, but doesn't run it, so that the trial can attach
  // its progress bar first. The scene belongs to the caller and has to outlive the operator.
  std::function<ZEOQDPolyTopOperator*(ZEOGeoFactory*, ZEOTopData*, const Scene&)> create;
  int nbHeldObjects = 0;  // What the operator keeps in the factory for its getters, until it is deleted.
  bool keepsJournal = true;
};
// The test framework takes the name of a parameterised test from this text. Names must therefore
// be unique and consist of letters, digits and underscores.
void PrintTo(const Case& tried, std::ostream* out) { *out << tried.name; }

// The table holds functions and numbers but no bodies, so nothing is built when it is initialised.
// Each trial calls its function with a new scene.
const Case Cases[] = {
    {"Boundary",
     [](auto* factory, auto* data, auto& scene) {
       return ZEOCreatePolyBoundaryTopOper(factory, data, scene.tiles, nullptr, nullptr, ZEOPropagateNone);
     }},
    {"ExtractCells",
     [](auto* factory, auto* data, auto& scene) {
       // Cell lists count from 1, so this is the first face.
       return ZEOCreatePolyExtractCellsTopOper(factory, data, scene.cube, {scene.cube->GetCells(2)[1]}, 0);
     }},
    {"ShellBody",
     [](auto* factory, auto* data, auto& scene) {
       return ZEOCreatePolyShellBodyTopOper(factory, data, scene.cube,
                                            {ZEOKVXCast<ZEOFace>(scene.cube->GetCells(2)[1])}, 1);
     }},
    {"Partition",
     [](auto* factory, auto* data, auto& scene) { return ZEOCreatePoly3DPartitionTopOper(factory, data, scene.skin); }},
    {"Close",
     [](auto* factory, auto* data, auto& scene) { return ZEOCreatePolyBodyCloseTopOper(factory, data, scene.cup); }},
    {"Enclosure",
     [](auto* factory, auto* data, auto& scene) {
       return ZEOCreatePolyBodyEnclosureTopOper(factory, data, {scene.cylinder, scene.cube});
     }},
    {"Tessellation", [](auto* factory, auto* data,
                        auto& scene) { return ZEOCreateConverterToPolyhedralBody(factory, data, scene.cylinder); }},
    {"GeoTessellation",
     [](auto* factory, auto* data, auto& scene) {
       return ZEOCreatePolyGeoTessBodyTopOper(factory, data, scene.cylinder, nullptr);
     },
     1},
    {"ToExact", [](auto* factory, auto* data,
                   auto& scene) { return ZEOCreateConverterPolyToExactBody(factory, data, scene.wire); }},
    {"ConvertedWire",
     [](auto* factory, auto* data, auto& scene) {
       auto* optimizer = ZEOCreatePolyWireOptimizerTopOper(factory, data, scene.wire);
       // Asks for an exact wire as the result, which tries the optimizer in its role as a
       // converter.
       optimizer->SetConversionToExactResult(1);
       return optimizer;
     }},
    {"Cleaner",
     [](auto* factory, auto* data, auto& scene) {
       auto* cleaner = ZEOCreatePolyBodyCheckerCleanerTopOper(factory, data, scene.crossing);
       cleaner->DoCleaner(1);
       return cleaner;
     },
     2},
    {"LinearExtrusion",
     [](auto* factory, auto* data, auto& scene) {
       // The negative value puts the start behind the tiles and the end in front of them. The
       // direction is oblique to their plane.
       const double offsets[] = {-1, 2};
       return ZEOCreatePolyLinearExtrusionTopOper(factory, data, scene.tiles, ZEOMathDirection(1, 2, 3), offsets);
     }},
    {"FillWire",
     [](auto* factory, auto* data, auto& scene) { return ZEOCreatePolyFillWireTopOper(factory, data, scene.path); }},
    {"RibbonWireWire",
     [](auto* factory, auto* data, auto& scene) {
       return ZEOCreatePolyRibbonWireWireTopOper(factory, data, scene.wire, scene.path, 1);
     }},
    {"AdaptiveExtrusion",
     [](auto* factory, auto* data, auto& scene) {
       return ZEOCreatePolyAdaptiveExtrusionTopOper(factory, data, scene.wire, ZEOMathDirection(ZEOMathK),
                                                    scene.startRail, scene.endRail, 1, 1);
     }},
    {"FillSweepRibbon",
     [](auto* factory, auto* data, auto& scene) {
       auto* ribbon = ZEOCreatePolyFillSweepRibbonTopOper(factory, data, scene.wire);
       for (ZEOBody* rail : {scene.startRail, scene.endRail}) {
         // A rail's vertex 0 is the one on the wire, because both rails were drawn from the wire's
         // ends upwards.
         ribbon->AddSweepProfileBody(rail, static_cast<ZEOWire*>(rail->GetDomain(1))->GetVertex(0));
       }
       return ribbon;
     }},
    {"SweepDraft",
     [](auto* factory, auto* data, auto& scene) {
       auto* sweep = ZEOCreatePolySweepDraftTopOper(factory, data, scene.outline, ZEOMathDirection(ZEOMathK));
       sweep->SetGlobalProfile({-1.5, 3}, {0.2, 1});
       sweep->EnableVolumeClosure();
       return sweep;
     }},
    {"SweepPadPartition",
     [](auto* factory, auto* data, auto& scene) {
       auto* pad = ZEOCreatePolySweepPadPartitionTopOper(factory, data, scene.tiles, ZEOMathDirection(ZEOMathK));
       pad->SetTranslationValues({0, 1, 2});
       // The second coordinates repeat the translation values 0, 1 and 2, so the sketch has one
       // point for each level.
       pad->SetGlobalSketch({{0.2, 0}, {0.3, 1}, {0.2, 2}});
       // The layers give bodies besides the main result. RunAndSummarize fetches them by number
       // and removes them, or they would count as left behind.
       pad->AddLayerProfile(1, {1, 2}, 2, nullptr);
       pad->AddLayerProfile(2, {2, 3}, 3, nullptr);
       return pad;
     }},
    {"LayDown", [](auto* factory, auto* data,
                   auto& scene) { return ZEOCreatePolyLayDownTopOper(factory, data, scene.wire, scene.tiles); }},
    {"DirectionalProjection",
     [](auto* factory, auto* data, auto& scene) {
       return ZEOCreatePolyDirectionalProjectionTopOper(factory, data, scene.wire, scene.ball,
                                                        ZEOMathDirection(1, 2, 3));
     }},
    {"ExtrapolWireOnShell",
     [](auto* factory, auto* data, auto& scene) {
       // The wire has to lie on the tiles for this, which is why the scene lays it down
       // beforehand. The vertex must be one of this same wire.
       ZEODomain* wire = scene.laidWire->GetDomain(1);
       return ZEOCreatePolyExtrapolWireOnShellTopOper(factory, data, scene.laidWire, scene.tiles,
                                                      {static_cast<ZEOWire*>(wire)->GetVertex(0)}, {wire});
     }},
    {"NormalProjection",
     [](auto* factory, auto* data, auto& scene) {
       return ZEOCreatePolyNormalProjectionTopOper(factory, data, scene.point, scene.skin);
     }},
    {"PartingLine",
     [](auto* factory, auto* data, auto& scene) {
       return ZEOCreatePolyPartingLineTopOper(factory, data, scene.ball, ZEOMathDirection(1, 2, 3), 0.0);
     }},
    {"PartingWires",
     [](auto* factory, auto* data, auto& scene) {
       // Takes a point where the case before takes a direction, so the other way to create the
       // operator is tried too.
       auto* parting = ZEOCreatePolyPartingLineTopOper(factory, data, scene.tiles, ZEOMathPoint(1, 2, 3), 0.0);
       parting->EnableWireMode(0, 0);
       parting->EnableSuperfaceMode();
       return parting;
     }},
    {"PlanarPartition",
     [](auto* factory, auto* data, auto& scene) {
       return ZEOCreatePolyPlanarPartitionTopOper(factory, data, scene.outline, ZEOMathPlane({0, 0, 0}, ZEOMathK));
     }},
    {"ShellFromClosedWire",
     [](auto* factory, auto* data, auto& scene) {
       return ZEOCreatePolyShellFromClosedWireTopOper(factory, data, *scene.outline, *scene.ground);
     }},
    {"PlanarBoolean",
     [](auto* factory, auto* data, auto& scene) {
       return ZEOCreatePolyPlanarBooleanTopOper(factory, data, scene.tiles, nullptr);
     }},
    {"PlanarProjection",
     [](auto* factory, auto* data, auto& scene) {
       ZEOMathPlane plane({0, 0, 0}, ZEOMathDirection(1, 2, 3));
       return ZEOCreatePolyPlanarProjectionTopOper(factory, data, {scene.wire, scene.outline}, plane);
     }},
    {"UnfoldWire",
     [](auto* factory, auto* data, auto& scene) {
       auto* unfold = ZEOCreatePolyUnfoldWireTopOper(factory, data, scene.path, scene.exactCube, scene.exactCube);
       // The path runs on this face, so the mapping must name it. It is found by its place in the
       // list and depends on the cube's order of faces.
       auto* lowest = ZEOKVXCast<ZEOFace>(scene.exactCube->GetCells(2)[1]);
       unfold->SetUnfoldMappingOfFaces({lowest}, {lowest}, nullptr);
       unfold->SetUnfoldMathPlane(ZEOMathPlane({0, 0, 0}, ZEOMathK));
       return unfold;
     }},
    {"SkinExtrapolation",
     [](auto* factory, auto* data, auto& scene) {
       ZEOListPtrZEOEdge border;
       for (ZEOCell* edge : scene.tiles->GetCells(1)) {
         // Edges between two tiles are left out, since the skin can be extended only over its
         // outer border.
         if (edge->IsOnBorder(*scene.tiles)) border.Append(ZEOKVXCast<ZEOEdge>(edge));
       }
       return ZEOCreatePolySkinExtrapolationTopOper(factory, data, scene.tiles, 1, border);
     },
     0, false},
    {"Silhouette",
     [](auto* factory, auto* data, auto& scene) {
       auto* silhouette = ZEOCreatePolySilhouetteTopOper(factory, data, {scene.cube, scene.ball});
       // The screen at z = -5 lies below both bodies, whose lowest point is at -1.
       silhouette->SetProjectionScreenForShadows(ZEOMathPlane({0, 0, -5}, ZEOMathK), 1);
       return silhouette;
     },
     29},
    {"PlanarParallel",
     [](auto* factory, auto* data, auto& scene) {
       const ZEOMathPlane plane({0, 0, 0}, ZEOMathK);
       auto* parallel = ZEOCreatePolyPlanarParallelTopOper(factory, data, scene.outline, plane);
       parallel->SetOffsetValue(0.1);
       return parallel;
     }},
    {"BodyDecimate",
     [](auto* factory, auto* data, auto& scene) {
       auto* decimator = ZEOCreatePolyBodyDecimateTopOper(factory, data, scene.ball);
       decimator->SetChordalDeviation(0.05);
       return decimator;
     }},
    {"RoughOffset",
     [](auto* factory, auto* data, auto& scene) {
       auto* offset = ZEOCreatePolyRoughOffsetTopOper(factory, data, scene.cube);
       offset->SetOffsetValue(0.2);
       offset->SetMinimumAccuracyLevel(1);
       return offset;
     }},
    {"RoughOffsetOfSurface",
     [](auto* factory, auto* data, auto& scene) {
       auto* offset = ZEOCreatePolyRoughOffsetTopOper(factory, data, scene.tiles);
       offset->SetOffsetValue(0.4);
       offset->SetMinimumAccuracyLevel(1);
       // The tiles have no inside, so the offset is taken on both sides of the surface as a thick
       // layer.
       offset->EnableThickSurfaceMode();
       return offset;
     }},
    {"DraftOffsetWire",
     [](auto* factory, auto* data, auto& scene) {
       const ZEOMathDirection up(ZEOMathK);
       auto* draft = ZEOCreatePolyDraftOffsetWireTopOper(factory, data, scene.outline, up);
       draft->SetDraftAngle(0.5);
       draft->SetOffsetValue(0.1);
       return draft;
     }},
    {"DirectionalParallel",
     [](auto* factory, auto* data, auto& scene) {
       auto* parallel = ZEOCreatePolyDirectionalParallelTopOper(factory, data, scene.wire, scene.tiles, ZEOMathK);
       parallel->SetOffsetValue(0.1);
       return parallel;
     }},
    {"OffsetVtxOnShell",
     [](auto* factory, auto* data, auto& scene) {
       // The point lies on the tiles at x = 1.5, and 0.5 along x leads to x = 2, which is still
       // well inside them.
       auto* offset = ZEOCreatePolyOffsetVtxOnShellTopOper(factory, data, scene.point, scene.tiles, 0.5, ZEOMathI);
       offset->SetLayDown(1);
       return offset;
     }},
    {"OffsetVtxOnWire",
     [](auto* factory, auto* data, auto& scene) {
       // The operator needs the wire itself and not its body, and the vertex it starts from must
       // belong to that wire.
       auto& wire = static_cast<ZEOWire&>(*scene.outline->GetDomain(1));
       return ZEOCreatePolyOffsetVtxOnWireTopOper(factory, data, &wire, wire.GetVertex(0), 0.5, ZEOLengthAbsolute);
     }},
    {"WireSmoother",
     [](auto* factory, auto* data, auto& scene) {
       auto* smoother = ZEOCreatePolyWireSmootherTopOper(factory, data, scene.outline, 1);
       smoother->EnableInputSubdivision(0.2);
       smoother->EnableGeometryMapping();
       return smoother;
     }},
    {"WireBodyReducer",
     [](auto* factory, auto* data, auto& scene) {
       return ZEOCreatePolyWireBodyReducerTopOper(factory, data, scene.outline, 1);
     }},
    {"Union",
     [](auto* factory, auto* data, auto& scene) {
       return ZEOCreatePolyBooleanTopOper(factory, data, ZEOBoolUnion, scene.cube, scene.ball);
     }},
    {"Intersection",
     [](auto* factory, auto* data, auto& scene) {
       return ZEOCreatePolyBodyIntersectTopOper(factory, data, scene.cube, scene.ball);
     }},
    {"Clipping",
     [](auto* factory, auto* data, auto& scene) {
       return ZEOCreatePolyClippingTopOper(factory, data, 1, scene.skin, scene.ball);
     }},
    {"SplitShell",
     [](auto* factory, auto* data, auto& scene) {
       return ZEOCreatePolySplitShellTopOper(factory, data, scene.skin, scene.ball, 1);
     }},
    {"SplitVolume",
     [](auto* factory, auto* data, auto& scene) {
       return ZEOCreatePolySplitVolumeTopOper(factory, data, scene.cube, scene.ball, ZEOSplitPositiveSideOnly);
     }},
    {"Relimitation",
     [](auto* factory, auto* data, auto& scene) {
       return ZEOCreatePolyRelimitBodyTopOper(factory, data, scene.cube, scene.ball, -1);
     }},
    {"IntersectionBySeveralBodies",
     [](auto* factory, auto* data, auto& scene) {
       ZEOListPtrZEOBody others{scene.ball, scene.tiles};
       return ZEOCreatePolyIntersectByMultiBodiesTopOper(factory, data, scene.skin, others);
     }},
    {"IntersectionOfWires",
     [](auto* factory, auto* data, auto& scene) {
       // The wire starts inside the ball, about 0.7 from its centre, and ends outside, about 1.3
       // from it, so it crosses the ball's surface.
       return ZEOCreatePolyBodyIntersectWireTopOper(factory, data, scene.wire, scene.ball);
     }},
    {"DisconnectionOfWires",
     [](auto* factory, auto* data, auto& scene) {
       return ZEOCreatePolyDisconnectWireByVtx(factory, data, scene.wire, scene.point);
     }},
    {"SplitWire", [](auto* factory, auto* data,
                     auto& scene) { return ZEOCreatePolySplitWireTopOper(factory, data, scene.wire, scene.ball, 1); }},
    {"CavityExtract",
     [](auto* factory, auto* data, auto& scene) {
       return ZEOCreatePolyCavityExtractTopOper(factory, data, {scene.skin, scene.ball});
     }},
    {"CavityExtractWithFlow",
     [](auto* factory, auto* data, auto& scene) {
       auto* flow = ZEOCreatePolyCavityExtractTopOper(factory, data, {scene.ball});
       flow->SetFlowBox(scene.cylinder);
       flow->SetFlowPartition({scene.cup});
       return flow;
     }},
    {"Partitioning",
     [](auto* factory, auto* data, auto& scene) {
       // Both tools are open or hollow skins and not solids. The tiles cut the cube over just a
       // part of its width, from x = 0 on.
       auto* partitioning = ZEOCreatePolyPartitioningTopOper(factory, data, scene.cube, {scene.tiles, scene.ballSkin});
       partitioning->EnableResultCellsFiliationInfoRequest();
       return partitioning;
     }},
    {"Compatible",
     [](auto* factory, auto* data, auto& scene) {
       return ZEOCreatePolyCompatibleTopOper(factory, data, {scene.cube, scene.ball}, nullptr);
     }},
    {"Join",
     [](auto* factory, auto* data, auto& scene) {
       return ZEOCreatePolyBodyJoinTopOper(factory, data, {scene.tiles, scene.besideTiles});
     }},
    {"JoinWires",
     [](auto* factory, auto* data, auto& scene) {
       return ZEOCreatePolyBodyJoinWiresTopOper(factory, data, {scene.wire, scene.outline});
     }},
    {"Extremum",
     [](auto* factory, auto* data, auto& scene) {
       // The direction is square to a face of the cube, so the highest place is the whole top
       // face.
       return ZEOCreatePolyBodyExtremumTopOper(factory, data, scene.cube, ZEOMaximum, {0, 0, 1}, {0, 0, 0});
     }},
    {"ExtremumInLine",
     [](auto* factory, auto* data, auto& scene) {
       // Here the highest place is an edge, the one with y = 1 and z = 1.
       return ZEOCreatePolyBodyExtremumTopOper(factory, data, scene.cube, ZEOMaximum, {0, 1, 1}, {0, 0, 0});
     }},
    {"ExtremumAtPoint",
     [](auto* factory, auto* data, auto& scene) {
       // No edge of the cube is square to this direction, so the lowest place is a single corner,
       // (-1, -1, -1).
       return ZEOCreatePolyBodyExtremumTopOper(factory, data, scene.cube, ZEOMinimum, {1, 2, 3}, {0, 0, 0});
     }},
    {"LinearExtrusionUpTo",
     [](auto* factory, auto* data, auto& scene) {
       const double offsets[2] = {0, 1};
       ZEOBody* const targets[2] = {nullptr, scene.exactCube};
       return ZEOCreatePolyLinearExtrusionUpToTopOper(factory, data, scene.wire, ZEOMathDirection(0, 0, 1), offsets,
                                                      targets);
     }},
    {"PadPocket",
     [](auto* factory, auto* data, auto& scene) {
       ZEOBody* const limits[2] = {};
       // The outline is closed, which gives the pad a profile with an inside. No body limits it,
       // so the limit to the next one is set separately.
       auto* pad = ZEOCreatePolyPadPocketTopOper(factory, data, scene.cube, scene.outline, limits, ZEOMathK);
       pad->SetLimitToNextAlongAxis(1, 0);
       return pad;
     },
     70},
    {"TrimShells",
     [](auto* factory, auto* data, auto& scene) {
       return ZEOCreatePolyTrimShellsTopOper(factory, data, scene.skin, scene.ballSkin, 1, -1);
     }},
    {"TrimWires",
     [](auto* factory, auto* data, auto& scene) {
       return ZEOCreatePolyTrimWiresTopOper(factory, data, scene.wire, scene.acrossWire, 1, 1);
     }},
    {"TrimWiresOnSupport",
     [](auto* factory, auto* data, auto& scene) {
       return ZEOCreatePolyTrimWiresOnSupportTopOper(factory, data, scene.wire, scene.acrossWire, scene.tiles, 1, 1);
     }},
    {"VolumeByTrim",
     [](auto* factory, auto* data, auto& scene) {
       return ZEOCreatePolyVolumeByTrimTopOper(factory, data, scene.skin, scene.ballSkin, 1, 1);
     }},
    {"Sculpting",
     [](auto* factory, auto* data, auto& scene) {
       auto* sculpt = ZEOCreatePolySculptingTopOper(factory, data, scene.block);
       sculpt->AddBodyToSew(*scene.floor, 1, scene.wallsUp, scene.wallsDown);
       // The block appears twice: as the body to work on and as the matter.
       sculpt->AddMatterBody(scene.block, nullptr, nullptr);
       return sculpt;
     },
     177},
    {"Clash",
     [](auto* factory, auto* data, auto& scene) {
       auto* clash = ZEOCreatePolyClashTopOper(factory, data, *scene.cube, *scene.ball);
       // Asks for the cells of the clash as well; with the diagnosis alone there would be no body
       // to summarise.
       clash->SetOnlyDiagnosticRequired(0);
       return clash;
     }},
    {"DivisionOfCells",
     [](auto* factory, auto* data, auto& scene) {
       auto* divider = ZEOCreatePolyBodyCellDividerTopOper(factory, data, *scene.cube);
       // The cube's edges have the length 2, so the step of 1.5 forces a division.
       divider->SetStepLength(1.5);
       divider->EnableVolumeDivider();
       return divider;
     }},
    {"DisconnectShell",
     [](auto* factory, auto* data, auto& scene) {
       return ZEOCreatePolyDisconnectShellTopOper(factory, data, scene.tiles, scene.wire);
     }},
    {"DisconnectVolume",
     [](auto* factory, auto* data, auto& scene) {
       // The path lies on the cube's surface, at z = -1, so here the shell to cut bounds a volume,
       // unlike the open tiles above.
       return ZEOCreatePolyDisconnectShellTopOper(factory, data, scene.cube, scene.path);
     }},
    {"DisconnectShellBoundary",
     [](auto* factory, auto* data, auto& scene) {
       return ZEOCreatePolyDisconnectShellBoundaryTopOper(factory, data, scene.tiles, scene.onBorder);
     }},
    {"RemovalFromExactBody",
     [](auto* factory, auto* data, auto& scene) {
       // Mixes an exact body with a polyhedral one.
       return ZEOCreatePolyBooleanTopOper(factory, data, ZEOBoolRemoval, scene.exactCube, scene.ball);
     }},
    {"IsoSurface",
     [](auto* factory, auto* data, auto&) {
       auto* surface = ZEOCreatePolyhedralORMIsoSurface(factory, data, MakeTwoElements().Get());
       // The value lies between 0.4 and 0.8, so the surface passes through the second element, at
       // x = 1 + 0.1 / 0.4 = 1.25.
       surface->SetIsoValue(0.5);
       surface->SetVolumePartitionMode(1);
       return surface;
     },
     1},
    {"IsoCurves",
     [](auto* factory, auto* data, auto&) {
       auto* curves = ZEOCreatePolyhedralORMIsoCurves(factory, data, MakeTwoQuadrangles().Get());
       // With the density 0.4 * x the curves are at x = 0.5 and x = 1.25, one in each quadrangle.
       curves->SetIsoValues({0.2, 0.5});
       return curves;
     },
     1},
};

// Counts the values that it is given, and acts at the one with that number.
struct Bar : ZEOKVXProgressBar {
  // Answers 1 to go on; at the chosen value the answer is left to act, which may also throw. The
  // count is raised before the comparison, so it starts at 1 and actAt = 0 matches nothing.
  unsigned char SetProgress(double percent) override {
    EXPECT_THAT(percent, testing::AllOf(testing::Ge(20.0), testing::Le(60.0))) << "outside the operator's share";
    return ++nbValues == actAt ? act() : 1;
  }
  int nbValues = 0;
  int actAt = 0;
  // Must be set before actAt is, since calling an empty function throws an exception of its own.
  std::function<unsigned char()> act;
};

// One operator on a scene of its own, with a journal and a progress bar.
struct Trial {
  explicit Trial(const Case& tried)
      : nbHeldObjects(tried.nbHeldObjects), oper(tried.create(scene.factory.Get(), &topData, scene)) {
    // Gives the operator the share from 20 to 60 of the bar. The bar checks its values against the
    // same two numbers, so they have to be changed together.
    oper->SetProgressBarCB(&bar, 20, 60);
  }

  HRESULT Run() {
    // Makes actAt count from the beginning of this run, not of the trial.
    bar.nbValues = 0;
    return oper->RunAndGetResult(result, error.Out(), 0, 1);
  }
  // Runs to the end, and answers the numbers of the result's cells and the types of the journal's items. Result and
  // items are removed afterwards.
  std::vector<int> RunAndSummarize() {
    // Switches the interruption off, whatever the last run left in the bar.
    bar.actAt = 0;
    EXPECT_EQ(Run(), S_OK);
    if (!result) return {};
    std::vector<int> summary;
    // The first four numbers are the counts of vertices, edges, faces and volumes. The types of
    // the items follow, in the order of the journal.
    for (int dimension = 0; dimension <= 3; ++dimension) summary.push_back(result->GetCells(dimension).Size());
    // Asks for the first item in every round, because the one before has just been removed and
    // can't lead to the next.
    for (ZEOKVXJournal* item = journal->Next(nullptr); item; item = journal->Next(nullptr)) {
      summary.push_back(item->GetType());
      journal->RemoveItem(item);
    }
    // An operator may hand back one of its inputs as the result. That body belongs to the scene
    // and is needed for the next run.
    if (!oper->GetInputBodies().Locate(result)) scene.factory->Remove(result);
    // The layers of a pad are results too.
    auto* pad = dynamic_cast<ZEOQDPolySweepPadPartitionTopOper*>(oper.get());
    for (int layer = 1; pad && pad->GetLayerProfileResult(layer); ++layer) {
      scene.factory->Remove(pad->GetLayerProfileResult(layer));
    }
    return summary;
  }
  bool HasLeftNothing() const {
    // A negative number means that the operator has removed something of the scene, which is just
    // as wrong as leaving something.
    const int nbLeft = scene.factory->GetNbObjects() - scene.nbObjects;
    // What the operator keeps for its getters is allowed while it lives, and after its deletion
    // the limit drops to zero. It is a limit and not an exact number, since a run that was stopped
    // may have kept less.
    return nbLeft >= 0 && nbLeft <= (oper ? nbHeldObjects : 0) && !journal->Next(nullptr);
  }

  // The order of the members matters: the operator is created from the scene and the journal data,
  // so it must come after them. It is then also deleted before them and before the bar that it
  // reports to.
  const int nbHeldObjects;
  Scene scene;
  ZEORef<ZEOKVXJournalList> journal{new ZEOKVXJournalList(nullptr)};
  ZEOTopData topData{nullptr, journal.Get()};
  Bar bar;
  std::unique_ptr<ZEOQDPolyTopOperator> oper;
  ZEOBody* result = nullptr;
  ZEORef<ZEOError> error;
};

class EveryOperator : public testing::TestWithParam<Case> {};
// The prefix is empty, so a test is named by the operator alone, as in EveryOperator/Union in
// essence: suite, test and then the name from the table.
INSTANTIATE_TEST_SUITE_P(, EveryOperator, testing::ValuesIn(Cases), testing::PrintToStringParamName());

// Runs one operator again and again: once to the end, then three times for each progress value,
// stopped in a different way each time, and once more to the end. With 10 values that makes 32
// runs. The last one must give what the first one gave, so no run may leave a trace in the
// operator.
TEST_P(EveryOperator, EndsCleanlyWhereverItIsStoppedAndServesAgain) {
  Trial trial(GetParam());
  const std::vector<int> expected = trial.RunAndSummarize();
  EXPECT_TRUE(trial.HasLeftNothing());
  // Copied, because the next run sets the counter back to zero.
  const int nbValues = trial.bar.nbValues;
  // Without a progress value the loop below would do nothing and the test would pass without
  // having tried a stop.
  EXPECT_GT(nbValues, 0);

  // The bar's own field is the loop variable, so the bar acts at the next value in each round.
  for (trial.bar.actAt = 1; trial.bar.actAt <= nbValues; ++trial.bar.actAt) {
    SCOPED_TRACE("at progress value number " + std::to_string(trial.bar.actAt));
    // The answer 0 asks the operator to stop, which it must report as an interruption and not as
    // an ordinary error.
    trial.bar.act = [] { return 0; };
    EXPECT_EQ(trial.Run(), E_FAIL);
    EXPECT_TRUE(ZEOKVXIsInterruptError(trial.error.Get()));
    EXPECT_TRUE(trial.HasLeftNothing()) << "interrupted";

    // Raises an error in the middle of the work; the run has to catch it and hand it out. The
    // return type is written out because there is no return statement to deduce it from.
    trial.bar.act = []() -> unsigned char { ZEOKVXOutOfRange(); };
    EXPECT_EQ(trial.Run(), E_FAIL);
    EXPECT_TRUE(trial.error && trial.error->GetMsgId() == "KVXOutOfRange");
    EXPECT_TRUE(trial.HasLeftNothing()) << "after an error";

    trial.bar.act = []() -> unsigned char { throw std::bad_alloc(); };
    // A lack of memory isn't turned into an error: the exception has to reach the caller, and the
    // operator must clean up while it passes.
    EXPECT_THROW(trial.Run(), std::bad_alloc);
    EXPECT_TRUE(trial.HasLeftNothing()) << "without memory";
  }
  EXPECT_EQ(trial.RunAndSummarize(), expected);
  // Now the objects held for the getters must be gone as well.
  trial.oper.reset();
  EXPECT_TRUE(trial.HasLeftNothing());
}

TEST_P(EveryOperator, TellsWhatItsResultComesFrom) {
  Trial trial(GetParam());
  ASSERT_EQ(trial.Run(), S_OK);
  ASSERT_TRUE(trial.result);
  // The run and its result have been checked by now; just the check of the journal is left out.
  if (!GetParam().keepsJournal) return;
  ZEOUnicodeString text;
  ZEOKVXOutput report(text);
  ZEOTopCheckJournal check(trial.result, trial.topData, report);
  // The check needs to know the inputs, because the journal traces the result's cells back to
  // theirs.
  for (ZEOBody* input : trial.oper->GetInputBodies()) check.AddInput(input, ZEOChangedInput);
  try {
    check.Run();
  } catch (ZEOError* error) {
    // A wrong journal is thrown as a pointer to an error, which has to be released here. The
    // report has the details, so it becomes the message.
    ZEOError::Flush(error);
    ADD_FAILURE() << text.CStr();
  }
}

// Hosts close a factory at the end of a function, and the operators on the stack go afterwards.
TEST_P(EveryOperator, MayGoAfterItsFactoryWasClosed) {
  Trial trial(GetParam());
  EXPECT_EQ(trial.Run(), S_OK);
  ZEOGeoFactory* factory = trial.scene.factory.Get();
  // Without this reference the closing below and the one by the scene would be one too many, and
  // the counts could not be read afterwards.
  factory->AddRef();  // The scene closes it again.
  ZEOCloseKVXContainer(factory);
  // The result was left in the factory on purpose. The closing takes effect only when the operator
  // has gone, so the objects are still there.
  EXPECT_GT(factory->GetNbObjects(), 0);
  trial.oper.reset();
  // The deletion of the operator completes the closing, and the factory is emptied.
  EXPECT_EQ(factory->GetNbObjects(), 0);
}

// Each operator has a factory of its own. It is made and deleted on this thread, and run on another one.
TEST(AllOperators, RunSideBySide) {
  // Declared before the threads, so it is destroyed after them: a jthread waits for its end when
  // it is destroyed, and a trial must not go while it runs. The pointers keep a trial at its
  // address when the vector grows, which the references in the threads depend on.
  std::vector<std::unique_ptr<Trial>> trials;
  std::vector<std::jthread> threads;
  for (const Case& tried : Cases) {
    // Comes from a trial that is made, run and deleted on this thread, while the threads started
    // before may still be at work.
    const std::vector<int> expected = Trial(tried).RunAndSummarize();
    // Two trials of the same operator start one after the other, so that they can meet in the same
    // code. Data shared between instances would show up here.
    for (int copy = 0; copy < 2; ++copy) {
      Trial& trial = *trials.emplace_back(std::make_unique<Trial>(tried));
      // The numbers are copied into the thread because they go with this round of the loop. The
      // trial stays in the vector, so a reference is enough.
      threads.emplace_back([&trial, expected] {
        for (int run = 0; run < 5; ++run) EXPECT_EQ(trial.RunAndSummarize(), expected);
      });
    }
  }
}

}  // namespace
