#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"

class ZEOMathPlane;
class ZEOMathTransformation2D;
class ZEOQDPolyUnfoldWireTopExt;

// Transfers a polyhedral wire that lies on an exact shell onto the flattened image of that shell. Where the flat body
// is cut open, the wire is cut, too. The run fails if no part of the wire can be transferred.
class ZEO_OPERATORS_API ZEOQDPolyUnfoldWireTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyUnfoldWireTopOper, ZEOQDPolyTopOperator, ZEOQDPolyUnfoldWireTopExt)

  // Sets faces of the shell with the flat image of each. `table` has a transformation for each pair, from the
  // parameters of a point to those of its image, and is copied. If it is null, a point and its image have the same
  // parameters.
  void SetUnfoldMappingOfFaces(const ZEOListPtrZEOFace& faces, const ZEOListPtrZEOFace& unfoldedFaces,
                               const ZEOMathTransformation2D* table);
  // Sets the plane of the flat body. By default, the run computes it.
  void SetUnfoldMathPlane(const ZEOMathPlane& plane);
  // Sets the largest distance of the wire from the shell, and between several images of one point. It is at least the
  // large resolution.
  void SetToleranceValue(double tolerance);
};

// Returns null unless the wire is polyhedral and both other bodies are exact.
ZEO_OPERATORS_API ZEOQDPolyUnfoldWireTopOper* ZEOCreatePolyUnfoldWireTopOper(ZEOGeoFactory* factory,
                                                                             ZEOTopData* topData, ZEOBody* wire,
                                                                             ZEOBody* shell, ZEOBody* flattened);
