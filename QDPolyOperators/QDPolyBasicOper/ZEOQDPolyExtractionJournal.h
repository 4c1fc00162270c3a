#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOColl.h"

class ZEOKVXJournalList;

// What operators that take faces or edges out of a body report, beside the cells themselves: the edges and vertices
// where these end.

// One that bounds the listed cells.
struct ZEOQDPolyBoundingCell {
  ZEOCell* cell;
  int nbUses;        // By the listed cells.
  ZEOCell* bounded;  // The last one of these.
};
std::vector<ZEOQDPolyBoundingCell> ZEOQDPolyGetBoundingCells(const ZEOListPtrZEOCell& cells);

// The cells it bounds in the body, as sources of a journal item.
ZEOListPtrZEOGeometry ZEOQDPolyGetBoundedCells(const ZEOCell& cell, const ZEOBody& body);

// The cells were removed from the body `before`, of which `after` is left.
void ZEOQDPolyReportRemovedCells(ZEOKVXJournalList& journal, const ZEOListPtrZEOCell& cells, const ZEOBody& before,
                                 const ZEOBody& after);
