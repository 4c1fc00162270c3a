#pragma once

#include "framework/ZEOQDPolyWorkingObjects.h"

class ZEOBody;
class ZEOQDPolyBasicToolKit;

// A vertex inside each edge that is closed by itself, for sweeps lead from vertex to vertex, and their wires have two
// edges there. In the longest bar, for at a corner of its polyline the edge would go on as if it were smooth.
ZEOListPtrZEOVertex ZEOQDPolyMakeVerticesInClosedEdges(const ZEOBody& wires, const ZEOQDPolyBasicToolKit& toolKit,
                                                       ZEOQDPolyWorkingObjects& made);
