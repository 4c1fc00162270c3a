#pragma once

#include <vector>

#include "extrusion/ZEOQDPolyWirePairs.h"

class ZEOQDPolyFacingWires;

// The pairs of places that the rungs of a ribbon join, out of those of a complete coupling. Where the ribbon is wider
// than a detail of a wire, some would lead over the wires: these are left out, and the faces beside them become one.
// The ends of open wires always stay.
std::vector<ZEOQDPolyWirePairs::Pair> ZEOQDPolyFindRibbonRungs(const ZEOQDPolyFacingWires& wires);
