#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"

class ZEOMathDirection;
class ZEOQDPolyAdaptiveExtrusionTopExt;
class ZEOVertex;

// Sweeps a wire, the guide, whose ends slide along two other wires, the profiles: it is moved and turned step by step
// so that it fits between them. The guide may be a single vertex from which both profiles leave. Legs of the guide that
// lead to its moved copy lie on no face: the result falls into several shells there.
class ZEO_OPERATORS_API ZEOQDPolyAdaptiveExtrusionTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyAdaptiveExtrusionTopOper, ZEOQDPolyTopOperator, ZEOQDPolyAdaptiveExtrusionTopExt)

  // The guide passes these vertices of both profiles at once, which are given in parallel lists. The bodies hold them;
  // the profiles are cut there. E_FAIL, and no coupling, for lists that are empty or of different lengths.
  HRESULT EnableExplicitCouplingMode(ZEOBody* startBody, ZEOBody* endBody, const ZEOListPtrZEOVertex& startVertices,
                                     const ZEOListPtrZEOVertex& endVertices);
  // The guide passes the corners of both profiles where these fit each other. A profile that ends too early may go on
  // like the other one.
  void EnableImplicitCouplingMode(unsigned char extrapolatesStart, unsigned char extrapolatesEnd);
  // What the journal tells of faces goes with a number: 0 none, 1 that of their strip, 2 that of the group of strips
  // between vertices that were given.
  void SetAddInfoMode(int mode);

  // After a run: the border of the result along the guide, and opposite to it.
  void GetOutputBoundaryEdgesFromInputWireBody(ZEOListPtrZEOCell& edges, ZEORawCollint* orientations = nullptr) const;
  void GetOutputBoundaryEdgesFromOffsetWireBody(ZEOListPtrZEOCell& edges, ZEORawCollint* orientations = nullptr) const;
};

// The profiles are open wires; with the orientation 1 they leave the guide at their first vertex, with -1 at their last
// one. The direction is kept where the guide turns. Null for other bodies; exact ones may consist of lines.
ZEO_OPERATORS_API ZEOQDPolyAdaptiveExtrusionTopOper* ZEOCreatePolyAdaptiveExtrusionTopOper(
    ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* guide, const ZEOMathDirection& direction,
    ZEOBody* startProfile, ZEOBody* endProfile, short startOrientation, short endOrientation);
