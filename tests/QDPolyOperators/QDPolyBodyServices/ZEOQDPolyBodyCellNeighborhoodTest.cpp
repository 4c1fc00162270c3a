/*
 * Tests the records that tell which cells lie around each vertex and edge of a topology. The
 * fixture builds them together with maps from cell to record, looks records up, collects their
 * reporting parents, and removes them when a test ends. The tests compare a record with what the
 * topology itself says about borders, sides, shells and volumes. The last test needs no records,
 * since it asks for the non-manifold edges directly.
 */
#include "QDPolyBodyServices/ZEOQDPolyBodyCellNeighborhood.h"

#include <gmock/gmock.h>

#include <map>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "support/Row.h"

using namespace testing;
using namespace support;

namespace {

using Neighborhood = ZEOQDPolyBodyCellNeighborhood;

class Neighborhoods : public Test {
 protected:
  // Runs after a test even if an ASSERT has left it early, so the records of the last Build are
  // released here.
  ~Neighborhoods() override {
    Neighborhood::RemoveBodyCellNeigborhoods(vertices, &vertexMap);
    Neighborhood::RemoveBodyCellNeigborhoods(edges, &edgeMap);
  }
  HRESULT Build(ZEOTopology& topology) {
    return Neighborhood::BuildBodyCellNeighborhoods(topology, cells, orientations, vertices, edges, &vertexMap,
                                                    &edgeMap);
  }
  // The cell must be a vertex or an edge from the last Build, as the pointer that is found is used
  // without a check for null. The dimension picks the map.
  const Neighborhood& At(const ZEOCell& cell) const {
    Neighborhood* found = nullptr;
    (cell.GetDimension() == 0 ? vertexMap : edgeMap).Locate(&cell, found);
    EXPECT_EQ(found->GetCell(), &cell);
    return *found;
  }
  static ZEOListPtrZEOGeometry ParentsOf(const Neighborhood& neighborhood) {
    ZEOListPtrZEOGeometry parents;
    neighborhood.GetParentsForReporting(parents);
    return parents;
  }
  Factory factory;
  ZEOListPtrZEOCell cells;
  ZEORawCollint orientations;
  ZEORawCollPV vertices, edges;
  ZEOMapOfPtrToPtr vertexMap, edgeMap;
};

}  // namespace

// In reports, a free cell is its own parent. The parents of other cells are the cells that they bound.
TEST_F(Neighborhoods, TellFreeCells) {
  // The two longer wires differ only in the repeated first point, which closes the second one.
  ZEOBody* const bodies[] = {
      MakeBody(factory, MakeCube(2)),
      MakeBody(factory, MakeSquare(3, 3, 1), Kind::Skin),
      MakeWire(factory, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}}),
      MakeWire(factory, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 0, 0}}),
      Row(factory).body,
  };
  for (ZEOBody* body : bodies) {
    ASSERT_EQ(Build(*body), S_OK);
    EXPECT_EQ(vertices.Size(), body->GetCells(0).Size());
    EXPECT_EQ(edges.Size(), body->GetCells(1).Size());
    for (const int dimension : {0, 1}) {
      for (const ZEOCell* cell : body->GetCells(dimension)) {
        EXPECT_EQ(At(*cell).IsCandidateForReporting(), cell->IsOnBorder(*body));
        EXPECT_EQ(ParentsOf(At(*cell)) == ZEOListPtrZEOGeometry{const_cast<ZEOCell*>(cell)}, cell->IsOnBorder(*body));
      }
    }
    // The sizes above are compared with the cells of a single body, so the records of this one go
    // before the next Build.
    Neighborhood::RemoveBodyCellNeigborhoods(vertices);
    Neighborhood::RemoveBodyCellNeigborhoods(edges);
  }
}

// A square of 2 x 2 faces has edges inside and on its border.
TEST_F(Neighborhoods, TellWhatLiesAround) {
  ZEOBody* square = MakeBody(factory, MakeSquare(2, 2, 1), Kind::Skin);
  ASSERT_EQ(Build(*square), S_OK);
  EXPECT_EQ(cells, square->GetCells(2));
  // MakeBody puts the faces of a skin into the shell with orientation -1, hence the -1 here and
  // for inShell below.
  EXPECT_THAT(orientations, Each(-1));
  int nbBorderEdges = 0;
  for (const ZEOCell* edge : square->GetCells(1)) {
    const auto& around = static_cast<const ZEOQDPolyBodyEdgeNeighborhood&>(At(*edge));
    ZEORawCollint sides, inShell;
    ZEOListPtrZEODomain shells;
    const ZEOListPtrZEOFace faces = around.GetBoundedFaces(&sides, &shells, &inShell);
    nbBorderEdges += around.GetValence() == 1;
    EXPECT_THAT(shells, Each(square->GetDomain(1)));
    EXPECT_THAT(inShell, Each(-1));
    for (int i = 1; i <= faces.Size(); ++i) {
      short side = 0;
      EXPECT_TRUE(edge->IsBounding(*faces[i], side));
      EXPECT_EQ(side, sides[i]);
    }
    // A border edge is its own parent, as in TellFreeCells, so only inner edges are compared with
    // their two faces.
    if (around.GetValence() < 2) continue;
    EXPECT_EQ(ParentsOf(around), ZEOListPtrZEOGeometry({faces[1], faces[2]}));
  }
  // Each of the 4 faces has two sides on the outer border, 8 in all. At the 4 corners, both sides
  // are parts of one edge, which leaves 4.
  EXPECT_EQ(nbBorderEdges, 8 - 4) << "a border edge passes the corner of its face";
}

