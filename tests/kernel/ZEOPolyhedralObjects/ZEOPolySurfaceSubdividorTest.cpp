/*
 * Divides meshes into parts, by the values of their triangles or along bars that have more than
 * two triangles, and checks the faces, edges and vertices that a body gets from the parts. Run
 * creates edges for the bars between parts, and ZEOPolyBodyBoundingEdgesCreator later adds edges
 * for what is left of the borders. Most meshes are so small that the numbers of cells can be
 * worked out by hand; on a bumpy ball, two subdividors are compared part by part instead. Parts,
 * faces, edges, triangles and vertices count from 1, but halves of bars and the lists of
 * ZEOPolyFaceSubdividor from 0.
 */
#include "ZEOPolyhedralObjects/ZEOPolySurfaceSubdividor.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <map>

#include "Meshes.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyIsZEOBodyReady.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyBoundingEdgesCreator.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"
#include "ZEOPolyhedralObjects/ZEOPolyFaceSubdividor.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshBars.h"
#include "ZEOPolyhedralObjects/ZEOPolyPartitionFromMap.h"
#include "ZEOPolyhedralObjects/ZEOPolySilhouettePartition.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceBorderLoopsExtractor.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"

namespace {

using testing::ElementsAre;

// Returns the numbers of faces, edges and vertices.
std::vector<int> CountCells(const ZEOPolyBody& body) {
  return {body.GetNbFaces(), body.GetNbEdges(), body.GetNbVertices()};
}

// A square of 4 x 4 cells, whose triangles get values by their position. Vertex 5 i + j + 1 lies at (i, j).
struct Square {
  // The value belongs to the centre of a triangle, the mean of its corners. Its coordinates are a
  // third or two thirds away from a whole number, so a limit such as x < 1 is never ambiguous.
  template <class ValueAt>
  explicit Square(ValueAt valueAt) : mesh(MakeMesh(support::MakeSquare(4, 4))) {
    for (int t = 1; t <= mesh->GetNbTriangles(); ++t) {
      int v[3];
      mesh->GetTriangle(t, v);
      ZEOMathPoint sum;
      for (const int vertex : v) {
        ZEOMathPoint position;
        mesh->GetVertexPosition(vertex, position);
        sum = sum + position;
      }
      values.Insert(t, valueAt(sum.GetX() / 3, sum.GetY() / 3));
    }
  }
  ZEORef<ZEOPolyMeshImpl> mesh;
  // Members are initialized in the order of their declaration, so the map has to stand before the
  // partition that is built from it. It is still empty then, and the constructor's body fills it.
  ZEOMapOfIntToInt values;
  ZEOPolyPartitionFromMap partition{values};
  ZEORef<ZEOPolyBody> body{ZEOPolyBody::NewNative(0)};
};

TEST(ZEOPolySurfaceSubdividor, PartsMeetInEdgesAndBordersComeLater) {
  // The left column has 4 cells, so 8 triangles get 7. The other 12 cells are halved at y = 2: 12
  // triangles get 0 and 12 get -3.
  Square square([](double x, double y) { return x < 1 ? 7 : y < 2 ? 0 : -3; });
  ZEOPolySurfaceSubdividor subdividor(*square.mesh, square.partition);
  ZEOMapOfPtrToInt faceValues;
  ASSERT_EQ(subdividor.Run(square.body.Get(), &faceValues), S_OK);
  // The three edges start at (1, 2), where all parts meet, and end on the border at (1, 0), (1, 4)
  // and (4, 2), which makes 4 vertices. The border itself has no edges yet.
  EXPECT_THAT(CountCells(*square.body), ElementsAre(3, 3, 4));
  EXPECT_EQ(subdividor.GetNbSplitEdges(), 3);

  std::vector<int> values;
  int nbTriangles = 0;
  for (int i = 1; i <= 3; ++i) {
    EXPECT_EQ(square.body->GetFace(i)->GetSurface(), subdividor.GetSubMesh(i));
    // No part has the value 99, so it would show if Locate found the face but wrote nothing.
    int value = 99;
    EXPECT_TRUE(faceValues.Locate(square.body->GetFace(i), value));
    EXPECT_EQ(value, subdividor.GetSubMeshValue(i));
    values.push_back(value);
    nbTriangles += subdividor.GetSubMesh(i)->GetNbTriangles();
  }
  EXPECT_THAT(values, ElementsAre(7, 0, -3));
  // No triangle is lost or used twice: 8 + 12 + 12 = 32.
  EXPECT_EQ(nbTriangles, 32);

  // Now one edge covers the rest of each face's border.
  ASSERT_EQ(ZEOPolyBodyBoundingEdgesCreator().Run(square.body.Get()), S_OK);
  // The three vertices on the border divide it into one piece for each face, so 3 edges are added
  // but no vertex.
  EXPECT_THAT(CountCells(*square.body), ElementsAre(3, 6, 4));
  // A second run finds every border covered. It changes nothing, and that isn't an error.
  EXPECT_EQ(ZEOPolyBodyBoundingEdgesCreator().Run(square.body.Get()), S_OK);
  EXPECT_THAT(CountCells(*square.body), ElementsAre(3, 6, 4));
}

TEST(ZEOPolySurfaceSubdividor, CutsClosedEdges) {
  // The inner part has 2 x 2 cells, and its border is a closed line of 8 bars. No third part
  // touches it, so nothing prescribes where its edges end.
  const auto isInside = [](double x, double y) { return x > 1 && x < 3 && y > 1 && y < 3; };
  struct Third : ZEOPolySurfaceSubdividor::EdgesVtxManager {
    void GetVerticesIdxAmongClosedEdge(const ZEORawCollint& vertices, const ZEOIPolySurfaceVertexPositionConstLayer&,
                                       ZEORawCollint& cuts) override {
      // The first vertex of the closed line is repeated at the end, so 8 bars give 9 vertices.
      EXPECT_EQ(vertices.Size(), 9);
      // The cuts are ranks in the list of vertices. The edges from 2 to 5 and from 5 to 9 have 3
      // and 4 bars, and the one from 9, which is also 1, to 2 has the last bar.
      cuts = {2, 5, 9};
    }
  } third;
  struct Case {
    ZEORawCollint linked;
    ZEOPolySurfaceSubdividor::EdgesVtxManager* manager;
    int nbEdges;
  };
  // Without any request, a closed line is still cut into two edges. Vertex 8 at (1, 2) lies on the
  // line but vertex 1 at (0, 0) doesn't, so one usable vertex also leaves two edges. Vertices 7, 8
  // and 9 all lie on the side x = 1 and give three.
  for (const Case& c :
       {Case{{}, nullptr, 2}, Case{{8, 1}, nullptr, 2}, Case{{7, 8, 9}, nullptr, 3}, Case{{}, &third, 3}}) {
    Square square(isInside);
    ZEOPolySurfaceSubdividor subdividor(*square.mesh, square.partition);
    subdividor.SetListOfSurfVtxLinkedToPolyVtx(c.linked);
    subdividor.SetEdgesVtxManager(c.manager);
    ASSERT_EQ(subdividor.Run(square.body.Get(), nullptr), S_OK);
    // Around a closed line there are as many vertices as edges.
    EXPECT_THAT(CountCells(*square.body), ElementsAre(2, c.nbEdges, c.nbEdges));
    int nbBars = 0;
    for (int i = 1; i <= square.body->GetNbEdges(); ++i) {
      ZEOPolyEdgeOrbitCurveIterator curve(square.body->GetEdge(i)->GetFirstOrbit());
      // A curve with n vertices has n - 1 bars. Wherever the cuts are, the edges have to cover the
      // 8 bars without gaps or overlaps.
      nbBars += curve.GetCurve()->GetNbVertices() - 1;
      EXPECT_EQ(curve.GetCurve()->GetMesh(), subdividor.GetSubMesh(1));
    }
    EXPECT_EQ(nbBars, 8);
  }
}

// Checks that the bars of the parts equal those that are found by linking their triangles again.
void ExpectBars(const ZEOPolySurfaceSubdividor& subdividor) {
  for (int i = 1; i <= subdividor.GetNbSubMeshes(); ++i) {
    const ZEOPolyMeshBars expected(*subdividor.GetSubMesh(i)), &bars = *subdividor.GetSubMesh(i)->GetBars();
    // A failed ASSERT leaves only this function, not the test that calls it. It comes before the
    // loop because that asks both objects for the same halves.
    ASSERT_EQ(bars.GetNbTriangles(), expected.GetNbTriangles());
    EXPECT_EQ(bars.IsBranched(), expected.IsBranched());
    EXPECT_EQ(bars.CountParts(), expected.CountParts());
    for (int half = 0; half < bars.GetNbHalves(); ++half) {
      EXPECT_EQ(bars.GetAround(half), expected.GetAround(half));
      EXPECT_EQ(bars.GetStart(half), expected.GetStart(half));
      // Three successive halves belong to one triangle: 6, 7 and 8 to the one with index 2.
      EXPECT_EQ(bars.GetTriangleId(half / 3), expected.GetTriangleId(half / 3));
    }
  }
}

TEST(ZEOPolySurfaceSubdividor, DividesAlongBarsOfManyTriangles) {
  // Two cubes with a common wall.
  support::Triangles cubes;
  // The divisions are between integers: point 7 is (1, 1, 1) and point 11 is (2, 1, 1).
  for (int i = 0; i < 12; ++i) cubes.AddPoint(ZEOMathPoint(i / 4, i / 2 % 2, i % 2));
  // The first six quads close one cube, whose side {4, 6, 7, 5} is the wall at x = 1. The other
  // five complete the second cube, so each of the four bars around the wall has three triangles.
  const int quads[][4] = {{0, 1, 3, 2},   {0, 4, 5, 1}, {2, 3, 7, 6},   {0, 2, 6, 4},  {1, 5, 7, 3}, {4, 6, 7, 5},
                          {8, 10, 11, 9}, {4, 8, 9, 5}, {6, 7, 11, 10}, {4, 6, 10, 8}, {5, 9, 11, 7}};
  for (const auto& [a, b, c, d] : quads) cubes.AddQuad(a, b, c, d, 0);
  const ZEORef<ZEOPolyMeshImpl> mesh = MakeMesh(cubes);

  ZEOPolyTriangleConnection connection;
  ZEOPolySurfaceSubdividor subdividor(*mesh, connection);
  // Bars with three triangles are refused until AllowNonManifoldPolyBody is called, even if no
  // body is to be filled. The failure doesn't spoil the subdividor, which is used again below.
  EXPECT_EQ(subdividor.Run(nullptr, nullptr), E_FAIL);

  const ZEORef<ZEOPolyBody> body(ZEOPolyBody::NewNative(0));
  subdividor.AllowNonManifoldPolyBody();
  EXPECT_EQ(subdividor.Run(body.Get(), nullptr), S_OK);
  ExpectBars(subdividor);
  // The parts are the wall and the five other sides of each cube. All three end at the same closed
  // line of four bars, which is cut into two edges.
  EXPECT_THAT(CountCells(*body), ElementsAre(3, 2, 2));
  int nbUses = 0;
  for (int i = 1; i <= 3; ++i) {
    for (ZEOPolyFaceCellIterator it(body->GetFace(i)); !it.End(); ++it) ++nbUses;
  }
  // Each of the 3 faces uses both edges.
  EXPECT_EQ(nbUses, 6);
  EXPECT_EQ(ZEOPolyBodyBoundingEdgesCreator().Run(body.Get()), S_OK);
  EXPECT_THAT(CountCells(*body), ElementsAre(3, 2, 2));
}

// Returns the outer skin of unit cubes, given by their lowest corners. Cubes that touch share points.
support::Triangles MakeCubes(const std::vector<std::array<int, 3>>& cubes) {
  support::Triangles mesh;
  std::map<std::array<int, 3>, int> pointAt;
  // Returns one index for each place, even if cubes touch only along an edge. The index of a new
  // point is the number of points before it is added.
  const auto getPoint = [&](std::array<int, 3> place) {
    const auto [entry, isNew] = pointAt.try_emplace(place, static_cast<int>(mesh.points.size()));
    if (isNew) mesh.AddPoint(ZEOMathPoint(place[0], place[1], place[2]));
    return entry->second;
  };
  for (const std::array<int, 3>& cube : cubes) {
    for (int axis = 0; axis < 3; ++axis) {
      for (const int side : {0, 1}) {
        std::array<int, 3> neighbour = cube, corner = cube;
        neighbour[axis] += 2 * side - 1;
        // If there is a cube on the other side, the wall lies within the matter and doesn't belong
        // to the skin.
        if (std::ranges::count(cubes, neighbour) > 0) continue;
        corner[axis] += side;
        std::array<int, 4> quad;
        for (int k = 0; k < 4; ++k) {
          std::array<int, 3> place = corner;
          // In the other two axes, k runs through (0, 0), (1, 0), (1, 1) and (0, 1),
          // counter-clockwise seen from the positive end of the axis. The lower side stores them
          // in reverse, so that all quads face outwards.
          place[(axis + 1) % 3] += k == 1 || k == 2;
          place[(axis + 2) % 3] += k >= 2;
          quad[side ? k : 3 - k] = getPoint(place);
        }
        mesh.AddQuad(quad[0], quad[1], quad[2], quad[3], 0);
      }
    }
  }
  return mesh;
}

TEST(ZEOPolySurfaceSubdividor, DividesPartsThatMeetThemselves) {
  // The first shape is a chain of cubes whose ends, {0, 0, 0} and {1, 1, 0}, meet only in the edge
  // at x = 1, y = 1. The skin touches itself there, with four sides around one edge. The second
  // shape has the same five cubes and one more that touches {1, 1, 1} only along x = 2, y = 2.
  const std::vector<std::array<int, 3>> shapes[] = {{{0, 0, 0}, {0, 0, 1}, {1, 0, 1}, {1, 1, 1}, {1, 1, 0}},
                                                    {{0, 0, 0}, {1, 1, 0}, {0, 0, 1}, {1, 0, 1}, {1, 1, 1}, {2, 2, 1}}};
  for (const auto& cubes : shapes) {
    const ZEORef<ZEOPolyMeshImpl> mesh = MakeMesh(MakeCubes(cubes));
    ZEOPolyTriangleConnection connection;
    ZEOPolySurfaceSubdividor subdividor(*mesh, connection);
    subdividor.AllowNonManifoldPolyBody();
    const ZEORef<ZEOPolyBody> body(ZEOPolyBody::NewNative(0));
    ASSERT_EQ(subdividor.Run(body.Get(), nullptr), S_OK);
    ExpectBars(subdividor);
    Poly::SetSolidType(body.Get());
    EXPECT_GT(body->GetNbFaces(), 1);
    EXPECT_EQ(ZEOPolyIsZEOBodyReady(body.Get(), ZEOTolerance(), 0, nullptr, nullptr), S_OK);
  }
}

TEST(ZEOPolyBodyBoundingEdgesCreator, EndsEdgesWhereAsked) {
  struct Corners : ZEOPolyBodyBoundingEdgesCreator::VertexCreator {
    unsigned char IsVertexToCreate(ZEOPolyBody*, ZEOPolyFace*, int vertex) override {
      // These are the corners of the square: (0, 0), (0, 4), (4, 0) and (4, 4).
      return vertex == 1 || vertex == 5 || vertex == 21 || vertex == 25;
    }
  } corners;
  for (const bool atCorners : {false, true}) {
    const ZEORef<ZEOPolyBody> body(ZEOPolyBody::NewNative(0));
    body->MakeFace(MakeMesh(support::MakeSquare(4, 4)).Get());
    ASSERT_EQ(ZEOPolyBodyBoundingEdgesCreator().Run(body.Get(), atCorners ? &corners : nullptr), S_OK);
    // The requested vertices replace the two that a closed border gets otherwise, so there are 4
    // edges and not 6.
    EXPECT_THAT(CountCells(*body), atCorners ? ElementsAre(1, 4, 4) : ElementsAre(1, 2, 2));
  }
}

// The ball has bumps, so that many small parts face the viewer. With `isOpen`, it lacks a cap, and some of the parts
// reach the border.
TEST(ZEOPolyFaceSubdividor, FindsTheSameParts) {
  for (const bool isOpen : {false, true}) {
    support::Triangles ball = support::MakeSphere(10, 4000);
    for (ZEOMathPoint& point : ball.points) {
      // The bump lies between -1 and 1, so distances from the centre change by at most a tenth.
      const double bump = std::sin(2 * point.GetX()) * std::sin(2 * point.GetY()) * std::sin(2 * point.GetZ());
      point = ZEOMathPoint() + (1 + 0.1 * bump) * ZEOMathVector(point);
    }
    if (isOpen) std::erase_if(ball.corners, [&](const auto& corners) { return ball.points[corners[0]].GetX() > 5; });
    // After triangles were erased, the list of groups has to be as long as that of the triangles
    // again.
    ball.groups.resize(ball.corners.size());
    const ZEORef<ZEOPolyMeshImpl> mesh = MakeMesh(ball);
    ZEOPolySilhouettePartition partition(*mesh, {0, 0.1, 1}, 0, 1e-4);

    std::vector<int> borderVertices;
    const ZEOPolyMeshBars bars(*mesh);
    for (int half = 0; half < bars.GetNbHalves(); ++half) {
      if (bars.IsBorder(half)) borderVertices.push_back(bars.GetStart(half));
    }
    EXPECT_EQ(borderVertices.empty(), !isOpen);

    ZEOPolySurfaceSubdividor slow(*mesh, partition);
    // Without a body, the parts and split edges are still computed.
    ASSERT_EQ(slow.Run(nullptr, nullptr), S_OK);
    ZEOPolyFaceSubdividor quick(*mesh, partition);
    ASSERT_FALSE(quick.IsUniform());
    ASSERT_EQ(quick.Run(borderVertices), S_OK);
    ASSERT_EQ(std::ssize(quick.GetParts()), slow.GetNbSubMeshes());
    EXPECT_GT(slow.GetNbSubMeshes(), 20);
    const std::vector<std::vector<int>> triangles = quick.CollectTriangles();
    for (int k = 1; k <= slow.GetNbSubMeshes(); ++k) {
      const ZEOPolyFaceSubdividor::Part& part = quick.GetParts()[k - 1];
      ZEOPolySubMesh* const expected = slow.GetSubMesh(k);
      EXPECT_EQ(part.value, slow.GetSubMeshValue(k));
      // Equal numbers and the membership of each triangle show that both sets are the same, as
      // long as no triangle is listed twice.
      ASSERT_EQ(std::ssize(triangles[k - 1]), expected->GetNbTriangles());
      for (const int triangle : triangles[k - 1]) EXPECT_TRUE(expected->HasTriangle(triangle));
      ZEOPolySurfaceBorderLoopsExtractor borders(expected);
      ASSERT_EQ(borders.Run(), S_OK);
      EXPECT_EQ(std::ssize(part.loops), borders.GetNbLoops());
    }
    ASSERT_EQ(std::ssize(quick.GetSplitEdges()), slow.GetNbSplitEdges());
    for (int k = 1; k <= slow.GetNbSplitEdges(); ++k) {
      // The split edges have to agree in their order, their direction and their first vertex too.
      EXPECT_TRUE(std::ranges::equal(quick.GetSplitEdges()[k - 1], slow.GetSplitEdge(k)));
    }
  }
}

TEST(ZEOPolySilhouettePartition, TurnsAtTheLimb) {
  support::Triangles cube = support::MakeCube(2);
  // A triangle without area on a side that faces the viewer.
  const auto [a, b, c] = cube.corners[0];
  // The first triangle is divided at the middle of its bar from a to b. Its neighbour still uses
  // the whole bar, so the flat triangle a, b, middle has to fill the gap. It is added last and
  // becomes triangle 14.
  const int middle = cube.AddPoint(0.5 * cube.points[a] + 0.5 * cube.points[b]);
  cube.corners[0] = {middle, b, c};
  cube.AddTriangle(a, middle, c, 0);
  cube.AddTriangle(a, b, middle, 0);
  const ZEORef<ZEOPolyMeshImpl> mesh = MakeMesh(cube);
  int first[3];
  mesh->GetTriangle(1, first);
  const ZEOMathVector side = (cube.points[b] - cube.points[a]) ^ (cube.points[c] - cube.points[a]);

  const auto count = [&](const ZEOPolySilhouettePartition& partition) {
    std::vector<int> counts(3);
    // The values -1, 0 and 1 are counted at the indices 0, 1 and 2. Triangles 13 and 14 are left
    // out, so each side of the cube counts as two.
    for (int t = 1; t <= 12; ++t) ++counts[partition.GetValue(t) + 1];
    return counts;
  };
  const ZEOPolySilhouettePartition along(*mesh, 5 * side, 0, 1e-4);
  EXPECT_THAT(count(along), ElementsAre(2, 8, 2));
  // A triangle without area has no normal, yet it gets the value of the side in which it lies.
  EXPECT_EQ(along.GetValue(14), 1);
  // From near enough all other sides face away.
  EXPECT_THAT(count(ZEOPolySilhouettePartition(*mesh, 5 * side, 1, 1e-4)), ElementsAre(10, 0, 2));
}

}  // namespace
