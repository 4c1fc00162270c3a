#pragma once

#include "framework/ZEOQDPolyWorkingObjects.h"

class ZEOBody;
class ZEOQDPolyBasicToolKit;

// Creates a vertex inside each edge that is closed by itself. Sweeps lead from vertex to vertex, and their wires have
// two edges there. The vertex lies in the longest bar: at a corner of the polyline, the edge would continue as if it
// were smooth.
ZEOListPtrZEOVertex ZEOQDPolyMakeVerticesInClosedEdges(const ZEOBody& wires, const ZEOQDPolyBasicToolKit& toolKit,
                                                       ZEOQDPolyWorkingObjects& made);
