// Applies small tools to large bodies: the tool only meets a few of thousands of faces.

#include "common/Timing.h"
#include "common/Yardstick.h"

using namespace bench;
using namespace support;

namespace {

constexpr int NbSquares = 100;  // squares along each edge of the cube, with two triangles each

Triangles MakeTool() { return MakeCube(3).Move(49.3, 49.4, 49.6); }

// Cuts a box off one corner, with the whole operator and its journal.
double TimeCornerCut(int squaresInFace, ZEODynBooleanType type) {
  const Factory factory;
  ZEOBody* cube = MakeOperand(factory, MakeTiledCube(100, NbSquares, squaresInFace), CheckedBefore);
  ZEOBody* tool = MakeOperand(factory, MakeTool(), CheckedBefore);
  return Measure([&] { RunOperator(factory, type, cube, tool); });
}

// Column "of6Faces" is the time divided by that for a cube with as many triangles in 6 faces, and has to stay below 10.
// "xCGAL" says how many times as fast the removal is as CGAL's, which reads the whole cube.
void CutCorner(benchmark::State& state) {
  const auto type = static_cast<ZEODynBooleanType>(state.range(0));
  const double time = ReportMedian(state, [&] { return TimeCornerCut(1, type); });
  state.counters["of6Faces"] = time / GetMedian([&] { return TimeCornerCut(NbSquares, type); });
  if (type == ZEOBoolRemoval)
    state.counters["xCGAL"] = GetCgalRemovalTime(MakeTiledCube(100, NbSquares, 1), {MakeTool()}) / time;
}
BENCHMARK(CutCorner)
    ->ArgName("type")
    ->Arg(ZEOBoolRemoval)
    ->Arg(ZEOBoolIntersection)
    ->Arg(ZEOBoolUnion)
    ->Apply(TimeByMedian);

}  // namespace

BENCHMARK_MAIN();
