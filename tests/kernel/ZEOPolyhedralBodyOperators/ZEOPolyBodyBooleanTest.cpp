/*
 * Runs boolean operations on pairs of small bodies and checks the volume, faces, closedness and
 * origin of what comes out. Operation 1 is the union, 2 the intersection and 3 the removal of the
 * second operand from the first. Combine serves the tests on solids and also checks the reported
 * sources, while CutByBox and MakeLayeredSquare prepare single faces whose normals, supports and
 * inner vertices must survive a cut. The expected numbers follow from the simple shapes, so a
 * changed shape needs new numbers.
 */
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyBoolean.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <numbers>

#include "Reports.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyIsZEOBodyReady.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathSupport.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyAttributes.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyBoundingEdgesCreator.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertex.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"
#include "ZEOPolyhedralOperators/ZEOPolyMeshNormalComputer.h"
#include "kernel/ZEOPolyhedralObjects/Meshes.h"
#include "support/Bodies.h"

using support::MakeBox;
using support::MakePolyBody;
using support::Triangles;

namespace {

struct Outcome {
  HRESULT code;
  ZEORef<ZEOPolyBody> body;
  Reports reports;
};

// The operands are added in the order of the arguments, which matters for the removal. The sources
// are checked whenever there is a body, so tests that use this helper get that check without
// asking for it.
Outcome Combine(const Triangles& one, const Triangles& two, int operation) {
  const ZEORef<ZEOPolyBody> first = MakePolyBody(one), second = MakePolyBody(two);
  ZEOPolyBodyBoolean boolean(0.001);
  boolean.AddOperand(first.Get());
  boolean.AddOperand(second.Get());
  Outcome outcome;
  outcome.code = boolean.Run(operation, outcome.body.Out(), &outcome.reports);
  if (outcome.body) CheckSources(*outcome.body, outcome.reports, {first.Get(), second.Get()});
  return outcome;
}

// Both arrays are indexed by operation - 1. A union volume of 0 marks a case without expected
// numbers, for which only closedness and the sum of volumes are checked.
struct Case {
  const char* name;
  Triangles one, two;
  double volume[3];  // union, intersection, removal
  int faces[3];
};

std::vector<Case> GetCases() {
  const Triangles cube = MakeBox({0, 0, 0}, {2, 2, 2});
  Triangles turned = MakeBox({0, 0, 0}, {2, 2, 2});
  // The turn is about the z axis, on which both cubes have an edge, so that edge stays common
  // while the side faces separate.
  turned.Turn(ZEOMathVector(0, 0, 1), std::numbers::pi / 4);
  // The fan of the cylinder's end passes the diagonal of the box many times.
  const ZEOMathVector axis(1, 2, 3);
  // The cylinder and the plate get the same turn, so they still touch, but in a plane that is not
  // parallel to any axis.
  const Triangles cylinder = support::MakeCylinder(10, 5, 60).Turn(axis, 1);
  const Triangles plate = MakeBox({-20, -20, -5}, {20, 20, 0}).Turn(axis, 1);
  // Taken from the mesh, because a cylinder made of flat sides has less volume than a round one.
  // The plate adds 40 * 40 * 5 = 8000.
  const double ofCylinder = cylinder.GetVolume();
  // As an example, the crossing cubes of volume 8 share a cube of volume 1: the union has 8 + 8 -
  // 1 = 15 and the removal 8 - 1 = 7. The removal has 9 faces, the six of the first cube and three
  // from the notch.
  return {
      {"apart", cube, MakeBox({3, 0, 0}, {4, 1, 1}), {9, 0, 8}, {12, 0, 6}},
      {"touching in a vertex", cube, MakeBox({2, 2, 2}, {3, 3, 3}), {9, 0, 8}, {12, 0, 6}},
      {"touching along an edge", cube, MakeBox({2, 2, 0}, {3, 3, 2}), {10, 0, 8}, {12, 0, 6}},
      {"touching in a face", cube, MakeBox({2, 0, 0}, {3, 2, 2}), {12, 0, 8}, {10, 0, 6}},
      {"touching in a part of a face", cube, MakeBox({2, 0.5, 0.5}, {3, 1.5, 1.5}), {9, 0, 8}, {11, 0, 7}},
      {"crossing", cube, MakeBox({1, 1, 1}, {3, 3, 3}), {15, 1, 7}, {12, 6, 9}},
      {"with three common planes",
       MakeBox({3, 0, 0}, {5, 4, 1}),
       MakeBox({2, 2, 0}, {5, 3, 1}),
       {9, 2, 6},
       {18, 6, 12}},
      {"one inside the other", cube, MakeBox({0.5, 0.5, 0.5}, {1.5, 1.5, 1.5}), {8, 1, 7}, {6, 6, 12}},
      {"equal", cube, cube, {8, 8, 0}, {6, 6, 0}},
      {"with common sides", cube, MakeBox({0, 0, 0}, {1, 1, 1}), {8, 1, 7}, {9, 6, 9}},
      {"turned about a common edge", cube, turned, {0, 0, 0}, {0, 0, 0}},
      {"a cylinder on a plate", cylinder, plate, {8000 + ofCylinder, 0, ofCylinder}, {8, 0, 3}},
  };
}

TEST(ZEOPolyBodyBoolean, MakesTheRightSolid) {
  for (const Case& test : GetCases()) {
    double sum = 0;
    for (int operation = 1; operation <= 3; ++operation) {
      SCOPED_TRACE(std::string(test.name) + ", operation " + std::to_string(operation));
      const Outcome outcome = Combine(test.one, test.two, operation);
      const double wanted = test.volume[operation - 1];
      if (test.volume[0] > 0) {
        // An empty result is not an error but S_FALSE, as for the intersection of bodies that only
        // touch.
        EXPECT_EQ(outcome.code, wanted > 0 ? S_OK : S_FALSE);
      }
      if (!outcome.body) continue;
      const Triangles result = support::GetTriangles(*outcome.body);
      EXPECT_TRUE(result.IsClosed());
      // Union and intersection together have the volume of both operands, as 15 + 1 = 8 + 8 for
      // the crossing cubes. This check works without expected numbers, and an empty intersection
      // rightly adds nothing.
      if (operation < 3) sum += result.GetVolume();
      if (test.volume[0] == 0) continue;
      EXPECT_NEAR(result.GetVolume(), wanted, 1e-9);
      EXPECT_EQ(outcome.body->GetNbFaces(), test.faces[operation - 1]);
      // Eight points identify a box. Points of boxes' results must all be vertices of the body,
      // whereas the rounded border of a cylinder has points in the middle of edges.
      const bool isOfBoxes = test.one.points.size() == 8;
      EXPECT_TRUE(!isOfBoxes || std::ssize(result.points) == outcome.body->GetNbVertices()) << "Spare points are left.";
      ZEORef<ZEOPolyBodyAttributes> attributes;
      ASSERT_EQ(outcome.body->GetAttributes(attributes.Out()), S_OK);
      EXPECT_EQ(attributes->GetOpenness(), 0);
      EXPECT_EQ(attributes->GetDomainAttribute(3), 1);
    }
    EXPECT_NEAR(sum, test.one.GetVolume() + test.two.GetVolume(), 1e-9) << test.name;
  }
}

TEST(ZEOPolyBodyBoolean, TellsWhereCellsComeFrom) {
  const Outcome outcome = Combine(MakeBox({0, 0, 0}, {2, 2, 2}), MakeBox({1, 1, 1}, {3, 3, 3}), 1);
  ASSERT_EQ(outcome.code, S_OK);
  const auto& sources = outcome.reports.sources;
  // A cell without any report counts as 0 rather than making the lookup throw, so a missing source
  // shows up as a failed expectation.
  const auto countOf = [&](const ZEOPolyCell* cell) { return sources.contains(cell) ? sources.at(cell).size() : 0; };
  int nbUnedited = 0;
  for (int i = 1; i <= outcome.body->GetNbFaces(); ++i) {
    // Even a face that was cut still comes from a single face of one operand.
    EXPECT_EQ(countOf(outcome.body->GetFace(i)), 1);
    nbUnedited += outcome.reports.unedited.contains(outcome.body->GetFace(i));
  }
  EXPECT_EQ(nbUnedited, 6);  // three sides of each box
  int nbCuts = 0;
  for (int i = 1; i <= outcome.body->GetNbEdges(); ++i) nbCuts += countOf(outcome.body->GetEdge(i)) == 2;
  // An edge with two sources lies where a face of one box crosses a face of the other. The two
  // surfaces meet in a closed loop of six such edges around the common cube.
  EXPECT_EQ(nbCuts, 6);
  ASSERT_EQ(outcome.body->GetNbVolumes(), 1);
  // The united volume must name the volumes of both operands.
  EXPECT_EQ(countOf(outcome.body->GetVolume(1)), 2);
}

// Makes a square of 4 x 4 in z = 0 with everything that a face can carry: normals, a plane, a line under its border,
// and a vertex inside it at (1, 1).
ZEORef<ZEOPolyBody> MakeLayeredSquare() {
  const ZEORef<ZEOPolyBody> body(ZEOPolyBody::NewNative(0));
  ZEOPolyFace* face = body->MakeFace(MakeMesh(support::MakeSquare(4, 4), 1).Get());
  // Must run before the loop over the cells of the face, which needs the border edges made here.
  ZEOPolyBodyBoundingEdgesCreator().Run(body.Get());
  ZEOIPolyMesh* mesh = face->GetSurface()->GetMesh();
  ZEOPolyMeshNormalComputer::ComputeVertexNormals(mesh);
  auto* plane = new ZEOPolyMathPlaneSurface({0, 0, 0}, ZEOMathI, ZEOMathJ);
  mesh->SetMathSupport(ZEORef(ZEOPolyMathSurfaceSupport::New(plane)).Get());
  const ZEORef line(ZEOPolyMathCurveSupport::New(new ZEOPolyMathLineCurve({0, 0, 0}, {4, 0, 0})));
  // All border edges share one line along x. The tests ask only whether an edge still has a
  // support, not whether it fits. The loop comes before the inner vertex is added, so that it
  // meets nothing but edges.
  for (ZEOPolyFaceCellIterator it(face); !it.End(); ++it) it.GetSurfaceVertexLine()->SetMathSupport(line.Get());
  // Vertex numbers start at 1. The exact comparison works because the square is divided into steps
  // of 1, which puts a mesh point at (1, 1, 0).
  for (int vertex = 1; vertex <= mesh->GetMaxVertexId(); ++vertex)
    if (mesh->GetView().position[vertex] == ZEOMathPoint(1, 1, 0))
      body->FaceAddVertex(face, body->MakeVertex(), ZEORef(ZEOPolySurfaceVertex::New(mesh, vertex)).Get());
  return body;
}

// Returns the part inside the box of a face with this mesh.
ZEORef<ZEOPolyBody> CutByBox(ZEOPolyMeshImpl& mesh, const support::Triangles& box) {
  // The face is the first operand and the box the second, so operation 2 keeps the part of the
  // face inside the box. A failed run is recorded here, but callers must still test the result
  // before using it.
  const ZEORef<ZEOPolyBody> body(ZEOPolyBody::NewNative(0)), tool = MakePolyBody(box);
  body->MakeFace(&mesh);
  ZEOPolyBodyBoundingEdgesCreator().Run(body.Get());
  ZEOPolyBodyBoolean boolean(0.001);
  boolean.AddOperand(body.Get());
  boolean.AddOperand(tool.Get());
  ZEORef<ZEOPolyBody> result;
  EXPECT_EQ(boolean.Run(2, result.Out(), nullptr), S_OK);
  return result;
}

// The normals of a folded face fit its upper half. If only the lower half is left, they would point to its wrong side.
TEST(ZEOPolyBodyBoolean, NormalsFitWhatIsLeftOfAFold) {
  const support::Triangles fold = {{{0, 3, 1}, {4, 0, 0}, {0, 0, 0}, {0, 3, -1}}, {{2, 1, 0}, {3, 1, 2}}, {0, 0}};
  // The box ends at z = -0.1, just below the fold, so nothing of the upper triangle is left.
  const support::Triangles box = MakeBox({-1, -1, -9}, {9, 9, -0.1});
  const ZEORef<ZEOPolyMeshImpl> mesh = MakeMesh(fold, 1);
  // The upper triangle faces along (0, -1, 3) and the lower one along (0, -1, -3). Their product
  // is 1 - 9 = -8, so this normal points to the back of the lower triangle, and the result can
  // pass the check below only if its normals are adapted.
  for (int vertex = 1; vertex <= 4; ++vertex) mesh->SetVertexNormal(vertex, ZEOMathDirection(0, -1, 3));
  const ZEORef<ZEOPolyBody> result = CutByBox(*mesh, box);
  ASSERT_TRUE(result);
  EXPECT_EQ(ZEOPolyIsZEOBodyReady(result.Get(), ZEOTolerance(), 1, nullptr, nullptr), S_OK);
}

// A flat strip whose normals make it look bent around y, as on the wall of a drilled hole. Its two triangles are cut as
// one.
TEST(ZEOPolyBodyBoolean, PiecesOfFlatQuadranglesKeepNormals) {
  const support::Triangles square = {{{0, 0, 0}, {4, 0, 0}, {4, 9, 0}, {0, 9, 0}}, {{0, 1, 2}, {0, 2, 3}}, {0, 0}};
  // The box cuts the strip at y = 2 and y = 7 but is wider than it in x, so the normals at both
  // long sides remain in play.
  const support::Triangles box = MakeBox({-1, 2, -1}, {5, 7, 1});
  const ZEORef<ZEOPolyMeshImpl> mesh = MakeMesh(square, 1);
  for (int vertex = 1; vertex <= 4; ++vertex)
    mesh->SetVertexNormal(vertex, ZEOMathDirection(mesh->GetView().position[vertex].GetX() - 2, 0, 4));
  const ZEORef<ZEOPolyBody> result = CutByBox(*mesh, box);
  ASSERT_TRUE(result);
  const ZEOIPolyMesh* strip = result->GetFace(1)->GetSurface()->GetMesh();
  // Cutting the two triangles separately would leave extra points on their diagonal and more
  // triangles than these two.
  EXPECT_EQ(strip->GetNbTriangles(), 2);
  for (int vertex = 1; vertex <= strip->GetMaxVertexId(); ++vertex) {
    ZEOMathVector normal;
    strip->GetVertexNormal(vertex, normal);
    // The quotient does not depend on the length of the normal. It grows evenly from -2 / 4 = -0.5
    // at x = 0 to 0.5 at x = 4, so interpolated normals must match it too.
    EXPECT_NEAR(normal.GetX() / normal.GetZ(), (strip->GetView().position[vertex].GetX() - 2) / 4, 1e-6);
  }
}

// Supports, normals and inner vertices are kept, even if the operand is transformed, here by a mirroring.
TEST(ZEOPolyBodyBoolean, HandsOnWhatFacesCarry) {
  // The box covers the square from x = 2.5 on, so the removal leaves the part that holds the inner
  // vertex at (1, 1).
  const ZEORef<ZEOPolyBody> square = MakeLayeredSquare(), box = MakePolyBody(MakeBox({2.5, -1, -9}, {9, 9, 9}));
  ZEOMath3x3Matrix matrix = ZEOMathTransformation().GetMatrix();
  // Reverses z, and the move by 5 then takes z to 5 - z. The square goes from z = 0 to z = 5, and
  // its normal turns from up to down.
  matrix.SetCoef(2, 2, -1);
  const ZEOMathTransformation mirror(matrix, ZEOMathVector(0, 0, 5));
  for (const bool isMirrored : {false, true}) {
    ZEOPolyBodyBoolean boolean(0.001);
    boolean.AddOperand(square.Get(), isMirrored ? &mirror : nullptr);
    boolean.AddOperand(box.Get());
    ZEORef<ZEOPolyBody> result;
    Reports reports;
    ASSERT_EQ(boolean.Run(3, result.Out(), &reports), S_OK);
    EXPECT_EQ(ZEOPolyIsZEOBodyReady(result.Get(), ZEOTolerance(), 1, nullptr, nullptr), S_OK);
    ASSERT_EQ(result->GetNbFaces(), 1);

    const ZEOIPolyMesh* mesh = result->GetFace(1)->GetSurface()->GetMesh();
    ZEOMathVector normal;
    mesh->GetVertexNormal(1, normal);
    EXPECT_NEAR(normal.GetZ(), isMirrored ? -1 : 1, 1e-6);
    ZEORef<ZEOPolyMathSurfaceSupport> plane;
    ASSERT_EQ(mesh->GetMathSupport(plane.Out()), S_OK);
    // The plane must be transformed along with the mesh; otherwise its origin would stay at z = 0.
    EXPECT_EQ(plane->GetSurface().CastToPlane()->GetOrigin().GetZ(), isMirrored ? 5 : 0);
    int nbInside = 0;
    for (ZEOPolyFaceCellIterator it(result->GetFace(1)); !it.End(); ++it) {
      // The cells of a face are border edges and inner vertices, and only the latter return a
      // vertex here.
      nbInside += it.GetVertex() != nullptr;
      if (!it.GetEdge()) continue;
      ZEORef<ZEOPolyMathCurveSupport> line;
      // An edge made by the cut comes from two sources and has no line to inherit, so S_FALSE is
      // right for it. The pieces of the old border must keep theirs.
      const bool isCut = reports.sources.at(it.GetEdge()).size() == 2;
      EXPECT_EQ(it.GetSurfaceVertexLine()->GetMathSupport(line.Out()), isCut ? S_FALSE : S_OK);
    }
    EXPECT_EQ(nbInside, 1);
  }
}

// A square of 4 x 4 through the middle of a cube of side 2: as operand 1 it is cut, as operand 2 it is a half space.
TEST(ZEOPolyBodyBoolean, TakesSurfaces) {
  const Triangles square = support::MakeSquare(4).Move(-2, -2, 0), cube = support::MakeCube(2);
  const auto run = [](const Triangles& one, support::Kind kindOne, const Triangles& two, support::Kind kindTwo,
                      int operation, ZEORef<ZEOPolyBody>& result) {
    const ZEORef<ZEOPolyBody> first = MakePolyBody(one, kindOne), second = MakePolyBody(two, kindTwo);
    ZEOPolyBodyBoolean boolean(0.001);
    boolean.AddOperand(first.Get());
    boolean.AddOperand(second.Get());
    return boolean.Run(operation, result.Out(), nullptr);
  };
  using support::Kind;
  ZEORef<ZEOPolyBody> result;
  // A surface and a solid cannot be united, so this operation is refused.
  EXPECT_EQ(run(square, Kind::Skin, cube, Kind::Solid, 1, result), E_FAIL);
  ASSERT_EQ(run(square, Kind::Skin, cube, Kind::Solid, 2, result), S_OK);
  // The cube covers 2 * 2 = 4 of the square's area of 16, which leaves 12 for the removal below.
  EXPECT_NEAR(support::GetTriangles(*result).GetArea(), 4, 1e-9);
  ASSERT_EQ(run(square, Kind::Skin, cube, Kind::Solid, 3, result), S_OK);
  EXPECT_NEAR(support::GetTriangles(*result).GetArea(), 12, 1e-9);
  for (int operation = 2; operation <= 3; ++operation) {
    ASSERT_EQ(run(cube, Kind::Solid, square, Kind::Skin, operation, result), S_OK);
    const Triangles half = support::GetTriangles(*result);
    // The cut must be closed with a new face, or the half would have no proper volume. Each half
    // has 8 / 2 = 4.
    EXPECT_TRUE(half.IsClosed());
    EXPECT_NEAR(half.GetVolume(), 4, 1e-9);
    // The square faces up, so inside is below.
    double height = 0;
    // Points in the cutting plane add 0, so the sign of the sum tells on which side the remaining
    // half lies.
    for (const ZEOMathPoint& point : half.points) height += point.GetZ();
    EXPECT_EQ(height < 0, operation == 2);
  }
}

}  // namespace
