#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"

class ZEOMathPlane;
class ZEOQDPolyFillWireTopExt;

// Fills one closed wire with planar faces, less the holes that inner wires bound; for several closed wires, as a
// section has them, there is ZEOQDPolyShellFromClosedWireTopOper. Open wires are closed by a straight edge. Where a
// wire lies in no plane, the face bends between its corners: the outline of a strip of metal gives the strip, with
// parallel folds. The faces look to the side from which the outer wire turns to the left.
class ZEO_OPERATORS_API ZEOQDPolyFillWireTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyFillWireTopOper, ZEOQDPolyTopOperator, ZEOQDPolyFillWireTopExt)

  // 1 for an empty list; E_FAIL when a body is not polyhedral, which leaves out only that one.
  HRESULT AddInnerWireBodies(const ZEOListPtrZEOBody& bodies);
  // The faces get the edges of the wires in place of copies.
  void EnableKeepEdges();
  // Ends of different bodies nearer than that are joined, up to the large resolution.
  void SetMaxDistanceValue(double distance);

  // The plane in which the faces lie, as an infinite planar body or, where there is none, by itself.
  void SetInfinitePlanarBodySupport(ZEOBody* body);
  void SetPlane(const ZEOMathPlane& plane);
};

// The outer wire may come in several bodies. Null unless there is one, and all are polyhedral.
ZEO_OPERATORS_API ZEOQDPolyFillWireTopOper* ZEOCreatePolyFillWireTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                         const ZEOListPtrZEOBody& outerWireBodies);
ZEO_OPERATORS_API ZEOQDPolyFillWireTopOper* ZEOCreatePolyFillWireTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                         ZEOBody* outerWireBody);
