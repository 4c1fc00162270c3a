/*
 * Offsets triangle meshes by a distance and compares the results with geometry that can be
 * computed by hand. MakeOffset runs the operator and returns its code, voxel size and mesh; the
 * helpers then measure distances by brute force, look for self-crossings and give exact volumes.
 * The permitted error is tied to the voxel size, so the same cases hold at several depths. Solids,
 * open skins and envelopes are covered, as are refusals, a stop by the progress bar and
 * independence from the number of threads.
 */
#include "ZEOFuzzyPolyOper/ZEOPolyMeshOffset.h"

#include <gtest/gtest.h>
#include <tbb/global_control.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <memory>
#include <numbers>
#include <utility>

#include "ZEOMathStream/ZEOKVXProgressBar.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyMeetingFinder.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceBorderLoopsExtractor.h"
#include "kernel/ZEOPolyhedralObjects/Meshes.h"

using support::Triangles;

namespace {

constexpr double Tolerance = 0.2;  // tolerance of the decimation, in voxels

struct Offset {
  // Stays at failure if MakeOffset gives up before Run.
  HRESULT code = E_FAIL;
  double voxel = 0;
  ZEORef<ZEOPolyMeshImpl> mesh{ZEOPolyMeshImpl::New(1, 0, 0)};

