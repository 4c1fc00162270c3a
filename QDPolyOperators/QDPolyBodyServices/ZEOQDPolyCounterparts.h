#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"

class ZEOCell;
class ZEOPolyCell;
class ZEOQDPolyWrappingOperTopExt;

// Which cells of a body and which of the polyhedral body that stands for it belong together, where that is not one to
// one. Two maps tell it: from a polyhedral cell to the list of its cells, a ZEOListPtrZEOCell, and from a cell to the
// list of its polyhedral cells, a ZEOListPtrZEOPolyCell. The lists belong to the maps; RemoveAll deletes them.
class ZEO_OPERATORS_API ZEOQDPolyCounterparts {
 public:
  static void Assoc(ZEOCell& cell, ZEOPolyCell& polyCell, ZEOMapOfPtrToPtr& cellMap);
  static void ReverseAssoc(ZEOPolyCell& polyCell, ZEOCell& cell, ZEOMapOfPtrToPtr& polyCellMap);

  // Fill both maps anew: with the cells of the operands and their images in the polyhedral result, or from a map that
  // leads from polyhedral cells to cells.
  static HRESULT FromJournal(const ZEOQDPolyWrappingOperTopExt& wrapping, ZEOMapOfPtrToPtr& polyCellMap,
                             ZEOMapOfPtrToPtr& cellMap);
  static void FromMap(const ZEOMapOfPtrToPtr& cells, ZEOMapOfPtrToPtr& polyCellMap, ZEOMapOfPtrToPtr& cellMap);

  // Puts the cells to which `newCells` leads in the place of the old ones. A cell that it does not know loses its place
  // in the lists, but keeps its own list.
  static void RemapCells(const ZEOMapOfPtrToPtr& newCells, ZEOMapOfPtrToPtr& polyCellMap, ZEOMapOfPtrToPtr& cellMap);

  static void RemoveAll(ZEOMapOfPtrToPtr& polyCellMap, ZEOMapOfPtrToPtr& cellMap);
};
