// Optimizes long wires. The number of points per second must not decrease with the length.

#include <benchmark/benchmark.h>

#include <cmath>
#include <memory>
#include <random>

#include "QDPolyBodyServices/ZEOQDPolyBasicToolKit.h"
#include "WQ2CLAMP/ZEOError.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "public/ZEOQDPolyWireOptimizerTopOper.h"
#include "support/Bodies.h"

namespace {

// Describes a test wire. `pointAt` is called with ranks from 0 up to and including `count`, so a
// wire has `count` bars and one more point.
struct Wire {
  ZEOMathPoint (*pointAt)(int rank, int count);
  double deviation = 0.0;
  int nbBarsOfEdge = 0;  // 0 for a single edge
  // If set, each edge gets a second edge with the same points as its support.
  bool isLyingOn = false;
};

// A turn takes about 628 points and rises by 0.63, so the turns don't overlap.
ZEOMathPoint Spiral(int rank, int) { return {10 * std::cos(0.01 * rank), 10 * std::sin(0.01 * rank), 0.001 * rank}; }
// A few bars can replace the whole arc, however many points it has.
ZEOMathPoint NoisyArc(int rank, int count) {
  // The generator goes on from call to call, so each wire gets other noise. The seed is fixed, so
  // the same sequence of runs gives the same wires.
  static std::minstd_rand random;
  // The leading 2.0 makes the product a double. `rank * rank` alone would overflow an int for a
  // million points. The noise of 0.04 is below the deviation of 0.1 that the benchmark allows.
  return {0.1 * rank, 2.0 * rank * rank / count / count + std::uniform_real_distribution(-0.04, 0.04)(random), 0};
}

ZEOBody* MakeBody(ZEOGeoFactory& factory, const Wire& wire, int count) {
  ZEOGeoPolyFactory& polyFactory = *ZEOGeoPolyFactory::GetPolyFactory(&factory);
  const ZEOQDPolyBasicToolKit kit(polyFactory, nullptr);
  ZEOListPtrZEOCell edges;
  ZEOListValZEOMathPoint points{wire.pointAt(0, count)};
  ZEOVertex* start = kit.BuildPolyVertexInSpace(points[1]);
  for (int rank = 1; rank <= count; ++rank) {
    points.Append(wire.pointAt(rank, count));
    // An edge ends when it has its bars or the wire ends. With 20 bars, that is at 21 points, so
    // 10000 bars make 500 edges. With 0, the size would have to be 1, but it is at least 2 here,
    // so only the last rank makes an edge.
    if (rank < count && points.Size() != wire.nbBarsOfEdge + 1) continue;
    ZEOVertex* end = kit.BuildPolyVertexInSpace(points.Last());
    // Each call makes a new polyline and a new edge between the same two vertices, so an edge and
    // its support don't share a curve.
    const auto makeEdge = [&] {
      return kit.CreateEdge(*start, *end, *polyFactory.CreateCurve(*ZEORef(ZEOPolyCreatePolyLine(points))), 1);
    };
    edges.Append(makeEdge());
    if (wire.isLyingOn) edges.Last()->SetLyingOn(*makeEdge(), nullptr);
    // The next edge starts with the last point and vertex of this one, which keeps the wire
    // connected.
    points = {points.Last()};
    start = end;
  }
  return kit.CreateBodyFromListOfCells(edges);
}

void Optimize(benchmark::State& state, const Wire& wire) {
  const support::Factory factory;
  ZEOBody* body = MakeBody(factory, wire, static_cast<int>(state.range(0)));
  for (auto _ : state) {
    const std::unique_ptr<ZEOQDPolyWireOptimizerTopOper> oper(
        ZEOCreatePolyWireOptimizerTopOper(factory.Get(), nullptr, body));
    oper->SetChordalDeviation(wire.deviation);
    ZEOBody* result = nullptr;
    ZEORef<ZEOError> error;
    // Getting the operand back counts as a failure too: nothing was optimized, and the removal
    // below would take away the body that the next iteration needs.
    if (oper->RunAndGetResult(result, error.Out()) != S_OK || result == body)
      return state.SkipWithError("not optimized");
    factory->Remove(result);
  }
  state.SetItemsProcessed(state.iterations() * state.range(0));
}

void Sizes(benchmark::internal::Benchmark* sized) {
  sized->RangeMultiplier(10)->Range(10000, 1000000)->Unit(benchmark::kMillisecond);
}

BENCHMARK_CAPTURE(Optimize, Spiral, Wire{Spiral, 0.1})->Apply(Sizes);
BENCHMARK_CAPTURE(Optimize, NoisyArc, Wire{NoisyArc, 0.1})->Apply(Sizes);
BENCHMARK_CAPTURE(Optimize, ManyEdges, (Wire{Spiral, 0.1, 20}))->Apply(Sizes);
BENCHMARK_CAPTURE(Optimize, OnASupport, (Wire{Spiral, 0.0, 0, true}))->Apply(Sizes);

}  // namespace

BENCHMARK_MAIN();