  // Half the space diagonal of a voxel plus the tolerance of the decimation, about 1.07 voxels.
  // Without decimation, the first part alone is the limit.
  double GetMaxDeviation() const { return (std::sqrt(3) / 2 + Tolerance) * voxel; }
};

enum class Mode { Solid, Skin, Envelope };

Offset MakeOffset(const Triangles& input, double distance, int depth, Mode mode = Mode::Solid, bool thinned = true,
                  ZEOKVXProgressBar* progressBar = nullptr) {
  Offset result;
  const ZEORef<ZEOPolyMeshImpl> mesh = MakeMesh(input);
  const std::unique_ptr<ZEOPolyMeshOffset> offset(
      ZEOCreateZEOPolyMeshOffset(nullptr, ZEOTolerance(), mesh.Get(), result.mesh.Get(), distance, depth));
  // The voxel size must be known before the run, because the decimation tolerance is a fraction of
  // it. Input that is refused here ends with E_FAIL and an empty mesh.
  if (offset->GetVoxelSize(result.voxel) < 0) return result;
  // An envelope also needs the skin mode; the envelope mode comes on top of it.
  offset->SetSkinMode(mode != Mode::Solid);
  offset->SetEnvelopeMode(mode == Mode::Envelope);
  offset->SetProgressBar(progressBar);
  if (thinned) offset->SetDecimation(Tolerance * result.voxel);
  result.code = offset->Run();
  return result;
}

double GetDistance(const Triangles& triangles, const ZEOMathPoint& point) {
  // Compares squared distances and takes the root once at the end. The distance has no sign, so it
  // doesn't tell inside from outside. Without triangles it stays infinite.
  double least = std::numeric_limits<double>::infinity();
  for (const auto& [a, b, c] : triangles.corners) {
    const ZEOMathPoint corners[3] = {triangles.points[a], triangles.points[b], triangles.points[c]};
    double weights[3];
    least = std::min(least, ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointTriangle(point, corners, weights));
  }
  return std::sqrt(least);
}

// Returns the largest deviation from `distance`, over points that are spread on all triangles of the result.
double GetLargestError(const Triangles& input, const Triangles& result, double distance, int nbSteps = 3) {
  double largest = 0;
  const auto check = [&](const ZEOMathPoint& point) {
    largest = std::max(largest, std::abs(GetDistance(input, point) - distance));
  };
  for (const auto& corner : result.corners) {
    const ZEOMathPoint a = result.points[corner[0]], b = result.points[corner[1]], c = result.points[corner[2]];
    // A grid over the triangle that includes its corners and sides: 3 steps give 10 points, 15
    // steps give 136. Points go from the result to the input only, so a missing piece of the
    // result goes unnoticed here.
    for (int i = 0; i <= nbSteps; ++i) {
      for (int j = 0; i + j <= nbSteps; ++j) check(a + 1.0 / nbSteps * (i * (b - a) + j * (c - a)));
    }
  }
  return largest;
}

bool CrossesItself(ZEOIPolyMesh& mesh) {
  const ZEORef<ZEOPolyBody> body(ZEOPolyBody::NewNative(0));
  body->MakeFace(&mesh);
  // A finder that fails counts as a crossing, too.
  return ZEOPolyMeetingFinder(ZEOTolerance()).Run(*body) != S_OK;
}

// Returns the volume of a cube with sides of 100 that is offset outwards by `o`, with rounded edges.
double GetMantledCube(double o) {
  // The cube, six slabs on its sides, twelve quarter cylinders along its edges and eight eighths
  // of a ball at its corners. For o = 10 that is 1,000,000 + 600,000 + 94,248 + 4,189 = 1,698,437.
  return 1e6 + 6e4 * o + 300 * std::numbers::pi * o * o + 4 * std::numbers::pi / 3 * o * o * o;
}

// The inverted inner cube has its triangles facing the other way and so bounds a void.
Triangles MakeHollowCube() { return support::MakeCube(100).Append(support::MakeCube(40).Invert()); }

struct OffsetCase {
  const char* name;
  Triangles input;
  double distance;
  Mode mode;
  double volume;
};

TEST(ZEOPolyMeshOffset, LiesAtTheDistanceAndIsSound) {
  const Triangles cube = support::MakeCube(100);
  const Triangles turned = Triangles(cube).Turn({1, 2, 3}, 0.7).Move(1000, -300, 20);
  const auto twoCubes = [&](double gap) { return Triangles(cube).Append(Triangles(cube).Move(100 + gap, 0, 0)); };
  const Triangles box = support::MakeBox({0, 0, 0}, {100, 60, 30});
  const Triangles angle =
      support::MakePrism({{0, 0, 0}, {60, 0, 0}, {60, 40, 0}, {40, 40, 0}, {40, 60, 0}, {0, 60, 0}}, 60);
  // The same sum for the box: volume 180,000, surface 21,600, and edges with a total length of
  // 760, whose quarter cylinders give 760 / 4 = 190 times pi * 13 * 13.
  const double rounded = 180'000 + 21'600 * 13 + 190 * std::numbers::pi * 169 + 4 * std::numbers::pi / 3 * 2197;
  // A sheet grows to both sides, so it becomes 10 thick, with half cylinders of radius 5 along its
  // border of 400 and one ball shared among the four corners.
  const double plate = 1e4 * 10 + 400 * std::numbers::pi * 25 / 2 + 4 * std::numbers::pi / 3 * 125;
  // Inward offsets keep sharp edges: 100 - 2 * 10 = 80, and 80 cubed is 512,000. The prism shrinks
  // to a height of 50 and an area of 2,100, plus what a quarter circle of radius 5 leaves of a 5 x
  // 5 square at the corner that reaches in. A void behaves the other way round: outwards by 10 it
  // shrinks from 40 to 20, which is 8,000, and by 25 it closes. The envelope of the cube is the
  // outer offset less the inner one.
  const OffsetCase cases[] = {
      {"outwards", cube, 10, Mode::Solid, GetMantledCube(10)},
      {"inwards", cube, -10, Mode::Solid, 512'000},
      {"turned, outwards", turned, 10, Mode::Solid, GetMantledCube(10)},
      {"turned, inwards", turned, -10, Mode::Solid, 512'000},
      {"corners between points", Triangles(cube).Turn({1, 2, 3}, 0.4), -12, Mode::Solid, 438'976},
      {"large cells round the edges", box, 13, Mode::Solid, rounded},
      {"a corner that reaches in", angle, -5, Mode::Solid, 50 * (2'100 + 25 * (1 - std::numbers::pi / 4))},
      {"void, outwards", MakeHollowCube(), 10, Mode::Solid, GetMantledCube(10) - 8'000},
      {"void, inwards", MakeHollowCube(), -10, Mode::Solid,
       512'000 - (64'000 + 6 * 16'000 + 120 * std::numbers::pi * 100 + 4 * std::numbers::pi / 3 * 1000)},
      {"void that vanishes", MakeHollowCube(), 25, Mode::Solid, GetMantledCube(25)},
      {"far lumps", twoCubes(30), 10, Mode::Solid, 2 * GetMantledCube(10)},
      {"lumps a voxel apart", twoCubes(21), 10, Mode::Solid, 2 * GetMantledCube(10)},
      {"envelope of a sheet", support::MakeSquare(100), 5, Mode::Envelope, plate},
      {"envelope of a thick solid", cube, 10, Mode::Envelope, GetMantledCube(10) - 512'000},
  };
  for (const OffsetCase& c : cases) {
    for (const int depth : {6, 7, 8}) {
      SCOPED_TRACE(std::string(c.name) + ", depth " + std::to_string(depth));
      // Leaves out the distances 5 and -5 at the coarsest depth, as the operator refuses a
      // distance of less than two voxels.
      if (std::abs(c.distance) < 0.1 * 100 && depth == 6) continue;
      const Offset offset = MakeOffset(c.input, c.distance, depth, c.mode);
      ASSERT_EQ(offset.code, S_OK);
      const Triangles result = GetTriangles(*offset.mesh);
      EXPECT_TRUE(result.IsClosed());
      EXPECT_FALSE(CrossesItself(*offset.mesh));
      EXPECT_LE(GetLargestError(c.input, result, std::abs(c.distance)), offset.GetMaxDeviation());
      // Catches what the distances can't: an offset to the wrong side, a missing part or an empty
      // result. On average, the surface may be off by 0.3 of the deviation that a single point may
      // have.
      EXPECT_NEAR(result.GetVolume(), c.volume, 0.3 * result.GetArea() * offset.GetMaxDeviation());
    }
  }
}

// Where lumps overlap, creases and flat sides meet in cells of all sizes.
TEST(ZEOPolyMeshOffset, OfLumpsThatOverlapIsClosedAndLiesAtTheDistance) {
  const Triangles cube = support::MakeCube(100);
  const struct {
    ZEOMathVector shift;
    double distance;
  } cases[] = {{{49, 6, 8}, 14}, {{47, 57, 35}, -6.84}, {{34, 86, 8}, -12}, {{30, 0, 0}, -10}, {{1, 0, 0}, -10}};
  for (const auto& [shift, distance] : cases) {
    SCOPED_TRACE(testing::Message() << "shift " << shift.GetX() << ", by " << distance);
    const Triangles lumps = Triangles(cube).Append(Triangles(cube).Move(shift.GetX(), shift.GetY(), shift.GetZ()));
    // Without decimation, so the limit below is half a voxel diagonal with no tolerance added.
    const Offset offset = MakeOffset(lumps, distance, 7, Mode::Solid, false);
    ASSERT_EQ(offset.code, S_OK);
    const Triangles result = GetTriangles(*offset.mesh);
    EXPECT_TRUE(result.IsClosed());
    EXPECT_LE(GetLargestError(lumps, result, std::abs(distance)), std::sqrt(3) / 2 * offset.voxel);
  }
}

// One bar of the result passes several creases and deviates most near an end, hence the dense samples.
TEST(ZEOPolyMeshOffset, LiesAtTheDistanceAllAlongItsBars) {
  const Triangles lumps =
      support::MakePrism({{0, 0, 0}, {60, 0, 0}, {60, 40, 0}, {40, 40, 0}, {40, 60, 0}, {0, 60, 0}}, 50)
          .Append(support::MakeBox({28, 35, 50}, {71, 101, 108}));
  const Offset offset = MakeOffset(lumps, 16.36832, 7);
  ASSERT_EQ(offset.code, S_OK);
  EXPECT_LE(GetLargestError(lumps, GetTriangles(*offset.mesh), 16.36832, 15), offset.GetMaxDeviation());
}

// Decimation removes nearly all points on flat sides and on the creases between them.
TEST(ZEOPolyMeshOffset, IsThinnedOut) {
  const Triangles box = support::MakeBox({0, 0, 0}, {100, 60, 30});
  EXPECT_LT(MakeOffset(box, 5, 7).mesh->GetNbTriangles(), 400);
  // Turned, so that its sides lie askew to the axes and thinning can't depend on points that line
  // up with them.
  const Triangles turned = support::MakeCylinder(30, 80, 64).Turn({1, 2, 3}, 0.5);
  EXPECT_LT(MakeOffset(turned, -4, 8).mesh->GetNbTriangles(), 800);
}

TEST(ZEOPolyMeshOffset, JoinsLumpsAndLosesWhatIsTooThin) {
  const Triangles cube = support::MakeCube(100);
  const Triangles touching = Triangles(cube).Append(Triangles(cube).Move(100, 0, 0));
  const Offset joined = MakeOffset(touching, 10, 8);
  const Triangles result = GetTriangles(*joined.mesh);
  EXPECT_TRUE(result.IsClosed());
  // Compared with one cube, the joined block of 200 x 100 x 100 has 1e6 more volume, four more
  // sides of 1e4 and four more edges of 100. The side where the cubes touch must not show up.
  EXPECT_NEAR(result.GetVolume(), GetMantledCube(10) + 1e6 + 4e4 * 10 + 100 * std::numbers::pi * 100,
              0.3 * result.GetArea() * joined.GetMaxDeviation());

  // 55 is more than half the side, so nothing is left. This is a success with an empty mesh, not a
  // failure.
  const Offset nothing = MakeOffset(cube, -55, 8);
  EXPECT_EQ(nothing.code, S_OK);
  EXPECT_EQ(nothing.mesh->GetNbTriangles(), 0);
}

// Returns a square of 5 x 5 cells without the middle one.
Triangles MakeSquareWithHole() {
  Triangles square = support::MakeSquare(100, 5);
  // The cells are 20 wide. The corners of the middle one are 14.2 from the centre and the next
  // points more than 30, so exactly the triangles of that cell have all corners within 15.
  std::erase_if(square.corners, [&](const std::array<int, 3>& corner) {
    return std::ranges::all_of(corner, [&](int p) { return square.points[p].DistanceTo({50, 50, 0}) < 15; });
  });
  square.groups.resize(square.corners.size());
  return square;
}

// The skins lie in the plane z = 0 and face up.
TEST(ZEOPolyMeshOffset, OfASkinLiesOnOneSideAndReachesBeyondItsBorder) {
  const Triangles square = support::MakeSquare(100), holed = MakeSquareWithHole();
  for (const auto& [input, nbBorders] : {std::pair(&square, 1), std::pair(&holed, 2)}) {
    for (const double distance : {5.0, -5.0}) {
      for (const bool thinned : {false, true}) {
        SCOPED_TRACE(testing::Message() << nbBorders << " borders, " << distance << ", thinned " << thinned);
        const Offset offset = MakeOffset(*input, distance, 7, Mode::Skin, thinned);
        ASSERT_EQ(offset.code, S_OK);
        const Triangles result = GetTriangles(*offset.mesh);
        EXPECT_FALSE(CrossesItself(*offset.mesh));
        EXPECT_LE(GetLargestError(*input, result, 5), offset.GetMaxDeviation());
        // The product is positive if the point lies on the side that the sign of the distance asks
        // for.
        for (const ZEOMathPoint& point : result.points) ASSERT_GT(point.GetZ() * distance, 0);
        ZEOPolySurfaceBorderLoopsExtractor borders(offset.mesh.Get(), nullptr);
        EXPECT_EQ(borders.Run(), S_OK);
        EXPECT_EQ(borders.GetNbLoops(), nbBorders);

        // The result reaches a little beyond the border of the skin, and faces up, too.
        const double reach = 2 * offset.voxel;
        // Moves each corner away from the middle of its triangle by two voxels and then to the
        // offset plane. At the outer border and at the hole this lands beyond the skin, where the
        // result must still be found.
        for (const auto& corner : input->corners) {
          const ZEOMathPoint middle = 1.0 / 3 * input->points[corner[0]] + 1.0 / 3 * input->points[corner[1]] +
                                      1.0 / 3 * input->points[corner[2]];
          for (const int k : corner) {
            const ZEOMathVector away = input->points[k] - middle;
            const ZEOMathPoint above = input->points[k] + reach / away.Norm() * away + ZEOMathVector(0, 0, distance);
            EXPECT_LE(GetDistance(result, above), offset.GetMaxDeviation());
          }
        }
        // Holds for both signs: the result below the skin faces up as well, instead of away from
        // the skin.
        const auto& [a, b, c] = result.corners.front();
        EXPECT_GT(((result.points[b] - result.points[a]) ^ (result.points[c] - result.points[a])).GetZ(), 0);
      }
    }
  }
  const Triangles ball = support::MakeSphere(50, 2'000);
  // Of a closed skin, one side is made and not both, so the volume is that of a ball with radius
  // 50 - 10 = 40.
  const Triangles inner = GetTriangles(*MakeOffset(ball, -10, 7, Mode::Skin).mesh);
  EXPECT_TRUE(inner.IsClosed());
  EXPECT_NEAR(inner.GetVolume(), 4 * std::numbers::pi / 3 * 64'000, 5'000);
}

TEST(ZEOPolyMeshOffset, IsTheSameWithAnyNumberOfThreads) {
  const Triangles ball = support::MakeSphere(50, 5'000);
  const auto run = [&](int nbThreads) {
    // The limit holds as long as this object lives, which covers the whole run in the return
    // statement.
    const tbb::global_control threads(tbb::global_control::max_allowed_parallelism, nbThreads);
    return GetTriangles(*MakeOffset(ball, 3, 8).mesh);
  };
  const Triangles alone = run(1), together = run(8);
  // Two empty results would be equal as well. The comparison below is exact and includes the order
  // of points and triangles.
  EXPECT_GT(alone.corners.size(), 100u);
  EXPECT_TRUE(alone.points == together.points && alone.corners == together.corners);
}

TEST(ZEOPolyMeshOffset, RefusesWhatItCantDo) {
  const Triangles cube = support::MakeCube(100);
  EXPECT_EQ(MakeOffset(cube, 3, 6).code, E_FAIL);  // less than two voxels
  EXPECT_EQ(MakeOffset(cube, 0, 8).code, E_FAIL);
  EXPECT_EQ(MakeOffset(cube, 10, 5).code, E_FAIL);
  EXPECT_EQ(MakeOffset(cube, 10, 15).code, E_FAIL);
  EXPECT_EQ(MakeOffset(Triangles(), 10, 8).code, E_FAIL);
  const ZEORef<ZEOPolyMeshImpl> mesh = MakeMesh(cube);
  EXPECT_EQ(ZEOCreateZEOPolyMeshOffset(nullptr, ZEOTolerance(), nullptr, mesh.Get(), 10, 8), nullptr);
  EXPECT_EQ(ZEOCreateZEOPolyMeshOffset(nullptr, ZEOTolerance(), mesh.Get(), nullptr, 10, 8), nullptr);

  struct Stop : ZEOKVXProgressBar {
    // A return value of 0 asks the operator to stop, here from 60 percent on. A stopped run must
    // fail and leave no partial mesh behind.
    unsigned char SetProgress(double percent) override { return percent < 60; }
  } stop;
  const Offset stopped = MakeOffset(cube, 10, 6, Mode::Solid, true, &stop);
  EXPECT_EQ(stopped.code, E_FAIL);
  EXPECT_EQ(stopped.mesh->GetNbTriangles(), 0);
}

}  // namespace
