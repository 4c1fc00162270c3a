#pragma once

#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"

class ZEOCell;

// A set of cells, in the order of insertion.
class ZEO_KERNEL_API ZEOCellHashTable : public ZEOKVXUnknown {
 public:
  int Size() const { return static_cast<int>(_cells.size()); }
  // By rank from 1; null if out of range.
  ZEOCell* Get(int rank) const { return rank >= 1 && rank <= Size() ? _cells[rank - 1] : nullptr; }
  // Returns the rank of the cell, or 0 if it isn't in the set.
  int Locate(const ZEOCell* cell) const { return _ranks.Get(cell); }
  void Insert(ZEOCell* cell);
  void Insert(const ZEOCellHashTable& table);

 private:
  std::vector<ZEOCell*> _cells;
  ZEOMapOfPtrToInt _ranks;
};
