#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"

class ZEOQDPolyDisconnectWireByVtxTopExt;

// Cuts the edges of wires at the vertices of another body. The wires stay connected, and keep their order and
// direction.
//
// A piece is what lies between two cuts. Along a wire, the sides of the pieces change at each cut. The first piece has
// side -1, or 1 if the wire is cut at its very start. If a wire has no cuts, its only piece has side 2.
class ZEO_OPERATORS_API ZEOQDPolyDisconnectWireTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyDisconnectWireTopOper, ZEOQDPolyTopOperator, ZEOQDPolyDisconnectWireByVtxTopExt)

  // These describe the last run.

  // Returns the wires, the number of cuts of each, and between which of its edges each cut lies: k stands for a cut
  // behind the first k edges. `cutIndices` holds these values one wire after the other.
  void GetResultedLists(ZEOListPtrZEODomain& wires, ZEORawCollint& cutCounts, ZEORawCollint& cutIndices) const;
  // Returns a map from the vertices of the cuts to the vertices of the other body that caused them.
  void GetMapOfNewVertices(ZEOMapOfPtrToPtr& map) const;
  // Returns all edges of the wires, each with the number and the side of its piece, and its orientation in the wire.
  void GetSeparateLists(ZEORawCollint& pieceNumbers, ZEORawCollint& pieceSides, ZEOListPtrZEOCell& edges,
                        ZEORawCollint& orientations) const;
};

// Returns null unless the wires are polyhedral and the other body holds only vertices.
ZEO_OPERATORS_API ZEOQDPolyDisconnectWireTopOper* ZEOCreatePolyDisconnectWireByVtx(ZEOGeoFactory* factory,
                                                                                   ZEOTopData* topData, ZEOBody* wires,
                                                                                   ZEOBody* vertices);
