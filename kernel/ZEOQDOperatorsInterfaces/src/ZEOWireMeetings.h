#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOMathematics/ZEOMathPoint.h"

// A place where two bodies meet, with the cells that meet there, those of the first body first: the edge or face; at
// the free end of a wire its vertex; at an inner vertex of a wire the edges around it.
struct ZEOWireMeeting {
  ZEOMathPoint point;
  ZEOListPtrZEOCell cells;
};

// Where a wire meets another one, or an exact shell, within the resolution. Places closer than that are one. They come
// in the order of the wire's edges. Stretches that run along each other give none, but for the end of one at which the
// wire leaves a face smoothly. No for cells of other kinds than lines, arcs, polylines and exact faces.
bool ZEOFindWireMeetings(const ZEOBody& wire, const ZEOBody& other, std::vector<ZEOWireMeeting>& meetings);
