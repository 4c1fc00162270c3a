/*
 * Tests the extraction of border loops from triangle meshes. Small meshes are written out as
 * vertex numbers, and each loop found is turned into text that shows its order and the vertices
 * where loops touch. A loop follows the direction of its triangles, so the surface stays on its
 * left. Manifold loops must be requested before the extractor runs, and the loops are read
 * afterwards.
 */
#include "ZEOPolyhedralObjects/ZEOPolySurfaceBorderLoopsExtractor.h"

#include <gmock/gmock.h>

#include <string>
#include <vector>

#include "ZEOPolyhedralObjects/ZEOPolyMeshImpl.h"
#include "ZEOPolyhedralObjects/ZEOPolySubMesh.h"

namespace {

using Triangles = std::vector<std::array<int, 3>>;

ZEORef<ZEOPolyMeshImpl> MakeMesh(int nbVertices, const Triangles& triangles) {
  ZEORef<ZEOPolyMeshImpl> mesh(ZEOPolyMeshImpl::New(1, 0, 0));
  // The points lie on a parabola, so no three are in line and no triangle is flat. The positions
  // do not follow the shapes that the tests describe.
  for (int v = 1; v <= nbVertices; ++v) mesh->AddVertex(ZEOMathPoint(v, v * v, 0));
  for (const auto& [a, b, c] : triangles) EXPECT_GT(mesh->AddTriangle(a, b, c), 0);
  return mesh;
}

// Lists the vertices of each loop, such as "1 2 3* 4+". The loop passes a vertex with * several times. Another loop
// passes one with +, too.
std::vector<std::string> GetLoops(const ZEOIPolyMesh& mesh, bool forceManifold = false) {
  ZEOPolySurfaceBorderLoopsExtractor extractor(&mesh);
  if (forceManifold) extractor.ForceManifoldLoops();
  EXPECT_EQ(extractor.Run(), S_OK);
  std::vector<std::string> loops;
  for (ZEOPolySurfaceBorderLoopsExtractor::LoopIterator loop(extractor); !loop.End(); ++loop) {
    std::string text;
    for (ZEOPolySurfaceBorderLoopsExtractor::LoopVertexIterator it(loop); !it.End(); ++it) {
      text += (text.empty() ? "" : " ") + std::to_string(it.GetVertexId());
      if (!it.IsVtxManifoldInLoop()) text += "*";
      if (it.IsVtxConnectedToAnotherLoop()) text += "+";
    }
    loops.push_back(text);
  }
  EXPECT_EQ(extractor.GetNbLoops(), static_cast<int>(loops.size()));
  return loops;
}

// A square ring, with the vertices 1-4 outside and 5-8 inside, counter-clockwise.
const Triangles Annulus = {{1, 2, 5}, {2, 6, 5}, {2, 3, 6}, {3, 7, 6}, {3, 4, 7}, {4, 8, 7}, {4, 1, 8}, {1, 5, 8}};

TEST(ZEOPolySurfaceBorderLoopsExtractor, KeepsTheSurfaceOnTheLeft) {
  using Loops = std::vector<std::string>;
  struct Case {
    const char* name;
    Triangles triangles;
    Loops loops, manifoldLoops;
  };
  const Case cases[] = {
      {"nothing", {}, {}, {}},
      {"tetrahedron", {{1, 2, 3}, {1, 4, 2}, {2, 4, 3}, {3, 4, 1}}, {}, {}},
      {"disc", {{1, 2, 3}, {1, 3, 4}}, {"1 2 3 4"}, {"1 2 3 4"}},
      {"annulus", Annulus, {"1 2 3 4", "6 5 8 7"}, {"1 2 3 4", "6 5 8 7"}},
      {"touch at a vertex", {{1, 2, 3}, {3, 4, 5}}, {"1 2 3+", "3+ 4 5"}, {"1 2 3+", "3+ 4 5"}},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    // Shapes that need fewer than 8 vertices leave some unused, and these must not produce loops.
    const ZEORef<ZEOPolyMeshImpl> mesh = MakeMesh(8, c.triangles);
    EXPECT_EQ(GetLoops(*mesh), c.loops);
    EXPECT_EQ(GetLoops(*mesh, true), c.manifoldLoops);
  }
}

TEST(ZEOPolySurfaceBorderLoopsExtractor, PassesAVertexTwiceWhereAHoleTouchesTheBorder) {
  // Vertex 5 of the annulus is merged with 1.
  const ZEORef<ZEOPolyMeshImpl> mesh = MakeMesh(8, {{2, 6, 1}, {2, 3, 6}, {3, 7, 6}, {3, 4, 7}, {4, 8, 7}, {4, 1, 8}});
  // The border passes 1 once from 6 to 2 and once from 4 to 8. This is a single loop unless
  // manifold loops are forced, which cuts it at 1 into two that touch there.
  EXPECT_THAT(GetLoops(*mesh), testing::ElementsAre("6 1* 2 3 4 1* 8 7"));
  EXPECT_THAT(GetLoops(*mesh, true), testing::ElementsAre("6 1+ 8 7", "1+ 2 3 4"));
}

TEST(ZEOPolySurfaceBorderLoopsExtractor, SeesOnlyTheTrianglesOfASubMesh) {
  const ZEORef<ZEOPolyMeshImpl> mesh = MakeMesh(8, Annulus);
  // Triangles 3 and 4 share the bar 3-6. The bars 3-7 and 2-6 have their other triangle outside
  // the part and so become border.
  const ZEORef<ZEOPolySubMesh> part(ZEOPolySubMesh::New(mesh.Get(), {4, 3}));
  EXPECT_THAT(GetLoops(*part), testing::ElementsAre("2 3 7 6"));
}

TEST(ZEOPolySurfaceBorderLoopsExtractor, FailsWhereNeighboursFaceOppositeWays) {
  // The first two triangles both run from 3 to 1, though neighbours should pass a shared bar in
  // opposite directions. The third triangle touches neither, and one loop is still counted after
  // the failure.
  const ZEORef<ZEOPolyMeshImpl> mesh = MakeMesh(7, {{1, 2, 3}, {1, 4, 3}, {5, 6, 7}});
  ZEOPolySurfaceBorderLoopsExtractor extractor(mesh.Get());
  EXPECT_EQ(extractor.Run(), E_FAIL);
  EXPECT_EQ(extractor.GetNbLoops(), 1);
}

}  // namespace
