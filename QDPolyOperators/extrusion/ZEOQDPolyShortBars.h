#pragma once

class ZEOEdge;
class ZEOQDPolyAdvancedToolKit;
class ZEOTolerance;

// A new edge between the same vertices, without the points nearer to the one before than the resolution: a strip along
// the edge would have triangles without area there. Null when there are none.
ZEOEdge* ZEOQDPolyDropShortBars(const ZEOEdge& edge, const ZEOQDPolyAdvancedToolKit& toolKit,
                                const ZEOTolerance& tolerance);
