#pragma once

class ZEOEdge;
class ZEOKVXTessellateParam;
class ZEOPolyLine;

// Chords for an arc of this radius and angle, so that none leaves it by more than the sag. Half a circle has at
// least 2.
int ZEOTessCountChords(double radius, double angle, const ZEOKVXTessellateParam& parameters);

// Chords for a straight stretch.
int ZEOTessCountChords(double length, const ZEOKVXTessellateParam& parameters);

// The polyline of an exact edge from its start to its end vertex; null when the edge is no bounded line or arc.
ZEOPolyLine* ZEOTessCreatePolyLine(const ZEOEdge& edge, const ZEOKVXTessellateParam& parameters);
