// Follows the cells of an operand. The number of faces per second must not decrease with the size.

#include <benchmark/benchmark.h>

#include <cmath>
#include <memory>

#include "QDPolyBodyServices/ZEOQDPolyOperBodyJournal.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "conversion/ZEOQDPolyBodyAdapter.h"
#include "support/Bodies.h"

using namespace support;

namespace {

// A body with its polyhedral cells.
struct Shown {
  // The number is rounded to a full grid on each of the six sides: for 500, sqrt(500 / 6.0) is
  // 9.13, which gives 9 divisions and 6 * 9 * 9 = 486 faces.
  Shown(ZEOGeoFactory& factory, std::int64_t nbFaces)
      : body(MakeBody(factory, MakeTiledCube(100, static_cast<int>(std::lround(std::sqrt(nbFaces / 6.0))), 1))) {
    const std::unique_ptr<ZEOQDPolyBodyAdapter> adapter(ZEOCreateQDPolyBodyAdapter(body, nullptr));
    // Run has to come before the map is read. The adapter is gone after the constructor, so the
    // polyhedral body is kept in a member beside the map, which only has plain pointers.
    adapter->Run(polyBody.Out(), 0);
    adapter->GetMapOfQDCellToPolyCell(polyCells, -1);
    body->GetCells(cells);
    body->GetCells(faces, 2);
  }
  // The cast is unchecked and the pointer isn't tested, so pass only cells of this body.
  ZEOPolyCell& operator[](const ZEOCell* cell) const { return *static_cast<ZEOPolyCell*>(polyCells.Get(cell)); }

  ZEOBody* body;
  ZEORef<ZEOPolyBody> polyBody;
  ZEOMapOfPtrToPtr polyCells;
  // `faces` has the cells of dimension 2. Indices in these lists start at 1.
  ZEOListPtrZEOCell cells, faces;
};

// Follows the operand. `tell` reports what the algorithm has made of it, which then goes into the journal.
template <class Tell>
void Journalise(benchmark::State& state, const Shown& operand, const Shown& result, Tell tell) {
  ZEOUnicodeString traces;
  // The output keeps the address of a local string, so it has to be reset before this function
  // returns.
  ZEOKVXOutput::Redirect(&traces);
  for (auto _ : state) {
    // A new journal for each iteration, so that no iteration finds the entries of the one before.
    ZEOQDPolyOperBodyJournal journal(*operand.body, operand.polyBody.Get(), 1, 0);
    for (ZEOCell* cell : operand.cells) journal.AppendCellToFollow(*cell, &operand[cell], 1);
    tell(journal);
    journal.SetImageBody(result.body);
    const ZEORef<ZEOKVXJournalList> items(new ZEOKVXJournalList(nullptr));
    ZEOMapOfPtrToPtr created;
    // This fills the map that UpdateJournal takes next, so the order matters.
    journal.UpdateCreatedMap(created, 0);
    journal.UpdateJournal(*items, created, 1, 0, journal.FindFreeBordersOfResult());
    // The map holds its lists as plain pointers. They are deleted here, or each iteration would
    // leak them. This is part of the measured time.
    for (ZEOMapOfPtrToPtr::Iterator it(created); !it.End(); ++it) {
      delete static_cast<ZEOListPtrZEOGeometry*>(it.GetData());
    }
  }
  ZEOKVXOutput::Redirect(nullptr);
  // Counts the requested faces, not the rounded number. In SplitFace these are the faces of the
  // result, in MergeFaces those of the operand.
  state.SetItemsProcessed(state.iterations() * state.range(0));
}

void CopyCells(benchmark::State& state) {
  const Factory factory;
  const Shown operand(factory, state.range(0)), result(factory, state.range(0));
  Journalise(state, operand, result, [&](ZEOQDPolyOperBodyJournal& journal) {
    // Both bodies are made in the same way from the same number, so cells with the same index are
    // taken as counterparts.
    for (int i = 1; i <= operand.cells.Size(); ++i) {
      ZEOPolyCell& image = result[result.cells[i]];
      journal.AppendImagePolyCell(image, operand[operand.cells[i]], 1, 0, 0, 0);
      journal.SetImageCell(*result.cells[i], image);
    }
  });
}

void SplitFace(benchmark::State& state) {
  const Factory factory;
  // 6 gives one division, thus a plain cube. Nothing is really split: all faces of the result are
  // declared images of the operand's first face.
  const Shown operand(factory, 6), result(factory, state.range(0));
  Journalise(state, operand, result, [&](ZEOQDPolyOperBodyJournal& journal) {
    for (ZEOCell* face : result.faces) {
      journal.AppendImagePolyCell(result[face], operand[operand.faces[1]], 0, 0, 0, 0);
      journal.SetImageCell(*face, result[face]);
    }
  });
}

void MergeFaces(benchmark::State& state) {
  const Factory factory;
  const Shown operand(factory, state.range(0)), result(factory, 6);
  Journalise(state, operand, result, [&](ZEOQDPolyOperBodyJournal& journal) {
    // The reverse of SplitFace: all faces of the operand get the same image, so its cell is set
    // just once, after the loop.
    ZEOPolyCell& image = result[result.faces[1]];
    for (ZEOCell* face : operand.faces) journal.AppendImagePolyCell(image, operand[face], 0, 1, 1, 0);
    journal.SetImageCell(*result.faces[1], image);
  });
}

}  // namespace

BENCHMARK(CopyCells)->Arg(500)->Arg(5'000)->Arg(50'000)->Unit(benchmark::kMillisecond);
BENCHMARK(SplitFace)->Arg(500)->Arg(5'000)->Arg(50'000)->Unit(benchmark::kMillisecond);
BENCHMARK(MergeFaces)->Arg(500)->Arg(5'000)->Arg(50'000)->Unit(benchmark::kMillisecond);

BENCHMARK_MAIN();
