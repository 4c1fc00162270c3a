// Compares the decimation of a body, including all checks, with CGAL's edge collapse (Garland and Heckbert) down to the
// same number of triangles.
//
// Column "xCGAL" says how many times as fast as CGAL ours is. If few triangles are left, it has to be at least 1.5 on
// one thread and 3 on 8; if many are left, as for the smaller ball, at least 1. CGAL doesn't limit the distance.

#include <tbb/global_control.h>

#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyDecimator.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "common/Timing.h"
#include "common/Yardstick.h"
#include "support/Bodies.h"

using namespace bench;
using namespace support;

namespace {

void Decimate(benchmark::State& state, Triangles (*make)(int)) {
  const tbb::global_control threads(tbb::global_control::max_allowed_parallelism, state.range(0));
  const Triangles mesh = make(static_cast<int>(state.range(1)));
  const ZEORef<ZEOPolyBody> body = MakePolyBody(mesh);
  ZEOPolyBodyDecimator decimator;
  decimator.SetChordalDeviation(0.01, 0.01);
  decimator.DoCheckForSelfIntersections(1, ZEOTolerance());
  int count = 0;
  const double time = ReportMedian(state, [&] {
    ZEORef<ZEOPolyBody> result;
    const double seconds =
        Measure([&] { benchmark::DoNotOptimize(decimator.Run(*body, nullptr, nullptr, 1, result.Out())); });
    count = static_cast<int>(GetTriangles(*result).corners.size());
    return seconds;
  });
  state.counters["left"] = count;
  state.counters["CGAL_ms"] = 1000 * GetCgalDecimationTime(mesh, count);
  state.counters["xCGAL"] = GetCgalDecimationTime(mesh, count) / time;
}
BENCHMARK_CAPTURE(Decimate, Ball, [](int count) { return MakeSphere(10, count); })
    ->ArgsProduct({{1, 8}, {20'000, 200'000}})
    ->ArgNames({"threads", "triangles"})
    ->Apply(TimeByMedian);
BENCHMARK_CAPTURE(Decimate, Torus, [](int count) { return MakeTorus(10, 4, count / 600, 300); })
    ->ArgsProduct({{1, 8}, {600'000}})
    ->ArgNames({"threads", "triangles"})
    ->Apply(TimeByMedian);

// The time per triangle must not increase.
void Scale(benchmark::State& state) {
  const ZEORef<ZEOPolyBody> body = MakePolyBody(MakeSphere(10, static_cast<int>(state.range(0))));
  ZEOPolyBodyDecimator decimator;
  decimator.SetChordalDeviation(0.01, 0.01);
  const double time = ReportMedian(state, [&] {
    ZEORef<ZEOPolyBody> result;
    return Measure([&] { benchmark::DoNotOptimize(decimator.Run(*body, nullptr, nullptr, 1, result.Out())); });
  });
  state.counters["us_a_triangle"] = 1e6 * time / static_cast<double>(state.range(0));
}
BENCHMARK(Scale)->ArgName("triangles")->Arg(100'000)->Arg(1'000'000)->Apply(TimeByMedian);

}  // namespace

BENCHMARK_MAIN();
