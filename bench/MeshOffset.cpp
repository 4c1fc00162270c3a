// Compares the offset of a rough ball by a twentieth of its size, after decimation, with OpenVDB. The voxels have the
// same size, and the errors are similar. These are shown in the row, in voxels.
//
// Column "xOpenVDB" says how many times as fast as OpenVDB ours is. It has to be at least 1. The next depth may take at
// most 2.5 times as long.

#include <tbb/global_control.h>

#include <memory>
#include <random>

#include "ZEOFuzzyPolyOper/ZEOPolyMeshOffset.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"
#include "common/Timing.h"
#include "common/Yardstick.h"
#include "kernel/ZEOPolyhedralObjects/Meshes.h"

using namespace bench;
using namespace support;

namespace {

constexpr double Radius = 50, Distance = 5;

Triangles MakeRoughBall(int nbTriangles) {
  constexpr double Roughness = 0.01;
  Triangles ball = MakeSphere(Radius, nbTriangles);
  std::mt19937 random(1);
  for (ZEOMathPoint& point : ball.points) {
    const double share = static_cast<double>(random()) / std::mt19937::max();
    point = point + Roughness * (2 * share - 1) * (point - ZEOMathPoint());
  }
  return ball;
}

// Returns the largest error of the distance, at the corners of the offset and the middles of its triangles.
double GetLargestError(const Triangles& mesh, const Triangles& offset) {
  std::vector<ZEOMathBox> boxes;
  for (const auto& [a, b, c] : mesh.corners) {
    boxes.emplace_back(mesh.points[a], mesh.points[b]);
    boxes.back().Add(mesh.points[c]);
  }
  ZEOBoxTree tree;
  const std::vector<int> order = tree.Build(boxes);
  double largest = 0;
  const auto check = [&](const ZEOMathPoint& point) {
    double best = HUGE_VAL;
    tree.FindSmallest(
        best, [&](const ZEOMathBox& box) { return box.SquareDistanceTo(point); },
        [&](int place) {
          const auto& [a, b, c] = mesh.corners[order[place]];
          const ZEOMathPoint corners[3] = {mesh.points[a], mesh.points[b], mesh.points[c]};
          double weights[3];
          best = std::min(best, ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointTriangle(point, corners, weights));
        });
    largest = std::max(largest, std::abs(std::sqrt(best) - Distance));
  };
  for (const auto& [a, b, c] : offset.corners) {
    const ZEOMathPoint &p = offset.points[a], &q = offset.points[b], &r = offset.points[c];
    check(p);
    check(1.0 / 3 * p + 1.0 / 3 * q + 1.0 / 3 * r);
  }
  return largest;
}

void OffsetBall(benchmark::State& state) {
  constexpr double Tolerance = 0.2, Adaptivity = 0.2;  // in voxels
  const tbb::global_control threads(tbb::global_control::max_allowed_parallelism, state.range(0));
  const Triangles ball = MakeRoughBall(20'000);
  const ZEORef<ZEOPolyMeshImpl> mesh = MakeMesh(ball);
  ZEORef<ZEOPolyMeshImpl> result;
  double voxelSize = 0;
  const double time = ReportMedian(state, [&] {
    result.Reset(ZEOPolyMeshImpl::New(1, 0, 0));
    const std::unique_ptr<ZEOPolyMeshOffset> offset(ZEOCreateZEOPolyMeshOffset(
        nullptr, ZEOTolerance(), mesh.Get(), result.Get(), Distance, static_cast<int>(state.range(1))));
    offset->GetVoxelSize(voxelSize);
    offset->SetDecimation(Tolerance * voxelSize);
    return Measure([&] {
      if (offset->Run() < 0) throw std::runtime_error("no offset");
    });
  });
  state.counters["left"] = result->GetNbTriangles();
  state.counters["error"] = GetLargestError(ball, GetTriangles(*result)) / voxelSize;
  const bench::Offset other = GetOpenVdbOffset(ball, voxelSize, Distance, Adaptivity);
  state.counters["OpenVDB_left"] = static_cast<double>(other.mesh.corners.size());
  state.counters["OpenVDB_error"] = GetLargestError(ball, other.mesh) / voxelSize;
  state.counters["xOpenVDB"] = other.time / time;
}
BENCHMARK(OffsetBall)->ArgsProduct({{1, 8}, {8, 9}})->ArgNames({"threads", "depth"})->Apply(TimeByMedian);

}  // namespace

BENCHMARK_MAIN();
