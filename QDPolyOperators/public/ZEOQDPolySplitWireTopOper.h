#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"

class ZEOQDPolySplitWireTopExt;

// Cuts wires where a shell, a volume, vertices or other wires meet them, and keeps the pieces on one side. When some
// are cut, the others stay whole, on both sides, unless they are clipped or `SetKeepHalfSpaceMode` says otherwise. When
// none is, the run fails.
class ZEO_OPERATORS_API ZEOQDPolySplitWireTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolySplitWireTopOper, ZEOQDPolyTopOperator, ZEOQDPolySplitWireTopExt)

  // Recorded, without effect.
  void SetContactThreshold(double threshold);
  // Vertices, and wires that end inside it on a support, may cut a closed wire an odd number of times: then its sides
  // also change where it closes. Else the run fails.
  void AuthorizeStopAtClosure(unsigned char on);
  // Of the wires that a plane, shell or volume doesn't cut those on its side stay.
  void SetKeepHalfSpaceMode(unsigned char on);
  // The cells tell what goes and what stays, in place of the side. The run fails when one of them is cut into several
  // pieces.
  void SetSelectedCells(ZEOListPtrZEOCell& cellsToRemove, ZEOListPtrZEOCell& cellsToKeep);
};

// Side 1 is where the oriented normals of a shell or plane point, the inside of a volume, and on a support the left of
// the cutting wire, seen from the tips of the support's normals. Vertices and wires without support make the sides
// change at each cut; the first piece has side -1, unless the wire is cut at its very start. Other sides keep all.
//
// Where a shell or volume cuts them, wires and cutter may also be exact: wires of lines and arcs. Where a wire cuts
// them, one of both may. Null otherwise.

// Calls one of the others, as the dimension of the cutting body says.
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
