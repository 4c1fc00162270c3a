// Unions of polyhedral bodies beside CGAL's corefinement on the same meshes: column "times" tells how many times as
// fast ours is, on all cores and on one.

#include <CGAL/Exact_predicates_inexact_constructions_kernel.h>
#include <CGAL/Polygon_mesh_processing/corefinement.h>
#include <CGAL/Surface_mesh.h>
#include <benchmark/benchmark.h>
#include <tbb/global_control.h>

#include <algorithm>
#include <chrono>

#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyBoolean.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyNaryObserver.h"
#include "support/Bodies.h"

using namespace support;

namespace {

template <class F>
double Measure(F run) {
  const auto start = std::chrono::steady_clock::now();
  run();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

double Unite(ZEOPolyBody& first, ZEOPolyBody& second) {
  ZEORef<ZEOPolyBody> result;
  ZEOPolyBodyNaryObserver observer;
  return Measure([&] {
    ZEOPolyBodyBoolean boolean(0.001);
    boolean.AddOperand(&first);
    boolean.AddOperand(&second);
    boolean.Run(1, result.Out(), &observer);
  });
}

using Point = CGAL::Exact_predicates_inexact_constructions_kernel::Point_3;
using Mesh = CGAL::Surface_mesh<Point>;

Mesh MakeMesh(const Triangles& triangles) {
  Mesh mesh;
  for (const ZEOMathPoint& p : triangles.points) mesh.add_vertex(Point(p.GetX(), p.GetY(), p.GetZ()));
  using Vertex = Mesh::Vertex_index;
  for (const auto& [a, b, c] : triangles.corners) mesh.add_face(Vertex(a), Vertex(b), Vertex(c));
  return mesh;
}

double Corefine(Mesh first, Mesh second) {
  Mesh result;
  return Measure([&] { CGAL::Polygon_mesh_processing::corefine_and_compute_union(first, second, result); });
}

// Two spheres of so many triangles each, which cross; on so many threads.
void UniteSpheres(benchmark::State& state) {
  const tbb::global_control threads(tbb::global_control::max_allowed_parallelism, state.range(1));
  const Triangles one = MakeSphere(100, static_cast<int>(state.range(0)));
  const Triangles two = Triangles(one).Move(50.3, 20.1, 10.7);
  const ZEORef<ZEOPolyBody> first = MakePolyBody(one), second = MakePolyBody(two);
  const double other = Corefine(MakeMesh(one), MakeMesh(two));
  double least = 1e300;
  for (auto _ : state) {
    const double time = Unite(*first, *second);
    state.SetIterationTime(time);
    least = std::min(least, time);
  }
  state.counters["CGAL_ms"] = 1000 * other;
  state.counters["times"] = other / least;
}
BENCHMARK(UniteSpheres)
    ->ArgsProduct({{10'000, 100'000, 1'000'000}, {8, 1}})
    ->ArgNames({"triangles", "threads"})
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);

// A plate minus so many cylinders, one after the other: ten times the holes cost about ten times the time.
void DrillPlate(benchmark::State& state) {
  const int holes = static_cast<int>(state.range(0)), side = 25;
  const ZEORef<ZEOPolyBody> plate = MakePolyBody(MakeBox({0, 0, 0}, {250, 250, 5}));
  std::vector<ZEORef<ZEOPolyBody>> tools;
  for (int i = 0; i < holes; ++i)
    tools.push_back(MakePolyBody(MakeCylinder(3, 9, 24).Move(5 + 10 * (i % side), 5 + 10 * (i / side), -2)));
  for (auto _ : state) {
    ZEORef<ZEOPolyBody> rest = plate;
    for (const auto& tool : tools) {
      ZEOPolyBodyBoolean boolean(0.001);
      boolean.AddOperand(rest.Get());
      boolean.AddOperand(tool.Get());
      ZEORef<ZEOPolyBody> next;
      ZEOPolyBodyNaryObserver observer;
      if (boolean.Run(3, next.Out(), &observer) != S_OK) return state.SkipWithError("no result");
      rest = next;
    }
  }
}
BENCHMARK(DrillPlate)->Arg(50)->Arg(500)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
