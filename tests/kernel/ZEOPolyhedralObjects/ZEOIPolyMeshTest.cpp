/*
 * Checks that the different kinds of meshes (editable, compact, proxy, part and edited copy)
 * answer the same questions alike. Most tests start from a flat square grid, whose numbers and
 * areas are easy to work out. The table of kinds makes each mesh from the same grid, and
 * ExpectConsistent compares the ways to read it with one another. Other tests cover editing,
 * normals, copies, neighbourhoods and bounding boxes. Parts and proxies read from their parent, so
 * the tests also change the parent and look at it through them.
 */
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"

#include <gmock/gmock.h>

#include <numbers>
#include <set>
#include <span>

#include "Meshes.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyFlipTrianglesOper.h"
#include "ZEOPolyhedralObjects/ZEOPolyBoundingVolumeCompute.h"
#include "ZEOPolyhedralObjects/ZEOPolyCompactMeshConst.h"
#include "ZEOPolyhedralObjects/ZEOPolyDeltaMeshConst.h"
#include "ZEOPolyhedralObjects/ZEOPolyDeltaMeshRemove.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshCopier.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshTools.h"
#include "ZEOPolyhedralObjects/ZEOPolyProxyMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolySubMesh.h"

using testing::ElementsAre;

namespace {

// Vertices 1 to 16 in rows of four, triangles 1 to 18 in pairs, all pointing up.
ZEORef<ZEOPolyMeshImpl> MakeGrid(unsigned char vertexNormals = 0) {
  // The side is 3, so the area is 9 and each triangle has 0.5.
  return MakeMesh(support::MakeSquare(3.0, 3), vertexNormals);
}

double GetUpwardArea(const ZEOIPolyMesh& mesh) {
  double area = 0;
  const ZEOPolyMeshView view = mesh.GetView();
  for (int k = 0; k < view.count; ++k) {
    const std::array<int, 3> v = view.GetVertices(view.GetTriangleId(k));
    // Triangles that face down count as negative, so the sum shows a wrong sense as well as a
    // missing triangle.
    area += ((view.position[v[1]] - view.position[v[0]]) ^ (view.position[v[2]] - view.position[v[0]])).GetZ() / 2;
  }
  return area;
}

// Checks that the view, the iterators, the single queries and the neighbourhood agree.
void ExpectConsistent(const ZEOIPolyMesh& mesh) {
  const ZEOPolyMeshView view = mesh.GetView();
  ASSERT_EQ(view.count, mesh.GetNbTriangles());
  ZEORef<ZEOIPolySurfaceVertexFacetNeighborhood> neighborhood;
  mesh.GetVertexFacetNeighborhood(neighborhood.Out());
  std::set<int> used;
  int count = 0;
  for (ZEOIPolyMeshTriangleIterator it(&mesh); !it.End(); ++it, ++count) {
    // The iterator has to follow the order of the view, not just give the same set.
    ASSERT_EQ(it.GetTriangleId(), view.GetTriangleId(count));
    int vertices[3];
    ASSERT_EQ(it.GetVertices(vertices), S_OK);
    EXPECT_THAT(vertices, testing::ElementsAreArray(view.GetVertices(it.GetTriangleId())));
    for (const int vertex : vertices) {
      used.insert(vertex);
      ZEORawCollint around;
      neighborhood->GetTrianglesAroundVertex(vertex, around);
      EXPECT_TRUE(around.Locate(it.GetTriangleId()));
    }
  }
  EXPECT_EQ(count, view.count);
  int found = 0;
  // The range goes past both ends of the numbers, so unused ones must be refused. Meshes checked
  // here may not have triangle numbers above 100, or the count below is too small.
  for (int triangle = -1; triangle <= 100; ++triangle) {
    int vertices[3];
    found += mesh.GetTriangle(triangle, vertices) == S_OK;
  }
  EXPECT_EQ(found, count);
  std::set<int> vertices;
  for (ZEOIPolyMeshVertexIterator it(&mesh); !it.End(); ++it) vertices.insert(it.GetVertexId());
  EXPECT_EQ(static_cast<int>(vertices.size()), mesh.GetNbVertices());
  // Vertices without a triangle are allowed, so the used ones are only a part of them. Both sets
  // are sorted, as std::includes requires.
  EXPECT_TRUE(std::includes(vertices.begin(), vertices.end(), used.begin(), used.end()));
  // Needs a mesh with at least one vertex.
  EXPECT_EQ(*vertices.rbegin(), mesh.GetMaxVertexId());
}

// Gives the makers below one common return type, whatever kind of mesh they create.
template <class T>
ZEORef<ZEOIPolyMesh> Take(T* mesh) {
  return ZEORef<ZEOIPolyMesh>(mesh);
}

// Callers may let go of the parent at once, as in Turn(*Turn(grid)), so the proxy has to keep it
// alive.
ZEORef<ZEOIPolyMesh> Turn(ZEOIPolyMesh& mesh) {
  ZEOPolyProxyMesh* proxy = ZEOPolyProxyMesh::New(&mesh);
  proxy->SetFlipped(1, 1);
  return Take(proxy);
}

// One way to make a mesh from the grid, and the area that it must then have.
struct MeshKind {
  const char* name;
  ZEORef<ZEOIPolyMesh> (*make)(ZEOIPolyMesh& grid);  // gets the grid without triangle 5
  // The sum from GetUpwardArea. The 17 triangles left in the grid give 17 * 0.5 = 8.5, and the
  // sign changes if the mesh is turned.
  double area;
};

const MeshKind Kinds[] = {
    {"editable with a gap", [](ZEOIPolyMesh& grid) { return ZEORef<ZEOIPolyMesh>::Share(&grid); }, 8.5},
    {"compact copy",
     [](ZEOIPolyMesh& grid) {
       ZEORef<ZEOPolyCompactMeshConst> copy(ZEOPolyCompactMeshConst::New());
       copy->Initialize(1, 2, 2, 0, 0);  // too small: it grows
       ZEOPolyMeshCopier::Copy(grid, nullptr, *copy, nullptr, nullptr);
       // The copy is finalized after the last triangle was added and before anything reads it.
       copy->Finalize();
       return Take(copy.Detach());
     },
     8.5},
    {"proxy", [](ZEOIPolyMesh& grid) { return Take(ZEOPolyProxyMesh::New(&grid)); }, 8.5},
    {"turned proxy", [](ZEOIPolyMesh& grid) { return Turn(grid); }, -8.5},
    {"twice turned proxy", [](ZEOIPolyMesh& grid) { return Turn(*Turn(grid)); }, 8.5},
    {"part",
     [](ZEOIPolyMesh& grid) {
       // Triangle 2 is given twice but counts once, so three triangles give 1.5.
       return Take(ZEOPolySubMesh::New(&grid, {18, 2, 9, 2}));
     },
     1.5},
    {"part of a turned proxy",
     [](ZEOIPolyMesh& grid) {
       // The turned proxy is only held by a temporary here, so the part has to keep its parent
       // alive.
       return Take(ZEOPolySubMesh::New(Turn(grid).Get(), {7, 8}));
     },
     -1},
    {"turned part",
     [](ZEOIPolyMesh& grid) {
       const ZEORef<ZEOPolySubMesh> part(ZEOPolySubMesh::New(&grid, {7, 8}));
       return Turn(*part);
     },
     -1},
    {"edited copy",
     [](ZEOIPolyMesh& grid) {
       const ZEORef<ZEOPolyDeltaMeshRemove> delta(ZEOPolyDeltaMeshRemove::New(Turn(grid).Get(), 0, 7));
       // The area stays at -8.5. Without triangle 1 it is -8, and the new triangle with corners
       // (0, 0), (0, 1) and (1, 1) faces down and brings back -0.5. New numbers follow the highest
       // ones of the parent, 16 and 18, although triangles are missing. Vertex 17 stays unused,
       // which the consistency check has to accept.
       EXPECT_EQ(delta->RemoveParentTriangle(1), S_OK);
       EXPECT_EQ(delta->AddVertex(ZEOMathPoint(9, 9, 0)), 17);
       EXPECT_EQ(delta->AddTriangle(1, 2, 6), 19);
       return Take(ZEOPolyDeltaMeshConst::New(*delta));
     },
     -8.5},
};

}  // namespace

