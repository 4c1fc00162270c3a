#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"

class ZEOQDPolyShellBodyTopExt;

// Groups faces into the shells of a new body. Faces are shared, not copied.
class ZEO_OPERATORS_API ZEOQDPolyShellBodyTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyShellBodyTopOper, ZEOQDPolyTopOperator, ZEOQDPolyShellBodyTopExt)
};

// Loose faces, each with its orientation when these are given. Null for operands that are missing or not polyhedral.
ZEO_OPERATORS_API ZEOQDPolyShellBodyTopOper* ZEOCreatePolyShellBodyTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                           const ZEOListPtrZEOFace& faces,
                                                                           const ZEORawCollint* orientations);
// Faces of a body: these, or all others.
ZEO_OPERATORS_API ZEOQDPolyShellBodyTopOper* ZEOCreatePolyShellBodyTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                           ZEOBody* body,
                                                                           const ZEOListPtrZEOFace& faces,
                                                                           unsigned char keep);
