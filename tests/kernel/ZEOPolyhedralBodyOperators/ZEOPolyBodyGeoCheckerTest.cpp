/*
 * Finds triangles that pass through each other, has the small ones removed and checks the mended
 * mesh. An observer registered with the checker collects the anomalies, which go to the sliver
 * removal together with an editor for the body. The edited body must then pass the same check.
 * Large crossings must be refused, and the mesh checker has a test for the flaws it counts.
 */
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyGeoChecker.h"

#include <gmock/gmock.h>

#include <cmath>

#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyCheckedEditor.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyRemoveIntersectingSlivers.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyMeshChecker.h"
#include "kernel/ZEOPolyhedralObjects/Meshes.h"
#include "support/Bodies.h"

using support::Triangles;
using Slivers = ZEOPolyBodyRemoveIntersectingSlivers;

namespace {

ZEORef<ZEOPolyBody> MakeFaceBody(const Triangles& mesh) {
  ZEORef<ZEOPolyBody> body(ZEOPolyBody::NewNative(0));
  body->MakeFace(MakeMesh(mesh).Get());
  return body;
}

// A cube with some points doubled along its creases: the new ones lie just behind the next side, so that the triangles
// there pass through it.
Triangles MakeFlawedCube() {
  Triangles cube = support::MakeTiledCube(4, 4, 0);
  // The cube reaches from -2 to 2. A point in a side has one coordinate at the limit, one on a
  // crease two and a corner three, so corners don't count.
  const auto isOnCrease = [&](int point) {
    int nbSides = 0;
    for (int axis = 0; axis < 3; ++axis) nbSides += std::abs(cube.points[point].GetCoord(axis)) == 2;
    return nbSides == 2;
  };
  // The count is taken before the loop, so that triangles added on the way aren't visited.
  for (std::size_t t = 0, count = cube.corners.size(); t < count; t += 7) {
    const auto [a, b, c] = cube.corners[t];
    if (!isOnCrease(a) || isOnCrease(b) || isOnCrease(c)) continue;
    const ZEOMathVector toB = cube.points[b] - cube.points[a], toC = cube.points[c] - cube.points[a];
    // Steps back from a, away from b and c, and a little against the normal. Three triangles
    // around the new point then replace the old one. They have the same outline a, b, c, and their
    // inner sides run once in each direction, so the mesh stays closed.
    const int behind = cube.AddPoint(cube.points[a] - 0.05 * (toB + toC) - 0.02 * (toB ^ toC));
    cube.corners[t] = {behind, b, c};
    cube.AddTriangle(a, b, behind, 0);
    cube.AddTriangle(a, behind, c, 0);
  }
  return cube;
}

}  // namespace

TEST(ZEOPolyBodyGeoChecker, CrossingSliversAreRemoved) {
  const ZEORef<ZEOPolyBody> body = MakeFaceBody(MakeFlawedCube());
  const ZEORef<Slivers::GeoCheckObserver> observer(new Slivers::GeoCheckObserver);
  ZEOPolyBodyGeoChecker checker;
  checker.RegisterObserver(observer.Get());
  ASSERT_EQ(checker.FullCheck(body.Get(), -1.0, ZEOTolerance()), S_FALSE);
  EXPECT_GT(observer->GetAnomalies().Size(), 0);
  // The anomalies of the first check are needed below, so the observer must not hear of the second
  // one.
  checker.UnregisterObserver(observer.Get());

  ZEOPolyBodyCheckedEditor editor(body.Get(), ZEOTolerance(), nullptr, 2);
  ASSERT_EQ(Slivers(editor, observer->GetAnomalies()).Run(), S_OK);
  EXPECT_EQ(checker.FullCheck(editor.GetBody(), -1.0, ZEOTolerance()), S_OK);
  const Triangles mended = support::GetTriangles(*editor.GetBody());
  EXPECT_TRUE(mended.IsClosed());
  EXPECT_NEAR(mended.GetVolume(), 64, 1e-9);
  EXPECT_NE(editor.GetBody(), body.Get());

  ZEOPolyMeshChecker meshChecker(2);
  ASSERT_EQ(meshChecker.Run(*editor.GetBody()->GetFace(1)->GetSurface()->GetMesh()), S_OK);
  EXPECT_EQ(meshChecker.GetNbDegenerateTriangles(), 0);
  EXPECT_EQ(meshChecker.GetNbUnreferencedVertices(), 0);
}

TEST(ZEOPolyBodyGeoChecker, LargeCrossingsStay) {
  Triangles spheres = support::MakeSphere(10, 20, 20);
  // The copy is needed because Move changes the mesh it is called on. The spheres are about 5.5
  // apart with a radius of 10, so they cross deeply and not just in slivers.
  spheres.Append(Triangles(spheres).Move(5, 1, 2));
  const ZEORef<ZEOPolyBody> body = MakeFaceBody(spheres);
  const ZEORef<Slivers::GeoCheckObserver> observer(new Slivers::GeoCheckObserver);
  ZEOPolyBodyGeoChecker checker;
  checker.RegisterObserver(observer.Get());
  ASSERT_EQ(checker.FullCheck(body.Get(), -1.0, ZEOTolerance()), S_FALSE);
  ZEOPolyBodyCheckedEditor editor(body.Get(), ZEOTolerance(), nullptr, 2);
  EXPECT_LT(Slivers(editor, observer->GetAnomalies()).Run(), 0);
}

TEST(ZEOPolyMeshChecker, CountsFlaws) {
  Triangles mesh = support::MakeSquare(3, 3);
  mesh.AddTriangle(0, 1, 2, 0);  // its corners are in line
  mesh.AddPoint({9, 9, 9});
  ZEOPolyMeshChecker checker(2);
  ASSERT_EQ(checker.Run(*MakeMesh(mesh)), S_OK);
  EXPECT_EQ(checker.GetNbDegenerateTriangles(), 1);
  EXPECT_EQ(checker.GetNbUnreferencedVertices(), 1);
}
