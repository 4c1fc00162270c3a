#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOColl.h"

class ZEOKVXJournalList;

// What operators that take cells out of a body have in common.

// One for each cell, as the body uses it; 1 for a cell between two others.
ZEORawCollint ZEOQDPolyGetOrientationsInBody(const ZEOListPtrZEOCell& cells, const ZEOBody& body);

// Beside the cells themselves, journals tell of the edges or vertices where these end.

// One that bounds listed cells.
struct ZEOQDPolyBoundingCell {
  ZEOCell* cell;
  int nbUses;        // By the listed cells.
  ZEOCell* bounded;  // The last one of these.
};
std::vector<ZEOQDPolyBoundingCell> ZEOQDPolyGetBoundingCells(const ZEOListPtrZEOCell& cells);

// The cells that it bounds in the body, as sources of a journal item.
ZEOListPtrZEOGeometry ZEOQDPolyGetBoundedCells(const ZEOCell& cell, const ZEOBody& body);

// The cells were removed from the body `before`, of which `after` is left.
void ZEOQDPolyReportRemovedCells(ZEOKVXJournalList& journal, const ZEOListPtrZEOCell& cells, const ZEOBody& before,
                                 const ZEOBody& after);
