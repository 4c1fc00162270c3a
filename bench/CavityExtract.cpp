// Extracts the cavities between a thousand parts that touch each other.

#include <stdexcept>

#include "WQ2CLAMP/ZEOError.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyHealingWithOverlay.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "common/Booleans.h"
#include "common/Timing.h"
#include "public/ZEOQDPolyCavityExtractTopOper.h"

using namespace bench;
using namespace support;

namespace {

// A wall has Size * Size = 100 parts, so ten walls make the thousand.
constexpr int Size = 10;        // number of parts along each side of a wall
// The parts are 1 thick, which leaves a gap of 1 between neighboring walls.
constexpr double Distance = 2;  // distance between walls

// Makes walls of unit cubes with 54 faces each, in a closed box.
ZEOListPtrZEOBody MakeAssembly(const Factory& factory, int nbWalls) {
  // The inner box is inverted to make the outer one hollow, with sides 1 thick. For 10 walls, the
  // hollow is 20 long and the list has 1001 bodies.
  const double length = Distance * nbWalls;
  const ZEOMathPoint low(0, 0, 0), high(Size, length, Size);
  ZEOListPtrZEOBody bodies;
  bodies.Append(MakeOperand(
      factory, MakeBox({-1, -1, -1}, {Size + 1.0, length + 1, Size + 1.0}).Append(MakeBox(low, high).Invert()),
      CheckedBefore));
  for (int wall = 0; wall < nbWalls; ++wall) {
    for (int part = 0; part < Size * Size; ++part) {
      // The remainder gives the column and the quotient the row: part 37 is centered at x = 7.5
      // and z = 3.5. The halves make the cubes fill the hollow from 0 to 10 in both directions, so
      // that no gap connects the two sides of a wall.
      const double x = part % Size + 0.5, z = part / Size + 0.5;
      bodies.Append(MakeOperand(factory, MakeTiledCube(1, 3, 1).Move(x, Distance * wall + 1, z), CheckedBefore));
    }
  }
  return bodies;
}

// Every call builds a new assembly outside the measured part, so no run finds the results of an
// earlier one in its factory.
double TimeExtraction(int nbWalls) {
  const Factory factory;
  const ZEOListPtrZEOBody bodies = MakeAssembly(factory, nbWalls);
  ZEORef journal(new ZEOKVXJournalList(nullptr));
  ZEOTopData topData(nullptr, journal.Get());
  return Measure([&] {
    const std::unique_ptr<ZEOQDPolyCavityExtractTopOper> oper(
        ZEOCreatePolyCavityExtractTopOper(factory.Get(), &topData, bodies));
    ZEOBody* result = nullptr;
    ZEORef<ZEOError> error;
    if (oper->RunAndGetResult(result, error.Out()) != S_OK) throw std::runtime_error("No cavity.");
    // Walls lie from 0.5 to 1.5, from 2.5 to 3.5 and so on, with space before the first and after
    // the last. Ten walls thus separate 11 cavities.
    if (result->GetCells(3).Size() != nbWalls + 1) throw std::runtime_error("Wrong number of cavities.");
  });
}

// Gathers the domains of all parts in one body, because the healing takes a single operand.
// Merging and conversion happen before the clock starts.
double TimeHealing(int nbWalls) {
  const Factory factory;
  ZEOBody* assembly = factory->CreateBody();
  for (ZEOBody* body : MakeAssembly(factory, nbWalls)) {
    for (ZEODomain* domain : body->GetDomains()) assembly->AddDomain(*domain);
  }
  const ZEORef<ZEOPolyBody> operand = Adapt(*assembly);
  ZEOPolyBodyHealingWithOverlayOptions options;
  options.SetVolumePartition(1);
  // Far below 1/3, the width of a tile.
  options.SetOverlayTolerance(0.01);
  options.SetKeepDividing(2, true);
  options.SetKeepExternal(2, true);
  return Measure([&] {
    ZEOPolyBodyHealingWithOverlay healing(options);
    ZEORef<ZEOPolyBody> result;
    // Negative values mean failure. If the run fails, the result isn't asked for.
    if (healing.Run(operand.Get(), nullptr) < 0 || healing.GetResult(result.Out(), nullptr) < 0) {
      throw std::runtime_error("No healing.");
    }
  });
}

// Column "ofHealing" is the time divided by that of the kernel's healing with overlay alone, and has to stay below 2.5.
void ExtractCavities(benchmark::State& state) {
  // Both medians use the same number of walls, but each run has its own assembly.
  const int nbWalls = static_cast<int>(state.range(0));
  const double time = ReportMedian(state, [&] { return TimeExtraction(nbWalls); });
  state.counters["ofHealing"] = time / GetMedian([&] { return TimeHealing(nbWalls); });
}
BENCHMARK(ExtractCavities)->ArgName("walls")->Arg(1)->Arg(10)->Apply(TimeByMedian);

}  // namespace

BENCHMARK_MAIN();
