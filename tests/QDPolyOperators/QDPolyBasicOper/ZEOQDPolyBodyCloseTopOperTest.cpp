/*
 * Closes open shells by filling their planar openings with faces, and checks the solids that
 * result. A test cuts openings into a mesh by naming the middles of the faces to leave out, builds
 * a skin from the rest and runs the operator through the fixture. Volume, number of volumes and
 * number of faces then show which openings were joined, kept apart or nested. Further tests cover
 * the plane used for the new faces, shells that touch themselves, and bodies that are refused with
 * a certain message.
 */
#include "public/ZEOQDPolyBodyCloseTopOper.h"

#include <cmath>

#include "QDPolyBodyServices/ZEOQDPolyAdvancedToolKit.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "framework/ZEOQDPolyErrorLocations.h"
#include "public/ZEOQDPolyBodyBooleanTopOper.h"
#include "public/ZEOQDPolyShellBodyTopOper.h"
#include "support/OperatorTest.h"

namespace {

using support::Kind;
using support::MakeBox;
using support::MakeCube;
using support::Triangles;

class ZEOQDPolyBodyCloseTopOperTest : public support::OperatorTest {
 protected:
  ZEOBody* Close(ZEOBody* body, double tolerance = 0) {
    const int nbObjects = factory->GetNbObjects();
    ZEOQDPolyBodyCloseTopOper* oper = ZEOCreatePolyBodyCloseTopOper(factory.Get(), NewTopData(), body);
    // With 0 the setter isn't called, so the operator works with its own tolerance.
    if (tolerance > 0) oper->SetToleranceValue(tolerance);
    ZEOBody* result = Run(oper);
    // This comes before the objects are counted, so that what it removes isn't taken for something
    // left by a failed run.
    ZEOQDPolyRemoveLocations(error.Get());
    EXPECT_TRUE(result || factory->GetNbObjects() == nbObjects) << "nothing else stays of a failed run";
    return result;
  }

  // Returns the mesh without the faces whose middle is one of these points.
  static Triangles Open(Triangles mesh, const std::vector<ZEOMathPoint>& openings) {
    Triangles open;
    // The points stay complete, even those no longer used, so the corner numbers of the remaining
    // triangles still hold.
    open.points = mesh.points;
    for (std::size_t i = 0; i < mesh.corners.size(); ++i) {
      // The middle is that of the whole group, so the triangles of a face are left out together.
      if (std::ranges::any_of(openings, [&](const ZEOMathPoint& at) {
            return GetMiddle(mesh, mesh.groups[i]).DistanceTo(at) < 1e-6;
          })) {
        continue;
      }
      const auto [a, b, c] = mesh.corners[i];
      open.AddTriangle(a, b, c, mesh.groups[i]);
    }
    return open;
  }

 private:
  // Returns the middle of a group of triangles of one size.
  static ZEOMathPoint GetMiddle(const Triangles& mesh, int group) {
    ZEOMathPoint sum;
    int count = 0;
    for (std::size_t i = 0; i < mesh.corners.size(); ++i) {
      for (const int corner : mesh.corners[i]) {
        if (mesh.groups[i] != group) continue;
        sum = sum + mesh.points[corner];
        ++count;
      }
    }
    // Corners shared by two triangles count twice. In a square these are the ends of the diagonal,
    // so the mean is still the middle. The group is taken from a triangle of the mesh, so count
    // can't be 0.
    return 1.0 / count * sum;
  }
};

Triangles Join(Triangles first, const Triangles& second) { return first.Append(second); }

// Makes one face for each side instead of one for each tile.
Triangles JoinTiles(Triangles tiles, int nbTilesOfSide) {
  // Whole division joins the tiles: with 16 to a side, groups 0 to 15 become 0 and 16 to 31 become
  // 1.
  for (int& group : tiles.groups) group /= nbTilesOfSide;
  return tiles;
}

}  // namespace

