#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOSysTS/ZEOExport.h"

// The order in which things stand around a line. It is counter-clockwise, seen from the end of the line.

// Half-planes that begin at the line from start to end, each given by one of its points. The order holds positions in
// the list; half-planes that coincide stay as listed, and the answer is 1.
ZEO_KERNEL_API HRESULT ZEOPolySortAroundBar(const ZEOMathPoint& start, const ZEOMathPoint& end,
                                            const ZEOListValZEOMathPoint& apexes, ZEORawCollint& order);

// The sheets that polyhedral faces form at an edge, one for each entry of the parallel lists: the face, 1 or -1 as its
// loop runs through the edge or 0 when the edge lies inside the face, its shell, and its orientation there. The order
// holds positions in the lists, of an edge inside a face twice. Beside it stands the side of the oriented face that is
// met first: 1 where the oriented normal points, 0 the other one.
// Where sheets coincide, those of one shell stay next to each other. The last list, if asked for, has 1 for each sheet
// that gets farther away from the next one than a few resolutions, and 0 where the order is a guess. E_FAIL for faces
// that do not run along their mesh at the edge.
ZEO_KERNEL_API HRESULT ZEOPolySortFacesAroundEdge(const ZEOEdge& edge, const ZEOListPtrZEOFace& faces,
                                                  const ZEORawCollint& sides, const ZEOListPtrZEODomain& shells,
                                                  const ZEORawCollint& orientations, ZEORawCollint& order,
                                                  ZEORawCollint& firstSides, ZEORawCollint* areClear = nullptr);
