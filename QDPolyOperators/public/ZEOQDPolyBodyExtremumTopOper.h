#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "ZEOQDModelInterfaces/ZEOOperatorOptions.h"

class ZEOMathPoint;
class ZEOMathVector;
class ZEOQDPolyBodyExtremumTopExt;

// Finds where a body ends in a direction. The result is a copy of the faces that lie there, the line in which the body
// ends, or a vertex.
class ZEO_OPERATORS_API ZEOQDPolyBodyExtremumTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyBodyExtremumTopOper, ZEOQDPolyTopOperator, ZEOQDPolyBodyExtremumTopExt)

  // How far in the direction the place lies from the origin; negative behind it.
  double GetDistanceFromOriginAlongDirection() const;
};

// Null unless the body is polyhedral.
ZEO_OPERATORS_API ZEOQDPolyBodyExtremumTopOper* ZEOCreatePolyBodyExtremumTopOper(ZEOGeoFactory* factory,
                                                                                 ZEOTopData* topData, ZEOBody* body,
                                                                                 ZEOMinMax type,
                                                                                 const ZEOMathVector& direction,
                                                                                 const ZEOMathPoint& origin);
