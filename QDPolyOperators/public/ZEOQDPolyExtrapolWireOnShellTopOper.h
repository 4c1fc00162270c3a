#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"

class ZEOQDPolyExtrapolWireOnShellTopExt;

// Makes wires that lie on a shell longer, straight on along it, until they reach its border. The run fails when one
// doesn't get there, and for wires that nobody has laid down on the shell.
class ZEO_OPERATORS_API ZEOQDPolyExtrapolWireOnShellTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyExtrapolWireOnShellTopOper, ZEOQDPolyTopOperator, ZEOQDPolyExtrapolWireOnShellTopExt)
};

// The vertices are ends of wires of the body; with each comes its wire. Ends that are not listed stay.
ZEO_OPERATORS_API ZEOQDPolyExtrapolWireOnShellTopOper* ZEOCreatePolyExtrapolWireOnShellTopOper(
    ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* wire, ZEOBody* shell, const ZEOListPtrZEOCell& vertices,
    const ZEOListPtrZEODomain& wires);
