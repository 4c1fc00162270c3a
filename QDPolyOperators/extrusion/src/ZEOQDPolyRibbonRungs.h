#pragma once

#include <vector>

#include "extrusion/ZEOQDPolyWirePairs.h"

class ZEOQDPolyFacingWires;

// A pair of places that a rung of a ribbon connects.
struct ZEOQDPolyRibbonRung {
  ZEOQDPolyWirePairs::Pair pair;
  bool isBeforeGap = false;  // no face lies between this rung and the next one
};

// Returns the rungs of a ribbon, given a complete coupling. From rung to rung, places increase or stay the same. If the
// ribbon is wider than a detail of a wire, some rungs would lead across the wires. These are left out, and the faces
// beside them become one. A leg that runs along the rungs has no face. Both its ends then share one rung, unless the
// ribbon has a gap there.
std::vector<ZEOQDPolyRibbonRung> ZEOQDPolyFindRibbonRungs(const ZEOQDPolyFacingWires& wires);
