/*
 * Tests the tools that work on whole bodies: writing and reading, copying with a transformation or
 * a selection, and joining faces into one mesh. Streaming and full copies are tried on a
 * deliberately varied body, so that a kind of content that gets lost shows up. Written bytes serve
 * as the measure of equality, since they cover more than the cell counts do. The remaining tests
 * use a cube or a cylinder, whose counts can be worked out by hand.
 */
#include <gmock/gmock.h>

#include <cstdio>
#include <fstream>
#include <iterator>
#include <string>

#include "Meshes.h"
#include "ZEOMathematics/ZEOMathTransformation.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathSupport.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyAttributes.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyBoundingEdgesCreator.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyCopier.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyToPolyMeshConverter.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyUnaryObserver.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshBars.h"
#include "ZEOPolyhedralObjects/ZEOPolyProxyMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolyStreamPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolySubMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertex.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"
#include "ZEOSysTS/ZEOUnicodeString.h"
#include "support/Bodies.h"

namespace {

using testing::ElementsAre;

// The order is volumes, faces, edges, vertices, and expected lists must follow it.
std::vector<int> CountCells(const ZEOPolyBody& body) {
  return {body.GetNbVolumes(), body.GetNbFaces(), body.GetNbEdges(), body.GetNbVertices()};
}

int GetOpenness(const ZEOPolyBody& body) {
  ZEORef<ZEOPolyBodyAttributes> attributes;
  body.GetAttributes(attributes.Out());
  return attributes->GetOpenness();
}

ZEORef<ZEOPolyBody> Copy(ZEOPolyBody& body, const ZEOMathTransformation* transformation = nullptr,
                         ZEOPolyBodyCopier::Filter* filter = nullptr, ZEOMapOfPtrToPtr* cells = nullptr) {
  ZEORef<ZEOPolyBody> copy;
  // EXPECT is used since ASSERT only compiles in functions that return void. After a failure the
  // caller still gets whatever DoCopy left in `copy`.
  EXPECT_EQ(ZEOPolyBodyCopier(4).DoCopy(&body, copy.Out(), transformation, nullptr, nullptr, cells, filter), S_OK);
  return copy;
}

std::string Write(ZEOPolyBody& body) {
  std::string content;
  EXPECT_EQ(ZEOPolyWriteBody(body, content), S_OK);
  return content;
}

// Makes a body with everything that a body can hold: a solid with a void and volumes; faces on parts of one mesh, one
// of them reversed; a wire with tangents; a lone vertex; supports; an edge at which three faces meet in groups.
ZEORef<ZEOPolyBody> MakeRichBody() {
  support::Triangles hollow = support::MakeCube(4);
  hollow.Append(support::MakeCube(2));
  ZEORef<ZEOPolyBody> body = support::MakePolyBody(hollow);

  const ZEORef<ZEOPolyMeshImpl> mesh = MakeMesh(support::MakeSquare(2, 2), 1);
  // Both halves refer to the same mesh of eight triangles and keep its vertex numbers. Vertices 4
  // and 5 lie in the middle column and belong to both halves, which is what lets one edge join
  // them below.
  const ZEORef<ZEOPolySubMesh> left(ZEOPolySubMesh::New(mesh.Get(), {1, 2, 3, 4}));
  const ZEORef<ZEOPolySubMesh> right(ZEOPolySubMesh::New(mesh.Get(), {5, 6, 7, 8}));
  const ZEORef<ZEOPolyProxyMesh> turned(ZEOPolyProxyMesh::New(right.Get()));
  turned->SetFlipped(1, 1);
  turned->SetMathSupport(
      ZEORef(ZEOPolyMathSurfaceSupport::New(new ZEOPolyMathPlaneSurface({0, 0, 0}, {1, 0, 0}, {0, 1, 0}))).Get());
  ZEOPolyFace* face = body->MakeFace(left.Get());
  body->MakeFaceVertex(face, ZEORef(ZEOPolySurfaceVertex::New(left.Get(), 2)).Get());
  ZEOPolyFace* back = body->MakeFace(turned.Get());
  // The orientation of the face is set on top of the flip of its mesh, so both settings have to
  // survive the tools.
  back->SetRelativeOrientation(-1);
  EXPECT_EQ(ZEOPolyBodyBoundingEdgesCreator().Run(body.Get()), S_OK);

  ZEOPolyEdge* common = body->MakeEdge(body->MakeVertex(), body->MakeVertex());
  const ZEORef<ZEOPolySurfaceVertexLine> line(ZEOPolySurfaceVertexLine::New(left.Get()));
  const ZEORef<ZEOPolySurfaceVertexLine> lineBehind(ZEOPolySurfaceVertexLine::New(turned.Get()));
  for (const int vertex : {4, 5}) {
    line->Append(vertex);
    lineBehind->Append(vertex);
  }
  body->FaceAddEdge(face, common, line.Get(), nullptr);
  // Naming `face` as the partner puts both faces into the same group around the edge.
  body->FaceAddEdge(back, common, lineBehind.Get(), face);

  const ZEORef<ZEOPolyLine> curve(ZEOPolyLine::New(1, 0, 1));
  for (int i = 0; i < 3; ++i) {
    curve->AppendVertex(ZEOMathPoint(9, i, 0));
    // Ranks start at 1, so the vertex just appended has the rank i + 1. The tangent follows the
    // curve, which runs along y from (9, 0, 0) to (9, 2, 0).
    curve->SetVertexTangent(i + 1, ZEOMathVector(0, 1, 0));
  }
  curve->SetMathSupport(ZEORef(ZEOPolyMathCurveSupport::New(new ZEOPolyMathLineCurve({9, 0, 0}, {9, 2, 0}))).Get());
  body->MakeEdge(curve.Get(), body->MakeVertex(), body->MakeVertex());
  Poly::MakeVertex(body.Get(), ZEOMathPoint(7, 7, 7));
  return body;
}

TEST(ZEOPolyStreamPolyBody, BodiesComeBackWhole) {
  const ZEORef<ZEOPolyBody> body = MakeRichBody();
  const std::string content = Write(*body);
  ZEORef<ZEOPolyBody> read;
  ASSERT_EQ(ZEOPolyReadBody(content.data(), content.size(), read.Out()), S_OK);
  EXPECT_EQ(CountCells(*read), CountCells(*body));
  // Writing the body again must give the same bytes, which also compares content that the cell
  // counts miss.
  EXPECT_EQ(Write(*read), content);
  EXPECT_DOUBLE_EQ(support::GetTriangles(*read).GetVolume(), support::GetTriangles(*body).GetVolume());

  const std::string path = testing::TempDir() + "ZEOPolyStreamPolyBody.poly";
  EXPECT_EQ(ZEOPolyStreamPolyBody(path.c_str(), *body, 0, 0x2FFFFFFF, nullptr), S_OK);
  // Binary mode keeps line-end bytes from being translated, as the bytes are compared with those
  // written to memory.
  std::ifstream file(path, std::ios::binary);
  EXPECT_EQ(std::string(std::istreambuf_iterator<char>(file), {}), content);
  std::remove(path.c_str());
  EXPECT_EQ(ZEOPolyStreamPolyBody("/no/such/folder/a.poly", *body, 0, 0x2FFFFFFF, nullptr), E_FAIL);
}

TEST(ZEOPolyStreamPolyBody, DamagedContentIsRefused) {
  const std::string content = Write(*MakeRichBody());
  // The size stays below the full length, so each attempt is cut short, from no bytes at all
  // upwards.
  for (std::size_t size = 0; size < content.size(); size += 3) {
    ZEORef<ZEOPolyBody> body;
    ASSERT_EQ(ZEOPolyReadBody(content.data(), size, body.Out()), E_FAIL) << size;
    // A failed read must not hand out a body that is only partly filled.
    ASSERT_FALSE(body);
  }
  // A changed byte gives another sound body or none.
  for (std::size_t i = 0; i < content.size(); ++i) {
    // The two values flip the lowest and the highest bit of a byte: 0x41 becomes 0x40 or 0xC1.
    for (const char change : {1, -128}) {
      std::string damaged = content;
      damaged[i] = static_cast<char>(damaged[i] ^ change);
      ZEORef<ZEOPolyBody> body;
      // Writing goes through the body that was read, so links that lead nowhere would show up
      // here.
      if (ZEOPolyReadBody(damaged.data(), damaged.size(), body.Out()) == S_OK) Write(*body);
    }
  }
}

TEST(ZEOPolyBodyCopier, KeepsEverythingOrMovesIt) {
  const ZEORef<ZEOPolyBody> body = MakeRichBody();
  const ZEORef<ZEOPolyBody> copy = Copy(*body);
  EXPECT_EQ(CountCells(*copy), CountCells(*body));
  // The copy of the copy is compared with the copy, not with the original. Copying may thus change
  // the bytes once but must then be stable.
  EXPECT_EQ(Write(*Copy(*copy)), Write(*copy));

  // Twice as large, and mirrored.
  ZEOMath3x3Matrix mirror;
  // The determinant is -2 * 2 * 2 = -8. A mirror turns triangles inside out, so the copier has to
  // reverse them for the unit cube to end with a volume of +8.
  mirror.SetCoef(0, 0, -2);
  mirror.SetCoef(1, 1, 2);
  mirror.SetCoef(2, 2, 2);
  const ZEOMathTransformation moved(mirror, ZEOMathVector(5, 0, 0));
  const ZEORef<ZEOPolyBody> cube = support::MakePolyBody(support::MakeCube(1));
  const ZEORef<ZEOPolyBody> image = Copy(*cube, &moved);
  EXPECT_DOUBLE_EQ(support::GetTriangles(*image).GetVolume(), 8);
  EXPECT_EQ(GetOpenness(*image), 0);
}

TEST(ZEOPolyBodyCopier, CopiesASelection) {
  const ZEORef<ZEOPolyBody> body = support::MakePolyBody(support::MakeCube(1));
  const ZEORef<ZEOPolyBodyCopier::Filter> face(ZEOPolyBodyCopier::NewSelectionFilter(body->GetFace(3), 1));
  ZEOMapOfPtrToPtr cells;
  const ZEORef<ZEOPolyBody> copy = Copy(*body, nullptr, face.Get(), &cells);
  // Selecting one side of the cube brings along its four edges and four vertices but not the
  // volume. That makes the 9 entries in the map.
  EXPECT_THAT(CountCells(*copy), ElementsAre(0, 1, 4, 4));
  EXPECT_EQ(cells.Get(body->GetFace(3)), copy->GetFace(1));
  EXPECT_EQ(cells.Size(), 9);

  struct Observer : ZEOPolyBodyUnaryObserver {
    void UneditedSurface(ZEOPolyFace&, ZEOPolyFace&, int) override { ++unedited; }
    // A null image means that the cell was left out of the copy. The conditional picks which
    // counter goes up.
    void Image(ZEOPolyCell* image, ZEOPolyCell*) override { ++(image ? images : gone); }
    int unedited = 0, images = 0, gone = 0;
  } observer;
  ZEORef<ZEOPolyBody> observed;
  ZEOPolyBodyCopier(4).DoCopy(body.Get(), observed.Out(), nullptr, nullptr, &observer, nullptr, face.Get());
  EXPECT_EQ(observer.unedited, 1);
  EXPECT_EQ(observer.images, 9);
  // Of 6 faces, 12 edges and 8 vertices, the copy keeps 1, 4 and 4. The other 5, 8 and 4 are
  // reported as gone, along with the volumes.
  EXPECT_EQ(observer.gone, body->GetNbVolumes() + 5 + 8 + 4);
}

// In the cube, edges and vertices get their positions from the faces.
TEST(ZEOPolyBodyCopier, LoneEdgesAndVerticesKeepTheirPlaces) {
  const ZEORef<ZEOPolyBody> body = support::MakePolyBody(support::MakeCube(1));
  // Neither copy contains a face, so the copier must supply a curve or a point of its own.
  const auto copyAlone = [&](ZEOPolyCell* cell) {
    return Copy(*body, nullptr, ZEORef(ZEOPolyBodyCopier::NewSelectionFilter(cell, 1)).Get(), nullptr);
  };
  // The copied body is a temporary that lasts until the end of the statement, so the iterator must
  // not be kept beyond it.
  EXPECT_FALSE(ZEOPolyEdgeOrbitCurveIterator(copyAlone(body->GetEdge(2))->GetEdge(1)->GetFirstOrbit()).End());
  EXPECT_FALSE(ZEOPolyVertexPointIterator(copyAlone(body->GetVertex(2))->GetVertex(1)).End());
}

TEST(ZEOPolyBodyToPolyMeshConverter, JoinsFacesToAClosedMesh) {
  const support::Triangles cylinder = support::MakeCylinder(1, 2, 12);
  const ZEORef<ZEOPolyBody> body = support::MakePolyBody(cylinder);
  // The body is captured by reference, so a second call sees the face that has been reversed in
  // between.
  const auto convert = [&] {
    ZEORef<ZEOPolyMeshImpl> mesh(ZEOPolyMeshImpl::New(1, 1, 0));
    EXPECT_EQ(ZEOPolyBodyToPolyMeshConverter().Run(body.Get(), mesh.Get()), S_OK);
    // Faces share the vertices along their common edges. Equal counts show that these were joined
    // and not repeated for each face.
    EXPECT_EQ(mesh->GetNbVertices(), static_cast<int>(cylinder.points.size()));
    EXPECT_EQ(mesh->GetNbTriangles(), static_cast<int>(cylinder.corners.size()));
    return mesh;
  };
  const auto countUnpaired = [](const ZEOIPolyMesh& mesh) {
    const ZEOPolyMeshBars bars(mesh);
    int count = 0;
    // A half without an opposite marks a border, or a neighbour that runs the same way round.
    for (int half = 0; half < bars.GetNbHalves(); ++half) count += bars.GetOpposite(half) < 0;
    return count;
  };
  EXPECT_EQ(countUnpaired(*convert()), 0);

  for (int i = 1; i <= body->GetNbFaces(); ++i) {
    // A cap with 12 corners has 12 - 2 = 10 triangles, which tells it from the side. Only the
    // first cap found is reversed.
    if (body->GetFace(i)->GetSurface()->GetMesh()->GetNbTriangles() == 10) {
      body->GetFace(i)->SetRelativeOrientation(-1);
      break;
    }
  }
  // The reversed cap disagrees with the side along 12 bars, and both halves of each bar are left
  // unpaired, hence 24.
  EXPECT_EQ(countUnpaired(*convert()), 24);
}

}  // namespace
