#pragma once

class ZEOBody;
class ZEOEdge;
class ZEOGeoPolyFactory;
class ZEOKVXJournalList;
class ZEOQDPolyAdvancedToolKit;
class ZEOQDPolyWorkingObjects;
class ZEOTolerance;

// A new edge between the same vertices, without the points nearer to the one before than the resolution: a strip along
// the edge would have triangles without area there. Null when there are none.
ZEOEdge* ZEOQDPolyDropShortBars(const ZEOEdge& edge, const ZEOQDPolyAdvancedToolKit& toolKit,
                                const ZEOTolerance& tolerance);

// The wires with such edges in place of theirs. The body itself when it needs none. The journal may be null.
ZEOBody* ZEOQDPolyDropShortBars(ZEOBody& wires, ZEOGeoPolyFactory& factory, const ZEOQDPolyAdvancedToolKit& toolKit,
                                ZEOKVXJournalList* journal, ZEOQDPolyWorkingObjects& made);
