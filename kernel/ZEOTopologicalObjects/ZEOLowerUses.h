#pragma once

#include "ZEOQDModelInterfaces/ZEOTopology.h"

// Calls `visit(lower, side)` for all cells one dimension lower that a cell uses, in order. The side is 1 for the start
// and -1 for the end of an edge; otherwise it is the orientation in the loop or shell, or 0 for cells inside the cell.
template <class Visit>
void ZEOForEachLowerUse(const ZEOCell& cell, Visit&& visit) {
  if (const auto* edge = ZEOKVXCast<ZEOEdge>(&cell)) {
    if (ZEOVertex* start = edge->GetStartVertex()) visit(*start, 1);
    if (ZEOVertex* end = edge->GetEndVertex()) visit(*end, -1);
  }
  for (const auto& [domain, location] : cell.GetLocatedDomains()) {
    if (domain->GetDimension() != cell.GetDimension() - 1) continue;
    for (const auto& [lower, side] : domain->GetOrientedCells()) {
      visit(*lower, location == ZEOLocationInside ? 0 : side);
    }
  }
}

// Calls `visit(lower, side, cell)` for all lower cells of all cells of a domain. The side is multiplied by the
// orientation of the cell in the domain.
template <class Visit>
void ZEOForEachLowerUse(const ZEODomain& domain, Visit&& visit) {
  for (const auto& [cell, orientation] : domain.GetOrientedCells()) {
    ZEOForEachLowerUse(*cell, [&](ZEOCell& lower, int side) { visit(lower, side * orientation, *cell); });
  }
}
