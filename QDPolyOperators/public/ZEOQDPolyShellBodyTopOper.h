#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"

class ZEOQDPolyShellBodyTopExt;

// Groups faces into the shells of a new body. The faces are shared, not copied.
//
// The faces of a solid make different shells in both ways: as loose faces, the oriented normals point out of the solid;
// as faces of the body, they point into it. So a positive offset lies outside the solid or inside it.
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
