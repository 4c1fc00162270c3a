#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOMathematics/ZEOMathPoint.h"

// A point where two bodies meet, with the cells that meet there, first those of the first body: the edge or face, or
// the vertex at the free end of a wire, or the edges around an inner vertex of a wire.
struct ZEOWireMeeting {
  ZEOMathPoint point;
  ZEOListPtrZEOCell cells;
};

// Finds where a wire meets another one, or an exact shell, within the resolution. Points that are closer than that
// count as one. They are in the order of the wire's edges. Stretches where both run along each other give none, except
// for an end at which the wire leaves a face smoothly. Returns false for cells other than lines, arcs, polylines and
// exact faces.
bool ZEOFindWireMeetings(const ZEOBody& wire, const ZEOBody& other, std::vector<ZEOWireMeeting>& meetings);
