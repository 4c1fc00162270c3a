/*
 * Runs operators on simple meshes and lines: they compute normals at vertices, find the closest
 * place on a mesh, tell whether a point is in a polyhedron and find sharp corners of a line. The
 * expected results follow from the coordinates, many of which are exact in binary, so that even
 * points on a surface have a definite answer.
 */
#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>
#include <random>

#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOPolyhedralOperators/ZEOPolyFlipNormalOper.h"
#include "ZEOPolyhedralOperators/ZEOPolyFoldsDetectionTool.h"
#include "ZEOPolyhedralOperators/ZEOPolyMeshNormalComputer.h"
#include "ZEOPolyhedralOperators/ZEOPolyPointInPolyhedronOper.h"
#include "ZEOPolyhedralOperators/ZEOPolyPointMeshDistance.h"
#include "kernel/ZEOPolyhedralObjects/Meshes.h"

namespace {

// However a corner is triangulated, its normal is the same.
TEST(ZEOPolyMeshNormalComputer, WeighsByAngles) {
  const ZEORef<ZEOPolyMeshImpl> mesh = MakeMesh(support::MakeCube(2));
  ASSERT_EQ(ZEOPolyMeshNormalComputer::ComputeVertexNormals(mesh.Get()), S_OK);
  // A corner such as (1, 1, 1) is sqrt(3) away from the centre, so its outward normal is the
  // corner divided by that. A sense of -1 expects the opposite.
  const auto expectOutward = [&](double sense) {
    for (int vertex = 1; vertex <= 8; ++vertex) {
      ZEOMathPoint corner;
      ZEOMathVector normal;
      mesh->GetVertexPosition(vertex, corner);
      mesh->GetVertexNormal(vertex, normal);
      EXPECT_LT((normal - sense / std::sqrt(3.0) * ZEOMathVector(corner)).Norm(), 1e-15);
    }
  };
  expectOutward(1);
  EXPECT_EQ(ZEOPolyFlipNormalOper().Run(mesh.Get()), S_OK);
  expectOutward(-1);
  ASSERT_EQ(ZEOPolyMeshNormalComputer::ComputeVertexNormals(mesh.Get()), S_OK);
  // Normals that are computed anew from the flipped triangles agree with those that the flip
  // reversed.
  expectOutward(-1);
}

// Normals are only computed when they are needed, but belong to the mesh as it was when they were requested.
TEST(ZEOPolyMeshNormalComputer, KeepsNormalsWhenTheMeshChanges) {
  for (const bool isFlipped : {false, true}) {
    const ZEORef<ZEOPolyMeshImpl> mesh = MakeMesh(support::MakeCube(2));
    ASSERT_EQ(ZEOPolyMeshNormalComputer::ComputeVertexNormals(mesh.Get()), S_OK);
    EXPECT_TRUE(mesh->HasVertexNormals());
    if (isFlipped) {
      mesh->Flip(0);
    } else {
      // Half of the 12 triangles go. Normals that were computed only now would differ at corners
      // that lost some of their sides.
      for (int triangle = 1; triangle <= 6; ++triangle) mesh->RemoveTriangle(triangle);
    }
    for (int vertex = 1; vertex <= 8; ++vertex) {
      ZEOMathPoint corner;
      ZEOMathVector normal;
      mesh->GetVertexPosition(vertex, corner);
      mesh->GetVertexNormal(vertex, normal);
      EXPECT_LT((normal - 1 / std::sqrt(3.0) * ZEOMathVector(corner)).Norm(), 1e-15);
    }
  }
}

TEST(ZEOPolyPointMeshDistance, NamesTheFeature) {
  support::Triangles triangles;
  for (const ZEOMathPoint& p :
       {ZEOMathPoint(0, 0, 0), ZEOMathPoint(4, 0, 0), ZEOMathPoint(0, 4, 0), ZEOMathPoint(4, 4, 0)}) {
    triangles.AddPoint(p);
  }
  triangles.AddTriangle(0, 1, 2, 0);
  triangles.AddTriangle(3, 2, 1, 0);
  const ZEORef<ZEOPolyMeshImpl> mesh = MakeMesh(triangles);
  ZEOIPolyMeshTriangleIterator all(mesh.Get());
  struct Case {
    ZEOMathPoint point;
    int triangle, kind;
    double square;
    std::vector<double> weights;
  };
  // The kind is 0 within the triangle, 1 to 3 on the bars from corner 1 to 2, 2 to 3 and 3 to 1,
  // and 4 to 6 at the corners. The point (2, 2, 1) is equally close to both triangles, and the
  // first one is named. The point (5, 5, 1) is closest to (4, 4, 0), the first corner of triangle
  // 2, with the square 1 + 1 + 1 = 3.
  const Case cases[] = {
      {{1, 1, 3}, 1, 0, 9, {0.5, 0.25, 0.25}},    {{1, -2, 0}, 1, 1, 4, {0.75, 0.25, 0}},
      {{2, 2, 1}, 1, 2, 1, {0, 0.5, 0.5}},        {{-2, 3, 0}, 1, 3, 4, {0.25, 0, 0.75}},
      {{-3, -4, 0}, 1, 4, 25, {1, 0, 0}},         {{7, -4, 0}, 1, 5, 25, {0, 1, 0}},
      {{-3, 8, 0}, 1, 6, 25, {0, 0, 1}},          {{5, 5, 1}, 2, 4, 3, {1, 0, 0}},
      {{1, 0.0625, 1}, 1, 1, 1, {0.75, 0.25, 0}}, {{0.0625, 0.0625, 1}, 1, 4, 1, {1, 0, 0}},
  };
  // Places within 0.125 of a bar or corner are assigned to it. In the last two cases 0.0625 is
  // less, so kind and weights are those of the bar or corner, but the square stays 1, as for the
  // place straight below the point.
  const ZEOPolyPointMeshDistance distance(1e-3, 0.125);
  for (const Case& c : cases) {
    SCOPED_TRACE(testing::Message() << c.point.GetX() << " " << c.point.GetY());
    int triangle = 0, kind = 7;
    double square = -1, weights[3];
    ASSERT_EQ(distance.Run(all, c.point, triangle, square, kind, weights), S_OK);
    EXPECT_EQ(triangle, c.triangle);
    EXPECT_EQ(kind, c.kind);
    EXPECT_DOUBLE_EQ(square, c.square);
    EXPECT_THAT(weights, testing::Pointwise(testing::DoubleEq(), c.weights));
  }
  const ZEORef<ZEOPolyMeshImpl> empty(ZEOPolyMeshImpl::New(1, 0, 0));
  ZEOIPolyMeshTriangleIterator none(empty.Get());
  int triangle = 5, kind = 7;
  double square = -1, weights[3];
  EXPECT_EQ(distance.Run(none, ZEOMathPoint(), triangle, square, kind, weights), E_FAIL);
  // A failed run leaves the triangle as it was.
  EXPECT_EQ(triangle, 5);
}

// Points above, below and beside vertices and bars are the difficult ones for ray casting.
TEST(ZEOPolyPointInPolyhedronOper, IsExactOnAndAroundEveryFeature) {
  const ZEOPolyPointInPolyhedronOper oper(ZEOPolyExactArithmetic(2));
  for (const bool inverted : {false, true}) {
    support::Triangles cube = support::MakeTiledCube(4, 4, 0);
    if (inverted) cube.Invert();
    const ZEORef<ZEOPolyMeshImpl> mesh = MakeMesh(cube);
    for (int i = 0; i < 1331; ++i) {
      // The digits of i to the base 11 choose one of 11 steps from -2.5 to 2.5 on each axis.
      // Multiples of 0.5 are exact, so a largest coordinate of 2 means exactly on the surface.
      const ZEOMathPoint p(i / 121 * 0.5 - 2.5, i / 11 % 11 * 0.5 - 2.5, i % 11 * 0.5 - 2.5);
      const double farthest = std::max({std::abs(p.GetX()), std::abs(p.GetY()), std::abs(p.GetZ())});
      const int expected = farthest < 2 ? 1 : farthest > 2 ? -1 : 0;
      const int found = oper.Run(*mesh, p);
      // Only the sign of the result counts, and inverting the cube doesn't change it.
      ASSERT_EQ((found > 0) - (found < 0), expected) << p.GetX() << " " << p.GetY() << " " << p.GetZ();
    }
  }
}

TEST(ZEOPolyPointInPolyhedronOper, LeavesVoidsOut) {
  support::Triangles hollow = support::MakeTorus(4, 2, 40, 20);
  // The inverted torus leaves a void of radius 1 within the tube of radius 2. Turn follows Append,
  // so it moves both skins.
  hollow.Append(support::MakeTorus(4, 1, 40, 20).Invert()).Turn(ZEOMathVector(1, 2, 3), 1);
  const ZEORef<ZEOPolyMeshImpl> mesh = MakeMesh(hollow);
  const ZEOMathTransformation turned(ZEOMath3x3Matrix(ZEOMathVector(1, 2, 3), 1), ZEOMathVector());
  const ZEOPolyPointInPolyhedronOper oper(ZEOPolyExactArithmetic(2));
  EXPECT_LT(oper.Run(*mesh, ZEOMathPoint()), 0);
  // This point lies in the middle of the tube and so in the void. The next one is 1.5 away from
  // the middle, between the two skins.
  EXPECT_LT(oper.Run(*mesh, turned * ZEOMathPoint(4, 0, 0)), 0);
  EXPECT_GT(oper.Run(*mesh, turned * ZEOMathPoint(5.5, 0, 0)), 0);
}

TEST(ZEOPolyFoldsDetectionTool, FindsCorners) {
  ZEOPolyFoldsDetectionTool tool(ZEOTolerance(), nullptr);
  // Turns by 45, 90 and 135 degrees.
  const ZEORef<ZEOPolyLine> line(ZEOPolyCreatePolyLine({{0, 0, 0}, {1, 0, 0}, {2, 1, 0}, {1, 2, 0}, {1, 0, 0}}));
  // The list starts with an element, so its size shows below that the run clears it.
  ZEORawCollint unused{1}, ranks;
  EXPECT_EQ(tool.DetectFoldPointsOnCurve(line.Get(), unused, ranks), S_OK);
  EXPECT_THAT(ranks, testing::ElementsAre(3, 4));
  EXPECT_EQ(unused.Size(), 0);
  // The threshold applies to the angle between two bars, which is 180 degrees less the turn: 135,
  // 90 and 45 degrees at the ranks 2, 3 and 4. So 60 degrees leave only rank 4, and 30 degrees
  // leave none, which is reported as S_FALSE.
  tool.SetAngularThresholdInsideCurve(ZEOPI / 3);
  EXPECT_EQ(tool.DetectFoldPointsOnCurve(line.Get(), unused, ranks), S_OK);
  EXPECT_THAT(ranks, testing::ElementsAre(4));
  tool.SetAngularThresholdInsideCurve(ZEOPI / 6);
  EXPECT_EQ(tool.DetectFoldPointsOnCurve(line.Get(), unused, ranks), S_FALSE);
  EXPECT_EQ(tool.DetectFoldPointsOnCurve(nullptr, unused, ranks), E_FAIL);
}

}  // namespace
