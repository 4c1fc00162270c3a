/*
 * Tests how a polyhedral body links its volumes, faces, edges and vertices, and what its
 * attributes report about it. Most tests start from two square faces, add cells through the body,
 * and then walk the links with iterators to compare the order and the contents. Faces, edges and
 * vertices are created by the body and handled as raw pointers, while meshes and lines are counted
 * references. Mesh vertices, triangles and cells are numbered from 1.
 */
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"

#include <gmock/gmock.h>

#include "Meshes.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyAttributes.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyDiagnosisPrinter.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyGeoServicesHelper.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertex.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"
#include "ZEOSysTS/ZEOUnicodeString.h"
#include "support/Bodies.h"

using testing::ElementsAre;

namespace {

// The result is 0 for a closed cube and 1 once a side is missing.
int GetOpenness(const ZEOPolyBody& body) {
  ZEORef<ZEOPolyBodyAttributes> attributes;
  body.GetAttributes(attributes.Out());
  return attributes->GetOpenness();
}

// Collects what `get` returns for each item of the iterator.
template <class Iterator, class Getter>
auto Collect(Iterator it, Getter get) {
  // The decay turns returned references into values that a vector can hold. Since std::invoke is
  // used, `get` may be a member function of the iterator or a lambda that takes it.
  std::vector<std::decay_t<std::invoke_result_t<Getter, Iterator&>>> items;
  for (; !it.End(); ++it) items.push_back(std::invoke(get, it));
  return items;
}

// The numbers refer to vertices of `mesh`, and their order gives the line its direction.
ZEORef<ZEOPolySurfaceVertexLine> MakeLine(ZEOIPolyMesh& mesh, std::initializer_list<int> vertices) {
  ZEORef<ZEOPolySurfaceVertexLine> line(ZEOPolySurfaceVertexLine::New(&mesh));
  for (const int vertex : vertices) line->Append(vertex);
  return line;
}

std::vector<ZEOMathPoint> GetPositions(const ZEOIPolyCurve& curve) {
  std::vector<ZEOMathPoint> positions(curve.GetNbVertices());
  // Ranks start at 1 and the vector at 0, hence the shift.
  for (int rank = 1; rank <= curve.GetNbVertices(); ++rank) curve.GetVertexPosition(rank, positions[rank - 1]);
  return positions;
}

// Two squares side by side, each a face. Their meshes have the numbers of a grid with columns of three.
struct TwoSquares {
  // Each mesh numbers its vertices from 1, column by column: 1-3 at the left, 4-6 in the middle
  // and 7-9 at the right. The squares meet at x = 2, where 7, 8, 9 of the first mesh lie on 1, 2,
  // 3 of the second. The body already exists here, because its member initializer runs before the
  // constructor's body.
  TwoSquares() {
    support::Triangles square = support::MakeSquare(2.0, 2);
    meshes[0] = MakeMesh(square);
    meshes[1] = MakeMesh(square.Move(2, 0, 0));
    for (int k = 0; k < 2; ++k) faces[k] = body->MakeFace(meshes[k].Get());
  }

  ZEORef<ZEOPolyBody> body{ZEOPolyBody::NewNative(1)};
  ZEORef<ZEOPolyMeshImpl> meshes[2];
  ZEOPolyFace* faces[2];
};

}  // namespace

TEST(ZEOPolyBody, CubeWithAndWithoutAFace) {
  const ZEORef<ZEOPolyBody> cube = support::MakePolyBody(support::MakeCube(1.0));
  ASSERT_EQ(cube->GetNbVolumes(), 1);
  EXPECT_EQ(GetOpenness(*cube), 0);
  EXPECT_THAT(Collect(ZEOPolyCellOrbitFaceIterator(cube->GetVolume(1)->GetFirstOrbit()),
                      &ZEOPolyCellOrbitFaceIterator::GetFaceOrientation),
              ElementsAre(1, 1, 1, 1, 1, 1));

  // A side of the cube is two triangles, so dropping the last two opens one side. The groups are
  // cut to the same length to keep one entry per triangle.
  support::Triangles triangles = support::MakeCube(1.0);
  triangles.corners.resize(triangles.corners.size() - 2);
  triangles.groups.resize(triangles.corners.size());
  EXPECT_EQ(GetOpenness(*support::MakePolyBody(triangles)), 1);
}

