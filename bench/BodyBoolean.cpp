// What the Boolean of bodies costs beside the polyhedral one in it: column "times" stays below 2.

#include <benchmark/benchmark.h>

#include <chrono>
#include <memory>

#include "WQ2CLAMP/ZEOError.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyBoolean.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyNaryObserver.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTopoTools.h"
#include "public/ZEOQDPolyBodyBooleanTopOper.h"
#include "support/Bodies.h"

using namespace support;

namespace {

template <class F>
double Measure(F run) {
  const auto start = std::chrono::steady_clock::now();
  run();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

double RunPolyhedralBoolean(const Triangles& first, const Triangles& second) {
  const ZEORef<ZEOPolyBody> bodies[] = {MakePolyBody(first), MakePolyBody(second)};
  ZEORef<ZEOPolyBody> result;
  ZEOPolyBodyNaryObserver observer;
  return Measure([&] {
    ZEOPolyBodyBoolean boolean(0.001);
    for (const auto& body : bodies) boolean.AddOperand(body.Get());
    boolean.Run(1, result.Out(), &observer);
  });
}

double RunOperator(const Triangles& first, const Triangles& second) {
  const Factory factory;
  ZEOBody* bodies[] = {MakeBody(factory, first), MakeBody(factory, second)};
  for (ZEOBody* body : bodies) ZEOQDPolyTopoTools::SetBodyGeoLabel(*body, 1);  // A host checks what it reads.
  const ZEORef<ZEOKVXJournalList> journal(new ZEOKVXJournalList(nullptr));
  ZEOTopData topData(nullptr, journal.Get());
  ZEOBody* result = nullptr;
  ZEORef<ZEOError> error;
  const double time = Measure([&] {
    const std::unique_ptr<ZEOQDPolyTopOperator> oper(
        ZEOCreatePolyBooleanTopOper(factory.Get(), &topData, ZEOBoolUnion, bodies[0], bodies[1]));
    oper->RunAndGetResult(result, error.Out());
  });
  return result ? time : 0.0;
}

// Two spheres of so many triangles each, which cross.
void UniteSpheres(benchmark::State& state) {
  const Triangles first = MakeSphere(100, static_cast<int>(state.range(0)));
  const Triangles second = Triangles(first).Move(50.3, 20.1, 10.7);
  double polyhedral = 0.0, whole = 0.0;
  for (auto _ : state) {
    polyhedral += RunPolyhedralBoolean(first, second);
    const double time = RunOperator(first, second);
    if (time == 0.0) state.SkipWithError("no result");
    whole += time;
    state.SetIterationTime(time);
  }
  state.counters["times"] = whole / polyhedral;
}

BENCHMARK(UniteSpheres)->RangeMultiplier(10)->Range(10'000, 1'000'000)->UseManualTime()->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
