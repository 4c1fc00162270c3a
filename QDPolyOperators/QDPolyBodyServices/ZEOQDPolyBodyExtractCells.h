#pragma once

#include "QDPolyBodyServices/ZEOQDPolyOrientedCells.h"
#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOMathStream/ZEOSoftwareConfiguration.h"

class ZEOGeoPolyFactory;

// Makes a new body of cells of polyhedral bodies, which it shares with them: what remains of a body without some cells,
// the free boundary of a body, or just the cells given. Made on the stack for one run.
class ZEO_OPERATORS_API ZEOQDPolyBodyExtractCells {
 public:
  // The body without the listed cells and all that rests on them.
  ZEOQDPolyBodyExtractCells(ZEOGeoPolyFactory& factory, const ZEOBody& body, const ZEOListPtrZEOCell& removed,
                            ZEOSoftwareConfiguration* configuration);
  // With the flag the free boundary of the body's domains, else all its cells of the dimension that is set.
  ZEOQDPolyBodyExtractCells(ZEOGeoPolyFactory& factory, const ZEOBody& body, unsigned char freeBoundary,
                            ZEOSoftwareConfiguration* configuration);
  // The listed cells; those that bound others of them come with these. One orientation for each, 1, -1, or any other
  // value for a cell that follows its neighbours; a list of another length counts as none.
  ZEOQDPolyBodyExtractCells(ZEOGeoPolyFactory& factory, const ZEOListPtrZEOCell& cells,
                            const ZEORawCollint* orientations, ZEOSoftwareConfiguration* configuration);

  // Only cells of that dimension go into the new body. Without it each cell that remains goes as a whole, and of the
  // removed ones their boundary.
  void SetLowDimensionOfResultDomains(int dimension) { _Dimension = dimension; }

  // 1 and no body when nothing is left.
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

  // The cells of the new body by dimension, with their orientations.
  ZEOQDPolyOrientedCells _Kept[4];
};
