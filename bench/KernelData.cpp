// What the kernel's data costs: time must grow with the size, no faster. Compare the column "per" between the rows.

#include <benchmark/benchmark.h>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshImpl.h"
#include "ZEOPolyhedralObjects/ZEOPolySubMesh.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "support/Bodies.h"

using namespace support;

namespace {

// Time for each element of the input.
void SetTimePer(benchmark::State& state, std::size_t size) {
  state.counters["per"] = benchmark::Counter(
      static_cast<double>(size), benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}

ZEORef<ZEOPolyMeshImpl> MakeMesh(const Triangles& triangles) {
  ZEORef<ZEOPolyMeshImpl> mesh(ZEOPolyMeshImpl::New(1, 0, 0));
  for (const ZEOMathPoint& point : triangles.points) mesh->AddVertex(point);
  for (const auto& [a, b, c] : triangles.corners) mesh->AddTriangle(a + 1, b + 1, c + 1);
  return mesh;
}

void FillMesh(benchmark::State& state) {
  const Triangles sphere = MakeSphere(100, static_cast<int>(state.range(0)));
  for (auto _ : state) benchmark::DoNotOptimize(MakeMesh(sphere));
  SetTimePer(state, sphere.corners.size());
}

// A view of every second triangle.
void ShowPartOfMesh(benchmark::State& state) {
  const Triangles sphere = MakeSphere(100, static_cast<int>(state.range(0)));
  const ZEORef<ZEOPolyMeshImpl> mesh = MakeMesh(sphere);
  ZEORawCollint triangles;
  for (int t = 1; t <= mesh->GetNbTriangles(); t += 2) triangles.Append(t);
  for (auto _ : state) benchmark::DoNotOptimize(ZEORef<ZEOPolySubMesh>(ZEOPolySubMesh::New(mesh.Get(), triangles)));
  SetTimePer(state, sphere.corners.size());
}

// Six faces with many triangles each.
void MakeBodyOfTriangles(benchmark::State& state) {
  const int divisions = static_cast<int>(std::sqrt(state.range(0) / 12.0));
  const Triangles cube = MakeTiledCube(100, divisions, 0);
  for (auto _ : state) {
    const Factory factory;
    benchmark::DoNotOptimize(MakeBody(factory, cube));
  }
  SetTimePer(state, cube.corners.size());
}

Triangles MakeCubeOfFaces(std::int64_t nbFaces) {
  return MakeTiledCube(100, static_cast<int>(std::lround(std::sqrt(nbFaces / 6.0))), 1);
}

void MakeBodyOfFaces(benchmark::State& state) {
  const Triangles cube = MakeCubeOfFaces(state.range(0));
  for (auto _ : state) {
    const Factory factory;
    benchmark::DoNotOptimize(MakeBody(factory, cube));
  }
  SetTimePer(state, cube.corners.size() / 2);
}

// The faces at every edge of the body.
void AskNeighbours(benchmark::State& state) {
  const Factory factory;
  const ZEOBody* body = MakeBody(factory, MakeCubeOfFaces(state.range(0)));
  ZEOListPtrZEOCell edges, faces;
  body->GetCells(edges, 1);
  for (auto _ : state)
    for (const ZEOCell* edge : edges) benchmark::DoNotOptimize(edge->GetBoundedCells(*body, faces, 2));
  SetTimePer(state, edges.Size());
}

BENCHMARK(FillMesh)->RangeMultiplier(10)->Range(10'000, 1'000'000)->Unit(benchmark::kMillisecond);
BENCHMARK(ShowPartOfMesh)->RangeMultiplier(10)->Range(10'000, 1'000'000)->Unit(benchmark::kMillisecond);
BENCHMARK(MakeBodyOfTriangles)->RangeMultiplier(10)->Range(10'000, 1'000'000)->Unit(benchmark::kMillisecond);
BENCHMARK(MakeBodyOfFaces)->Arg(1'000)->Arg(10'000)->Arg(50'000)->Unit(benchmark::kMillisecond);
BENCHMARK(AskNeighbours)->Arg(1'000)->Arg(10'000)->Arg(50'000)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
