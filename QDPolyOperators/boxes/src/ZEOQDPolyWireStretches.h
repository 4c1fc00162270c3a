#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOColl.h"

// The points first to last of an edge, in the place of which the wire optimizer put one bar or one point.
struct ZEOQDPolyWireStretch {
  int first, last;
  // 'P' a bar that stayed, 'M' points that became one, 'D' a bar whose points between the ends went, '?' a mixture.
  char kind;
};

// From which point of an edge came which one of the optimized edge. The stretches follow each other from the first
// point to the last; without ranks, each bar is one.
std::vector<ZEOQDPolyWireStretch> ZEOQDPolyCutIntoStretches(int nbPoints, const ZEORawCollint& inputRanks,
                                                            const ZEORawCollint& outputRanks);

// Cuts a table of known edges and tells the trace output about each of them. False unless all are cut as they should
// be.
bool ZEOQDPolyTestStretches();
