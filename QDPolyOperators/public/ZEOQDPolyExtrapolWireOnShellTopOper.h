#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"

class ZEOQDPolyExtrapolWireOnShellTopExt;

// Extends wires that lie on a shell, straight on along the shell, until they reach its border. The run fails if a wire
// doesn't reach the border, and if the wires weren't laid down on the shell.
class ZEO_OPERATORS_API ZEOQDPolyExtrapolWireOnShellTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyExtrapolWireOnShellTopOper, ZEOQDPolyTopOperator, ZEOQDPolyExtrapolWireOnShellTopExt)
};

// `vertices` lists the ends to extend, and `wires` the wire of each. Other ends are kept.
ZEO_OPERATORS_API ZEOQDPolyExtrapolWireOnShellTopOper* ZEOCreatePolyExtrapolWireOnShellTopOper(
    ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* wire, ZEOBody* shell, const ZEOListPtrZEOCell& vertices,
    const ZEOListPtrZEODomain& wires);