TEST(ZEOPolyBody, CurvesRunInTheEdgesDirection) {
  TwoSquares squares;
  ZEOPolyBody& body = *squares.body;
  ZEOPolyVertex *start = body.MakeVertex(), *end = body.MakeVertex();
  ZEOPolyEdge* edge = body.MakeEdge(start, end);
  ASSERT_EQ(body.FaceAddEdge(squares.faces[0], edge, MakeLine(*squares.meshes[0], {7, 8, 9}).Get(), 0), S_OK);
  // This line runs from y = 2 down to 0, against the one given first. The body has to turn it
  // round for both curves to have equal positions below.
  ASSERT_EQ(body.FaceAddEdge(squares.faces[1], edge, MakeLine(*squares.meshes[1], {3, 2, 1}).Get(), 0), S_OK);

  const auto curves =
      Collect(ZEOPolyEdgeOrbitCurveIterator(edge->GetFirstOrbit()), &ZEOPolyEdgeOrbitCurveIterator::GetCurve);
  ASSERT_EQ(curves.size(), 2);
  EXPECT_EQ(GetPositions(*curves[0]), GetPositions(*curves[1]));
  for (const auto& [vertex, position] : {std::pair(start, ZEOMathPoint(2, 0, 0)), {end, ZEOMathPoint(2, 2, 0)}}) {
    const auto points = Collect(ZEOPolyVertexPointIterator(vertex), &ZEOPolyVertexPointIterator::GetPoint);
    // One point comes from each face, and both must lie at the same end of the edge, also for the
    // face whose line was given backwards.
    ASSERT_EQ(points.size(), 2);
    for (const ZEOIPolyPoint* point : points) {
      ZEOMathPoint found;
      point->GetPosition(found);
      EXPECT_EQ(found, position);
    }
    EXPECT_THAT(Collect(ZEOPolyVertexFaceIterator(vertex), &ZEOPolyVertexFaceIterator::GetFace),
                ElementsAre(squares.faces[0], squares.faces[1]));
  }
}

// The edge runs once around a square. Start and end are the same, so only the points between them give its direction.
TEST(ZEOPolyBody, ClosedCurvesRunInTheEdgesDirection) {
  TwoSquares squares;
  // The second square is not moved this time, so that both lines pass through the same positions.
  // The face made in the fixture stays on the earlier mesh, which is why another face is made.
  squares.meshes[1] = MakeMesh(support::MakeSquare(2.0, 2));
  ZEOPolyBody& body = *squares.body;
  ZEOPolyFace* other = body.MakeFace(squares.meshes[1].Get());
  ZEOPolyVertex* vertex = body.MakeVertex();
  ZEOPolyEdge* edge = body.MakeFaceEdge(
      squares.faces[0], MakeLine(*squares.meshes[0], {1, 4, 7, 8, 9, 6, 3, 2, 1}).Get(), vertex, vertex);
  body.FaceAddEdge(other, edge, MakeLine(*squares.meshes[1], {1, 2, 3, 6, 9, 8, 7, 4, 1}).Get(), 0);
  // The line was given as 1, 2, 3 and so on. Turned to match the edge it reads 1, 4, 7, so the
  // second vertex is 4.
  EXPECT_EQ(ZEOPolyFaceCellIterator(other).GetSurfaceVertexLine()->GetVertexId(2), 4);
  // The edge both starts and ends at the vertex but is listed once, and each of the two faces
  // gives one point, not two.
  EXPECT_EQ(Collect(ZEOPolyVertexEdgeIterator(vertex), &ZEOPolyVertexEdgeIterator::GetEdge).size(), 1);
  EXPECT_EQ(Collect(ZEOPolyVertexPointIterator(vertex), &ZEOPolyVertexPointIterator::GetPoint).size(), 2);
}