TEST(ZEOIPolyMesh, AllKindsAnswerAlike) {
  for (const MeshKind& kind : Kinds) {
    SCOPED_TRACE(kind.name);
    const ZEORef<ZEOPolyMeshImpl> grid = MakeGrid();
    // Leaves a gap in the numbers, so that the place of a triangle in the view differs from its
    // number.
    ASSERT_EQ(grid->RemoveTriangle(5), S_OK);
    const ZEORef<ZEOIPolyMesh> mesh = kind.make(*grid);
    ExpectConsistent(*mesh);
    EXPECT_DOUBLE_EQ(GetUpwardArea(*mesh), kind.area);
  }
}

TEST(ZEOIPolyMesh, Editing) {
  const ZEORef<ZEOPolyMeshImpl> mesh(ZEOPolyMeshImpl::New(1, 0, 0));
  // The coordinates must come back unchanged; a float couldn't even hold -3e200.
  const ZEOMathPoint position(0.1, 1e-17, -3e200);
  EXPECT_EQ(mesh->AddVertex(position), 1);
  EXPECT_EQ(mesh->AddVertex(position, 5), 5);
  EXPECT_EQ(mesh->AddVertex(position, 5), 0);  // the number is taken
  EXPECT_EQ(mesh->AddVertex(position, 3), 3);
  // A new vertex gets the number after the highest one. The gaps at 2 and 4 aren't filled.
  EXPECT_EQ(mesh->AddVertex(position), 6);
  EXPECT_EQ(mesh->GetNbVertices(), 4);
  ZEOMathPoint found;
  EXPECT_EQ(mesh->GetVertexPosition(6, found), S_OK);
  EXPECT_EQ(found, position);
  EXPECT_EQ(mesh->GetVertexPosition(4, found), E_FAIL);

  EXPECT_EQ(mesh->AddTriangle(1, 3, 5), 1);
  // Failures are told apart by their value: 0 for a triangle that uses a vertex twice, and a
  // negative number for one with an unknown vertex. Only positive results are triangle numbers.
  EXPECT_EQ(mesh->AddTriangle(1, 3, 1), 0);
  EXPECT_LT(mesh->AddTriangle(1, 3, 4), 0);
  EXPECT_EQ(mesh->AddTriangle(5, 3, 6), 2);
  EXPECT_EQ(mesh->RemoveTriangle(2), S_OK);
  EXPECT_EQ(mesh->RemoveTriangle(2), E_FAIL);
  EXPECT_EQ(mesh->AddTriangle(5, 3, 6), 3);     // numbers aren't reused
  EXPECT_EQ(mesh->AddTriangle(5, 3, 6, 2), 2);  // except on request
  ExpectConsistent(*mesh);

  const ZEORef<ZEOPolyProxyMesh> proxy(ZEOPolyProxyMesh::New(mesh.Get()));
  // A proxy refuses changes, and AddVertex reports this with 0 because it returns a number, not a
  // status.
  EXPECT_EQ(proxy->AddVertex(position), 0);
  EXPECT_EQ(proxy->AddTriangle(1, 3, 6), E_FAIL);
  EXPECT_EQ(proxy->RemoveTriangle(1), E_FAIL);
  EXPECT_EQ(proxy->Flip(1), E_FAIL);
  EXPECT_TRUE(Poly::IsNotEditable(proxy.Get()));
  EXPECT_FALSE(Poly::IsNotEditable(mesh.Get()));
}

