#pragma once

#include <concepts>
#include <utility>

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOSysTS/ZEOExport.h"

// Cells with the orientation in which each of them is used: 1 or -1, as domains have them.
struct ZEO_OPERATORS_API ZEOQDPolyOrientedCells {
  ZEOListPtrZEOCell cells;
  ZEORawCollint orientations;  // one for each cell

  ZEOQDPolyOrientedCells() = default;
  ZEOQDPolyOrientedCells(ZEOListPtrZEOCell someCells, ZEORawCollint theirOrientations)
      : cells(std::move(someCells)), orientations(std::move(theirOrientations)) {}

  int Size() const { return cells.Size(); }
  void Append(ZEOCell& cell, int orientation) {
    cells.Append(&cell);
    orientations.Append(orientation);
  }
  void Append(const ZEOQDPolyOrientedCells& others) {
    cells.Append(others.cells);
    orientations.Append(others.orientations);
  }
  // Appends all cells of the domain, with reversed orientations if `sense` is -1.
  void Append(const ZEODomain& domain, int sense = 1);
};