TEST_F(Neighborhoods, TellOfVertices) {
  ZEOBody* wire = MakeWire(factory, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}});
  auto* face = static_cast<ZEOFace*>(MakeBody(factory, MakeSquare(1), Kind::Skin)->GetCells(2)[1]);
  ZEOVertex* middle = static_cast<ZEOWire*>(wire->GetDomain(1))->GetVertex(1);
  // The middle vertex of the wire now also lies alone inside a face, so it has two edges and a
  // face around it.
  ZEOVertexInFace* lone = factory->CreateVertexInFace();
  face->AddVertex(*middle, *lone, nullptr);
  face->AddDomain(*lone, ZEOLocationInside);
  ZEOShell* shell = factory->CreateShell();
  shell->AddCell(*face, 1);
  wire->AddDomain(*shell);

  ASSERT_EQ(Build(*wire), S_OK);
  const auto& around = static_cast<const ZEOQDPolyBodyVertexNeighborhood&>(At(*middle));
  const ZEOListPtrZEOCell wireEdges = wire->GetDomain(1)->GetCells(1);
  ZEOListPtrZEOCell bounded;
  ZEORawCollint ends;
  around.GetBoundedCells(bounded, &ends);
  // The vertex ends the first edge (-1) and starts the second (1). The place inside the face has
  // no bounded cell, so it is listed as null with 2, while the reporting parents name the face.
  EXPECT_EQ(bounded, ZEOListPtrZEOCell({wireEdges[1], wireEdges[2], nullptr}));
  EXPECT_EQ(ends, ZEORawCollint({-1, 1, 2}));
  EXPECT_EQ(around.GetValence(), 3);
  EXPECT_EQ(ParentsOf(around), ZEOListPtrZEOGeometry({wireEdges[1], wireEdges[2], face}));
}

TEST_F(Neighborhoods, KnowVolumesAroundWires) {
  ZEOBody* cube = MakeBody(factory, MakeCube(10));
  ZEOBody* wire = MakeWire(factory, {{0, 0, 0}, {1, 0, 0}});
  auto* volume = static_cast<ZEOVolume*>(cube->GetCells(3)[1]);
  // The cube now also holds the edge of the wire, with matter all around it. The edges of the skin
  // border the outside, and null is expected for them.
  volume->AddDomain(*wire->GetDomain(1), ZEOLocationInside);
  ASSERT_EQ(Build(*cube), S_OK);
  for (const ZEOCell* edge : cube->GetCells(1)) {
    EXPECT_EQ(At(*edge).GetVolumeWithFullCell(), wire->IsHolding(*edge) ? volume : nullptr);
  }
}

TEST_F(Neighborhoods, NothingToBuild) {
  EXPECT_EQ(Build(*factory->CreateBody()), E_FAIL);
  // A face is refused too, though it has edges and vertices: the operand must be a body.
  EXPECT_EQ(Build(*MakeBody(factory, MakeCube(1))->GetCells(2)[1]), E_FAIL);
  EXPECT_EQ(cells.Size() + vertices.Size() + edges.Size(), 0);
}

// At each edge of a common wall, the wall is listed twice, and one other face of each volume.
TEST_F(Neighborhoods, FindNonManifoldEdges) {
  const Row row(factory);
  std::vector<Neighborhood::NonManifoldEdge> found;
  ASSERT_EQ(Neighborhood::RetrieveNonManifoldEdgesInTopo(*row.body, found), S_OK);
  // The row has two common walls with four edges each: 2 x 4 = 8.
  EXPECT_EQ(found.size(), 8u);
  for (const auto& [edge, sides] : found) {
    ASSERT_EQ(sides.size(), 4u);
    std::map<const ZEODomain*, int> sums;
    int nbWalls = 0;
    for (const auto& side : sides) {
      sums[side.shell] += side.relativeOrientation;
      nbWalls += side.face == row.faces[1] || side.face == row.faces[2];
    }
    // The four sides belong to two shells. In each, the orientations cancel, since the skin comes
    // to the edge on one face and leaves it on another.
    EXPECT_THAT(sums, ElementsAre(Pair(_, 0), Pair(_, 0))) << "each shell passes the edge";
    EXPECT_EQ(nbWalls, 2);
  }
  // The list still has the 8 edges of the row, so this also shows that the call empties it.
  ASSERT_EQ(Neighborhood::RetrieveNonManifoldEdgesInTopo(*MakeBody(factory, MakeCube(2)), found), S_OK);
  EXPECT_TRUE(found.empty());
}