TEST(ZEOIPolyMesh, NormalsFollowTheSense) {
  const ZEORef<ZEOPolyMeshImpl> mesh = MakeGrid(1);
  const auto getNormal = [](const ZEOIPolyMesh& from) {
    ZEORef<ZEOIPolySurfaceVertexNormalLayer> layer;
    from.GetVertexNormalLayer(layer.Out());
    ZEOMathVector normal;
    layer->GetNormal(7, normal);
    return normal;
  };
  // The part only has triangle 1, which doesn't use vertex 7, but the normal still reaches the
  // parent.
  const ZEORef<ZEOPolySubMesh> part(ZEOPolySubMesh::New(mesh.Get(), {1}));
  EXPECT_EQ(part->SetVertexNormal(7, ZEOMathVector(0, 0, 3)), S_OK);  // kept as given, in the parent
  EXPECT_EQ(getNormal(*mesh), ZEOMathVector(0, 0, 3));

  const ZEORef<ZEOIPolyMesh> turned = Turn(*mesh);
  EXPECT_EQ(turned->SetVertexNormal(7, ZEOMathVector()), E_FAIL);
  // A turned proxy negates the normals as they are read, but refuses to set them.
  EXPECT_EQ(getNormal(*turned), ZEOMathVector(0, 0, -3));
  // Flipping the mesh itself turns its triangles and its stored normals. The proxy reads through
  // to its parent, so its area changes sign as well, from -9 to 9.
  EXPECT_EQ(ZEOPolyBodyFlipTrianglesOper().Run(mesh.Get(), 1), S_OK);
  EXPECT_EQ(getNormal(*mesh), ZEOMathVector(0, 0, -3));
  EXPECT_EQ(GetUpwardArea(*mesh), -9);
  EXPECT_EQ(GetUpwardArea(*turned), 9);

  const ZEORef<ZEOPolyMeshImpl> bare = MakeGrid();
  ZEOIPolySurfaceVertexNormalLayer* none = nullptr;
  // Without normals the answer is S_FALSE, which isn't an error code, so callers also have to look
  // at the pointer.
  EXPECT_EQ(bare->GetVertexNormalLayer(none), S_FALSE);
  EXPECT_EQ(none, nullptr);
}

