#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"

class ZEOCell;
class ZEOPolyCell;
class ZEOQDPolyWrappingOperTopExt;

// Stores which cells of a body correspond to which cells of its polyhedral image, where that isn't one to one. There
// are two maps: from a polyhedral cell to its cells, as a ZEOListPtrZEOCell, and from a cell to its polyhedral cells,
// as a ZEOListPtrZEOPolyCell. The maps own their lists; `RemoveAll` deletes them.
class ZEO_OPERATORS_API ZEOQDPolyCounterparts {
 public:
  static void Assoc(ZEOCell& cell, ZEOPolyCell& polyCell, ZEOMapOfPtrToPtr& cellMap);
  static void ReverseAssoc(ZEOPolyCell& polyCell, ZEOCell& cell, ZEOMapOfPtrToPtr& polyCellMap);

  // Fill both maps from scratch: with the cells of the operands and their images in the polyhedral result, or from a
  // map that leads from polyhedral cells to cells.
  static HRESULT FromJournal(const ZEOQDPolyWrappingOperTopExt& wrapping, ZEOMapOfPtrToPtr& polyCellMap,
                             ZEOMapOfPtrToPtr& cellMap);
  static void FromMap(const ZEOMapOfPtrToPtr& cells, ZEOMapOfPtrToPtr& polyCellMap, ZEOMapOfPtrToPtr& cellMap);

  // Replaces each cell by the one to which `newCells` leads. A cell that isn't in `newCells` is removed from the lists,
  // but keeps its own list.
  static void RemapCells(const ZEOMapOfPtrToPtr& newCells, ZEOMapOfPtrToPtr& polyCellMap, ZEOMapOfPtrToPtr& cellMap);

  static void RemoveAll(ZEOMapOfPtrToPtr& polyCellMap, ZEOMapOfPtrToPtr& cellMap);
};
