#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"

class ZEOQDPolyShellBodyTopExt;

// Groups faces into the shells of a new body. The faces are shared, not copied.
//
// As faces of a solid, their oriented normals point into it, so that a positive offset lies inside. Loose faces without
// orientations have the normals of their own surfaces. Those of an imported solid point out of it; those of an extruded
// or combined one may point to either side.
class ZEO_OPERATORS_API ZEOQDPolyShellBodyTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyShellBodyTopOper, ZEOQDPolyTopOperator, ZEOQDPolyShellBodyTopExt)
};

// Takes loose faces, each with its orientation if `orientations` isn't null. Returns null if an operand is missing or
// not polyhedral.
ZEO_OPERATORS_API ZEOQDPolyShellBodyTopOper* ZEOCreatePolyShellBodyTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                           const ZEOListPtrZEOFace& faces,
                                                                           const ZEORawCollint* orientations);
// Takes the listed faces of a body or, without `keep`, all others.
ZEO_OPERATORS_API ZEOQDPolyShellBodyTopOper* ZEOCreatePolyShellBodyTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                           ZEOBody* body,
                                                                           const ZEOListPtrZEOFace& faces,
                                                                           unsigned char keep);
