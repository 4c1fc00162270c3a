#pragma once

#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyOrientedCells.h"
#include "public/ZEOQDPolyBodyIntersectWireTopOper.h"
#include "public/ZEOQDPolyDisconnectWireTopOper.h"

// Operators on wires that also accept two exact bodies, unlike their public factories.

ZEOQDPolyBodyIntersectWireTopOper* ZEOQDPolyCreateWireIntersection(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                   ZEOBody* wires, ZEOBody* shell);
// For an intersection of wires: the second body consists of all these parts, and each of them is intersected with the
// wires separately.
void ZEOQDPolySetParts(ZEOQDPolyTopOperator& intersection, const ZEOListPtrZEOBody& parts);
// Cuts wires at the vertices of another body.
ZEOQDPolyDisconnectWireTopOper* ZEOQDPolyCreateWireCut(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* wires,
                                                       ZEOBody* vertices);

// A wire after a cut, with its pieces.
struct ZEOQDPolyCutWire {
  struct Piece {
    ZEOQDPolyOrientedCells edges;
    int side;
  };
  ZEODomain* wire;
  int nbCuts;
  bool isCutAtStart;          // a closed wire starts where it is closed
  std::vector<Piece> pieces;  // in order, from the start of the wire
};
std::vector<ZEOQDPolyCutWire> ZEOQDPolyGetCutWires(const ZEOQDPolyDisconnectWireTopOper& cut);
