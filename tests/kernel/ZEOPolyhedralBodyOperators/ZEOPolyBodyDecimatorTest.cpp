/*
 * Thins out triangle meshes and checks that the surface stays within the allowed deviation. Most
 * tests go through one helper, which sets up the decimator, runs it on a body and returns the new
 * body. The results are judged by their cells, their number of triangles, whether they are closed,
 * their volume and their distance from the source, measured both ways with bounding volume trees.
 * Further tests cover the calls to the observer, independence from the number of threads and the
 * refusal of a negative deviation.
 */
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyDecimator.h"

#include <gmock/gmock.h>
#include <tbb/global_control.h>

#include <cmath>
#include <random>

#include "ZEOPolyhedralBodyOperators/ZEOPolyBVHMaximalDistance.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyMeetingFinder.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyBVHTreeBuilder.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyUnaryObserver.h"
#include "support/Bodies.h"

namespace {

using namespace support;

// Expects success, so it is of no use for input that must be refused. A failed run is only
// recorded here, and the returned reference may then be empty; check it before use.
ZEORef<ZEOPolyBody> Decimate(ZEOPolyBody& body, double deviation, ZEOPolyBodyUnaryObserver* observer = nullptr,
                             bool isFrozen = false) {
  ZEOPolyBodyDecimator decimator;
  decimator.SetChordalDeviation(deviation, deviation);
  decimator.DoCheckForSelfIntersections(1, ZEOTolerance());
  decimator.DoFreezeBoundaryBars(isFrozen);
  ZEORef<ZEOPolyBody> result;
  EXPECT_EQ(decimator.Run(body, nullptr, observer, 1, result.Out()), S_OK);
  return result;
}

int CountTriangles(const ZEOPolyBody& body) { return static_cast<int>(GetTriangles(body).corners.size()); }

// Returns the largest distance of either surface from the other one.
double GetDistance(ZEOPolyBody& first, ZEOPolyBody& second) {
  ZEORef<ZEOBVHTree> trees[2];
  ZEOPolyBodyBVHTreeBuilder builder(1, 2, 0, 0.0);
  builder.Run(&first, nullptr, 1, trees[0].Out(), 0);
  builder.Run(&second, nullptr, 1, trees[1].Out(), 0);
  ZEOPolyBVHMaximalDistance measure{ZEOTolerance()};
  measure.SetOperands(trees[0].Get(), trees[1].Get());
  EXPECT_EQ(measure.Run(), S_OK);
  // The measure gives the square of the distance. If it left this start value in place, the root
  // would be NaN and the caller's comparison would fail too.
  double square = -1;
  ZEOMathPoint places[2];
  int kind;
  EXPECT_EQ(measure.GetResult(square, places[0], places[1], kind), S_OK);
  return std::sqrt(square);
}

// Moves each point along its radius by up to 0.2 percent, which is 0.02 at a distance of 10. The
// seed is fixed, so that the test meets the same noise each time.
Triangles MakeNoisySphere() {
  Triangles sphere = MakeSphere(10, 8000);
  std::mt19937 random(1);
  std::uniform_real_distribution<> share(0.998, 1.002);
  for (ZEOMathPoint& point : sphere.points) point = ZEOMathPoint() + share(random) * ZEOMathVector(point);
  return sphere;
}

// The waves reach 3 percent, or 0.3 at a distance of 10. That is far more than the deviation of
// 0.02 they are tested with, so they can't be flattened away.
Triangles MakeWavySphere() {
  Triangles sphere = MakeSphere(10, 8000);
  for (ZEOMathPoint& point : sphere.points) {
    const double wave = 0.03 * std::sin(point.GetX()) * std::sin(point.GetY());
    point = ZEOMathPoint() + (1 + wave) * ZEOMathVector(point);
  }
  return sphere;
}

// Two faces on a square that is bent along a diagonal, the upper one a little higher in the middle.
Triangles MakeLens(double height, double bend = 0) {
  Triangles lens;
  for (const ZEOMathPoint& point :
       {ZEOMathPoint(0, 0, bend), {4, 0, 0}, {4, 4, bend}, {0, 4, 0}, {2.5, 1.5, height + bend}}) {
    lens.AddPoint(point);
  }
  // The lower face is two triangles with a common side from point 0 to point 2, along which the
  // square is bent. The upper face is a fan around point 4. Both use the same four border points,
  // so the lens is closed with 6 triangles.
  lens.AddTriangle(2, 1, 0, 0);
  lens.AddTriangle(3, 2, 0, 0);
  for (int k = 0; k < 4; ++k) lens.AddTriangle(k, (k + 1) % 4, 4, 1);
  return lens;
}

TEST(ZEOPolyBodyDecimatorTest, StaysNearWithTheSameCells) {
  Triangles two = MakeCylinder(3, 5, 300);
  two.Append(MakeSphere(2, 5000).Move(20, 0, 0));
  Triangles blade = MakeTiledCube(4, 20, 20);
  // Shears the cube into a long, thin shape. A shear keeps flat sides flat, so 12 triangles still
  // suffice.
  for (ZEOMathPoint& point : blade.points) point.SetCoord(1, point.GetY() + 20 * (point.GetX() + point.GetZ()));
  const struct {
    const char* name;
    Triangles mesh;
    double deviation;
    int mostTriangles;
  } cases[] = {
      {"ball", MakeSphere(10, 8000), 0.1, 1100},
      {"small ball far away", MakeSphere(1, 20000).Move(9e5, 9e5, 9e5), 0.002, 3500},
      {"torus", MakeTorus(10, 4, 100, 50), 0.1, 1700},
      {"cylinder", MakeCylinder(10, 20, 300), 0.1, 130},
      {"tiled cube", MakeTiledCube(4, 20, 10), 0.01, 48},
      {"noise", MakeNoisySphere(), 0.06, 1900},
      {"waves", MakeWavySphere(), 0.02, 4000},
      {"two bodies", two, 0.02, 1600},
      {"thin wall", MakeSphere(10, 6000).Append(MakeSphere(9.9, 3000)), 0.2, 1700},
      {"cube", MakeCube(2), 0.5, 12},
      {"blade", blade, 0.01, 12},
      {"lens", MakeLens(0.03), 0.05, 6},
      {"bent lens", MakeLens(0.01, 0.03), 0.05, 6},
      {"flat disc", MakeCylinder(3, 0.3, 20), 0.2, 60},
  };
  for (const auto& tried : cases) {
    SCOPED_TRACE(tried.name);
    const ZEORef<ZEOPolyBody> body = MakePolyBody(tried.mesh), result = Decimate(*body, tried.deviation);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbVertices(), body->GetNbVertices());
    EXPECT_EQ(result->GetNbEdges(), body->GetNbEdges());
    EXPECT_EQ(result->GetNbFaces(), body->GetNbFaces());
    EXPECT_LE(CountTriangles(*result), tried.mostTriangles);
    EXPECT_TRUE(GetTriangles(*result).IsClosed());
    // Catches thin bodies that collapse. The flat lens is only 0.03 high, less than its deviation
    // of 0.05, so distance alone would let its upper face fall onto the lower one. Its volume is
    // 16 * 0.03 / 3 = 0.16.
    EXPECT_GT(GetTriangles(*result).GetVolume(), 0.01);
    EXPECT_LE(GetDistance(*body, *result), 1.12 * tried.deviation);
    EXPECT_EQ(ZEOPolyMeetingFinder(ZEOTolerance()).Run(*result), S_OK);
  }
}

