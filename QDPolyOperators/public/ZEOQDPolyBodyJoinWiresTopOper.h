#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"

class ZEOQDPolyBodyJoinWiresTopExt;

// Joins several wire bodies into one. Ends that lie close to each other are merged into a vertex at their mean
// position. Elsewhere the wires stay as they are, even where they cross or end on each other. To make panels between
// such wires, use ZEOQDPolyDisconnectShellTopOper.
class ZEO_OPERATORS_API ZEOQDPolyBodyJoinWiresTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyBodyJoinWiresTopOper, ZEOQDPolyTopOperator, ZEOQDPolyBodyJoinWiresTopExt)

  // Sets the distance up to which ends are joined; the resolution by default.
  void SetTolerance(double tolerance);
  // The result shares no end with the bodies that were joined.
  void SetDuplication(unsigned char on);
};

// Returns null unless at least one body is polyhedral, and the others are, too, or consist of exact points and lines.
ZEO_OPERATORS_API ZEOQDPolyBodyJoinWiresTopOper* ZEOCreatePolyBodyJoinWiresTopOper(ZEOGeoFactory* factory,
                                                                                   ZEOTopData* topData,
                                                                                   const ZEOListPtrZEOBody& bodies);
