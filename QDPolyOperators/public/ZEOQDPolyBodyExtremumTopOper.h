#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "ZEOQDModelInterfaces/ZEOOperatorOptions.h"

class ZEOMathPoint;
class ZEOMathVector;
class ZEOQDPolyBodyExtremumTopExt;

// Finds where a body ends in a direction (the maximum) or against it (the minimum). The result is a copy of the faces
// that lie there, the line in which the body ends, or a vertex.
class ZEO_OPERATORS_API ZEOQDPolyBodyExtremumTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyBodyExtremumTopOper, ZEOQDPolyTopOperator, ZEOQDPolyBodyExtremumTopExt)

  // Returns the distance of the result from the origin, measured along the direction. It is negative behind the origin.
  double GetDistanceFromOriginAlongDirection() const;
};

// Returns null unless the body is polyhedral.
ZEO_OPERATORS_API ZEOQDPolyBodyExtremumTopOper* ZEOCreatePolyBodyExtremumTopOper(ZEOGeoFactory* factory,
                                                                                 ZEOTopData* topData, ZEOBody* body,
                                                                                 ZEOMinMax type,
                                                                                 const ZEOMathVector& direction,
                                                                                 const ZEOMathPoint& origin);