struct Observer : ZEOPolyBodyUnaryObserver {
  void UneditedSurface(ZEOPolyFace&, ZEOPolyFace&, int) override { ++nbUneditedFaces; }
  void UneditedCurves(ZEOPolyEdge&, ZEOPolyEdge&, int) override { ++nbUneditedEdges; }
  void Image(ZEOPolyCell* image, ZEOPolyCell* source) override {
    EXPECT_TRUE(image && source && image->GetDimension() == source->GetDimension());
    ++nbImages;
  }
  int nbUneditedFaces = 0, nbUneditedEdges = 0, nbImages = 0;
};

// A flat square loses the points on its border, unless these are frozen.
TEST(ZEOPolyBodyDecimatorTest, TellsWhatChanged) {
  const ZEORef<ZEOPolyBody> tube = MakePolyBody(MakeSquare(10, 20), Kind::Skin);
  for (const bool isFrozen : {false, true}) {
    Observer observer;
    const ZEORef<ZEOPolyBody> result = Decimate(*tube, 0.01, &observer, isFrozen);
    EXPECT_EQ(observer.nbImages, tube->GetNbVertices() + tube->GetNbEdges() + tube->GetNbFaces());
    EXPECT_EQ(observer.nbUneditedFaces, 0);
    EXPECT_EQ(observer.nbUneditedEdges, isFrozen ? tube->GetNbEdges() : 0);
    // With 20 bars on each side, the frozen border has 80 points. Without points inside, a polygon
    // of 80 corners takes 80 - 2 = 78 triangles.
    EXPECT_EQ(CountTriangles(*result), isFrozen ? 78 : 4);
  }
}

TEST(ZEOPolyBodyDecimatorTest, GivesTheSameOnEveryNumberOfThreads) {
  const ZEORef<ZEOPolyBody> body = MakePolyBody(MakeSphere(10, 100000));
  std::vector<ZEOMathPoint> points[2];
  for (const int k : {0, 1}) {
    // The limit holds as long as this object lives, so it must be made before the decimation and
    // stay until its end. The points are then compared exactly and in order, without a tolerance.
    const tbb::global_control threads(tbb::global_control::max_allowed_parallelism, k == 0 ? 1 : 4);
    points[k] = GetTriangles(*Decimate(*body, 0.01)).points;
  }
  EXPECT_EQ(points[0], points[1]);
}

TEST(ZEOPolyBodyDecimatorTest, RefusesNegativeDeviations) {
  ZEOPolyBodyDecimator decimator;
  decimator.SetChordalDeviation(-1, 0.1);
  ZEORef<ZEOPolyBody> result;
  EXPECT_EQ(decimator.Run(*MakePolyBody(MakeCube(1)), nullptr, nullptr, 1, result.Out()), E_FAIL);
  EXPECT_FALSE(result);
}

}  // namespace