// Mirroring reverses triangles. Normals stay perpendicular to a surface that is stretched.
TEST(ZEOPolyMeshCopier, MovesTrianglesAndNormals) {
  const ZEORef<ZEOPolyMeshImpl> from = MakeGrid(1);
  // Makes the numbers of the copy differ from those of the original: the copy has no gaps, so
  // triangle 18 becomes 17.
  from->RemoveTriangle(1);
  for (int vertex = 1; vertex <= 16; ++vertex) from->SetVertexNormal(vertex, ZEOMathVector(0, 0, 1));
  ZEOMath3x3Matrix matrix;  // turns the plane z = 0 to x = 0, sheared and mirrored
  matrix.SetFirstColumn(ZEOMathVector(0, 2, 0));
  matrix.SetSecondColumn(ZEOMathVector(0, 1, 1));
  // The determinant is -10, and its sign makes this a mirror. The column is also where a normal
  // along z would go if it were moved like an ordinary vector, but (-5, 3, 3) isn't perpendicular
  // to the plane x = 0.
  matrix.SetThirdColumn(ZEOMathVector(-5, 3, 3));
  const ZEOMathTransformation transformation(matrix, ZEOMathVector(1, 2, 3));

  const ZEORef<ZEOPolyCompactMeshConst> to(ZEOPolyCompactMeshConst::New());
  ZEOMapOfIntToInt vertices, triangles;
  ASSERT_EQ(ZEOPolyMeshCopier::Copy(*from, &transformation, *to, &vertices, &triangles), S_OK);
  // Comes after Copy, which fills the map from old to new vertices that is needed here.
  ASSERT_EQ(ZEOPolyMeshCopier::CopyDataLayers(*from, &transformation, *to, &vertices), S_OK);
  EXPECT_EQ(vertices.Size(), 16);
  EXPECT_EQ(triangles.Get(18), 17);
  for (ZEOIPolyMeshTriangleIterator it(to.Get()); !it.End(); ++it) {
    int corner[3];
    it.GetVertices(corner);
    ZEOMathPoint p[3];
    for (int k = 0; k < 3; ++k) to->GetVertexPosition(corner[k], p[k]);
    // The first two columns have the cross product (2, 0, 0), so without the reversal the
    // triangles would face along +x. They must face the same way as the normals, which point along
    // -x with length 1.
    EXPECT_LT(((p[1] - p[0]) ^ (p[2] - p[0])).GetX(), 0);
    ZEOMathVector normal;
    to->GetVertexNormal(corner[0], normal);
    EXPECT_EQ(normal, ZEOMathVector(-1, 0, 0));
  }
}

TEST(ZEOPolyMeshCopier, SmallPartOfALargeMesh) {
  const ZEORef<ZEOPolyMeshImpl> whole = MakeMesh(support::MakeSquare(30.0, 30));
  const ZEORef<ZEOPolySubMesh> part(ZEOPolySubMesh::New(whole.Get(), {1001, 1002, 1800}));
  const ZEORef<ZEOPolyCompactMeshConst> copy(ZEOPolyMeshCopier::MakeCopy(*part, nullptr, nullptr));
  // Triangles 1001 and 1002 form one square with four vertices, and triangle 1800 has three
  // others. The copy numbers only these seven, not the vertices of the whole mesh.
  EXPECT_EQ(copy->GetMaxVertexId(), 7);
  EXPECT_DOUBLE_EQ(GetUpwardArea(*copy), 1.5);
}

