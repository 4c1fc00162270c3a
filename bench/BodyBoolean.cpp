// Compares the Boolean operator on bodies with the polyhedral Boolean that it contains, and splits with the operator.

#include <cmath>
#include <memory>
#include <stdexcept>

#include "WQ2CLAMP/ZEOError.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "common/Timing.h"
#include "common/Yardstick.h"
#include "public/ZEOQDPolySplitShellTopOper.h"

using namespace bench;
using namespace support;

namespace {

// The whole operator, from bodies to a body with its journal. Column "ofKernel" is its time divided by that of the
// polyhedral Boolean, and has to stay below 2. Column "xCGAL" says how many times as fast as CGAL it is: above 5 for
// 100 000 triangles, and above 12 for a million. If the operands were never checked, the operator also checks its whole
// result, which the polyhedral Boolean doesn't do. Spheres have a single face, tiled cubes have one for every two
// triangles, which is close to mechanical parts.
void Unite(benchmark::State& state, Operands (*make)(int)) {
  const auto checked = static_cast<Checked>(state.range(0) != 0);
  const Operands operands = make(static_cast<int>(state.range(1)));
  const double time = ReportMedian(state, [&] { return TimeOperatorUnion(operands, checked); });
  state.counters["ofKernel"] = time / GetMedian([&] { return TimePolyUnion(operands, checked); });
  state.counters["xCGAL"] = GetCgalTime(operands) / time;
}
BENCHMARK_CAPTURE(Unite, Spheres, MakeCrossingSpheres)
    ->ArgsProduct({{CheckedBefore, NeverChecked}, {10'000, 100'000, 1'000'000}})
    ->ArgNames({"checked", "triangles"})
    ->Apply(TimeByMedian);
BENCHMARK_CAPTURE(Unite, TiledCubes, MakeCrossingTiledCubes)
    ->ArgsProduct({{CheckedBefore}, {600, 6'000, 60'000}})
    ->ArgNames({"checked", "faces"})
    ->Apply(TimeByMedian);

// A plate from which cylinders are removed one after the other. The plates of all steps are kept, as in a host's
// history.
void DrillPlate(benchmark::State& state) {
  const int holes = static_cast<int>(state.range(0));
  const double time = ReportMedian(state, [&] {
    const Factory factory;
    ZEOBody* plate = MakeOperand(factory, MakePlate(), CheckedBefore);
    double sum = 0;
    for (int i = 0; i < holes; ++i) {
      ZEOBody* drill = MakeOperand(factory, MakeDrill(i), CheckedBefore);
      sum += Measure([&] { plate = RunOperator(factory, ZEOBoolRemoval, plate, drill); });
    }
    return sum;
  });
  state.counters["ms_a_hole"] = 1e3 * time / holes;
}
BENCHMARK(DrillPlate)->ArgName("holes")->Arg(50)->Arg(500)->Apply(TimeByMedian);

// Makes a wavy sheet with the given number of triangles, and a wall that passes through it from border to border.
Operands MakeSheetAndWall(int nbTriangles) {
  Triangles sheet = MakeSquare(200, static_cast<int>(std::lround(std::sqrt(nbTriangles / 2.0))));
  for (ZEOMathPoint& point : sheet.points) {
    point.SetCoord(2, 5 * std::sin(0.1 * point.GetX()) * std::cos(0.07 * point.GetY()));
  }
  return {sheet,
          MakeSquare(400).Move(-200, -200, 0).Turn({0, 1, 0}, std::acos(0.0)).Turn({0, 0, 1}, 0.3).Move(90, 100, 0)};
}

// Keeps one side of the sheet, with the journal. Column "ofUnion" is the time divided by that for the union of two
// crossing spheres with as many triangles each. It has to stay below 1 for 300 000 triangles.
void SplitSheet(benchmark::State& state) {
  const int nbTriangles = static_cast<int>(state.range(0));
  const Operands operands = MakeSheetAndWall(nbTriangles), spheres = MakeCrossingSpheres(nbTriangles);
  const double time = ReportMedian(state, [&] {
    const Factory factory;
    ZEOBody* sheet = MakeOperand(factory, operands.first, CheckedBefore, Kind::Skin);
    ZEOBody* wall = MakeOperand(factory, operands.second, CheckedBefore, Kind::Skin);
    return Measure([&] {
      const ZEORef<ZEOKVXJournalList> journal(new ZEOKVXJournalList(nullptr));
      ZEOTopData topData(nullptr, journal.Get());
      const std::unique_ptr<ZEOQDPolySplitShellTopOper> oper(
          ZEOCreatePolySplitShellTopOper(factory.Get(), &topData, sheet, wall, 1));
      ZEOBody* result = nullptr;
      ZEORef<ZEOError> error;
      oper->RunAndGetResult(result, error.Out());
      if (!result) throw std::runtime_error("the split has no result");
    });
  });
  state.counters["ofUnion"] = time / GetMedian([&] { return TimeOperatorUnion(spheres, CheckedBefore); });
}
BENCHMARK(SplitSheet)->ArgName("triangles")->Arg(30'000)->Arg(300'000)->Apply(TimeByMedian);

// The adapter on both operands, and the importer on the whole result. Column "ofKernel" is their time divided by that
// of the polyhedral Boolean between them, and has to stay below 1. Faces of two triangles are the hardest case: there,
// most time is spent on making cells, and the conversions make more than twice as many as the Boolean.
void Convert(benchmark::State& state, Operands (*make)(int)) {
  const Operands operands = make(static_cast<int>(state.range(0)));
  double converting = 0, uniting = 0;  // in all runs
  const double time = ReportMedian(state, [&] {
    const Factory factory;
    ZEOBody* first = MakeOperand(factory, operands.first, CheckedBefore);
    ZEOBody* second = MakeOperand(factory, operands.second, CheckedBefore);
    ZEORef<ZEOPolyBody> images[2], result;
    double own = Measure([&] { images[0] = Adapt(*first); }) + Measure([&] { images[1] = Adapt(*second); });
    uniting += Measure([&] { result = RunPolyBoolean(ZEOBoolUnion, *images[0], *images[1]); });
    own += Measure([&] { Import(factory, *result); });
    converting += own;
    return own;
  });
  state.counters["ofKernel"] = converting / uniting;
  state.counters["ns_an_item"] = 1e9 * time / static_cast<double>(state.range(0));
}
BENCHMARK_CAPTURE(Convert, Triangles, MakeCrossingSpheres)
    ->RangeMultiplier(10)
    ->Range(10'000, 1'000'000)
    ->Apply(TimeByMedian);
BENCHMARK_CAPTURE(Convert, Faces, MakeCrossingTiledCubes)->Arg(500)->Arg(5'000)->Arg(50'000)->Apply(TimeByMedian);

}  // namespace

BENCHMARK_MAIN();
