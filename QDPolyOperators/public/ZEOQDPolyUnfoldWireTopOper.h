#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"

class ZEOMathPlane;
class ZEOMathTransformation2D;
class ZEOQDPolyUnfoldWireTopExt;

// Carries a polyhedral wire that lies on an exact shell onto the flattened image of that shell. Where the flat body is
// cut open, the wire is cut, too. The run fails when nothing of the wire can be carried over.
class ZEO_OPERATORS_API ZEOQDPolyUnfoldWireTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyUnfoldWireTopOper, ZEOQDPolyTopOperator, ZEOQDPolyUnfoldWireTopExt)

  // Faces of the shell with the flat face of each. Without table, a point and its image have the same parameters; else
  // the transformation of the pair leads from the one to the other. The table has an entry for each pair and is copied.
  void SetUnfoldMappingOfFaces(const ZEOListPtrZEOFace& faces, const ZEOListPtrZEOFace& unfoldedFaces,
                               const ZEOMathTransformation2D* table);
  // The plane of the flat body; without it the run finds it.
  void SetUnfoldMathPlane(const ZEOMathPlane& plane);
  // How far the wire may be from the shell, and images of one point from each other; at least the large resolution.
  void SetToleranceValue(double tolerance);
};

// Null unless the wire is polyhedral and both other bodies are exact.
ZEO_OPERATORS_API ZEOQDPolyUnfoldWireTopOper* ZEOCreatePolyUnfoldWireTopOper(ZEOGeoFactory* factory,
                                                                             ZEOTopData* topData, ZEOBody* wire,
                                                                             ZEOBody* shell, ZEOBody* flattened);
