/*
 * Converts the faces of a body, or of one of its domains, to a single compact mesh whose faces
 * share their points along edges. Create makes a converter; orientation, cell maps and blade
 * deletion have to be set before Run, and what it found is asked for afterwards. GetMesh brings
 * the result into a form whose area, volume and closedness can be measured.
 */
#include "conversion/ZEOQDPolyMeshFromBodyConverter.h"

#include "ZEOMathStream/ZEOSoftwareConfiguration.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOPolyhedralObjects/ZEOPolyCompactMeshConst.h"
#include "support/ExactBodies.h"
#include "support/OperatorTest.h"
#include "support/Row.h"

using namespace testing;
using namespace support;

namespace {

class MeshFromBody : public OperatorTest {
 protected:
  using Converter = std::unique_ptr<ZEOQDPolyMeshFromBodyConverter>;
  Converter Create(ZEOBody& body) {
    return Converter(ZEOCreateZEOQDPolyMeshFromBodyConverter(polyFactory, *configuration, body));
  }
  // Takes only one domain of the body, a lump or a shell of a volume.
  Converter Create(ZEOBody* body, ZEODomain& domain) {
    return Converter(ZEOCreateZEOQDPolyMeshFromBodyConverter(polyFactory, *configuration, body, domain));
  }

  // Copies a mesh into Triangles. Mesh vertices count from 1 and points from 0, hence the
  // subtraction. All triangles are put into one face, so the borders between the faces are lost.
  static Triangles GetMesh(const ZEOIPolyMesh& mesh) {
    Triangles triangles;
    ZEOMathPoint position;
    for (int i = 1; i <= mesh.GetNbVertices(); ++i) {
      mesh.GetVertexPosition(i, position);
      triangles.AddPoint(position);
    }
    for (int i = 1; i <= mesh.GetNbTriangles(); ++i) {
      int corner[3];
      mesh.GetTriangle(i, corner);
      triangles.AddTriangle(corner[0] - 1, corner[1] - 1, corner[2] - 1, 0);
    }
    return triangles;
  }

  // Uses the factory of the base class, which C++ constructs before the members of this class.
  ZEOGeoPolyFactory& polyFactory = *ZEOGeoPolyFactory::GetPolyFactory(factory.Get());
  const ZEORef<ZEOSoftwareConfiguration> configuration{new ZEOSoftwareConfiguration};
};

}  // namespace

// The meshes of solids are closed and face outwards, those of shells face like the oriented normals. Both can be
// reversed. The vertex normals always agree with the triangles.
TEST_F(MeshFromBody, IsConnectedOverEdges) {
  ZEOBody* cube = MakeBody(factory, MakeCube(2));
  ZEOBody* skin = MakeBody(factory, MakeCube(2), Kind::Skin);
  ZEODomain& lump = *cube->GetDomain(1);
  ZEODomain& shell = *static_cast<ZEOVolume*>(cube->GetCells(3)[1])->GetDomain(1);
  // The sign of the volume tells the side that the mesh faces. A lump gives 8 by itself, and the
  // solid gives -8 if 1 is set. The shell of the volume gives -8 by itself and needs -1 to give 8.
  const struct {
    Converter converter;
    short orientation;  // 0: not set
    double volume;
  } cases[] = {
      {Create(*cube), 0, 8},        {Create(*cube), 1, -8},       {Create(cube, lump), 0, 8},
      {Create(cube, shell), -1, 8}, {Create(cube, shell), 0, -8}, {Create(*skin), -1, 8},
  };
  // Counted after the converters were made. Their runs may not add anything to the factory.
  const int nbObjects = factory->GetNbObjects();
  for (const auto& [converter, orientation, volume] : cases) {
    if (orientation) converter->SetMeshOrientation(orientation);
    ZEORef<ZEOPolyCompactMeshConst> mesh;
    ASSERT_EQ(converter->Run(mesh.Out()), S_OK);
    const Triangles triangles = GetMesh(*mesh);
    // Six faces with four points of their own would make 24. Only 8 remain if the points are
    // shared over edges.
    EXPECT_EQ(triangles.points.size(), 8u);
    EXPECT_TRUE(triangles.IsClosed());
    EXPECT_NEAR(triangles.GetVolume(), volume, 1e-9);
    for (int i = 1; i <= 8; ++i) {
      ZEOMathPoint corner;
      ZEOMathVector normal;
      mesh->GetVertexPosition(i, corner);
      mesh->GetVertexNormal(i, normal);
      EXPECT_NEAR(normal.Norm(), 1, 1e-9);
      // The cube lies around the origin, so the vector to a corner points outwards. For a reversed
      // mesh the product is negative, and so is the volume, which makes the result positive again.
      EXPECT_GT(normal * ZEOMathVector(corner) * volume, 0);
    }
  }
  EXPECT_EQ(factory->GetNbObjects(), nbObjects);
}

