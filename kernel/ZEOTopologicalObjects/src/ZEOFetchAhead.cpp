#include "ZEOTopologicalObjects/ZEOFetchAhead.h"

#include <algorithm>
#include <array>

#include "ZEOGeometricObjects/ZEOGeoPolyCurve.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

namespace {

constexpr int CellsAtOnce = 64;
// Number of uses to prefetch per border. In longer borders, the hardware prefetches by itself.
constexpr int UsesOfABorder = 8;
constexpr std::size_t CacheLine = 64;

// Prefetches the memory of an object. Too large a size does no harm.
template <class T>
void Fetch(const T* object, std::size_t size = sizeof(T)) {
  if (!object) return;
  const char* const bytes = reinterpret_cast<const char*>(object);
  for (std::size_t offset = 0; offset < size; offset += CacheLine) __builtin_prefetch(bytes + offset);
  __builtin_prefetch(bytes + size - 1);
  asm volatile("");  // keeps the compiler from removing the loops that call this
}

int CountUsesToFetch(const ZEODomain* border) { return border ? std::min(border->GetNbCells(), UsesOfABorder) : 0; }

const ZEOIPolyCurve* GetLine(const ZEOCellUse& use) {
  const auto* curve = ZEOKVXCast<ZEOGeoPolyCurve>(use.geometryOnFace.Get());
  return curve ? curve->GetPolyCurve() : nullptr;
}

}  // namespace

// Prefetches level by level: what one loop requests has arrived when the next one reads it.
void ZEOFetchAhead(const ZEOListPtrZEOCell& cells, int rank, ZEOFetched fetched) {
  if (rank % CellsAtOnce != 1 || cells.Size() - rank + 1 < CellsAtOnce) return;
  for (int k = 0; k < CellsAtOnce; ++k) Fetch(cells[rank + k]);
  std::array<const ZEODomain*, CellsAtOnce> borders{};
  for (int k = 0; k < CellsAtOnce; ++k) {
    if (cells[rank + k]) borders[k] = cells[rank + k]->GetDomain(1);
    Fetch(borders[k]);
  }
  const auto forEachUse = [&borders](auto visit) {
    for (const ZEODomain* border : borders) {
      for (int i = 1; i <= CountUsesToFetch(border); ++i) visit(border->GetUse(i));
    }
  };
  forEachUse([](const ZEOCellUse& use) { Fetch(&use); });
  if (fetched == ZEOFetched::Borders) return;
  forEachUse([](const ZEOCellUse& use) { Fetch(use.cell.Get(), sizeof(ZEOEdge)); });
  if (fetched == ZEOFetched::BordersAndTheirCells) return;
  forEachUse([](const ZEOCellUse& use) { Fetch(use.geometryOnFace.Get(), sizeof(ZEOGeoPolyCurveOnSurface)); });
  forEachUse([](const ZEOCellUse& use) { Fetch(GetLine(use), sizeof(ZEOPolySurfaceVertexLine)); });
  // Finding the position of a line's first point goes through its mesh, which loads that, too.
  forEachUse([](const ZEOCellUse& use) {
    ZEOMathPoint start;
    if (use.rank == 1 && GetLine(use)) GetLine(use)->GetVertexPosition(1, start);
  });
}
