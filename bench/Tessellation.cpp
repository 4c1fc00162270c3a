// Tessellates exact bodies, including the check of the result. The number of triangles per second must not decrease
// with their number.

#include <benchmark/benchmark.h>

#include <cmath>
#include <memory>

#include "WQ2CLAMP/ZEOError.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactOperators.h"
#include "public/ZEOConverterToPolyhedralBody.h"
#include "support/ExactBodies.h"

using namespace support;

namespace {

void Tessellate(benchmark::State& state, ZEOGeoFactory& factory, ZEOBody* body, double sag) {
  const std::size_t nbTriangles = support::Tessellate(*body, sag).corners.size();
  for (auto _ : state) {
    const std::unique_ptr<ZEOConverterToPolyhedralBody> oper(
        ZEOCreateConverterToPolyhedralBody(&factory, nullptr, body));
    oper->SetSag(sag);
    ZEOBody* result = nullptr;
    ZEORef<ZEOError> error;
    if (oper->RunAndGetResult(result, error.Out()) != S_OK) return state.SkipWithError("no result");
    factory.Remove(result);
  }
  state.SetItemsProcessed(state.iterations() * nbTriangles);
}

// The argument is the approximate number of triangles.
void Sphere(benchmark::State& state) {
  const Factory factory;
  ZEOBody* sphere = GetResultOf(ZEOPQDTopCreateSolidSphere(factory.Get(), nullptr, {0, 0, 0}, 1000));
  Tessellate(state, factory, sphere, 1e4 / state.range(0));
}

// The argument is the approximate number of faces.
void TiledCube(benchmark::State& state) {
  const Factory factory;
  const int divisions = static_cast<int>(std::lround(std::sqrt(state.range(0) / 6.0)));
  Tessellate(state, factory, MakeExactBody(factory, MakeTiledCube(100, divisions, 1)), 0.05);
}

BENCHMARK(Sphere)->RangeMultiplier(10)->Range(10000, 1000000)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(TiledCube)->Arg(500)->Arg(5000)->Arg(50000)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace

BENCHMARK_MAIN();
