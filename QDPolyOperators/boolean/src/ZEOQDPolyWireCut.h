#pragma once

#include "public/ZEOQDPolyDisconnectWireTopOper.h"

// Cuts wires at the vertices of another body, also exact ones.
ZEOQDPolyDisconnectWireTopOper* ZEOQDPolyCreateWireCut(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* wires,
                                                       ZEOBody* vertices);
