// Makes bodies from density fields: the whole operator, including its journal, on tetrahedra in a block through which a
// wavy surface runs.
//
// Column "xVTK" says how many times as fast it is as VTK, which clips the model and extracts the skin, without a
// journal or a check. Column "xUnion" is the time divided by that for the union of two crossing spheres of a million
// triangles on one thread. For a million tetrahedra it has to be at most 15, and the time per tetrahedron must not
// increase much with their number. The first row shows how much memory a process needs for a million tetrahedra and
// their model: less than 1 GB.

#include <sys/resource.h>
#include <sys/wait.h>
#include <tbb/global_control.h>
#include <unistd.h>

#include <cmath>
#include <cstdlib>
#include <stdexcept>

#include "QDPolyOperators/orm/Models.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOSysTS/ZEOUnicodeString.h"
#include "common/Booleans.h"
#include "common/Timing.h"
#include "common/Yardstick.h"
#include "public/ZEOPolyhedralORMIsoSurface.h"

using namespace bench;
using namespace support;

namespace {

double GetTimeOfUnion() {
  static const double time = [] {
    const tbb::global_control threads(tbb::global_control::max_allowed_parallelism, 1);
    const Operands spheres = MakeCrossingSpheres(1'000'000);
    return GetMedian([&] { return TimePolyUnion(spheres, CheckedBefore); });
  }();
  return time;
}

double Wavy(const ZEOMathPoint& p) {
  const auto wave = [](double a, double b) { return std::sin(1.9 * a) * std::cos(1.7 * b); };
  return 0.5 + 0.25 * (wave(p.GetX(), p.GetY()) + wave(p.GetY(), p.GetZ()) + wave(p.GetZ(), p.GetX()));
}

ZEORef<ZEOKVXOrmModel> MakeModel(int nbTetrahedra) {
  return MakeBlockModel(static_cast<int>(std::lround(std::cbrt(nbTetrahedra / 6.0))) + 1, Filling::Tetrahedra, Wavy);
}

double TimeIsoSurface(ZEOKVXOrmModel& model, bool partitions) {
  model.Transform(ZEOMathTransformation());  // discards what the last run has cached
  const Factory factory;
  const ZEORef<ZEOKVXJournalList> journal(new ZEOKVXJournalList(nullptr));
  ZEOTopData topData(nullptr, journal.Get());
  const std::unique_ptr<ZEOPolyhedralORMIsoSurface> oper(
      ZEOCreatePolyhedralORMIsoSurface(factory.Get(), &topData, &model));
  oper->SetIsoValue(0.5);
  oper->SetVolumePartitionMode(partitions);
  ZEOBody* body = nullptr;
  ZEORef<ZEOError> error;
  ZEOUnicodeString traces;
  ZEOKVXOutput::Redirect(&traces);
  const double time = Measure([&] { oper->RunAndGetResult(body, error.Out()); });
  ZEOKVXOutput::Redirect(nullptr);
  if (!body) throw std::runtime_error("no iso-surface");
  return time;
}

// Runs in a separate process, before this one has grown.
void TakePeakMemory(benchmark::State& state) {
  const pid_t child = fork();
  if (child == 0) {
    TimeIsoSurface(*MakeModel(1'000'000), true);
    std::_Exit(0);
  }
  rusage usage{};
  for (auto _ : state) wait4(child, nullptr, 0, &usage);
  state.counters["MB"] = static_cast<double>(usage.ru_maxrss) / 1024;
}
BENCHMARK(TakePeakMemory)->Iterations(1)->Unit(benchmark::kMillisecond);

void MakeIsoSurface(benchmark::State& state) {
  const ZEORef<ZEOKVXOrmModel> model = MakeModel(static_cast<int>(state.range(0)));
  const double time = ReportMedian(state, [&] { return TimeIsoSurface(*model, state.range(1) != 0); });
  state.counters["ns_an_element"] = 1e9 * time / model->GetNbElements();
  state.counters["xUnion"] = time / GetTimeOfUnion();
  state.counters["xVTK"] = GetVtkTime(*model, 0.5) / time;
}
BENCHMARK(MakeIsoSurface)
    ->ArgsProduct({{100'000, 1'000'000, 5'000'000}, {0, 1}})
    ->ArgNames({"tetrahedra", "partition"})
    ->Apply(TimeByMedian);

}  // namespace

BENCHMARK_MAIN();
