#pragma once

#include <vector>

#include "extrusion/ZEOQDPolyWirePairs.h"

class ZEOQDPolyFacingWires;

// A pair of places that a rung of a ribbon joins.
struct ZEOQDPolyRibbonRung {
  ZEOQDPolyWirePairs::Pair pair;
  bool isBeforeGap = false;  // Up to the next one there is no face.
};

// The rungs of a ribbon, out of the pairs of a complete coupling. They go on along both wires, or stand still. Where
// the ribbon is wider than a detail of a wire, some would lead over the wires: these are left out, and the faces beside
// them become one. A leg that the ribbon follows along itself has no face: then one rung serves for both its ends,
// unless the ribbon has a gap there.
std::vector<ZEOQDPolyRibbonRung> ZEOQDPolyFindRibbonRungs(const ZEOQDPolyFacingWires& wires);