TEST(ZEOIPolyMesh, IteratorsOfNoMeshAreAtTheirEnd) {
  EXPECT_TRUE(ZEOIPolyMeshTriangleIterator(nullptr).End());
  EXPECT_TRUE(ZEOIPolyMeshVertexIterator(nullptr).End());
}

TEST(ZEOIPolySurfaceVertexFacetNeighborhood, BordersAndFans) {
  const ZEORef<ZEOPolyMeshImpl> mesh = MakeGrid();
  const ZEORef<ZEOPolySubMesh> part(ZEOPolySubMesh::New(mesh.Get(), {1, 2}));  // the square of vertices 1, 2, 5, 6
  ZEORef<ZEOIPolySurfaceVertexFacetNeighborhood> whole, ofPart;
  mesh->GetVertexFacetNeighborhood(whole.Out());
  part->GetVertexFacetNeighborhood(ofPart.Out());

  for (int vertex = 1; vertex <= 16; ++vertex) {
    const int row = (vertex - 1) / 4, column = (vertex - 1) % 4;
    // Only the vertices 6, 7, 10 and 11 are inside the grid.
    EXPECT_EQ(whole->IsBorderVertex(vertex), row % 3 == 0 || column % 3 == 0) << vertex;
  }
  EXPECT_TRUE(whole->IsBorderBar(2, 1));
  EXPECT_FALSE(whole->IsBorderBar(2, 6));
  // Only triangles of the part count. The bar from 2 to 6 has a triangle on either side in the
  // grid, but just one in the part.
  EXPECT_TRUE(ofPart->IsBorderBar(2, 6));
  EXPECT_TRUE(ofPart->IsBorderVertex(6));
  ZEORawCollint list;
  EXPECT_EQ(ofPart->GetVerticesAroundVertex(2, list), S_OK);
  // Vertex 5 is a neighbour as well if the diagonal of the square runs from 2 to 5, so the test
  // leaves this open.
  EXPECT_THAT(ToVector(list), testing::IsSupersetOf({1, 6}));
  // The part doesn't use vertex 11. The list still holds the result of the last query, so it has
  // to be emptied.
  EXPECT_EQ(ofPart->GetTrianglesAroundVertex(11, list), S_FALSE);
  EXPECT_EQ(list.Size(), 0);
  EXPECT_EQ(whole->GetTrianglesAroundVertex(17, list), S_FALSE);

  EXPECT_EQ(ZEOPolyMeshGetFacetNeighborsOfBar(*mesh, *whole, 2, 6, list), S_OK);
  EXPECT_EQ(list.Size(), 2);
  // Both vertices exist, but no bar connects them.
  EXPECT_EQ(ZEOPolyMeshGetFacetNeighborsOfBar(*mesh, *whole, 2, 16, list), S_FALSE);

  int other = 0;
  // Starts at the border bar from 2 to 1 and goes round vertex 2 over its triangles, to the border
  // bar on the other side, which leads to 3.
  EXPECT_EQ(Poly::OtherBarFromOpenFan(*mesh, *whole, 2, 1, other), S_OK);
  EXPECT_EQ(other, 3);
  EXPECT_EQ(Poly::OtherBarFromOpenFan(*mesh, *whole, 6, 5, other), S_FALSE);     // a closed fan
  mesh->AddTriangle(2, mesh->AddVertex({0, 0, 1}), mesh->AddVertex({0, 1, 1}));  // a second fan at vertex 2
  // Asks for the neighbourhood again, so that it includes the triangle just added. With two fans
  // at the vertex there is no single other bar.
  mesh->GetVertexFacetNeighborhood(whole.Out());
  EXPECT_EQ(Poly::OtherBarFromOpenFan(*mesh, *whole, 2, 1, other), S_FALSE);
}

