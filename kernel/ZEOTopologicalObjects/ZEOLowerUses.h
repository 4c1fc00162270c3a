#pragma once

#include "ZEOQDModelInterfaces/ZEOTopology.h"

// Calls visit(lower, side) for all cells that a cell uses one dimension down, in order. The side is 1 or -1 as an edge
// starts or ends there, or as the loop or shell has it; 0 for what lies inside the cell.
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

// The same for all cells of a domain: visit(lower, side, cell), the side times the cell's orientation in the domain.
template <class Visit>
void ZEOForEachLowerUse(const ZEODomain& domain, Visit&& visit) {
  for (const auto& [cell, orientation] : domain.GetOrientedCells()) {
    ZEOForEachLowerUse(*cell, [&](ZEOCell& lower, int side) { visit(lower, side * orientation, *cell); });
  }
}
