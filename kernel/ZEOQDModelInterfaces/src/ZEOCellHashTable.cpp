/*
 * Ranks cells from 1 in insertion order, appending one only if its rank entry succeeds.
 */
#include "ZEOQDModelInterfaces/ZEOCellHashTable.h"

void ZEOCellHashTable::Insert(ZEOCell* cell) {
  if (_ranks.Insert(cell, Size() + 1) == S_OK) _cells.push_back(cell);
}

void ZEOCellHashTable::Insert(const ZEOCellHashTable& table) {
  for (int rank = 1; rank <= table.Size(); ++rank) Insert(table.Get(rank));
}
