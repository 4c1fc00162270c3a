#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"

class ZEOQDPolyBodyIntersectWireTopExt;

// Finds the points where wires meet other wires, shells, volumes or an infinite plane. The result is a body of
// vertices, which are exact where exact wires meet faces. The journal names the cells that meet in each.
class ZEO_OPERATORS_API ZEOQDPolyBodyIntersectWireTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyBodyIntersectWireTopOper, ZEOQDPolyTopOperator, ZEOQDPolyBodyIntersectWireTopExt)

  // Sets whether the vertices are laid down on operand 1 or 2, if that is polyhedral. On by default.
  void SetLyingOnOperand(unsigned char on, int operand);
};

// Return null unless one of the bodies is polyhedral and the first one holds wires. This function calls one of the
// other two, depending on the second body.
ZEO_OPERATORS_API ZEOQDPolyBodyIntersectWireTopOper* ZEOCreatePolyBodyIntersectWireTopOper(ZEOGeoFactory* factory,
                                                                                           ZEOTopData* topData,
                                                                                           ZEOBody* wires,
                                                                                           ZEOBody* second);
// Wires that overlap have no points in common there.
ZEO_OPERATORS_API ZEOQDPolyBodyIntersectWireTopOper* ZEOCreatePolyBodyIntersectWireWireTopOper(ZEOGeoFactory* factory,
                                                                                               ZEOTopData* topData,
                                                                                               ZEOBody* wires,
                                                                                               ZEOBody* others);
// A stretch of a wire that lies on a face gives its two ends.
ZEO_OPERATORS_API ZEOQDPolyBodyIntersectWireTopOper* ZEOCreatePolyBodyIntersectWiresByShellTopOper(
    ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* wires, ZEOBody* shell);
