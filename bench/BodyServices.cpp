// What it costs to look at a body: items a second must not fall with the size.

#include <benchmark/benchmark.h>

#include <cmath>
#include <memory>

#include "QDPolyBodyServices/ZEOQDPolyBasicToolKit.h"
#include "QDPolyBodyServices/ZEOQDPolyBodyCellNeighborhood.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTopoTools.h"
#include "common/Booleans.h"
#include "public/ZEOQDPolyBodyChecker.h"
#include "support/Bodies.h"

using namespace support;

namespace {

// As many faces of two triangles each.
Triangles MakeFaces(std::int64_t nbFaces) {
  return MakeTiledCube(100, static_cast<int>(std::lround(std::sqrt(nbFaces / 6.0))), 1);
}
// Six faces.
Triangles MakeTriangles(std::int64_t nbTriangles) {
  return MakeTiledCube(100, static_cast<int>(std::lround(std::sqrt(nbTriangles / 12.0))), 0);
}

void Adapt(benchmark::State& state, Triangles (*make)(std::int64_t)) {
  const Factory factory;
  ZEOBody* body = MakeBody(factory, make(state.range(0)));
  for (auto _ : state) bench::Adapt(*body);
  state.SetItemsProcessed(state.iterations() * state.range(0));
}

void Import(benchmark::State& state, Triangles (*make)(std::int64_t)) {
  const Factory factory;
  const ZEORef<ZEOPolyBody> polyBody = bench::MakePolyOperand(make(state.range(0)), bench::CheckedBefore);
  for (auto _ : state) factory->Remove(bench::Import(factory, *polyBody));
  state.SetItemsProcessed(state.iterations() * state.range(0));
}

void BuildNeighborhoods(benchmark::State& state, Triangles (*make)(std::int64_t)) {
  const Factory factory;
  ZEOBody* body = MakeBody(factory, make(state.range(0)));
  for (auto _ : state) {
    ZEOListPtrZEOCell cells;
    ZEORawCollPV vertices, edges;
    ZEOQDPolyBodyCellNeighborhood::BuildBodyCellNeighborhoods(*body, cells, vertices, edges);
    ZEOQDPolyBodyCellNeighborhood::RemoveBodyCellNeigborhoods(vertices);
    ZEOQDPolyBodyCellNeighborhood::RemoveBodyCellNeigborhoods(edges);
  }
  state.SetItemsProcessed(state.iterations() * state.range(0));
}

void CreateBodyFromFaces(benchmark::State& state, Triangles (*make)(std::int64_t)) {
  const Factory factory;
  const ZEOQDPolyBasicToolKit kit(*ZEOGeoPolyFactory::GetPolyFactory(factory.Get()), nullptr);
  ZEOListPtrZEOCell faces;
  MakeBody(factory, make(state.range(0)))->GetCells(faces, 2);
  for (auto _ : state) {
    ZEOBody* body = kit.CreateBodyFromListOfCells(faces);
    state.PauseTiming();
    factory->Remove(body);
    state.ResumeTiming();
  }
  state.SetItemsProcessed(state.iterations() * state.range(0));
}

void Check(benchmark::State& state, Triangles (*make)(std::int64_t)) {
  const Factory factory;
  ZEOBody* body = MakeBody(factory, make(state.range(0)));
  for (auto _ : state) {
    const std::unique_ptr<ZEOQDPolyBodyChecker> checker(ZEOCreateQDPolyBodyChecker(factory.Get(), nullptr, body));
    if (checker->Run() != 0) state.SkipWithError("not valid");
    state.PauseTiming();
    ZEOQDPolyTopoTools::SetBodyGeoLabel(*body, 0);  // Else the next run believes this one.
    state.ResumeTiming();
  }
  state.SetItemsProcessed(state.iterations() * state.range(0));
}

void UpTo50000Faces(benchmark::internal::Benchmark* sizes) {
  sizes->Arg(500)->Arg(5'000)->Arg(50'000)->Unit(benchmark::kMillisecond);
}
void UpToAMillionTriangles(benchmark::internal::Benchmark* sizes) {
  sizes->Arg(10'000)->Arg(100'000)->Arg(1'000'000)->Unit(benchmark::kMillisecond);
}

BENCHMARK_CAPTURE(Adapt, Faces, MakeFaces)->Apply(UpTo50000Faces);
BENCHMARK_CAPTURE(Adapt, Triangles, MakeTriangles)->Apply(UpToAMillionTriangles);
BENCHMARK_CAPTURE(Import, Faces, MakeFaces)->Apply(UpTo50000Faces);
BENCHMARK_CAPTURE(Import, Triangles, MakeTriangles)->Apply(UpToAMillionTriangles);
BENCHMARK_CAPTURE(BuildNeighborhoods, Faces, MakeFaces)->Apply(UpTo50000Faces);
BENCHMARK_CAPTURE(BuildNeighborhoods, Triangles, MakeTriangles)->Apply(UpToAMillionTriangles);
BENCHMARK_CAPTURE(CreateBodyFromFaces, Faces, MakeFaces)->Apply(UpTo50000Faces);
BENCHMARK_CAPTURE(CreateBodyFromFaces, Triangles, MakeTriangles)->Apply(UpToAMillionTriangles);
BENCHMARK_CAPTURE(Check, Faces, MakeFaces)->Apply(UpTo50000Faces);
BENCHMARK_CAPTURE(Check, Triangles, MakeTriangles)->Apply(UpToAMillionTriangles);

}  // namespace

BENCHMARK_MAIN();
