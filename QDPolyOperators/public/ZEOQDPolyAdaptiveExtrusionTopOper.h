#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"

class ZEOMathDirection;
class ZEOQDPolyAdaptiveExtrusionTopExt;
class ZEOVertex;

// Sweeps a wire, the guide, whose ends slide along two other wires, the profiles: it is moved and rotated step by step
// to fit between them. The guide may be a single vertex from which both profiles start. Legs of the guide that lead to
// its moved copy lie on no face, so that the result is divided into several shells there.
class ZEO_OPERATORS_API ZEOQDPolyAdaptiveExtrusionTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyAdaptiveExtrusionTopOper, ZEOQDPolyTopOperator, ZEOQDPolyAdaptiveExtrusionTopExt)

  // The guide reaches the listed vertices of both profiles at the same time, and the profiles are cut there. The lists
  // are parallel, and the bodies are those that hold the vertices. Returns E_FAIL, and sets no coupling, if the lists
  // are empty or of different lengths.
  HRESULT EnableExplicitCouplingMode(ZEOBody* startBody, ZEOBody* endBody, const ZEOListPtrZEOVertex& startVertices,
                                     const ZEOListPtrZEOVertex& endVertices);
  // The guide reaches corners of both profiles at the same time where these match. With `extrapolatesStart` or
  // `extrapolatesEnd`, a profile that ends too early is extended like the other one.
  void EnableImplicitCouplingMode(unsigned char extrapolatesStart, unsigned char extrapolatesEnd);
  // Sets the number that the journal adds to faces: 0 none, 1 the number of their strip, 2 that of their group of
  // strips, between vertices that were given.
  void SetAddInfoMode(int mode);

  // After a run, these return the border of the result along the guide, and the one on the opposite side.
  void GetOutputBoundaryEdgesFromInputWireBody(ZEOListPtrZEOCell& edges, ZEORawCollint* orientations = nullptr) const;
  void GetOutputBoundaryEdgesFromOffsetWireBody(ZEOListPtrZEOCell& edges, ZEORawCollint* orientations = nullptr) const;
};

// The profiles are open wires. With orientation 1 they leave the guide at their first vertex, with -1 at their last
// one. `direction` is kept where the guide is rotated. Returns null for other bodies; exact ones may consist of lines.
ZEO_OPERATORS_API ZEOQDPolyAdaptiveExtrusionTopOper* ZEOCreatePolyAdaptiveExtrusionTopOper(
    ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* guide, const ZEOMathDirection& direction,
    ZEOBody* startProfile, ZEOBody* endProfile, short startOrientation, short endOrientation);
