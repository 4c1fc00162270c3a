#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"

class ZEOQDPolyBodyJoinWiresTopExt;

// Makes one body of several wire bodies. Ends that lie near to each other become one vertex, at their mean place.
// Elsewhere the wires stay as they are, also where they cross or end on each other. Panels between such wires are made
// with ZEOQDPolyDisconnectShellTopOper.
class ZEO_OPERATORS_API ZEOQDPolyBodyJoinWiresTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyBodyJoinWiresTopOper, ZEOQDPolyTopOperator, ZEOQDPolyBodyJoinWiresTopExt)

  // Ends nearer than that are joined; the resolution at first.
  void SetTolerance(double tolerance);
  // The result shares no end with the bodies that were joined.
  void SetDuplication(unsigned char on);
};

// One body is polyhedral at least; the others may also consist of exact points and lines. Null otherwise.
ZEO_OPERATORS_API ZEOQDPolyBodyJoinWiresTopOper* ZEOCreatePolyBodyJoinWiresTopOper(ZEOGeoFactory* factory,
                                                                                   ZEOTopData* topData,
                                                                                   const ZEOListPtrZEOBody& bodies);
