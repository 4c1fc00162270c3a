/*
 * Checks curves, points and supports that belong to polyhedral meshes. The tests cover lengths
 * along a line, the triangles on both sides of a line of vertices, points that are tied to a
 * triangle, and the mathematical surface behind a mesh. Several of them compare a mesh with a
 * proxy of it, which shows the same triangles but may turn them or lack data of its own.
 */
#include "ZEOPolyhedralInterfaces/ZEOIPolyCurve.h"

#include <gmock/gmock.h>

#include "Meshes.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathSupport.h"
#include "ZEOPolyhedralObjects/ZEOPolyCurvePoint.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshCurve.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshPoint.h"
#include "ZEOPolyhedralObjects/ZEOPolyProxyMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"

using testing::ElementsAre;

TEST(ZEOIPolyCurve, LengthsAndRepeatedPoints) {
  const ZEORef<ZEOPolyLine> line(ZEOPolyCreatePolyLine({{0, 0, 0}, {3, 4, 0}, {3, 4, 0}}));
  ASSERT_EQ(line->GetNbVertices(), 3);
  // The length is measured along the line up to the vertex. Vertex 3 repeats vertex 2, so it is
  // kept but adds nothing to the 5 of the first bar. The appended vertex adds 2.
  EXPECT_EQ(line->GetVertexLength(1), 0);
  EXPECT_EQ(line->GetVertexLength(3), 5);
  line->AppendVertex({3, 4, 2});
  EXPECT_EQ(line->GetVertexLength(4), 7);
  EXPECT_EQ(ZEOPolyCreatePolyLine({{0, 0, 0}}), nullptr);

  const ZEORef<ZEOPolyCurvePoint> point(ZEOPolyCurvePoint::New(line.Get()));
  ZEOMathPoint position;
  // Four vertices only make three bars.
  EXPECT_EQ(point->SetCurvePoint(4, 0.5), E_FAIL);
  // Bar 3 runs from (3, 4, 0) to (3, 4, 2), so z is 0.75 * 0 + 0.25 * 2 = 0.5.
  ASSERT_EQ(point->SetCurvePoint(3, 0.75), S_OK);
  EXPECT_EQ(point->GetPosition(position), S_OK);
  EXPECT_EQ(position, ZEOMathPoint(3, 4, 0.5));  // the weight is that of the first vertex
}

TEST(ZEOPolySurfaceVertexLine, TrianglesBesideIt) {
  support::Triangles square = support::MakeSquare(2.0, 2);  // points in columns of three, counted along y
  const ZEORef<ZEOPolyMeshImpl> mesh = MakeMesh(square);
  const ZEORef<ZEOPolyProxyMesh> turned(ZEOPolyProxyMesh::New(mesh.Get()));
  turned->SetFlipped(1, 1);
  const auto getSides = [](ZEOIPolyMesh& on, std::initializer_list<int> vertices) {
    const ZEORef<ZEOPolySurfaceVertexLine> line(ZEOPolySurfaceVertexLine::New(&on));
    for (const int vertex : vertices) line->Append(vertex);
    ZEORawCollint left, right;
    line->GetTriangles(&left, &right);
    return std::pair(left, right);
  };
  const auto sides = getSides(*mesh, {2, 5, 8});  // through the middle, along x
  ASSERT_EQ(sides.first.Size(), 2);
  for (int bar = 1; bar <= 2; ++bar) {
    // The line is at y = 1, so the corners of a triangle to its left have a sum above 3. The lists
    // and the triangle numbers count from 1, but square.corners from 0.
    EXPECT_GT(square.points[square.corners[sides.first[bar] - 1][0]].GetY() +
                  square.points[square.corners[sides.first[bar] - 1][1]].GetY() +
                  square.points[square.corners[sides.first[bar] - 1][2]].GetY(),
              3);
    EXPECT_NE(sides.first[bar], sides.second[bar]);
  }
  // Turning the mesh changes which side is left, so the same line gives the same lists swapped.
  EXPECT_EQ(getSides(*turned, {2, 5, 8}), std::pair(sides.second, sides.first));
  // A missing triangle is entered as 0, so the list still has one entry for each bar.
  EXPECT_THAT(ToVector(getSides(*mesh, {1, 4, 7}).second), ElementsAre(0, 0));  // nothing beyond the border
}

TEST(ZEOPolyMeshPoint, MustLieOnItsMesh) {
  const ZEORef<ZEOPolyMeshImpl> mesh = MakeMesh(support::MakeSquare(1.0));
  int corner[3];
  mesh->GetTriangle(1, corner);
  // The same corners in the opposite order: the definition is accepted although the mesh lists
  // them differently.
  const int turned[3] = {corner[0], corner[2], corner[1]};
  const double weights[3] = {0.5, 0.25, 0.25};
  const ZEORef<ZEOPolyMeshPoint> point(ZEOPolyMeshPoint::New(mesh.Get()));
  ZEOPolyMeshPointDef def;
  EXPECT_EQ(point->SetDef(def), E_FAIL);
  def.SetTriangle(1, turned, weights);
  EXPECT_EQ(def.GetType(), 3);
  EXPECT_EQ(point->SetDef(def), S_OK);
  def.SetTriangleId(3);
  EXPECT_EQ(point->SetDef(def), E_FAIL);
  def.SetBar(1, 5, 0.5, 0.5);
  EXPECT_EQ(point->SetDef(def), E_FAIL);
  // A refused definition leaves the point as it was, so it is still on triangle 1 after the two
  // failures.
  EXPECT_TRUE(point->IsOn(*mesh));
  EXPECT_EQ(point->GetDef().GetTriangleId(), 1);
}

// A support that was handed out can be oriented without changing it for others.
TEST(ZEOIPolySurface, SupportsAreHandedOutOneByOne) {
  const ZEORef<ZEOPolyMeshImpl> mesh = MakeMesh(support::MakeSquare(1.0));
  const ZEORef<ZEOPolyProxyMesh> proxy(ZEOPolyProxyMesh::New(mesh.Get()));
  const ZEORef<ZEOPolyMathSurfaceSupport> plane(
      ZEOPolyMathSurfaceSupport::New(new ZEOPolyMathPlaneSurface(ZEOMathPoint(), ZEOMathI, ZEOMathJ)));
  plane->SetOrientation(1);
  mesh->SetMathSupport(plane.Get());
  ZEORef<ZEOPolyMathSurfaceSupport> first, second;
  ASSERT_EQ(mesh->GetMathSupport(first.Out()), S_OK);
  first->SetOrientation(-1);
  ASSERT_EQ(mesh->GetMathSupport(second.Out()), S_OK);
  EXPECT_EQ(second->GetOrientation(), 1);
  // Both supports refer to the same surface object; only the orientation belongs to each of them.
  EXPECT_EQ(&second->GetSurface(), &first->GetSurface());
  EXPECT_EQ(proxy->GetMathSupport(first.Out()), S_FALSE);  // a proxy only has a support of its own
}
