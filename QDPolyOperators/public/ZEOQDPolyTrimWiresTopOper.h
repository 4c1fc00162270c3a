#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"

class ZEOQDPolyTrimWiresOnSupportTopExt;
class ZEOQDPolyTrimWiresTopExt;

// Cuts two wires where they cross, keeps one side of each, and joins the remaining parts.
class ZEO_OPERATORS_API ZEOQDPolyTrimWiresTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyTrimWiresTopOper, ZEOQDPolyTopOperator, ZEOQDPolyTrimWiresTopExt)

  // The pieces of each wire to remove and to keep are chosen by these cells, not by the sides.
  void SetSelectedCells(ZEOListPtrZEOCell& cellsToRemove, ZEOListPtrZEOCell& cellsToKeep);
};

// Trims two wires that lie on a shell.
class ZEO_OPERATORS_API ZEOQDPolyTrimWiresOnSupportTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyTrimWiresOnSupportTopOper, ZEOQDPolyTopOperator, ZEOQDPolyTrimWiresOnSupportTopExt)
};

// The sides change at each cut of a wire, as in ZEOCreatePolySplitWireByVtxTopOper. One wire has to be polyhedral; the
// other one may consist of exact lines. Returns null for other bodies.
ZEO_OPERATORS_API ZEOQDPolyTrimWiresTopOper* ZEOCreatePolyTrimWiresTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                           ZEOBody* first, ZEOBody* second, short side1,
                                                                           short side2);
// Side 1 of a wire is on the left of the other one. Returns null unless all bodies are polyhedral.
ZEO_OPERATORS_API ZEOQDPolyTrimWiresOnSupportTopOper* ZEOCreatePolyTrimWiresOnSupportTopOper(
    ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* first, ZEOBody* second, ZEOBody* support, short side1,
    short side2);
