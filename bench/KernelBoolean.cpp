// Compares the Boolean of polyhedral bodies, including cells and reports, with CGAL's corefinement on the same meshes.
//
// Column "xCGAL" says how many times as fast as CGAL ours is. For crossing spheres of 100 000 and a million triangles,
// it has to be at least 10 and 25 on 8 threads, 5 and 8 on one. Parts with needles and plates with many holes are
// harder: nothing is smooth there, and most triangles are cut. Tiled cubes are the hardest case: each face has only two
// triangles, and the time depends on the number of faces, which don't exist in CGAL. Newer libraries take a tenth to a
// third of CGAL's time, but Debian 12 has no package of them.

#include <tbb/global_control.h>

#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "common/Timing.h"
#include "common/Yardstick.h"

using namespace bench;
using namespace support;

namespace {

void Unite(benchmark::State& state, Operands (*make)(int)) {
  const auto checked = static_cast<Checked>(state.range(0) != 0);
  const tbb::global_control threads(tbb::global_control::max_allowed_parallelism, state.range(1));
  const Operands operands = make(static_cast<int>(state.range(2)));
  const double time = ReportMedian(state, [&] { return TimePolyUnion(operands, checked); });
  state.counters["CGAL_ms"] = 1000 * GetCgalTime(operands);
  state.counters["xCGAL"] = GetCgalTime(operands) / time;
}
BENCHMARK_CAPTURE(Unite, CrossingSpheres, MakeCrossingSpheres)
    ->ArgsProduct({{CheckedBefore, NeverChecked}, {8, 1}, {10'000, 100'000, 1'000'000}})
    ->ArgNames({"checked", "threads", "triangles"})
    ->Apply(TimeByMedian);
BENCHMARK_CAPTURE(Unite, TiledCubes, MakeCrossingTiledCubes)
    ->ArgsProduct({{CheckedBefore}, {8, 1}, {600, 6'000, 60'000}})
    ->ArgNames({"checked", "threads", "faces"})
    ->Apply(TimeByMedian);
BENCHMARK_CAPTURE(Unite, EqualSpheres, MakeEqualSpheres)
    ->ArgsProduct({{CheckedBefore}, {8, 1}, {100'000}})
    ->ArgNames({"checked", "threads", "triangles"})
    ->Apply(TimeByMedian);
BENCHMARK_CAPTURE(Unite, TurnedSpheres, MakeTurnedSpheres)
    ->ArgsProduct({{CheckedBefore}, {8, 1}, {100'000}})
    ->ArgNames({"checked", "threads", "triangles"})
    ->Apply(TimeByMedian);

// The time per segment must not increase.
void UniteCylinders(benchmark::State& state) {
  const Operands operands = MakeCrossingCylinders(static_cast<int>(state.range(0)));
  const double time = ReportMedian(state, [&] { return TimePolyUnion(operands, CheckedBefore); });
  state.counters["us_a_segment"] = 1e6 * time / static_cast<double>(state.range(0));
  state.counters["xCGAL"] = GetCgalTime(operands) / time;
}
BENCHMARK(UniteCylinders)->ArgName("segments")->Arg(1000)->Arg(4000)->Apply(TimeByMedian);

int CountTriangles(const ZEOPolyBody& body) {
  int count = 0;
  for (int i = 1; i <= body.GetNbFaces(); ++i) count += body.GetFace(i)->GetSurface()->GetMesh()->GetNbTriangles();
  return count;
}

// A plate from which cylinders are removed one after the other. Each step reads the current plate and makes a new body
// with all its cells, so later steps have more to do. The time per input triangle must not increase.
void DrillPlate(benchmark::State& state) {
  const int holes = static_cast<int>(state.range(0));
  double nbTriangles = 0;
  const double time = ReportMedian(state, [&] {
    ZEORef<ZEOPolyBody> plate = MakePolyBody(MakePlate());
    double sum = nbTriangles = 0;
    for (int i = 0; i < holes; ++i) {
      const auto drill = MakePolyBody(MakeDrill(i));
      nbTriangles += CountTriangles(*plate) + CountTriangles(*drill);
      sum += Measure([&] { plate = RunPolyBoolean(ZEOBoolRemoval, *plate, *drill); });
    }
    return sum;
  });
  state.counters["ms_a_hole"] = 1e3 * time / holes;
  state.counters["ns_a_triangle"] = 1e9 * time / nbTriangles;
  if (holes > 50) return;  // CGAL would take minutes
  std::vector<Triangles> drills;
  for (int i = 0; i < holes; ++i) drills.push_back(MakeDrill(i));
  state.counters["xCGAL"] = GetCgalRemovalTime(MakePlate(), drills) / time;
}
BENCHMARK(DrillPlate)->ArgName("holes")->Arg(50)->Arg(500)->Apply(TimeByMedian);

// Removes all cylinders in one run.
void DrillAtOnce(benchmark::State& state) {
  support::Triangles drills;
  for (int i = 0; i < state.range(0); ++i) drills.Append(MakeDrill(i));
  const ZEORef<ZEOPolyBody> plate = MakePolyBody(MakePlate()), all = MakePolyBody(drills);
  const double time =
      ReportMedian(state, [&] { return Measure([&] { RunPolyBoolean(ZEOBoolRemoval, *plate, *all); }); });
  state.counters["xCGAL"] = GetCgalRemovalTime(MakePlate(), {drills}) / time;
}
BENCHMARK(DrillAtOnce)->ArgName("holes")->Arg(50)->Arg(500)->Apply(TimeByMedian);

// Shows the fixed time of a run, independent of its size.
void UniteBoxes(benchmark::State& state) {
  const ZEORef<ZEOPolyBody> first = MakePolyBody(MakeCube(100));
  const ZEORef<ZEOPolyBody> second = MakePolyBody(MakeCube(100).Turn({1, 2, 3}, 0.5).Move(30, 20, 10));
  for (auto _ : state) RunPolyBoolean(ZEOBoolUnion, *first, *second);
}
BENCHMARK(UniteBoxes)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
