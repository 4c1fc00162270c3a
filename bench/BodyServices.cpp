// Services on bodies. The number of items per second must not decrease with the size.

#include <benchmark/benchmark.h>

#include <cmath>
#include <memory>

#include "QDPolyBodyServices/ZEOQDPolyBasicToolKit.h"
#include "QDPolyBodyServices/ZEOQDPolyBodyCellNeighborhood.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOQDModelInterfaces/ZEOTopData.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTopoTools.h"
#include "common/Booleans.h"
#include "common/Timing.h"
#include "common/Turns.h"
#include "public/ZEOQDPolyBodyChecker.h"
#include "public/ZEOQDPolyBoundaryTopOper.h"
#include "public/ZEOQDPolyExtractCellsTopOper.h"
#include "support/Bodies.h"

using namespace bench;
using namespace support;

namespace {

// Makes faces of two triangles each.
Triangles MakeFaces(std::int64_t nbFaces) {
  // A cube side has n by n tiles, so n is the square root of a sixth of the faces. Rounding n
  // makes the count approximate: 1000 faces give n = 13 and 6 * 169 = 1014 faces.
  return MakeTiledCube(100, static_cast<int>(std::lround(std::sqrt(nbFaces / 6.0))), 1);
}
// Makes six faces with many triangles.
Triangles MakeTriangles(std::int64_t nbTriangles) {
  // Each tile has two triangles, hence 12 n² in all. For 10 000 triangles, n is 29, which makes 10
  // 092.
  return MakeTiledCube(100, static_cast<int>(std::lround(std::sqrt(nbTriangles / 12.0))), 0);
}

using Make = Triangles (*)(std::int64_t);

// The lambda refers to the local mesh, so it may only be called while this function runs. The
// factory has to outlive the bodies.
Turns<ZEOBody*> MakeBodies(const benchmark::State& state, const Factory& factory, Make make, Kind kind = Kind::Solid) {
  const Triangles mesh = make(state.range(0));
  return {state, [&] { return MakeBody(factory, mesh, kind); }};
}

// Reports the memory that a result occupies, per face or triangle.
template <class Run>
void CountBytes(benchmark::State& state, Run run) {
  // The result stays alive until the counter is set, since the difference would otherwise miss
  // what it occupies. The subtraction is unsigned, so memory in use must not shrink during the
  // run.
  const std::size_t before = GetBytesInUse();
  [[maybe_unused]] const auto result = run();
  state.counters["bytes_an_item"] = static_cast<double>(GetBytesInUse() - before) / static_cast<double>(state.range(0));
}

// Includes the release of the image.
void Adapt(benchmark::State& state, Make make) {
  // The name needs its namespace in the calls below, because this benchmark hides the function
  // that it measures. The returned image is a temporary, which is why each iteration also pays for
  // its release.
  const Factory factory;
  Turns bodies = MakeBodies(state, factory, make);
  CountBytes(state, [&] { return bench::Adapt(*bodies.Next()); });
  for (auto _ : state) bench::Adapt(*bodies.Next());
  state.SetItemsProcessed(state.iterations() * state.range(0));
}

// Includes closing the factory.
void Import(benchmark::State& state, Make make) {
  const Triangles mesh = make(state.range(0));
  // The polyhedral bodies are made before the loop, so that only their import is timed.
  Turns<ZEORef<ZEOPolyBody>> polyBodies(state, [&] { return MakePolyOperand(mesh, CheckedBefore); });
  {
    // This factory exists before the first reading of memory, so it isn't counted itself. The
    // block closes it before the loop starts.
    const Factory factory;
    CountBytes(state, [&] { return bench::Import(factory, *polyBodies.Next()); });
  }
  // The temporary factory lives until the end of the statement. Each import thus starts with an
  // empty factory, and results don't pile up.
  for (auto _ : state) bench::Import(Factory(), *polyBodies.Next());
  state.SetItemsProcessed(state.iterations() * state.range(0));
}

// Times building and removal together. The neighborhoods of vertices and edges come in separate
// lists, and each list needs its own call to remove them.
void BuildNeighborhoods(benchmark::State& state, Make make) {
  const Factory factory;
  Turns bodies = MakeBodies(state, factory, make);
  for (auto _ : state) {
    ZEOBody* body = bodies.Next();
    ZEOListPtrZEOCell cells;
    ZEORawCollPV vertices, edges;
    ZEOQDPolyBodyCellNeighborhood::BuildBodyCellNeighborhoods(*body, cells, vertices, edges);
    ZEOQDPolyBodyCellNeighborhood::RemoveBodyCellNeigborhoods(vertices);
    ZEOQDPolyBodyCellNeighborhood::RemoveBodyCellNeigborhoods(edges);
  }
  state.SetItemsProcessed(state.iterations() * state.range(0));
}

// Times only the making of a body from faces that were collected beforehand. The bodies that
// supply these faces are left in the factory, as the lists refer to their cells.
void CreateBodyFromFaces(benchmark::State& state, Make make) {
  const Factory factory;
  const ZEOQDPolyBasicToolKit kit(*ZEOGeoPolyFactory::GetPolyFactory(factory.Get()), nullptr);
  const Triangles mesh = make(state.range(0));
  Turns<ZEOListPtrZEOCell> lists(state, [&] {
    ZEOListPtrZEOCell faces;
    MakeBody(factory, mesh)->GetCells(faces, 2);
    return faces;
  });
  for (auto _ : state) {
    ZEOBody* body = kit.CreateBodyFromListOfCells(lists.Next());
    // Without the removal, the factory would grow with each iteration. The pause keeps it out of
    // the reported time.
    state.PauseTiming();
    factory->Remove(body);
    state.ResumeTiming();
  }
  state.SetItemsProcessed(state.iterations() * state.range(0));
}

// Runs an operator with a journal, and removes its result.
template <class Create>
void RunOnBodies(benchmark::State& state, Create create) {
  // The caller's function creates the operator from the factory, the data with the journal, and
  // the next body. Nothing pauses the clock here, so the time includes the journal, the operator
  // and the removal of the result.
  const Factory factory;
  Turns bodies = MakeBodies(state, factory, MakeFaces, Kind::Skin);
  for (auto _ : state) {
    const ZEORef<ZEOKVXJournalList> journal(new ZEOKVXJournalList(nullptr));
    ZEOTopData topData(nullptr, journal.Get());
    // Declared after the journal and the data, so the operator is destroyed before them.
    const std::unique_ptr<ZEOQDPolyTopOperator> oper(create(factory.Get(), &topData, bodies.Next()));
    if (oper->Run() != 0) state.SkipWithError("no result");
    factory->Remove(oper->GetResult());
  }
  state.SetItemsProcessed(state.iterations() * state.range(0));
}

// Keeps the first half of the faces.
void ExtractFaces(benchmark::State& state) {
  RunOnBodies(state, [](ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* body) {
    ZEOListPtrZEOCell faces = body->GetCells(2);
    // The division rounds down: of 5 faces, 2 would be kept.
    faces.SetSize(faces.Size() / 2);
    return ZEOCreatePolyExtractCellsTopOper(factory, topData, body, faces, 1);
  });
}

// Looks for the border of a closed shell, which has none.
void FindBoundary(benchmark::State& state) {
  // The operator has to return 0 even though there is no border to find, or the benchmark is
  // reported as failed.
  RunOnBodies(state, [](ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* body) {
    const ZEOListPtrZEODomain shells = body->GetDomains(2);
    return ZEOCreatePolyBoundaryTopOper(factory, topData, body, shells[1], nullptr, ZEOPropagateNone);
  });
}

// Any return value but 0 counts as a failure, since the generated bodies have to be valid. The
// checker is destroyed after the clock resumes, so its release is part of the time.
void Check(benchmark::State& state, Make make) {
  const Factory factory;
  Turns bodies = MakeBodies(state, factory, make);
  for (auto _ : state) {
    ZEOBody* body = bodies.Next();
    const std::unique_ptr<ZEOQDPolyBodyChecker> checker(ZEOCreateQDPolyBodyChecker(factory.Get(), nullptr, body));
    if (checker->Run() != 0) state.SkipWithError("not valid");
    state.PauseTiming();
    ZEOQDPolyTopoTools::SetBodyGeoLabel(*body, 0);  // otherwise, the next run would skip the check
    state.ResumeTiming();
  }
  state.SetItemsProcessed(state.iterations() * state.range(0));
}

// The first argument is the size from which the meshes and rates are computed. The second is 1 in
// all three rows, so the largest meshes exist as a single body.
void UpToAMillionTriangles(benchmark::internal::Benchmark* sizes) {
  sizes->ArgNames({"triangles", "bodies"})->Unit(benchmark::kMillisecond);
  sizes->ArgsProduct({{10'000, 100'000, 1'000'000}, {1}});
}

// An item is a face in the rows for faces and a triangle in the others. Their rates can't be
// compared directly, because 10 000 faces already have about 20 000 triangles.
BENCHMARK_CAPTURE(Adapt, Faces, MakeFaces)->Apply(ByFacesAndBodies);
BENCHMARK_CAPTURE(Adapt, Triangles, MakeTriangles)->Apply(UpToAMillionTriangles);
BENCHMARK_CAPTURE(Import, Faces, MakeFaces)->Apply(ByFacesAndBodies);
BENCHMARK_CAPTURE(Import, Triangles, MakeTriangles)->Apply(UpToAMillionTriangles);
BENCHMARK_CAPTURE(BuildNeighborhoods, Faces, MakeFaces)->Apply(ByFacesAndBodies);
BENCHMARK_CAPTURE(BuildNeighborhoods, Triangles, MakeTriangles)->Apply(UpToAMillionTriangles);
BENCHMARK_CAPTURE(CreateBodyFromFaces, Faces, MakeFaces)->Apply(ByFacesAndBodies);
BENCHMARK_CAPTURE(CreateBodyFromFaces, Triangles, MakeTriangles)->Apply(UpToAMillionTriangles);
// These two take no mesh function, as RunOnBodies chooses the tiled faces itself.
BENCHMARK(ExtractFaces)->Apply(ByFacesAndBodies);
BENCHMARK(FindBoundary)->Apply(ByFacesAndBodies);
BENCHMARK_CAPTURE(Check, Faces, MakeFaces)->Apply(ByFacesAndBodies);
BENCHMARK_CAPTURE(Check, Triangles, MakeTriangles)->Apply(UpToAMillionTriangles);

}  // namespace

// Replaces the usual macro, because KeepFreedMemory has to be called before the first benchmark
// runs.
int main(int argc, char** argv) {
  KeepFreedMemory();
  benchmark::Initialize(&argc, argv);
  benchmark::RunSpecifiedBenchmarks();
}