TEST(ZEOPolyBody, CellsOfAFace) {
  TwoSquares squares;
  ZEOPolyBody& body = *squares.body;
  ZEOPolyFace* face = squares.faces[0];
  ZEOPolyMeshImpl& mesh = *squares.meshes[0];
  const auto makeVertex = [&](int number) {
    return body.MakeFaceVertex(face, ZEORef<ZEOPolySurfaceVertex>(ZEOPolySurfaceVertex::New(&mesh, number)).Get());
  };
  ZEOPolyVertex *corner = makeVertex(1), *opposite = makeVertex(7), *isolated = makeVertex(9);
  ZEOPolyEdge* edge = body.MakeFaceEdge(face, MakeLine(mesh, {1, 4, 7}).Get(), corner, opposite);
  // Vertices 1 and 7 were added to the face on their own, but they are the ends of the edge and no
  // longer appear separately. The edge comes first although the isolated vertex was added before
  // it.
  EXPECT_THAT(Collect(ZEOPolyFaceCellIterator(face), &ZEOPolyFaceCellIterator::GetEdge), ElementsAre(edge, nullptr));
  EXPECT_THAT(Collect(ZEOPolyFaceCellIterator(face), &ZEOPolyFaceCellIterator::GetVertex),
              ElementsAre(nullptr, isolated));

  // Mesh vertex 4 lies between the ends of the edge and so belongs to the edge. Vertex 5 is the
  // middle of the square, on no edge, and falls to the face itself. The mesh has nine vertices, so
  // 10 has no cell.
  const std::pair<int, ZEOPolyCell*> cells[] = {{1, corner}, {4, edge}, {7, opposite}, {9, isolated}, {5, face}};
  for (const auto& [number, cell] : cells) EXPECT_EQ(face->GetCellOfMeshVertex(number), cell) << number;
  EXPECT_EQ(face->GetCellOfMeshVertex(10), nullptr);
}

// Faces around a non-manifold edge are grouped with the partners that were given for them.
TEST(ZEOPolyBody, OrbitsOfAnEdge) {
  TwoSquares squares;
  ZEOPolyBody& body = *squares.body;
  ZEOPolyFace *first = squares.faces[0], *second = squares.faces[1];
  ZEOPolyFace *third = body.MakeFace(squares.meshes[0].Get()), *fourth = body.MakeFace(squares.meshes[1].Get());
  ZEOPolyEdge* edge = body.MakeEdge(body.MakeVertex(), body.MakeVertex());
  const ZEORef<ZEOPolySurfaceVertexLine> line = MakeLine(*squares.meshes[0], {7, 8, 9});
  EXPECT_EQ(body.FaceAddEdge(first, edge, line.Get(), 0), S_OK);
  // Without a partner, the second face opens a group of its own instead of joining the first.
  EXPECT_EQ(body.FaceAddEdge(second, edge, line.Get(), nullptr), S_OK);
  EXPECT_EQ(body.FaceAddEdge(third, edge, line.Get(), first), S_OK);
  EXPECT_EQ(body.FaceAddEdge(fourth, edge, line.Get(), second), S_OK);
  std::vector<std::vector<ZEOPolyCell*>> facesOf;
  for (ZEOPolyCellOrbit* orbit = edge->GetFirstOrbit(); orbit; orbit = orbit->GetNextOrbit()) {
    facesOf.push_back(
        Collect(ZEOPolyEdgeOrbitCurveIterator(orbit), [](const auto& it) { return it.GetFaceOrbit()->GetCell(); }));
  }
  EXPECT_THAT(facesOf, ElementsAre(ElementsAre(first, third), ElementsAre(second, fourth)));
}

TEST(ZEOPolyBody, FacesBetweenVolumes) {
  TwoSquares squares;
  ZEOPolyBody& body = *squares.body;
  ZEOPolyVolume *left = body.MakeVolume(), *right = body.MakeVolume();
  const ZEORef<ZEOPolyLine> line(ZEOPolyCreatePolyLine({{0, 0, 0}, {1, 0, 0}}));
  ZEOPolyEdge* edge = body.MakeEdge(body.MakeVertex(), body.MakeVertex());
  EXPECT_EQ(body.VolumeAddEdge(left, edge, line.Get()), S_OK);
  EXPECT_EQ(body.VolumeAddFace(left, squares.faces[0], 1, 1), S_OK);
  // The same face bounds both volumes, with opposite orientations.
  EXPECT_EQ(body.VolumeAddFace(right, squares.faces[0], -1, 1), S_OK);
  // This face lies inside the left volume and bounds nothing, so it is given the orientation 0.
  EXPECT_EQ(body.VolumeAddFace(left, squares.faces[1], 0, 3), S_OK);
  EXPECT_THAT(Collect(ZEOPolyFaceVolumeIterator(squares.faces[0]), &ZEOPolyFaceVolumeIterator::GetVolume),
              ElementsAre(left, right));

  // Of the cells inside a volume, faces come before edges, and their orientation counts as 1.
  ZEOPolyCellOrbit* inside = left->GetFirstOrbit();
  // The left volume has a bounding face as well, but the orbit of its inner cells comes first.
  EXPECT_EQ(inside->GetLocation(), 3);
  EXPECT_THAT(Collect(ZEOPolyVolumeOrbitCellIterator(inside), &ZEOPolyVolumeOrbitCellIterator::GetCell),
              ElementsAre(squares.faces[1], edge));
  EXPECT_EQ(ZEOPolyCellOrbitFaceIterator(inside).GetFaceOrientation(), 1);
  EXPECT_EQ(ZEOPolyEdgeOrbitCurveIterator(edge->GetFirstOrbit()).GetCurve(), line.Get());
  // The vertices were made without points, so the end vertex can only have got one through the
  // edge's curve.
  EXPECT_FALSE(ZEOPolyVertexPointIterator(edge->GetEndVertex()).End());
}

