#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOColl.h"

// The points `first` to `last` of an edge, which the wire optimizer replaced by a single bar or point.
struct ZEOQDPolyWireStretch {
  int first, last;
  // 'P': a bar that was kept; 'M': points that were merged into one; 'D': a bar whose inner points were removed; '?': a
  // mixture.
  char kind;
};

// Divides an edge into stretches. The ranks are parallel lists: points of the edge, and the points of the optimized
// edge that replace them. The stretches follow each other from the first point to the last one. Without ranks, each bar
// is a stretch.
std::vector<ZEOQDPolyWireStretch> ZEOQDPolyCutIntoStretches(int nbPoints, const ZEORawCollint& inputRanks,
                                                            const ZEORawCollint& outputRanks);

// For developers: divides known edges, and writes the results to the trace output. Returns false unless all of them are
// correct.
bool ZEOQDPolyTestStretches();
