#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOColl.h"

class ZEOKVXJournalList;

// Functions for operators that extract cells from a body.

// Returns the orientation with which the body uses each cell. It is 1 for a cell between two others.
ZEORawCollint ZEOQDPolyGetOrientationsInBody(const ZEOListPtrZEOCell& cells, const ZEOBody& body);

// An edge or vertex that bounds listed cells. Journals report these in addition to the cells themselves.
struct ZEOQDPolyBoundingCell {
  ZEOCell* cell;
  int nbUses;        // how often the listed cells use it
  ZEOCell* bounded;  // the last listed cell that uses it
};
std::vector<ZEOQDPolyBoundingCell> ZEOQDPolyGetBoundingCells(const ZEOListPtrZEOCell& cells);

// Returns the cells that `cell` bounds in the body, as sources of a journal item.
ZEOListPtrZEOGeometry ZEOQDPolyGetBoundedCells(const ZEOCell& cell, const ZEOBody& body);

// Reports that the cells were removed from the body `before`, of which `after` is left, and what happened to their
// border.
void ZEOQDPolyReportRemovedCells(ZEOKVXJournalList& journal, const ZEOListPtrZEOCell& cells, const ZEOBody& before,
                                 const ZEOBody& after);
