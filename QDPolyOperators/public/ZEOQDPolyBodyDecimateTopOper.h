/*
 * Lets callers simplify a polyhedral body through the base interface, within limits on how far its
 * faces and edges may deviate.
 */
#pragma once

#include "public/ZEOPolyhedralBodyDecimator.h"

class ZEOQDPolyBodyDecimateTopExt;

// Implements ZEOPolyhedralBodyDecimator.
class ZEO_OPERATORS_API ZEOQDPolyBodyDecimateTopOper : public ZEOPolyhedralBodyDecimator {
  ZEO_POLY_OPERATOR(ZEOQDPolyBodyDecimateTopOper, ZEOPolyhedralBodyDecimator, ZEOQDPolyBodyDecimateTopExt)

  void SetChordalDeviation(double deviation) override;
  // Takes separate limits for faces and for edges, where the function above takes a single value.
  void SetChordalDeviations(double face, double edge) override;
  void DoFreezeBoundaryBars(unsigned char on) override;
  void SetEdgeBarAngleLimiter(double maxAngle) override;
};

ZEO_OPERATORS_API ZEOQDPolyBodyDecimateTopOper* ZEOCreatePolyBodyDecimateTopOper(ZEOGeoFactory* factory,
                                                                                 ZEOTopData* topData, ZEOBody* body);