TEST(ZEOPolyBody, RefusesWhatIsMissingOrForeign) {
  TwoSquares squares, others;
  ZEOPolyBody& body = *squares.body;
  ZEOPolyVertex* vertex = body.MakeVertex();
  ZEOPolyEdge* edge = body.MakeEdge(vertex, vertex);
  // A line needs at least two vertices to carry an edge.
  const ZEORef<ZEOPolySurfaceVertexLine> line = MakeLine(*squares.meshes[0], {1, 2}),
                                         tooShort = MakeLine(*squares.meshes[0], {1});
  EXPECT_EQ(body.MakeFace(nullptr), nullptr);
  EXPECT_EQ(body.MakeEdge(vertex, others.body->MakeVertex()), nullptr);
  EXPECT_EQ(body.MakeEdge(tooShort.Get(), vertex, vertex), nullptr);
  // The next three calls fail for different reasons: a face of another body, a line that is too
  // short, and a partner face of another body.
  EXPECT_EQ(body.FaceAddEdge(others.faces[0], edge, line.Get(), 0), E_FAIL);
  EXPECT_EQ(body.FaceAddEdge(squares.faces[0], edge, tooShort.Get(), 0), E_FAIL);
  EXPECT_EQ(body.FaceAddEdge(squares.faces[0], edge, line.Get(), others.faces[0]), E_FAIL);
  // Only the first edge counts, so the refused calls have left none behind.
  EXPECT_EQ(body.GetNbEdges(), 1);
  // The flag passed to NewNative decides whether the body can hold volumes.
  EXPECT_EQ(ZEORef<ZEOPolyBody>(ZEOPolyBody::NewNative(0))->MakeVolume(), nullptr);
}

TEST(ZEOPolyBodyAttributes, CertificateAndDiagnosis) {
  TwoSquares squares;
  ZEOPolyBodyGeoServicesHelper helper;
  EXPECT_EQ(helper.GetCertificate(squares.body.Get()), 0);
  helper.UpdateOrPutCertificate(squares.body.Get(), nullptr, Poly::eOriginReady, 3);
  EXPECT_EQ(helper.GetCertificate(squares.body.Get()), Poly::eOriginReady);
  // Any certificate describes the body as it was, so adding even a lone vertex must void it.
  squares.body->MakeVertex();
  EXPECT_EQ(helper.GetCertificate(squares.body.Get()), 0);

  ZEORef<ZEOPolyBodyAttributes> attributes;
  squares.body->GetAttributes(attributes.Out());
  auto* diagnosis = new ZEOPolyBodyGeoDiagnosis;
  diagnosis->Append(ZEOPolyBodyGeoDiagnosis::eBadFaceFaceContact, squares.faces[0], squares.faces[1]);
  diagnosis->AddBodyError(ZEOPolyBodyGeoDiagnosis::eBadBody_WrongOrientation);
  attributes->SetGeoDiagnosis(diagnosis);
  ZEOUnicodeString text;
  // Output goes to a local string until the redirection is undone, which has to happen before the
  // string goes out of scope.
  ZEOKVXOutput::Redirect(&text);
  ZEOPolyBodyDiagnosisPrinter::PrintAllErrors(squares.body.Get());
  ZEOKVXOutput::Redirect(nullptr);
  // The body error is printed first although it was added last. T1 and T2 are the numbers of the
  // two faces.
  EXPECT_STREQ(text.CStr(), "eBadBody_WrongOrientation\neBadFaceFaceContact T1 T2\n");
  EXPECT_STREQ(ZEOPolyBodyDiagnosisPrinter::GetStringFromError(0x00010102), "unknown");
}
