#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"

class ZEOQDPolyBodyIntersectWireTopExt;

// Finds the points in which wires meet other wires, shells, volumes or an infinite plane, as vertices, which are exact
// where exact wires meet faces. The journal names the cells that meet there.
class ZEO_OPERATORS_API ZEOQDPolyBodyIntersectWireTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyBodyIntersectWireTopOper, ZEOQDPolyTopOperator, ZEOQDPolyBodyIntersectWireTopExt)

  // Whether the vertices are laid down on operand 1 or 2, if it is polyhedral; they are unless this is called.
  void SetLyingOnOperand(unsigned char on, int operand);
};

// One of the bodies is polyhedral; the first one holds wires. The second body decides which of the other two is called.
// Null otherwise.
ZEO_OPERATORS_API ZEOQDPolyBodyIntersectWireTopOper* ZEOCreatePolyBodyIntersectWireTopOper(ZEOGeoFactory* factory,
                                                                                           ZEOTopData* topData,
                                                                                           ZEOBody* wires,
                                                                                           ZEOBody* second);
// Where wires run along each other there are no points.
ZEO_OPERATORS_API ZEOQDPolyBodyIntersectWireTopOper* ZEOCreatePolyBodyIntersectWireWireTopOper(ZEOGeoFactory* factory,
                                                                                               ZEOTopData* topData,
                                                                                               ZEOBody* wires,
                                                                                               ZEOBody* others);
// Of a stretch that lies on a face there are the two ends.
ZEO_OPERATORS_API ZEOQDPolyBodyIntersectWireTopOper* ZEOCreatePolyBodyIntersectWiresByShellTopOper(
    ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* wires, ZEOBody* shell);
