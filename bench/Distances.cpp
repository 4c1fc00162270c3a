// Distances between bodies of many triangles: trees cost time in proportion to the size, the distance itself next to
// nothing, unless one body follows the other all over.

#include <benchmark/benchmark.h>

#include "ZEOPolyhedralBodyOperators/ZEOPolyBVHMaximalDistance.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBVHMinimalDistance.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyBVHTreeBuilder.h"
#include "support/Bodies.h"

using namespace support;

namespace {

ZEORef<ZEOBVHTree> MakeTree(ZEOPolyBody& body) {
  ZEORef<ZEOBVHTree> tree;
  ZEOPolyBodyBVHTreeBuilder(1, 2, 100, 0.0).Run(&body, nullptr, 0, tree.Out(), 0);
  return tree;
}

void BuildTree(benchmark::State& state) {
  const ZEORef<ZEOPolyBody> body = MakePolyBody(MakeSphere(100, static_cast<int>(state.range(0))));
  for (auto _ : state) benchmark::DoNotOptimize(MakeTree(*body));
}

template <class Distance = ZEOPolyBVHMinimalDistance>
void Measure(benchmark::State& state, double radius, double distance) {
  const int nbTriangles = static_cast<int>(state.range(0));
  const ZEORef<ZEOBVHTree> one = MakeTree(*MakePolyBody(MakeSphere(100, nbTriangles)));
  const ZEORef<ZEOBVHTree> two = MakeTree(*MakePolyBody(MakeSphere(radius, nbTriangles).Move(distance, 0, 0)));
  Distance measure{ZEOTolerance()};
  measure.SetOperands(one.Get(), two.Get());
  benchmark::DoNotOptimize(measure.Run());  // The first run completes the trees.
  for (auto _ : state) benchmark::DoNotOptimize(measure.Run());
}
void Apart(benchmark::State& state) { Measure(state, 100, 250); }
void Crossing(benchmark::State& state) { Measure(state, 100, 50); }
void Around(benchmark::State& state) { Measure(state, 150, 0); }
void Farthest(benchmark::State& state) { Measure<ZEOPolyBVHMaximalDistance>(state, 100, 50); }

BENCHMARK(BuildTree)->RangeMultiplier(10)->Range(10'000, 1'000'000)->Unit(benchmark::kMillisecond);
BENCHMARK(Apart)->RangeMultiplier(10)->Range(10'000, 1'000'000)->Unit(benchmark::kMillisecond);
BENCHMARK(Crossing)->RangeMultiplier(10)->Range(10'000, 1'000'000)->Unit(benchmark::kMillisecond);
BENCHMARK(Around)->RangeMultiplier(10)->Range(10'000, 1'000'000)->Unit(benchmark::kMillisecond);
BENCHMARK(Farthest)->RangeMultiplier(10)->Range(10'000, 1'000'000)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
