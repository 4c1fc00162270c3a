#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"

class ZEOQDPolyDisconnectWireByVtxTopExt;

// Cuts the edges of wires at the vertices of another body. The wires stay whole, in their order and direction.
//
// What lies between two cuts is a piece. Along a wire the sides of the pieces change at each cut: the first one has
// side -1, or 1 when the wire is cut at its very start. The only piece of a wire without cuts has side 2.
class ZEO_OPERATORS_API ZEOQDPolyDisconnectWireTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyDisconnectWireTopOper, ZEOQDPolyTopOperator, ZEOQDPolyDisconnectWireByVtxTopExt)

  // Of the last run.

  // The wires, how many cuts each has, and between which of its edges: 0 before the first one. These follow each other,
  // wire after wire.
  void GetResultedLists(ZEOListPtrZEODomain& wires, ZEORawCollint& cutCounts, ZEORawCollint& cutIndices) const;
  // Leads from the vertices of the cuts to those that cut there.
  void GetMapOfNewVertices(ZEOMapOfPtrToPtr& map) const;
  // All edges of the wires, each with the number and the side of its piece, and its orientation in the wire.
  void GetSeparateLists(ZEORawCollint& pieceNumbers, ZEORawCollint& pieceSides, ZEOListPtrZEOCell& edges,
                        ZEORawCollint& orientations) const;
};

// Null unless the wires are polyhedral and the other body holds vertices alone.
ZEO_OPERATORS_API ZEOQDPolyDisconnectWireTopOper* ZEOCreatePolyDisconnectWireByVtx(ZEOGeoFactory* factory,
                                                                                   ZEOTopData* topData, ZEOBody* wires,
                                                                                   ZEOBody* vertices);
