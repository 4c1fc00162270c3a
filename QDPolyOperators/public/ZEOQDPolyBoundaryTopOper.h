#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "ZEOQDModelInterfaces/ZEOOperatorOptions.h"

class ZEOQDPolyBoundaryTopExt;

// The free border of a body: the border edges of its shells as wires, which keep the shell on their left, or the end
// vertices of its wires. Where borders touch in a vertex, each is a wire of its own. Cells are shared, not copied. A
// body without border has no result; the run fails for volumes.
class ZEO_OPERATORS_API ZEOQDPolyBoundaryTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyBoundaryTopOper, ZEOQDPolyTopOperator, ZEOQDPolyBoundaryTopExt)
};

// Domain and cell may be null. With a domain its border alone counts. With a border cell and a propagation mode the
// result is the border that hangs together with the cell, or as much of it as goes on without a corner. Corners inside
// an edge don't count.
// Null for operands that are missing or not polyhedral.
ZEO_OPERATORS_API ZEOQDPolyBoundaryTopOper* ZEOCreatePolyBoundaryTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                         ZEOBody* body, ZEODomain* domain,
                                                                         ZEOCell* cell, ZEOHybPropagateMode mode);
