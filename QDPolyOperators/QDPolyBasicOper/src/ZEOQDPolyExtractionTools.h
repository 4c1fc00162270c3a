#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOColl.h"

class ZEOKVXJournalList;

// What operators that take cells out of a body have in common.

// The orientation with which the body uses each cell. A cell that lies between two others gets 1.
ZEORawCollint ZEOQDPolyGetOrientationsInBody(const ZEOListPtrZEOCell& cells, const ZEOBody& body);

// An edge or vertex that bounds listed cells. Journals tell of these beside the cells themselves.
struct ZEOQDPolyBoundingCell {
  ZEOCell* cell;
  int nbUses;        // How often the listed cells use it.
  ZEOCell* bounded;  // The last listed cell that uses it.
};
std::vector<ZEOQDPolyBoundingCell> ZEOQDPolyGetBoundingCells(const ZEOListPtrZEOCell& cells);

// The cells that it bounds in the body, as sources of a journal item.
ZEOListPtrZEOGeometry ZEOQDPolyGetBoundedCells(const ZEOCell& cell, const ZEOBody& body);

// Reports that the cells were removed from the body `before`, of which `after` is left, and what became of their
// border.
void ZEOQDPolyReportRemovedCells(ZEOKVXJournalList& journal, const ZEOListPtrZEOCell& cells, const ZEOBody& before,
                                 const ZEOBody& after);
