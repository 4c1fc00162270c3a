#pragma once

#include "ZEOQDOperatorsInterfaces/ZEOIPQDTopOperator.h"

// Operators on wires of lines, arcs and polylines. Cut edges are replaced by new ones, all others are shared with the
// result. For null arguments, there is no operator.

// Finds the points where two wires, or a wire and an exact shell, meet. The result has a separate exact vertex for
// each. Points that are closer than the resolution count as one. Stretches where both run along each other give none,
// except for an end at which the wire leaves a face smoothly. If there are no points, `Run` returns 1.
//
// The journal reports each vertex as created from the cells that meet there. For each operand, these are the edge or
// face, or the vertex at the free end of a wire, or the edges around an inner vertex of a wire.
class ZEO_KERNEL_API ZEOIPQDTopIntersect : public ZEOIPQDTopOperator {};
ZEO_KERNEL_API ZEOIPQDTopIntersect* ZEOPQDCreateTopIntersect(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                             ZEOBody* body1, ZEOBody* body2);

// Cuts the edges of wires at the vertices of another body. The wires stay connected, in their order and direction.
class ZEO_KERNEL_API ZEOIPQDTopDisconnect : public ZEOIPQDTopOperator {
 public:
  // For a vertex of the result that is a cut, returns the vertex that cuts there. Returns nothing for all others.
  virtual void GetOriginCells(ZEOVertex& vertex, ZEOListPtrZEOCell& cells) const = 0;
};
// `support` is always null.
ZEO_KERNEL_API ZEOIPQDTopDisconnect* ZEOPQDCreateTopDisconnect(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                               ZEOBody* wire, ZEOBody* cuttingBody, ZEOBody* support);

// Splits wires at the vertices of another body, or where an exact wire crosses them. Each piece becomes a wire.
class ZEO_KERNEL_API ZEOIPQDTopSplit : public ZEOIPQDTopOperator {
 public:
  // Cells of the wire. Pieces with a cell to keep are kept, or, if there are none, those without a cell to remove.
  // `Run` returns 1 if a listed edge is cut into several pieces, and if no piece has any of the cells.
  virtual void SetSelectedCells(const ZEOListPtrZEOCell& toRemove, const ZEOListPtrZEOCell& toKeep) = 0;
};
ZEO_KERNEL_API ZEOIPQDTopSplit* ZEOPQDCreateTopSplit(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* wire,
                                                     ZEOBody* cuttingBody, ZEOBody* support);
// Keeps one side. Along a wire, the pieces have the sides 1, -1, 1 and so on. A wire that is cut at its very start
// begins with -1; one without a cut is kept. `Run` returns 1 for a closed wire with an odd number of cuts.
ZEO_KERNEL_API ZEOIPQDTopSplit* ZEOPQDCreateTopSplit(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* wire,
                                                     short side, ZEOBody* cuttingBody, ZEOBody* support);
