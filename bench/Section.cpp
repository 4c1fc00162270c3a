// Cuts a ball by parallel planes, each with its own journal. Column "xCGAL" says how many times as fast this is as
// CGAL's slicer. Both reuse a search structure: ours has boxes of triangles, CGAL has a tree.

#include <memory>
#include <stdexcept>

#include "QDPolyBodyServices/ZEOQDPolyBasicToolKit.h"
#include "WQ2CLAMP/ZEOError.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "common/Timing.h"
#include "common/Yardstick.h"
#include "public/ZEOQDPolyBodyIntersectTopOper.h"

using namespace bench;
using namespace support;

namespace {

void CutBall(benchmark::State& state) {
  constexpr double Radius = 10;
  const int nbPlanes = static_cast<int>(state.range(1));
  std::vector<double> heights;
  // Spreads the planes evenly between the poles, without touching them: a single plane is at
  // 0.0123, and 100 planes go from about -9.79 to 9.81. So each plane has a section, and a missing
  // one is an error.
  for (int i = 1; i <= nbPlanes; ++i) heights.push_back(Radius * (2.0 * i / (nbPlanes + 1) - 1) + 0.0123);
  const Triangles ball = MakeSphere(Radius, static_cast<int>(state.range(0)));

  const Factory factory;
  // The check of the ball runs here, outside the measured time.
  ZEOBody* body = MakeOperand(factory, ball, CheckedBefore);
  const ZEOQDPolyBasicToolKit kit(*ZEOGeoPolyFactory::GetPolyFactory(factory.Get()), nullptr);
  // The planes are also made in advance and used again for each sample, so that only the operators
  // are timed.
  ZEOListPtrZEOBody planes;
  for (const double height : heights) {
    ZEOBody* plane = nullptr;
    kit.BuildPlanarBody(*factory->CreatePlane(ZEOMathPlane({0, 0, height}, ZEOMathK)), plane);
    planes.Append(plane);
  }
  // One sample is a pass over all planes, including the creation of operators and journals. Divide
  // by the number of planes for the time of one cut.
  const double time = ReportMedian(state, [&] {
    return Measure([&] {
      for (ZEOBody* plane : planes) {
        const ZEORef<ZEOKVXJournalList> journal(new ZEOKVXJournalList(nullptr));
        ZEOTopData topData(nullptr, journal.Get());
        const std::unique_ptr<ZEOQDPolyBodyIntersectTopOper> oper(
            ZEOCreatePolyBodyIntersectTopOper(factory.Get(), &topData, body, plane));
        ZEOBody* lines = nullptr;
        ZEORef<ZEOError> error;
        oper->RunAndGetResult(lines, error.Out());
        if (!lines) throw std::runtime_error("no section");
      }
    });
  });
  // CGAL gets the same mesh and all the same heights, so both times are for the whole set.
  state.counters["xCGAL"] = GetCgalSectionTime(ball, heights) / time;
}
// Four rows: each ball is cut by 1 plane and by 100, which shows how much of the time is spent
// once per ball.
BENCHMARK(CutBall)
    ->ArgsProduct({{100'000, 1'000'000}, {1, 100}})
    ->ArgNames({"triangles", "planes"})
    ->Apply(TimeByMedian);

}  // namespace

BENCHMARK_MAIN();
