#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"

class ZEOMathPlane;
class ZEOQDPolyFillWireTopExt;

// Fills one closed wire with planar faces, except for the holes that inner wires bound. For several closed wires, use
// ZEOQDPolyShellFromClosedWireTopOper; for the section of a solid, see ZEOQDPolyBodyIntersectTopOper. Open wires are
// closed by a straight edge. If a wire isn't planar, the face bends between its corners: the outline of a metal strip
// gives that strip, with parallel folds. The normals point to the side from which the outer wire runs
// counter-clockwise.
class ZEO_OPERATORS_API ZEOQDPolyFillWireTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyFillWireTopOper, ZEOQDPolyTopOperator, ZEOQDPolyFillWireTopExt)

  // Adds wires that bound holes. Returns 1 for an empty list, and E_FAIL if a body isn't polyhedral; only that one is
  // left out then.
  HRESULT AddInnerWireBodies(const ZEOListPtrZEOBody& bodies);
  // The faces use the edges of the wires, not copies of them.
  void EnableKeepEdges();
  // Sets the distance up to which ends of different bodies are joined, at most the large resolution.
  void SetMaxDistanceValue(double distance);

  // These set the plane in which the faces lie, as an infinite planar body or, if there is none, by itself.
  void SetInfinitePlanarBodySupport(ZEOBody* body);
  void SetPlane(const ZEOMathPlane& plane);
};

// The outer wire may consist of several bodies. Return null unless there is one, and all are polyhedral.
ZEO_OPERATORS_API ZEOQDPolyFillWireTopOper* ZEOCreatePolyFillWireTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                         const ZEOListPtrZEOBody& outerWireBodies);
ZEO_OPERATORS_API ZEOQDPolyFillWireTopOper* ZEOCreatePolyFillWireTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                         ZEOBody* outerWireBody);