TEST_F(ZEOQDPolyBodyCloseTopOperTest, FillsPlanarOpenings) {
  // The cup is a cube of 6 without its top. The core is a box of 2 x 2 x 4 that opens in the same
  // plane, and the tray is the cup with that core turned inside out, which makes it a hole of 16.
  const ZEOMathPoint top(0, 0, 3), bottom(0, 0, -3), right(3, 0, 0);
  const Triangles cup = Open(MakeCube(6), {top}), tiles = support::MakeTiledCube(6, 3, 1),
                  smallTiles = support::MakeTiledCube(6, 4, 1), core = Open(MakeBox({-1, -1, -1}, {1, 1, 3}), {top}),
                  tray = Join(cup, Triangles(core).Invert());
  // Zero volumes stand for a body that is refused. Tiles that touch in a corner get a face each,
  // 52 + 2 = 54, while two that share an edge get one together, 52 + 1 = 53. In the turned case
  // three of the five tiles form a row, so 91 faces remain and 3 are added.
  const struct {
    const char* name;
    Triangles mesh;
    double volume;
    int nbVolumes, nbFaces;
  } cases[] = {
      {"nothing open", MakeCube(6), 216, 1, 6},
      {"one opening", cup, 216, 1, 6},
      {"two that face each other", Open(MakeCube(6), {top, bottom}), 216, 1, 6},
      {"two side by side", Open(MakeCube(6), {top, right}), 0, 0, 0},
      {"tiles that touch in a corner", Open(tiles, {{-2, -2, 3}, {0, 0, 3}}), 216, 1, 54},
      {"a tile that touches others in all its corners",
       Open(tiles, {{-2, -2, 3}, {-2, 2, 3}, {0, 0, 3}, {2, -2, 3}, {2, 2, 3}}), 216, 1, 54},
      {"tiles that touch across a sharp edge", Open(tiles, {{2, 0, 3}, {3, 2, 2}}), 216, 1, 54},
      {"holes of one face that touch in a corner",
       JoinTiles(Open(smallTiles, {{-0.75, -0.75, 3}, {0.75, 0.75, 3}, {2.25, -0.75, 3}}), 16), 216, 1, 6 + 3},
      {"turned tiles in a row and others that touch them in corners",
       Open(smallTiles, {{0.75, 3, -2.25}, {0.75, 3, -0.75}, {0.75, 3, 0.75}, {-2.25, 3, -0.75}, {-0.75, 3, 2.25}})
           .Turn({1, 2, 3}, 0.5),
       216, 1, 94},
      {"tiles that share an edge", Open(tiles, {{0, -2, 3}, {0, 0, 3}}), 216, 1, 53},
      {"a loose face in it", Join(cup, support::MakeSquare(2).Move(0, 0, 3)), 216, 1, 7},
      {"a closed one beside", Join(cup, MakeCube(2).Move(9, 0, 0)), 224, 2, 12},
      {"an open one beside it, whose opening touches the first",
       Join(cup, Open(MakeBox({3, -3, -3}, {9, 3, 3}), {{6, 0, 3}})), 432, 2, 12},
      {"an open one on it, open to it", Join(cup, Open(MakeBox({-3, -3, 3}, {3, 3, 4}), {top})), 252, 2, 12},
      {"an open one inside, with its opening in the same plane", Join(cup, core), 216 - 16, 1, 11},
      {"one that fills the hole of another", Join(tray, core), 216, 2, 17},
      {"one that touches the wall of that hole", Join(tray, Open(MakeBox({0, -1, 0}, {1, 0, 3}), {{0.5, -0.5, 3}})),
       216 - 13, 2, 17},
      {"an open one inside, below", Join(cup, Open(MakeCube(2), {{0, 0, 1}})), 216 - 8, 1, 12},
  };
  // For the nested cases, the tray has 216 - 16 = 200, and the core fills the other 16. The box of
  // 1 x 1 x 3 in the hole adds 3 instead, hence 216 - 13. Both have 5 + 5 + 5 faces and get one
  // more for each of the two openings.
  for (const auto& each : cases) {
    SCOPED_TRACE(each.name);
    ZEOBody* body = support::MakeBody(factory, each.mesh, Kind::Skin);
    // The faces are listed before the run, so that kept faces can be told from filled ones
    // afterwards.
    const ZEOListPtrZEOCell faces = body->GetCells(2);
    const ZEOBody* result = Close(body);
    ASSERT_EQ(result != nullptr, each.nbVolumes > 0);
    if (!result) continue;
    EXPECT_NEAR(support::GetTriangles(*result).GetVolume(), each.volume, 1e-9);
    EXPECT_EQ(result->GetCells(3).Size(), each.nbVolumes);
    EXPECT_EQ(result->GetCells(2).Size(), each.nbFaces);
    for (ZEOCell* face : result->GetCells(2)) {
      const ZEOListPtrZEOGeometry origins = journal->GetFirsts(*face);
      EXPECT_TRUE(faces.Locate(face) > 0 || ZEOKVXCast<ZEOEdge>(origins.Get(1)))
          << "Filled faces come from the edges around them.";
    }
  }
}

TEST_F(ZEOQDPolyBodyCloseTopOperTest, FillsOpeningsOnThePlaneOfTheirEdges) {
  // The origin of this plane lies beside the opening. Surfaces are compared by address below, so
  // an equal plane made by the operator wouldn't do.
  ZEOPlane* top = factory->CreatePlane(ZEOMathPlane({7, 7, 3}, ZEOMathI, ZEOMathJ));
  ZEOBody* cup = support::MakeBody(factory, Open(MakeCube(6), {{0, 0, 3}}), Kind::Skin);
  const double near = 0.1;
  ZEOQDPolyAdvancedToolKit(*ZEOGeoPolyFactory::GetPolyFactory(factory.Get()), nullptr)
      .UpdateBodyEdgesOnReferencePlane(*cup, *top, &near);
  const ZEOBody* result = Close(cup);
  ASSERT_TRUE(result);
  for (ZEOCell* face : result->GetCells(2)) {
    const ZEOSurface* surface = static_cast<ZEOFace*>(face)->GetPolySurface()->GetReferenceSurface();
    // A face lies on this plane exactly if it isn't one of the cup's own.
    EXPECT_EQ(surface == top, !cup->IsHolding(*face));
  }
}

