#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "ZEOQDModelInterfaces/ZEOOperatorOptions.h"

class ZEOQDPolyBoundaryTopExt;

// Extracts the free border of a body: the border edges of its shells as wires, with the shell on their left, or the end
// vertices of its wires. Where borders touch in a vertex, each becomes a wire of its own. Cells are shared, not copied.
// A body without border has no result. The run fails for volumes.
class ZEO_OPERATORS_API ZEOQDPolyBoundaryTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyBoundaryTopOper, ZEOQDPolyTopOperator, ZEOQDPolyBoundaryTopExt)
};

// `domain` and `cell` may be null. With a domain, only its border counts. With a border cell and a propagation mode,
// the result is the part of the border that is connected with the cell, or the part that continues without a corner.
// Corners inside an edge don't count. Returns null if an operand is missing or not polyhedral.
ZEO_OPERATORS_API ZEOQDPolyBoundaryTopOper* ZEOCreatePolyBoundaryTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                         ZEOBody* body, ZEODomain* domain,
                                                                         ZEOCell* cell, ZEOHybPropagateMode mode);
