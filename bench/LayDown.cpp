// Lays wires on a mesh. The number of items per second must not decrease with the size.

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

void Lay(benchmark::State& state, const Factory& factory, ZEOBody* wire, ZEOBody* support) {
  for (auto _ : state) {
    const std::unique_ptr<ZEOQDPolyLayDownTopOper> oper(
        ZEOCreatePolyLayDownTopOper(factory.Get(), nullptr, wire, support));
    ZEOBody* result = nullptr;
    ZEORef<ZEOError> error;
    oper->RunAndGetResult(result, error.Out());
    if (!oper->IsResultFullyCoveringInitialBody()) state.SkipWithError("gaps");
    factory->Remove(result);
  }
  state.SetItemsProcessed(state.iterations() * state.range(0));
}

// A plate with many triangles, in 4 faces or in faces of two triangles. The wire on it is a wave with ten points for
// each triangle across the plate.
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
  Lay(state, factory, wire, plate);
}

// A wire of many edges along the border of a strip. The border is a single edge with as many bars.
void AlongOneEdge(benchmark::State& state) {
  const Factory factory;
  Triangles strip;
  std::vector<ZEOMathPoint> points;
  for (int i = 0; i <= state.range(0); ++i) {
    strip.AddPoint({0.01 * i, 0, 0});
    strip.AddPoint({0.01 * i, 1, 0});
    if (i == 0) continue;
    strip.AddQuad(2 * i - 2, 2 * i, 2 * i + 1, 2 * i - 1, 0);
    points.emplace_back(0.01 * i - 0.005, 0, 0);
  }
  Lay(state, factory, MakeWire(factory, points), MakeBody(factory, strip, Kind::Skin));
}

void OnFewFaces(benchmark::State& state) { LayDown(state, false); }
void OnManyFaces(benchmark::State& state) { LayDown(state, true); }

BENCHMARK(OnFewFaces)->RangeMultiplier(10)->Range(1000, 1000000)->Unit(benchmark::kMillisecond);
BENCHMARK(OnManyFaces)->RangeMultiplier(10)->Range(1000, 100000)->Unit(benchmark::kMillisecond);
BENCHMARK(AlongOneEdge)->Arg(3000)->Arg(30000)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