// A chain of five cubes with bends, of which the first and the last one touch along an edge. One face is missing, or
// two that only touch at a corner.
TEST_F(ZEOQDPolyBodyCloseTopOperTest, ClosesShellsThatTouchThemselves) {
  ZEOBody* bend = nullptr;
  // Cubes that follow each other here share a side. The first and the last share the edge from (1,
  // 0, 1) to (1, 1, 1).
  for (const ZEOMathPoint& low : {ZEOMathPoint(0, 0, 0), {0, 1, 0}, {0, 1, 1}, {1, 1, 1}, {1, 0, 1}}) {
    ZEOBody* cube = support::MakeBody(factory, MakeBox(low, low + ZEOMathVector(1, 1, 1)));
    bend = bend ? Run(ZEOCreatePolyBooleanTopOper(factory.Get(), NewTopData(), ZEOBoolUnion, bend, cube)) : cube;
    ASSERT_TRUE(bend);
  }
  const auto countCommon = [](const ZEOCell& one, const ZEOCell& other, int dimension) {
    const ZEOListPtrZEOCell cells = other.GetCells(dimension);
    return std::ranges::count_if(one.GetCells(dimension), [&](ZEOCell* cell) { return cells.Locate(cell) > 0; });
  };
  const ZEOListPtrZEOCell faces = bend->GetCells(2);
  for (ZEOCell* face : faces) {
    for (ZEOCell* other : faces) {
      // A face paired with itself stands for one missing face, which AppendOnce keeps from being
      // listed twice. Other pairs count if they have one vertex and no edge in common.
      if (other != face && (countCommon(*face, *other, 0) != 1 || countCommon(*face, *other, 1) > 0)) continue;
      ZEOListPtrZEOFace removed = {static_cast<ZEOFace*>(face)};
      removed.AppendOnce(static_cast<ZEOFace*>(other));
      const ZEOBody* result = Close(Run(ZEOCreatePolyShellBodyTopOper(factory.Get(), NewTopData(), bend, removed, 0)));
      ASSERT_TRUE(result);
      EXPECT_NEAR(support::GetTriangles(*result).GetVolume(), 5, 1e-9);
    }
  }
}

TEST_F(ZEOQDPolyBodyCloseTopOperTest, RefusesWhatHasNoPlanarOpening) {
  Triangles saddle = Open(MakeCube(6), {{0, 0, 3}});
  for (ZEOMathPoint& point : saddle.points) {
    // Two opposite corners of the top go up by 0.1. No plane holds the four corners, but one at z
    // = 3.05 is 0.05 from each, which a tolerance of 0.2 allows.
    if (point.GetZ() > 0 && point.GetX() * point.GetY() > 0) point = point + ZEOMathVector(0, 0, 0.1);
  }
  ZEOBody* body = support::MakeBody(factory, saddle, Kind::Skin);
  EXPECT_FALSE(Close(body));
  EXPECT_EQ(error->GetMsgId(), "TopOpInCloseNonPlanarOpening");
  EXPECT_TRUE(Close(body, 0.2)) << "near enough to a plane";
  // The arm from x = 3 to 6 is 0.1 thick, half the tolerance used below. The opening is the long
  // side at y = 0.
  const Triangles angle = support::MakePrism({{0, 0, 0}, {6, 0, 0}, {6, 0.1, 0}, {3, 0.1, 0}, {3, 3, 0}, {0, 3, 0}}, 2);
  ZEOBody* thin = support::MakeBody(factory, Open(angle, {{3, 0, 1}}), Kind::Skin);
  EXPECT_TRUE(Close(thin, 0.2)) << "a wall thinner than the tolerance";

  // A fin on an edge has no border all around, a wall from edge to edge none at all. A step beside the opening would
  // get no thickness.
  Triangles fin = MakeCube(6), wall = fin, step = Open(fin, {{0, 0, -3}});
  // The other two meshes were copied from the plain cube above, before the fin gets its points, so
  // the three shapes don't mix. Group 6 makes the added quad a face of its own beside the six of
  // the cube.
  const int outside[] = {fin.AddPoint({3, -6, -6}), fin.AddPoint({-3, -6, -6})};
  fin.AddQuad(0, 1, outside[0], outside[1], 6);
  // Edges 0-1 and 6-7 lie diagonally opposite, so the wall crosses the closed cube and has no free
  // edge.
  wall.AddQuad(0, 1, 7, 6, 6);
  const int beside[] = {step.AddPoint({-3, -6, -3}), step.AddPoint({3, -6, -3})};
  step.AddQuad(1, 0, beside[0], beside[1], 6);
  for (const Triangles& mesh : {support::MakeSquare(2), fin, wall, step}) {
    EXPECT_FALSE(Close(support::MakeBody(factory, mesh, Kind::Skin)));
    EXPECT_EQ(error->GetMsgId(), "TopOpInCloseInvalidOpening");
  }
  // A solid is refused, and without a body there isn't even an operator.
  EXPECT_FALSE(Close(support::MakeBody(factory, MakeCube(2))));
  EXPECT_FALSE(ZEOCreatePolyBodyCloseTopOper(factory.Get(), nullptr, nullptr));
}
