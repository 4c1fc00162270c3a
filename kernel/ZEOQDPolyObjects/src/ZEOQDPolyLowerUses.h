#pragma once

#include "ZEOQDModelInterfaces/ZEOTopology.h"

// Calls visit(lower, side, upper) for all that the cells of the domain use one dimension down. The side is that on the
// cell times the cell's orientation in the domain; 0 for what lies inside the cell.
template <class Visit>
void ZEOQDPolyForEachLowerUse(const ZEODomain& domain, Visit&& visit) {
  constexpr short insideTheCell = 2;
  for (int rank = 1; rank <= domain.GetNbCells(); ++rank) {
    short orientation = 0;
    ZEOCell* cell = domain.GetCell(rank, &orientation);
    if (const ZEOEdge* edge = ZEOKVXCast<ZEOEdge>(cell)) {
      ZEOVertex* ends[] = {edge->GetStartVertex(), edge->GetEndVertex()};
      if (ends[0]) visit(ends[0], orientation, cell);
      if (ends[1]) visit(ends[1], -orientation, cell);
    }
    for (int k = 1; k <= cell->GetNbDomains(); ++k) {
      short location = 0;
      const ZEODomain* bound = cell->GetDomain(k, &location);
      if (bound->GetDimension() != cell->GetDimension() - 1) continue;
      for (int lowerRank = 1; lowerRank <= bound->GetNbCells(); ++lowerRank) {
        short side = 0;
        ZEOCell* lower = bound->GetCell(lowerRank, &side);
        visit(lower, location == insideTheCell ? 0 : side * orientation, cell);
      }
    }
  }
}
