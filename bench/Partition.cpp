/*
 * Times how an operator finds the volumes between given triangles. Functions make meshes whose
 * number of spheres or boxes is the benchmark's argument, and `Partition` turns such a mesh into
 * one skin body before the timing starts. Each iteration then runs a new operator on that same
 * body. The number of volumes is reported beside the time, so that a faster run with a different
 * result is noticed.
 */
#include <benchmark/benchmark.h>

#include <cmath>
#include <functional>
#include <memory>

#include "WQ2CLAMP/ZEOError.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOQDModelInterfaces/ZEOTopData.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "public/ZEOQDPoly3DPartitionTopOper.h"
#include "support/Bodies.h"

// Makes volumes from many skins. Ten times as many skins may take at most 14 times as long.

namespace {

using support::Triangles;

// Joins the meshes with the numbers from `first` up to but excluding `end`. Recursive by halves, because appending
// reads the whole existing mesh.
Triangles Gather(int first, int end, const std::function<Triangles(int)>& make) {
  // A range of one number ends the recursion: for 4 and 5, the middle is 4. An empty range would
  // also call `make(first)`, so `count` has to be at least 1. For 10000 meshes, the depth is about
  // 14, and a triangle is copied about once per level instead of thousands of times.
  const int middle = (first + end) / 2;
  return middle == first ? make(first) : Gather(first, middle, make).Append(Gather(middle, end, make));
}

// Makes spheres side by side.
Triangles MakeHeap(int count) {
  const int side = static_cast<int>(std::ceil(std::cbrt(count)));
  // The radius of 0.4 leaves gaps of 0.2 between neighbours, whose centres are 1 apart.
  const Triangles sphere = support::MakeSphere(0.4, 8, 8);
  // The number is split into digits with base `side`: for 1000 spheres, `side` is 10, and sphere
  // 123 moves to (3, 2, 1).
  return Gather(0, count, [&](int k) { return Triangles(sphere).Move(k % side, k / side % side, k / (side * side)); });
}
// Makes the same spheres as voids of a sphere with as many triangles.
Triangles MakeSponge(int count) {
  // For 1000 spheres, the radius is 11 around (5.5, 5.5, 5.5). The farthest small sphere, at the
  // origin, reaches 9.53 + 0.4 = 9.93 from there and thus stays inside.
  const double side = std::cbrt(count) + 1;
  return MakeHeap(count).Append(support::MakeSphere(side, 100 * count).Move(side / 2, side / 2, side / 2));
}
// Makes nested spheres.
Triangles MakeOnion(int count) {
  // Starts at 1, because sphere 0 would have the radius 0.
  return Gather(1, count + 1, [](int k) { return support::MakeSphere(0.1 * k, 8, 8); });
}
// Makes boxes with common walls.
Triangles MakeComb(int count) {
  const int side = static_cast<int>(std::round(std::cbrt(count)));
  // Follows the order in which the loops below add the points, with k as the fastest: for a side
  // of 10, (1, 2, 3) is point (1 * 11 + 2) * 11 + 3 = 146. The mesh has to be empty before.
  const auto getPoint = [&](int i, int j, int k) { return (i * (side + 1) + j) * (side + 1) + k; };
  Triangles comb;
  for (int i = 0; i <= side; ++i) {
    for (int j = 0; j <= side; ++j) {
      for (int k = 0; k <= side; ++k) comb.AddPoint(ZEOMathPoint(i, j, k));
    }
  }
  // Each wall is a group of its own and is added once, also between two boxes. For a side of 10,
  // these are 3 * 11 * 10 * 10 = 3300 walls.
  int group = 0;
  for (int i = 0; i <= side; ++i) {
    for (int j = 0; j < side; ++j) {
      for (int k = 0; k < side; ++k) {
        // The three walls lie in the planes x = i, y = i and z = i. There is one more plane than
        // boxes in each direction, so i includes `side`.
        comb.AddQuad(getPoint(i, j, k), getPoint(i, j + 1, k), getPoint(i, j + 1, k + 1), getPoint(i, j, k + 1),
                     ++group);
        comb.AddQuad(getPoint(j, i, k), getPoint(j, i, k + 1), getPoint(j + 1, i, k + 1), getPoint(j + 1, i, k),
                     ++group);
        comb.AddQuad(getPoint(j, k, i), getPoint(j + 1, k, i), getPoint(j + 1, k + 1, i), getPoint(j, k + 1, i),
                     ++group);
      }
    }
  }
  return comb;
}

void Partition(benchmark::State& state, Triangles (*make)(int), int mode) {
  const support::Factory factory;
  ZEOBody* skins = support::MakeBody(factory, make(static_cast<int>(state.range(0))), support::Kind::Skin);
  int nbVolumes = 0;
  for (auto _ : state) {
    ZEOTopData topData;
    const std::unique_ptr<ZEOQDPoly3DPartitionTopOper> oper(
        ZEOCreatePoly3DPartitionTopOper(factory.Get(), &topData, skins));
    oper->SetVolumeFilterMode(mode);
    ZEOBody* result = nullptr;
    ZEORef<ZEOError> error;
    if (oper->RunAndGetResult(result, error.Out()) != S_OK) state.SkipWithError("no result");
    // Counting the volumes and removing the result aren't measured. Without the removal, the
    // factory would collect a body per iteration.
    state.PauseTiming();
    if (result) {
      const ZEOListPtrZEOCell volumes = result->GetCells(3);
      nbVolumes = volumes.Size();
      factory->Remove(result);
    }
    state.ResumeTiming();
  }
  state.counters["volumes"] = nbVolumes;
}

BENCHMARK_CAPTURE(Partition, heap, MakeHeap, 1)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Partition, sponge, MakeSponge, 1)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Partition, spongeAll, MakeSponge, 0)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Partition, onion, MakeOnion, 1)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Partition, onionAll, MakeOnion, 0)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);
// 9261 is 21 cubed. 10000 would be rounded to 22 boxes per side, which makes 10648.
BENCHMARK_CAPTURE(Partition, comb, MakeComb, 0)->Arg(1000)->Arg(9261)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
