// The data structures of the kernel. Their time may only grow in proportion to the size, so compare the column "per"
// between the rows. Cells are linked by pointers, so the rows by faces also show where a body exceeds the processor's
// caches. The number of instructions (from valgrind) distinguishes the two.

#include <benchmark/benchmark.h>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXStream.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyCompactMeshConst.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshCopier.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshImpl.h"
#include "ZEOPolyhedralObjects/ZEOPolySubMesh.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "common/Timing.h"
#include "common/Turns.h"
#include "support/Bodies.h"

using namespace bench;
using namespace support;

namespace {

// Reports the time per element of the input.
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

// Makes a view of every second triangle.
void ShowPartOfMesh(benchmark::State& state) {
  const Triangles sphere = MakeSphere(100, static_cast<int>(state.range(0)));
  const ZEORef<ZEOPolyMeshImpl> mesh = MakeMesh(sphere);
  ZEORawCollint triangles;
  for (int t = 1; t <= mesh->GetNbTriangles(); t += 2) triangles.Append(t);
  for (auto _ : state) benchmark::DoNotOptimize(ZEORef<ZEOPolySubMesh>(ZEOPolySubMesh::New(mesh.Get(), triangles)));
  SetTimePer(state, sphere.corners.size());
}

// Divides the mesh into views of ten triangles, and copies each, as for a body whose faces share one mesh.
void CopyPartsOfMesh(benchmark::State& state) {
  const ZEORef<ZEOPolyMeshImpl> mesh = MakeMesh(MakeSphere(100, static_cast<int>(state.range(0))));
  for (auto _ : state) {
    ZEORawCollint triangles;
    for (int t = 1; t <= mesh->GetNbTriangles(); ++t) {
      triangles.Append(t);
      if (triangles.Size() < 10) continue;
      const ZEORef part(ZEOPolySubMesh::New(mesh.Get(), triangles));
      benchmark::DoNotOptimize(ZEORef(ZEOPolyMeshCopier::MakeCopy(*part, nullptr, nullptr)));
      triangles.RemoveAll();
    }
  }
  SetTimePer(state, mesh->GetNbTriangles());
}

// Makes six faces with many triangles each.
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
  MakeBody(Factory(), cube);  // lets the process allocate its memory before the time is measured
  for (auto _ : state) {
    const Factory factory;
    benchmark::DoNotOptimize(MakeBody(factory, cube));
  }
  SetTimePer(state, cube.corners.size() / 2);
}

// Finds the faces at every edge of the body.
void AskNeighbours(benchmark::State& state) {
  const Factory factory;
  const Triangles cube = MakeCubeOfFaces(state.range(0));
  Turns<std::pair<const ZEOBody*, ZEOListPtrZEOCell>> bodies(state, [&] {
    const ZEOBody* body = MakeBody(factory, cube);
    const ZEOListPtrZEOCell edges = body->GetCells(1);
    body->IsHolding(*edges[1]);  // the first query makes the body's table
    return std::pair(body, edges);
  });
  ZEOListPtrZEOCell faces;
  for (auto _ : state) {
    const auto& [body, edges] = bodies.Next();
    for (const ZEOCell* edge : edges) benchmark::DoNotOptimize(edge->GetBoundedCells(*body, faces, 2));
  }
  SetTimePer(state, bodies.Next().second.Size());
}

void CloneBody(benchmark::State& state) {
  const Factory factory;
  ZEOBody* body = MakeBody(factory, MakeCubeOfFaces(state.range(0)));
  for (auto _ : state) {
    const Factory other;
    ZEOCloneManager manager(other.Get(), 1, nullptr);
    manager.Add(body);
    benchmark::DoNotOptimize(manager.Run());
  }
  SetTimePer(state, state.range(0));
}

void RecordAndLoadBody(benchmark::State& state) {
  const Factory factory;
  ZEOIKVXObject* const body = MakeBody(factory, MakeCubeOfFaces(state.range(0)));
  for (auto _ : state) {
    ZEOKVXStream stream;
    stream.WriteGeometryK2(&body, 1, "");
    stream.Rewind();
    benchmark::DoNotOptimize(stream.ReadGeometryK2(""));
  }
  SetTimePer(state, state.range(0));
}

void ByTriangles(benchmark::internal::Benchmark* rows) {
  rows->RangeMultiplier(10)->Range(10'000, 1'000'000)->Unit(benchmark::kMillisecond);
}

void ByFaces(benchmark::internal::Benchmark* rows) {
  rows->Arg(500)->Arg(5'000)->Arg(50'000)->Unit(benchmark::kMillisecond);
}

BENCHMARK(FillMesh)->Apply(ByTriangles);
BENCHMARK(ShowPartOfMesh)->Apply(ByTriangles);
BENCHMARK(CopyPartsOfMesh)->Apply(ByTriangles);
BENCHMARK(MakeBodyOfTriangles)->Apply(ByTriangles);
BENCHMARK(MakeBodyOfFaces)->Apply(ByFaces);
BENCHMARK(AskNeighbours)->Apply(ByFacesAndBodies);
BENCHMARK(CloneBody)->Apply(ByFaces);
BENCHMARK(RecordAndLoadBody)->Apply(ByFaces);

}  // namespace

int main(int argc, char** argv) {
  KeepFreedMemory();
  benchmark::Initialize(&argc, argv);
  benchmark::RunSpecifiedBenchmarks();
}
