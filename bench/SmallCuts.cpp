// Applies small tools to large bodies: the tool only meets a few of thousands of faces.

#include <memory>
#include <stdexcept>

#include "WQ2CLAMP/ZEOError.h"
#include "common/Timing.h"
#include "common/Yardstick.h"
#include "public/ZEOQDPolySplitVolumeTopOper.h"

using namespace bench;
using namespace support;

namespace {

constexpr int NbSquares = 100;  // squares along each edge of the cube, with two triangles each

Triangles MakeTool() { return MakeCube(3).Move(49.3, 49.4, 49.6); }

// Cuts a box off one corner, with the whole operator and its journal. With `isLater`, the cube was cut before.
double TimeCornerCut(int squaresInFace, ZEODynBooleanType type, bool isLater = false) {
  const Factory factory;
  ZEOBody* cube = MakeOperand(factory, MakeTiledCube(100, NbSquares, squaresInFace), CheckedBefore);
  ZEOBody* tool = MakeOperand(factory, MakeTool(), CheckedBefore);
  if (isLater) RunOperator(factory, type, cube, tool);
  return Measure([&] { RunOperator(factory, type, cube, tool); });
}

// Column "of6Faces" is the time divided by that for a cube with as many triangles in 6 faces, and has to stay below 10.
// "later" is the time of a second cut of the same cube, divided by that of the first one, and has to stay below 0.8.
// "xCGAL" says how many times as fast the removal is as CGAL's, which reads the whole cube.
void CutCorner(benchmark::State& state) {
  const auto type = static_cast<ZEODynBooleanType>(state.range(0));
  const double time = ReportMedian(state, [&] { return TimeCornerCut(1, type); });
  state.counters["of6Faces"] = time / GetMedian([&] { return TimeCornerCut(NbSquares, type); });
  state.counters["later"] = GetMedian([&] { return TimeCornerCut(1, type, true); }) / time;
  if (type == ZEOBoolRemoval)
    state.counters["xCGAL"] = GetCgalRemovalTime(MakeTiledCube(100, NbSquares, 1), {MakeTool()}) / time;
}
BENCHMARK(CutCorner)
    ->ArgName("type")
    ->Arg(ZEOBoolRemoval)
    ->Arg(ZEOBoolIntersection)
    ->Arg(ZEOBoolUnion)
    ->Apply(TimeByMedian);

// Splits a cube with as many faces by a sheet through its middle.
double TimeSplit(bool isSimplified) {
  const Factory factory;
  ZEOBody* cube = MakeOperand(factory, MakeTiledCube(100, NbSquares, 1), CheckedBefore);
  ZEOBody* sheet = MakeOperand(factory, MakeSquare(200).Move(-100, -100, 0.3), CheckedBefore, Kind::Skin);
  const std::unique_ptr<ZEOQDPolySplitVolumeTopOper> split(
      ZEOCreatePolySplitVolumeTopOper(factory.Get(), nullptr, cube, sheet, ZEOSplitBothSides));
  if (!isSimplified) split->DisableSimplifMode();
  return Measure([&] {
    ZEOBody* result = nullptr;
    ZEORef<ZEOError> error;
    split->RunAndGetResult(result, error.Out());
    if (!result) throw std::runtime_error("the split has no result");
  });
}

// Column "ofSimplified" is the time without simplification, divided by that with it, and has to stay below 1.2.
void Split(benchmark::State& state) {
  const double time = ReportMedian(state, [] { return TimeSplit(true); });
  state.counters["ofSimplified"] = GetMedian([] { return TimeSplit(false); }) / time;
}
BENCHMARK(Split)->Apply(TimeByMedian);

}  // namespace

BENCHMARK_MAIN();
