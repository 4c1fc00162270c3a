// Divides volumes by many planes at once. All times are those of the whole operator, including the journal and the
// source of each piece.

#include <cmath>
#include <memory>
#include <numbers>
#include <stdexcept>

#include "WQ2CLAMP/ZEOError.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "common/Timing.h"
#include "common/Yardstick.h"
#include "public/ZEOQDPolyPartitioningTopOper.h"
#include "public/ZEOQDPolySplitVolumeTopOper.h"

using namespace bench;
using namespace support;

namespace {

constexpr double Size = 100;

// Makes a square much larger than the plate or cube, almost perpendicular to the axis.
Triangles MakePlane(int axis, double position) {
  Triangles plane = MakeSquare(4 * Size).Move(-2 * Size, -2 * Size, 0).Turn(ZEOMathVector(1, 2, 0), 0.001);
  if (axis != 2) plane.Turn(axis == 0 ? ZEOMathVector(0, 1, 0) : ZEOMathVector(1, 0, 0), std::numbers::pi / 2);
  return plane.Move(axis == 0 ? position : 0, axis == 1 ? position : 0, axis == 2 ? position : 0);
}
// Makes evenly spaced planes.
std::vector<Triangles> MakePlanes(int axis, int count) {
  std::vector<Triangles> planes;
  for (int i = 1; i <= count; ++i) planes.push_back(MakePlane(axis, Size * (i / (count + 1.0) - 0.5)));
  return planes;
}

// Makes a plate with this number of squares along each edge. Each square is a face.
Triangles MakePlate(int nbSquares) {
  Triangles plate = MakeTiledCube(Size, nbSquares, 1);
  for (ZEOMathPoint& point : plate.points) point = {point.GetX(), point.GetY(), point.GetZ() / 20};
  return plate;
}

ZEOBody* RunWithJournal(const std::function<ZEOQDPolyTopOperator*(ZEOTopData*)>& create) {
  const ZEORef<ZEOKVXJournalList> journal(new ZEOKVXJournalList(nullptr));
  ZEOTopData topData(nullptr, journal.Get());
  const std::unique_ptr<ZEOQDPolyTopOperator> oper(create(&topData));
  ZEOBody* result = nullptr;
  ZEORef<ZEOError> error;
  oper->RunAndGetResult(result, error.Out());
  if (!result) throw std::runtime_error("the operator has no result");
  return result;
}

// Each plane cuts all volumes, or with `ownPlanes` only the volume with its number.
double TimeDivision(const Triangles& mesh, const std::vector<Triangles>& planes, int nbVolumes,
                    bool ownPlanes = false) {
  const Factory factory;
  ZEOBody* body = MakeOperand(factory, mesh, CheckedBefore);
  ZEOListPtrZEOBody cutters;
  for (const Triangles& plane : planes) cutters.Append(MakeBody(factory, plane, Kind::Skin));
  ZEOBody* result = nullptr;
  const double time = Measure([&] {
    result = RunWithJournal([&](ZEOTopData* topData) {
      auto* oper =
          ZEOCreatePolyPartitioningTopOper(factory.Get(), topData, body, ownPlanes ? ZEOListPtrZEOBody() : cutters);
      oper->EnableResultCellsFiliationInfoRequest();
      const ZEOListPtrZEOCell volumes = body->GetCells(3);
      for (int i = 1; ownPlanes && i <= volumes.Size(); ++i) oper->AddCellToDivide(volumes[i], {cutters[i]});
      return oper;
    });
  });
  if (result->GetCells(3).Size() != nbVolumes) throw std::runtime_error("another number of volumes");
  return time;
}

double TimeSplits(const Triangles& mesh, const std::vector<Triangles>& planes) {
  const Factory factory;
  ZEOBody* body = MakeOperand(factory, mesh, CheckedBefore);
  double time = 0;
  for (const Triangles& plane : planes) {
    ZEOBody* cutter = MakeBody(factory, plane, Kind::Skin);
    time += Measure([&] {
      body = RunWithJournal([&](ZEOTopData* topData) {
        auto* oper = ZEOCreatePolySplitVolumeTopOper(factory.Get(), topData, body, cutter, ZEOSplitBothSides);
        oper->DisableSimplifMode();
        return oper;
      });
    });
  }
  return time;
}

// Cuts a plate by 100 planes. Column "xCGAL" says how many times as fast this is as CGAL's clip, and "xSplits" compares
// it with the splits of this library, both plane by plane. They have to be above 1.5 and above 10.
void CutPlate(benchmark::State& state) {
  const Triangles plate = MakePlate(static_cast<int>(state.range(0)));
  const std::vector<Triangles> planes = MakePlanes(0, 100);
  const double time = ReportMedian(state, [&] { return TimeDivision(plate, planes, 101); });
  state.counters["xCGAL"] = GetCgalClipTime(plate, planes) / time;
  state.counters["xSplits"] = GetMedian([&] { return TimeSplits(plate, planes); }) / time;
}
BENCHMARK(CutPlate)->ArgName("squares")->Arg(20)->Apply(TimeByMedian);

// Cuts a plate with many faces by one plane. Column "xCGAL" says how many times as fast this is as CGAL's clip.
void SplitPlate(benchmark::State& state) {
  const Triangles plate = MakePlate(static_cast<int>(state.range(0)));
  const std::vector<Triangles> planes = MakePlanes(0, 1);
  const double time = ReportMedian(state, [&] { return TimeSplits(plate, planes); });
  state.counters["faces"] = static_cast<double>(plate.corners.size()) / 2;
  state.counters["xCGAL"] = GetCgalClipTime(plate, planes) / time;
}
BENCHMARK(SplitPlate)->ArgName("squares")->Arg(20)->Arg(60)->Arg(200)->Apply(TimeByMedian);

// Cuts a cube by a number of planes perpendicular to each axis. The time per volume must not increase.
void CutCube(benchmark::State& state) {
  const int nbPlanes = static_cast<int>(state.range(0)), nbVolumes = static_cast<int>(std::pow(nbPlanes + 1, 3));
  std::vector<Triangles> planes;
  for (const int axis : {0, 1, 2}) {
    for (const Triangles& plane : MakePlanes(axis, nbPlanes)) planes.push_back(plane);
  }
  const double time = ReportMedian(state, [&] { return TimeDivision(MakeCube(Size), planes, nbVolumes); });
  state.counters["volumes"] = nbVolumes;
  state.counters["us_a_volume"] = 1e6 * time / nbVolumes;
}
BENCHMARK(CutCube)->ArgName("planes")->Arg(5)->Arg(12)->Arg(26)->Apply(TimeByMedian);

// Cuts boxes in a row, each by its own plane, which passes through all of them. The time per box must not increase.
void CutBoxes(benchmark::State& state) {
  const int count = static_cast<int>(state.range(0));
  const double side = Size / count / 2;
  Triangles boxes;
  std::vector<Triangles> planes;
  for (int i = 0; i < count; ++i) {
    boxes.Append(MakeBox({2 * i * side, 0, 0}, {(2 * i + 1) * side, side, side}));
    Triangles& plane = planes.emplace_back(MakeSquare(4 * Size).Move(-2 * Size, -2 * Size, side / 2));
    plane.Turn(ZEOMathVector(1, 0, 0), 1e-3 * i / count);
  }
  const double time = ReportMedian(state, [&] { return TimeDivision(boxes, planes, 2 * count, true); });
  state.counters["us_a_box"] = 1e6 * time / count;
}
BENCHMARK(CutBoxes)->ArgName("boxes")->Arg(100)->Arg(1000)->Apply(TimeByMedian);

}  // namespace

BENCHMARK_MAIN();
