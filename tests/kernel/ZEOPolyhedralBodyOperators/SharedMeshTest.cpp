/*
 * Builds solids whose faces all show parts of one triangle mesh, and unites two of them with the
 * Boolean operator. The helper copies a closed skin in the order vertices, edges, faces, since
 * each step looks up the copies made by the one before. The test then compares the volume of the
 * union with one worked out by hand.
 */
#include <gtest/gtest.h>

#include <map>

#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyBoolean.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshImpl.h"
#include "ZEOPolyhedralObjects/ZEOPolySubMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"
#include "ZEOQDModelInterfaces/ZEOOperatorOptions.h"
#include "support/Bodies.h"

using namespace support;

namespace {

// Makes a solid of a closed skin, with the same cells. Its faces are parts of one mesh.
ZEORef<ZEOPolyBody> ShareOneMesh(const ZEOPolyBody& skin) {
  const ZEORef<ZEOPolyMeshImpl> whole(ZEOPolyMeshImpl::New(1, 0, 0));
  ZEORef<ZEOPolyBody> body(ZEOPolyBody::NewNative(0));
  Poly::SetSolidType(body.Get());
  std::map<const ZEOPolyCell*, ZEOPolyCell*> copyOf;
  for (int i = 1; i <= skin.GetNbVertices(); ++i) copyOf[skin.GetVertex(i)] = body->MakeVertex();
  for (int i = 1; i <= skin.GetNbEdges(); ++i) {
    const ZEOPolyEdge* edge = skin.GetEdge(i);
    copyOf[edge] =
        body->MakeEdge(copyOf[edge->GetStartVertex()]->CastToVertex(), copyOf[edge->GetEndVertex()]->CastToVertex());
  }
  for (int i = 1; i <= skin.GetNbFaces(); ++i) {
    const ZEOIPolyMesh& own = *skin.GetFace(i)->GetSurface()->GetMesh();
    const ZEOPolyMeshView view = own.GetView();
    // Ids in a mesh count from 1, so if the whole mesh has 25 vertices, vertex 1 of this face
    // becomes 26. The offset has to be read before the vertices of the face are added.
    const int offset = whole->GetNbVertices();
    // Vertices on a seam are added again for each face that has them. The faces are therefore
    // joined only by the edges of the body, not by the ids of the mesh.
    for (int vertex = 1; vertex <= own.GetNbVertices(); ++vertex) whole->AddVertex(view.position[vertex]);
    ZEORawCollint triangles;
    for (int k = 0; k < view.count; ++k) {
      const auto [a, b, c] = view.GetVertices(view.GetTriangleId(k));
      triangles.Append(whole->AddTriangle(offset + a, offset + b, offset + c));
    }
    const ZEORef part(ZEOPolySubMesh::New(whole.Get(), triangles));
    ZEOPolyFace* face = body->MakeFace(part.Get());
    for (ZEOPolyFaceCellIterator it(skin.GetFace(i)); it.GetEdge(); ++it) {
      const ZEORef line(ZEOPolySurfaceVertexLine::New(part.Get()));
      for (const int vertex : it.GetSurfaceVertexLine()->GetVertexIds()) line->Append(offset + vertex);
      body->FaceAddEdge(face, copyOf[it.GetEdge()]->CastToEdge(), line.Get(), 0);
    }
  }
  return body;
}

// Each face has a vertex inside, and few of the vertices of the whole mesh.
TEST(SharedMesh, FacesThatShowPartsOfOneMeshAreUnited) {
  const Triangles cube = MakeTiledCube(8, 8, 2);
  const ZEORef<ZEOPolyBody> first = ShareOneMesh(*MakePolyBody(cube, Kind::Skin));
  const ZEORef<ZEOPolyBody> second = ShareOneMesh(*MakePolyBody(Triangles(cube).Move(4.5, 4.5, 4.5), Kind::Skin));
  ZEOPolyBodyBoolean boolean(0.001);
  boolean.AddOperand(first.Get());
  boolean.AddOperand(second.Get());
  ZEORef<ZEOPolyBody> result;
  ASSERT_EQ(boolean.Run(ZEOBoolUnion, result.Out(), nullptr), S_OK);
  // The cubes reach from -4 to 4 and from 0.5 to 8.5, so they overlap in a cube of edge 3.5: 1024
  // - 42.875 = 981.125.
  EXPECT_NEAR(GetTriangles(*result).GetVolume(), 2 * 8 * 8 * 8 - 3.5 * 3.5 * 3.5, 1e-6);
}

}  // namespace
