#pragma once

class ZEOBody;
class ZEOEdge;
class ZEOGeoPolyFactory;
class ZEOKVXJournalList;
class ZEOQDPolyAdvancedToolKit;
class ZEOQDPolyWorkingObjects;
class ZEOTolerance;

// Returns a new edge between the same vertices, without points that are nearer to the previous one than the resolution:
// a strip along the edge would have triangles without area there. Returns null if there are no such points.
ZEOEdge* ZEOQDPolyDropShortBars(const ZEOEdge& edge, const ZEOQDPolyAdvancedToolKit& toolKit,
                                const ZEOTolerance& tolerance);

// Returns the wires with such edges instead of their own, or the body itself if there are none. The journal may be
// null.
ZEOBody* ZEOQDPolyDropShortBars(ZEOBody& wires, ZEOGeoPolyFactory& factory, const ZEOQDPolyAdvancedToolKit& toolKit,
                                ZEOKVXJournalList* journal, ZEOQDPolyWorkingObjects& made);
