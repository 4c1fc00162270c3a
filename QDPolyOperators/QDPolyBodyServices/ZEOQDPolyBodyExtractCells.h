#pragma once

#include "QDPolyBodyServices/ZEOQDPolyOrientedCells.h"
#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOMathStream/ZEOSoftwareConfiguration.h"

class ZEOGeoPolyFactory;

// Creates a body of some cells of polyhedral bodies, which it shares with them: a body without certain cells, the free
// boundary of a body, or given cells. Create one on the stack for each run.
class ZEO_OPERATORS_API ZEOQDPolyBodyExtractCells {
 public:
  // Keeps the body without the listed cells and all cells that they bound.
  ZEOQDPolyBodyExtractCells(ZEOGeoPolyFactory& factory, const ZEOBody& body, const ZEOListPtrZEOCell& removed,
                            ZEOSoftwareConfiguration* configuration);
  // With `freeBoundary`, keeps the free boundary of the body's domains, otherwise all its cells of the dimension that
  // is set.
  ZEOQDPolyBodyExtractCells(ZEOGeoPolyFactory& factory, const ZEOBody& body, unsigned char freeBoundary,
                            ZEOSoftwareConfiguration* configuration);
  // Keeps the listed cells. A cell that bounds another listed one is only part of that one. `orientations` has an entry
  // for each cell: 1, -1, or any other value for a cell that follows its neighbours. A list of another length is
  // ignored.
  ZEOQDPolyBodyExtractCells(ZEOGeoPolyFactory& factory, const ZEOListPtrZEOCell& cells,
                            const ZEORawCollint* orientations, ZEOSoftwareConfiguration* configuration);

  // Only cells of this dimension are put into the new body. By default, each remaining cell is kept as it is, and of
  // removed cells the boundary.
  void SetLowDimensionOfResultDomains(int dimension) { _Dimension = dimension; }

  // Returns 1 and no body if nothing is left.
  [[nodiscard]] HRESULT Run(ZEOBody*& result);

 private:
  enum class Selection { OtherCells, FreeBoundary, GivenCells };

  HRESULT IdentifyPolyCellsToKeep();
  HRESULT KeepOtherCells();
  HRESULT KeepFreeBoundary();
  void KeepHighestCells(const ZEOListPtrZEOCell& cells, const ZEORawCollint* orientations);
  unsigned char IsWanted(const ZEOCell& cell) const;
  void Keep(ZEOCell& cell, int orientation);

  ZEOGeoPolyFactory& _Factory;
  const ZEOBody* _Body = nullptr;
  ZEOListPtrZEOCell _Cells;
  ZEORawCollint _Orientations;
  ZEORef<ZEOSoftwareConfiguration> _SoftwareConfig;
  Selection _Selection;
  int _Dimension = -1;

  // By dimension: the cells of the new body.
  ZEOQDPolyOrientedCells _Kept[4];
};
