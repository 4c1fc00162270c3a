#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"

class ZEOQDPolySplitWireTopExt;

// Cuts wires where a shell, a volume, vertices or other wires meet them, and keeps the pieces on one side. If some
// wires are cut, the others are kept whole, on either side, unless they are clipped or `SetKeepHalfSpaceMode` is on. If
// none is cut, the run fails.
class ZEO_OPERATORS_API ZEOQDPolySplitWireTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolySplitWireTopOper, ZEOQDPolyTopOperator, ZEOQDPolySplitWireTopExt)

  // Is recorded, but has no effect.
  void SetContactThreshold(double threshold);
  // Allows vertices, and cutting wires on a support that end inside a closed wire, to cut that wire an odd number of
  // times. Its sides then also change where it closes. Otherwise the run fails.
  void AuthorizeStopAtClosure(unsigned char on);
  // Of the wires that a plane, shell or volume doesn't cut, only those on the side to keep remain.
  void SetKeepHalfSpaceMode(unsigned char on);
  // The pieces to remove and to keep are chosen by these cells, not by the side. The run fails if one of the cells is
  // cut into several pieces.
  void SetSelectedCells(ZEOListPtrZEOCell& cellsToRemove, ZEOListPtrZEOCell& cellsToKeep);
};

// Side 1 is where the oriented normals of a shell or plane point, the inside of a volume, and on a support the left of
// the cutting wire, seen from the tips of the support's normals. With vertices, and with wires without a support, the
// sides change at each cut; the first piece has side -1, unless the wire is cut at its very start. Values other than 1
// and -1 keep both sides.
//
// Where a shell or volume cuts, wires and cutter may also be exact; exact wires consist of lines and arcs. Where a wire
// cuts, one of both may be exact. Return null for other bodies.

// Calls one of the functions below, depending on the dimension of the cutting body.
ZEO_OPERATORS_API ZEOQDPolySplitWireTopOper* ZEOCreatePolySplitWireTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                           ZEOBody* wire, ZEOBody* cutter, short side);
ZEO_OPERATORS_API ZEOQDPolySplitWireTopOper* ZEOCreatePolySplitWireByShellTopOper(ZEOGeoFactory* factory,
                                                                                  ZEOTopData* topData, ZEOBody* wire,
                                                                                  ZEOBody* shell, short side);
ZEO_OPERATORS_API ZEOQDPolySplitWireTopOper* ZEOCreatePolyClipWireTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                          ZEOBody* wire, ZEOBody* volume, short side);
ZEO_OPERATORS_API ZEOQDPolySplitWireTopOper* ZEOCreatePolySplitWireByVtxTopOper(ZEOGeoFactory* factory,
                                                                                ZEOTopData* topData, ZEOBody* wire,
                                                                                ZEOBody* vertices, short side);
ZEO_OPERATORS_API ZEOQDPolySplitWireTopOper* ZEOCreatePolySplitWireByWireTopOper(ZEOGeoFactory* factory,
                                                                                 ZEOTopData* topData, ZEOBody* wire,
                                                                                 ZEOBody* cutter, short side);
ZEO_OPERATORS_API ZEOQDPolySplitWireTopOper* ZEOCreatePolySplitWireOnSupportTopOper(ZEOGeoFactory* factory,
                                                                                    ZEOTopData* topData, ZEOBody* wire,
                                                                                    ZEOBody* cutter, ZEOBody* support,
                                                                                    short side);