// A vertex with very many triangles.
TEST(ZEOIPolySurfaceVertexFacetNeighborhood, GreatFan) {
  const int size = 30000;
  const ZEORef<ZEOPolyMeshImpl> mesh(ZEOPolyMeshImpl::New(1, 0, 0));
  const int apex = mesh->AddVertex({0, 0, 1});
  for (int k = 0; k < size; ++k) {
    const double angle = 2 * std::numbers::pi * k / size;
    mesh->AddVertex({std::cos(angle), std::sin(angle), 0});
  }
  // The rim has the vertices 2 to 30001. The remainder joins the last one to the first, which
  // closes the fan, so the apex isn't on the border.
  for (int k = 0; k < size; ++k) mesh->AddTriangle(apex, 2 + k, 2 + (k + 1) % size);
  ZEORef<ZEOIPolySurfaceVertexFacetNeighborhood> neighborhood;
  mesh->GetVertexFacetNeighborhood(neighborhood.Out());
  ZEORawCollint around;
  neighborhood->GetVerticesAroundVertex(apex, around);
  // Each rim vertex is in two triangles but may be listed only once.
  EXPECT_EQ(around.Size(), size);
  EXPECT_FALSE(neighborhood->IsBorderVertex(apex));
  EXPECT_TRUE(neighborhood->IsBorderVertex(2));
}

TEST(ZEOIPolyMesh, BoxesLeaveOutUnusedVertices) {
  support::Triangles slab = support::MakeBox({0, 0, 0}, {1, 10, 2});
  slab.Turn(ZEOMathVector(1, 2, 3), 0.7);
  const ZEORef<ZEOPolyMeshImpl> mesh = MakeMesh(slab);
  mesh->AddVertex({1000, 0, 0});  // no triangle uses it
  ZEOPolyOBB oriented;
  ASSERT_EQ(ZEOPolyBoundingVolumeCompute::ComputeOBBFromPolyMesh(*mesh, oriented, nullptr), S_OK);
  // The slab has the volume 1 * 10 * 2 = 20 however it is turned. A box that isn't aligned with
  // it, or that includes the unused vertex, is larger.
  EXPECT_NEAR(oriented.Diagonal().GetX() * oriented.Diagonal().GetY() * oriented.Diagonal().GetZ(), 20, 1e-6);

  ZEOMathBox box, moved;
  const ZEOMathTransformation move(ZEOMathVector(0, 0, 5));
  EXPECT_EQ(mesh->GetBoundingBox(box), S_OK);
  EXPECT_EQ(ZEOPolyGetAABB(*mesh, &move, moved), S_OK);
  // The diagonal of the slab is about 10.2, so the limit of 20 holds in any position but not with
  // the vertex at x = 1000.
  EXPECT_LT(box.GetSize(0), 20);
  EXPECT_NEAR(moved.GetSize(0), box.GetSize(0), 1e-9);
  EXPECT_FALSE(moved.IsContaining(box));

  const ZEORef<ZEOPolyMeshImpl> empty(ZEOPolyMeshImpl::New(1, 0, 0));
  // Without triangles the box must be emptied, although it still holds the one from before.
  EXPECT_EQ(empty->GetBoundingBox(box), S_FALSE);
  EXPECT_TRUE(box.IsEmpty());
}

TEST(ZEOIPolyMesh, BoxesOfTrianglesHoldThemAfterChanges) {
  const ZEORef<ZEOPolyMeshImpl> mesh = MakeMesh(support::MakeSquare(30, 30));
  const auto expectAllInBoxes = [](const ZEOIPolyMesh& shown) {
    const ZEOPolyMeshView view = shown.GetView();
    const std::span<const ZEOMathBox> boxes = shown.GetBoxesOfTriangles();
    // The last box may be only partly filled, so the number is rounded up. This needs at least one
    // triangle.
    ASSERT_EQ(std::ssize(boxes), (view.count - 1) / ZEOIPolyMesh::NbTrianglesInBox + 1);
    for (int k = 0; k < view.count; ++k) {
      for (const int vertex : view.GetVertices(view.GetTriangleId(k))) {
        // Boxes go by the place in the view, not by the triangle number. A distance of 0 means
        // that the corner is in the box or on its side.
        EXPECT_EQ(boxes[k / ZEOIPolyMesh::NbTrianglesInBox].SquareDistanceTo(view.position[vertex]), 0);
      }
    }
  };
  expectAllInBoxes(*mesh);
  // Shifts the places of the remaining triangles, so boxes kept from the first check would no
  // longer fit.
  for (int triangle = 1; triangle <= 50; ++triangle) mesh->RemoveTriangle(triangle);
  expectAllInBoxes(*mesh);
  ZEORawCollint triangles;
  // A part has places of its own: with every third triangle, a box covers others than the box at
  // the same place in the parent.
  for (int triangle = 100; triangle <= 1800; triangle += 3) triangles.Append(triangle);
  expectAllInBoxes(*ZEORef(ZEOPolySubMesh::New(mesh.Get(), triangles)));
}
