#pragma once

#include "ZEOQDOperatorsInterfaces/ZEOIPQDTopOperator.h"

// Operators on wires of lines, arcs and polylines. Cut edges are replaced by new ones, all others are shared with the
// result. Null arguments give no operator.

// The places where two wires, or a wire and an exact shell, meet: exact vertices, each alone. Places closer than the
// resolution are one; stretches that run along each other give none, but for the end of one at which the wire leaves a
// face smoothly. Without any, `Run` answers 1.
// The journal names each vertex as created from the cells that meet there: per operand the edge or face, the vertex at
// the free end of a wire, the edges around an inner vertex of a wire.
class ZEO_KERNEL_API ZEOIPQDTopIntersect : public ZEOIPQDTopOperator {};
ZEO_KERNEL_API ZEOIPQDTopIntersect* ZEOPQDCreateTopIntersect(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                             ZEOBody* body1, ZEOBody* body2);

// Cuts the edges of wires at the vertices of another body; the wires stay whole, in their order and direction.
class ZEO_KERNEL_API ZEOIPQDTopDisconnect : public ZEOIPQDTopOperator {
 public:
  // For a vertex of the result where a cut fell: the cutting vertex. Nothing for all others.
  virtual void GetOriginCells(ZEOVertex& vertex, ZEOListPtrZEOCell& cells) const = 0;
};
// The support is always null.
ZEO_KERNEL_API ZEOIPQDTopDisconnect* ZEOPQDCreateTopDisconnect(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                               ZEOBody* wire, ZEOBody* cuttingBody, ZEOBody* support);

// Splits wires at the vertices of another body, or where an exact wire crosses them, into one wire a piece.
class ZEO_KERNEL_API ZEOIPQDTopSplit : public ZEOIPQDTopOperator {
 public:
  // Cells of the wire. The pieces with a cell to keep stay; when there are none, those without a cell to remove. `Run`
  // answers 1 when a listed edge is cut into several pieces, and when no piece has any of the cells.
  virtual void SetSelectedCells(const ZEOListPtrZEOCell& toRemove, const ZEOListPtrZEOCell& toKeep) = 0;
};
ZEO_KERNEL_API ZEOIPQDTopSplit* ZEOPQDCreateTopSplit(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* wire,
                                                     ZEOBody* cuttingBody, ZEOBody* support);
// Keeps one side. Along a wire the pieces have the sides 1, -1, 1 and so on; a wire that is cut at its very start
// begins with -1, one without a cut is kept. A closed wire with an odd number of cuts makes `Run` answer 1.
ZEO_KERNEL_API ZEOIPQDTopSplit* ZEOPQDCreateTopSplit(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* wire,
                                                     short side, ZEOBody* cuttingBody, ZEOBody* support);