// The corners of the square lie inside edges.
TEST_F(MeshFromBody, LeadsBackToCells) {
  ZEOBody* square = MakeBody(factory, MakeSquare(3, 3, 1), Kind::Skin);
  ZEOBody* cube = MakeBody(factory, MakeCube(2));
  // The square has 4 x 4 points and 24 bars between them. Without its 4 corners, 12 points are
  // vertices. On the boundary there are 12 points and 12 bars, which leaves 8 vertices. Each edge
  // of the cube has two faces, so its boundary is empty.
  const struct {
    ZEOBody* body;
    bool isBoundaryOnly;
    int nbVertices, nbBars;
  } cases[] = {{square, false, 12, 24}, {square, true, 8, 12}, {cube, false, 8, 12}, {cube, true, 0, 0}};
  for (const auto& [body, isBoundaryOnly, nbVertices, nbBars] : cases) {
    ZEOMapOfIntToPtr vertices;
    ZEOMapOfIntIntToPtr bars;
    const Converter converter = Create(*body);
    // The two maps can only be given together. One alone is refused.
    EXPECT_EQ(converter->SetCellMaps(1, &vertices, nullptr, 0), E_FAIL);
    EXPECT_EQ(converter->SetCellMaps(1, nullptr, &bars, 0), E_FAIL);
    EXPECT_EQ(converter->SetCellMaps(1, &vertices, &bars, isBoundaryOnly), S_OK);
    ZEORef<ZEOPolyCompactMeshConst> mesh;
    ASSERT_EQ(converter->Run(mesh.Out()), S_OK);
    EXPECT_EQ(vertices.Size(), nbVertices);
    EXPECT_EQ(bars.Size(), nbBars);
    for (ZEOMapOfIntIntToPtr::Iterator it(bars); !it.End(); ++it) {
      const auto& edge = *static_cast<ZEOEdge*>(it.GetData());
      // The smaller number comes first, so whoever looks up a bar has to sort its ends.
      EXPECT_LT(it.GetKey1(), it.GetKey2());
      // Points inside an edge, such as the corners of the square, have no entry and give null. Any
      // other point has to be an end of the edge that the bar belongs to.
      for (const void* vertex : {vertices.Get(it.GetKey1()), vertices.Get(it.GetKey2())}) {
        EXPECT_THAT(vertex, AnyOf(IsNull(), Eq(edge.GetStartVertex()), Eq(edge.GetEndVertex())));
      }
    }
  }
}

// Two faces share a bent edge. Beside it, a triangle of each face coincides with one of the other. This fold is
// deleted, with its point.
TEST_F(MeshFromBody, DeletesBlades) {
  // The edge runs through the points 0, 1 and 2. Point 1 isn't in the plane of the others.
  Triangles folded;
  for (const ZEOMathPoint& point : {ZEOMathPoint(0, 0, 0), ZEOMathPoint(1, 0, 1), ZEOMathPoint(2, 0, 0),
                                    ZEOMathPoint(1, 3, 0), ZEOMathPoint(1, -3, 0)}) {
    folded.AddPoint(point);
  }
  // The last argument is the face. Triangle 0, 1, 2 of the first face comes back as 2, 1, 0 in the
  // second, which makes the fold. The triangles with points 3 and 4 are to stay.
  folded.AddTriangle(0, 1, 2, 0);
  folded.AddTriangle(0, 2, 3, 0);
  folded.AddTriangle(2, 1, 0, 1);
  folded.AddTriangle(2, 0, 4, 1);
  ZEOBody* body = MakeBody(factory, folded, Kind::Skin);
  for (const bool deletesBlades : {false, true}) {
    const Converter converter = Create(*body);
    if (deletesBlades) converter->EnableBladeDeletion();
    ZEORef<ZEOPolyCompactMeshConst> mesh;
    ASSERT_EQ(converter->Run(mesh.Out()), S_OK);
    EXPECT_EQ(converter->GetNbDeletedBladePoints(), deletesBlades);
    EXPECT_EQ(mesh->GetNbTriangles(), deletesBlades ? 2 : 4);
    // The two folded triangles have an area of 1 each and the others 3 each, so 8 becomes 6.
    EXPECT_NEAR(GetMesh(*mesh).GetArea(), deletesBlades ? 6 : 8, 1e-9);
  }
}

// A single domain always counts as non-manifold, because this isn't known.
TEST_F(MeshFromBody, TellsOfEdgesWithMoreThanTwoFaces) {
  ZEOBody* cube = MakeBody(factory, MakeCube(2));
  // In the row, volumes have common faces, so some edges there have more than two. The last entry
  // is a lump of the same cube as the first, and yet the answer differs.
  const std::pair<Converter, bool> cases[] = {{Create(*cube), false},
                                              {Create(*MakeBody(factory, MakeSquare(3, 3, 1), Kind::Skin)), false},
                                              {Create(*Row(factory).body), true},
                                              {Create(cube, *cube->GetDomain(1)), true}};
  for (const auto& [converter, isNonManifold] : cases) {
    ZEORef<ZEOPolyCompactMeshConst> mesh;
    ASSERT_EQ(converter->Run(mesh.Out()), S_OK);
    EXPECT_EQ(converter->IsNonManifold(), isNonManifold);
  }
}

TEST_F(MeshFromBody, Refusals) {
  // A skin with a wire as second domain. One domain that can't be meshed is enough to refuse the
  // whole body.
  ZEOBody* mixed = MakeBody(factory, MakeSquare(1), Kind::Skin);
  mixed->AddDomain(*MakeWire(factory, {{5, 0, 0}, {6, 0, 0}})->GetDomain(1));
  // The wire has no faces, and the second body has exact instead of polyhedral geometry.
  for (ZEOBody* body : {MakeWire(factory, {{0, 0, 0}, {1, 0, 0}}), MakeExactBody(factory, MakeCube(1)), mixed}) {
    ZEORef<ZEOPolyCompactMeshConst> mesh;
    // Creating the converter succeeds even for these bodies. Only Run refuses them, and it leaves
    // the mesh empty.
    EXPECT_EQ(Create(*body)->Run(mesh.Out()), E_FAIL);
    EXPECT_FALSE(mesh);
  }
}
