// What it costs to lay a wire on a mesh: items a second must not fall with the size.

#include <benchmark/benchmark.h>

#include <cmath>
#include <memory>

#include "QDPolyBodyServices/ZEOQDPolyBasicToolKit.h"
#include "WQ2CLAMP/ZEOError.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "public/ZEOQDPolyLayDownTopOper.h"
#include "support/Bodies.h"

using namespace support;

namespace {

// A plate of so many triangles in 4 faces or in faces of two, and on it a wave with ten points for each triangle
// across.
void LayDown(benchmark::State& state, bool hasManyFaces) {
  const int divisions = static_cast<int>(std::lround(std::sqrt(state.range(0) / 2.0)));
  const Factory factory;
  ZEOBody* plate = MakeBody(factory, MakeSquare(100, divisions, hasManyFaces ? 1 : divisions / 2), Kind::Skin);
  ZEOListValZEOMathPoint points;
  for (int i = 0; i <= 10 * divisions; ++i) {
    const double x = 10.0 * i / divisions;
    points.Append({x, 50 + 40 * std::sin(x), 0});
  }
  ZEOGeoPolyFactory& polyFactory = *ZEOGeoPolyFactory::GetPolyFactory(factory.Get());
  const ZEOQDPolyBasicToolKit kit(polyFactory, nullptr);
  ZEOEdge* edge = kit.CreateEdge(*kit.BuildPolyVertexInSpace(points[1]), *kit.BuildPolyVertexInSpace(points.Last()),
                                 *polyFactory.CreateCurve(*ZEORef(ZEOPolyCreatePolyLine(points))), 1);
  ZEOBody* wire = kit.CreateBodyFromListOfCells({edge});
  for (auto _ : state) {
    const std::unique_ptr<ZEOQDPolyLayDownTopOper> oper(
        ZEOCreatePolyLayDownTopOper(factory.Get(), nullptr, wire, plate));
    ZEOBody* result = nullptr;
    ZEORef<ZEOError> error;
    oper->RunAndGetResult(result, error.Out());
    if (!oper->IsResultFullyCoveringInitialBody()) state.SkipWithError("gaps");
    factory->Remove(result);
  }
  state.SetItemsProcessed(state.iterations() * state.range(0));
}

void OnFewFaces(benchmark::State& state) { LayDown(state, false); }
void OnManyFaces(benchmark::State& state) { LayDown(state, true); }

BENCHMARK(OnFewFaces)->RangeMultiplier(10)->Range(1000, 1000000)->Unit(benchmark::kMillisecond);
BENCHMARK(OnManyFaces)->RangeMultiplier(10)->Range(1000, 100000)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
