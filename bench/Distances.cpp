// Distances between bodies with many triangles. The time to make trees is proportional to the size. Measuring the
// distance itself takes almost no time, unless the two bodies are close to each other everywhere.
//
// A single measurement doesn't need whole trees: `AskOnce` runs the operator on new bodies.
//
// Column "xCGAL" says how many times as fast as CGAL ours is, on one thread. It has to be at least 1.

#include <tbb/global_control.h>

#include "ZEOPolyhedralBodyOperators/ZEOPolyBVHMaximalDistance.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBVHMinimalDistance.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyBVHTreeBuilder.h"
#include "common/Timing.h"
#include "common/Yardstick.h"
#include "public/ZEOQDPolyDistanceBodyBody.h"
#include "support/Bodies.h"

using namespace bench;
using namespace support;

namespace {

constexpr double Error = 0.001;

ZEORef<ZEOBVHTree> MakeTree(ZEOPolyBody& body) {
  ZEORef<ZEOBVHTree> tree;
  ZEOPolyBodyBVHTreeBuilder(1, 2, 100, 0.0).Run(&body, nullptr, 0, tree.Out(), 0);
  return tree;
}

void BuildTree(benchmark::State& state) {
  const ZEORef<ZEOPolyBody> body = MakePolyBody(MakeSphere(100, static_cast<int>(state.range(0))));
  for (auto _ : state) benchmark::DoNotOptimize(MakeTree(*body));
}

// Returns the median of runs on existing trees. CGAL's trees also exist before its time is measured.
template <class Distance>
double MeasureBalls(benchmark::State& state, const Triangles& first, const Triangles& second) {
  const tbb::global_control threads(tbb::global_control::max_allowed_parallelism, 1);
  const ZEORef<ZEOBVHTree> one = MakeTree(*MakePolyBody(first)), two = MakeTree(*MakePolyBody(second));
  Distance measure{ZEOTolerance(Error)};
  measure.SetOperands(one.Get(), two.Get());
  benchmark::DoNotOptimize(measure.Run());  // the first run completes the trees
  return ReportMedian(state, [&] { return Measure([&] { benchmark::DoNotOptimize(measure.Run()); }); });
}

void Least(benchmark::State& state, double radius, double distance) {
  const Triangles first = MakeSphere(100, static_cast<int>(state.range(0)));
  const Triangles second = MakeSphere(radius, static_cast<int>(state.range(0))).Move(distance, 0, 0);
  const double time = MeasureBalls<ZEOPolyBVHMinimalDistance>(state, first, second);
  state.counters["xCGAL"] = GetCgalLeastDistanceTime(first, second) / time;
}

void Largest(benchmark::State& state, double radius, double distance) {
  const Triangles first = MakeSphere(100, static_cast<int>(state.range(0)));
  const Triangles second = MakeSphere(radius, static_cast<int>(state.range(0))).Move(distance, 0, 0);
  const double time = MeasureBalls<ZEOPolyBVHMaximalDistance>(state, first, second);
  state.counters["xCGAL"] = GetCgalLargestDistanceTime(first, second, Error) / time;
}

void AskOnce(benchmark::State& state, double distance) {
  const Factory factory;
  const Triangles ball = MakeSphere(100, static_cast<int>(state.range(0)));
  ZEOBody *one = MakeBody(factory, ball), *two = MakeBody(factory, Triangles(ball).Move(distance, 0, 0));
  for (auto _ : state) {
    const std::unique_ptr<ZEOQDPolyDistanceBodyBody> measure(
        ZEOCreateQDPolyDistanceBodyBodyOp(factory.Get(), nullptr, one, two));
    measure->SetDistanceMode(ZEODistanceGeneral);
    benchmark::DoNotOptimize(measure->Run());
  }
}

void BySize(benchmark::internal::Benchmark* rows) {
  rows->ArgName("triangles")->Arg(10'000)->Arg(100'000)->Arg(1'000'000)->Apply(TimeByMedian);
}
BENCHMARK(BuildTree)
    ->ArgName("triangles")
    ->RangeMultiplier(10)
    ->Range(10'000, 1'000'000)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(AskOnce, Apart, 250)->ArgName("triangles")->Arg(100'000)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(AskOnce, Crossing, 50)->ArgName("triangles")->Arg(100'000)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Least, Apart, 100, 250)->Apply(BySize);
BENCHMARK_CAPTURE(Least, Crossing, 100, 50)->Apply(BySize);
BENCHMARK_CAPTURE(Least, Around, 150, 0)->Apply(BySize);
BENCHMARK_CAPTURE(Largest, Crossing, 100, 50)->Apply(BySize);

}  // namespace

BENCHMARK_MAIN();
