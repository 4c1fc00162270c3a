#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOSysTS/ZEOExport.h"

// Functions that sort what surrounds a line by angle, counter-clockwise seen from the end of the line.

// Sorts half-planes that begin at the line from `start` to `end`, each given by one of its points. `order` gets
// positions in the list. Half-planes that coincide keep their order, and then the function returns 1.
ZEO_KERNEL_API HRESULT ZEOPolySortAroundBar(const ZEOMathPoint& start, const ZEOMathPoint& end,
                                            const ZEOListValZEOMathPoint& apexes, ZEORawCollint& order);

// Sorts the sheets that polyhedral faces form at an edge. The parallel lists have one entry for each: the face; the
// direction in which its loop runs along the edge (1 or -1), or 0 if the edge lies inside the face; its shell; and its
// orientation in the shell. `order` gets positions in the lists, twice for an edge inside a face. `firstSides` gets the
// side of the oriented face that is met first: 1 for the side to which the oriented normal points, 0 for the other one.
// Where sheets coincide, those of one shell stay next to each other. `areClear`, which may be null, gets 1 for each
// sheet that is farther away from the next one than a few resolutions, and 0 where the order is a guess. Returns E_FAIL
// if a face doesn't run along its mesh at the edge.
ZEO_KERNEL_API HRESULT ZEOPolySortFacesAroundEdge(const ZEOEdge& edge, const ZEOListPtrZEOFace& faces,
                                                  const ZEORawCollint& sides, const ZEOListPtrZEODomain& shells,
                                                  const ZEORawCollint& orientations, ZEORawCollint& order,
                                                  ZEORawCollint& firstSides, ZEORawCollint* areClear = nullptr);
