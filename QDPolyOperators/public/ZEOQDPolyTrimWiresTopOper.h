#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"

class ZEOQDPolyTrimWiresOnSupportTopExt;
class ZEOQDPolyTrimWiresTopExt;

// Cuts two wires where they cross, keeps a side of each, and joins what is left.
class ZEO_OPERATORS_API ZEOQDPolyTrimWiresTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyTrimWiresTopOper, ZEOQDPolyTopOperator, ZEOQDPolyTrimWiresTopExt)

  // The cells tell what goes and what stays of each wire, in place of the sides.
  void SetSelectedCells(ZEOListPtrZEOCell& cellsToRemove, ZEOListPtrZEOCell& cellsToKeep);
};

// The same for wires on a shell.
class ZEO_OPERATORS_API ZEOQDPolyTrimWiresOnSupportTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyTrimWiresOnSupportTopOper, ZEOQDPolyTopOperator, ZEOQDPolyTrimWiresOnSupportTopExt)
};

// Sides as the cut of wires by vertices has them. One wire is polyhedral; the other one may consist of exact lines.
// Null otherwise.
ZEO_OPERATORS_API ZEOQDPolyTrimWiresTopOper* ZEOCreatePolyTrimWiresTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                           ZEOBody* first, ZEOBody* second, short side1,
                                                                           short side2);
// Side 1 of a wire is left of the other one. Null unless all bodies are polyhedral.
ZEO_OPERATORS_API ZEOQDPolyTrimWiresOnSupportTopOper* ZEOCreatePolyTrimWiresOnSupportTopOper(
    ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* first, ZEOBody* second, ZEOBody* support, short side1,
    short side2);
