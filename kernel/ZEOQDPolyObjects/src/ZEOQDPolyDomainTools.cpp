#include "ZEOQDPolyObjects/ZEOQDPolyDomainTools.h"

#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyLowerUses.h"

HRESULT ZEOQDPolyDomainTools::GetBoundingCells(ZEODomain& domain, ZEOListPtrZEOCell& cells,
                                               ZEOListPtrZEOCell& adjacentCells, ZEORawCollint& orientations) {
  cells.RemoveAll();
  adjacentCells.RemoveAll();
  orientations.RemoveAll();
  if (domain.IsRemoved()) return E_FAIL;

  ZEOMapOfPtrToInt nbUses;
  ZEOQDPolyForEachLowerUse(
      domain, [&](const ZEOCell* lower, int, const ZEOCell*) { nbUses.Set(lower, nbUses.Get(lower) + 1); });
  ZEOQDPolyForEachLowerUse(domain, [&](ZEOCell* lower, int side, ZEOCell* upper) {
    if (side == 0 || nbUses.Get(lower) != 1) return;
    cells.Append(lower);
    adjacentCells.Append(upper);
    orientations.Append(side);
  });
  return S_OK;
}

HRESULT ZEOQDPolyDomainTools::GetBoundingCells(ZEODomain& domain, ZEOListPtrZEOCell& cells) {
  ZEOListPtrZEOCell adjacentCells;
  ZEORawCollint orientations;
  return GetBoundingCells(domain, cells, adjacentCells, orientations);
}
