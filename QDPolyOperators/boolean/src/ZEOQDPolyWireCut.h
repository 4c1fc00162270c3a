#pragma once

#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyOrientedCells.h"
#include "public/ZEOQDPolyBodyIntersectWireTopOper.h"
#include "public/ZEOQDPolyDisconnectWireTopOper.h"

// Operators on wires without the demand of their public factories that one body is polyhedral.

ZEOQDPolyBodyIntersectWireTopOper* ZEOQDPolyCreateWireIntersection(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                   ZEOBody* wires, ZEOBody* shell);
// For an intersection of wires: the second body is all of these together, each of which meets the wires by itself.
void ZEOQDPolySetParts(ZEOQDPolyTopOperator& intersection, const ZEOListPtrZEOBody& parts);
// Cuts wires at the vertices of another body.
ZEOQDPolyDisconnectWireTopOper* ZEOQDPolyCreateWireCut(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* wires,
                                                       ZEOBody* vertices);

// What became of one of the wires.
struct ZEOQDPolyCutWire {
  struct Piece {
    ZEOQDPolyOrientedCells edges;
    int side;
  };
  ZEODomain* wire;
  int nbCuts;
  bool isCutAtStart;          // where a closed wire is closed, too
  std::vector<Piece> pieces;  // from its start on
};
std::vector<ZEOQDPolyCutWire> ZEOQDPolyGetCutWires(const ZEOQDPolyDisconnectWireTopOper& cut);
