// Unites faces in a plane, whose outlines have many points, into one face with its triangles and its journal. The union
// of the outlines in GEOS is the comparison: column "xGEOS" says how many times as fast ours is. Two more benchmarks
// run the intersection and the removal of bodies with several faces, without a comparison.

#include <cmath>
#include <memory>
#include <stdexcept>

#include "WQ2CLAMP/ZEOError.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathematics/ZEOMathConstants.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "common/Timing.h"
#include "common/Yardstick.h"
#include "public/ZEOQDPolyPlanarBooleanTopOper.h"

using namespace bench;
using namespace support;

namespace {

std::vector<ZEOMathPoint2D> MakeWavyOutline(int nbPoints, double x) {
  std::vector<ZEOMathPoint2D> outline;
  for (int i = 0; i < nbPoints; ++i) {
    const double angle = 2 * ZEOPI * i / nbPoints, radius = 10 + 0.5 * std::sin(40 * angle);
    outline.emplace_back(x + radius * std::cos(angle), radius * std::sin(angle));
  }
  return outline;
}

// All points have to be visible from the middle. The faces are sectors.
ZEOBody* MakeFaces(const Factory& factory, const std::vector<ZEOMathPoint2D>& outline, double x, int nbFaces = 1) {
  Triangles face;
  const int middle = face.AddPoint({x, 0, 0}), nbPoints = static_cast<int>(outline.size());
  for (const ZEOMathPoint2D& p : outline) face.AddPoint({p.GetX(), p.GetY(), 0});
  for (int i = 0; i < nbPoints; ++i) {
    face.AddTriangle(middle, 1 + i, 1 + (i + 1) % nbPoints, i * nbFaces / nbPoints);
  }
  return MakeBody(factory, face, Kind::Skin);
}

constexpr double Shift = 7.123;

double Combine(const Factory& factory, ZEODynBooleanType type, ZEOBody* first, ZEOBody* second) {
  const ZEORef<ZEOKVXJournalList> journal(new ZEOKVXJournalList(nullptr));
  ZEOTopData topData(nullptr, journal.Get());
  const std::unique_ptr<ZEOQDPolyPlanarBooleanTopOper> oper(
      ZEOCreatePolyPlanarBooleanTopOper(factory.Get(), &topData, first, second));
  oper->SetBooleanType(type);
  oper->EnableSimplificationMode();
  ZEOBody* result = nullptr;
  ZEORef<ZEOError> error;
  const double seconds = Measure([&] { oper->RunAndGetResult(result, error.Out()); });
  if (!result) throw std::runtime_error("no result");
  factory->Remove(result);
  return seconds;
}

void UniteOutlines(benchmark::State& state) {
  const int nbPoints = static_cast<int>(state.range(0));
  const Loops outlines = {MakeWavyOutline(nbPoints, 0), MakeWavyOutline(nbPoints, Shift)};
  const Factory factory;
  ZEOBody *first = MakeFaces(factory, outlines[0], 0), *second = MakeFaces(factory, outlines[1], Shift);
  const double time = ReportMedian(state, [&] { return Combine(factory, ZEOBoolUnion, first, second); });
  state.counters["xGEOS"] = GetGeosTime(outlines[0], outlines[1]) / time;
}
BENCHMARK(UniteOutlines)->ArgName("points")->Arg(1000)->Arg(10'000)->Arg(100'000)->Apply(TimeByMedian);

void CombineSectors(benchmark::State& state, ZEODynBooleanType type) {
  constexpr int NbPoints = 10'000;
  const int nbFaces = static_cast<int>(state.range(0));
  const Factory factory;
  ZEOBody* first = MakeFaces(factory, MakeWavyOutline(NbPoints, 0), 0, nbFaces);
  ZEOBody* second = MakeFaces(factory, MakeWavyOutline(NbPoints, Shift), Shift, nbFaces);
  ReportMedian(state, [&] { return Combine(factory, type, first, second); });
}
BENCHMARK_CAPTURE(CombineSectors, Removal, ZEOBoolRemoval)->ArgName("faces")->Arg(1)->Arg(40)->Apply(TimeByMedian);
BENCHMARK_CAPTURE(CombineSectors, Intersection, ZEOBoolIntersection)
    ->ArgName("faces")
    ->Arg(1)
    ->Arg(40)
    ->Apply(TimeByMedian);

}  // namespace

BENCHMARK_MAIN();
