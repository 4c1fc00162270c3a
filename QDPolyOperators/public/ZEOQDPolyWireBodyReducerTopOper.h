/*
 * Declares the operator behind the reducer interface: the function at the end creates it, and its
 * options are set through overrides, so that code that holds only the base class reaches them,
 * too.
 */
#pragma once

#include "public/ZEOPolyhedralWireBodyReducer.h"

class ZEOQDPolyWireBodyReducerTopExt;

// Implements ZEOPolyhedralWireBodyReducer.
class ZEO_OPERATORS_API ZEOQDPolyWireBodyReducerTopOper : public ZEOPolyhedralWireBodyReducer {
  ZEO_POLY_OPERATOR(ZEOQDPolyWireBodyReducerTopOper, ZEOPolyhedralWireBodyReducer, ZEOQDPolyWireBodyReducerTopExt)

  void SetMinimalDistance(double distance, unsigned char curvilinear) override;
  void SetRefMathPlane(const ZEOMathPlane& plane) override;
  void SetNbMaxIterations(int count) override;
  // The radius comes by reference, unlike the distance above, since an override has to repeat the
  // parameter types of the base class.
  void SetImpactLimitDistance(const double& radius) override;
  void SetTransfoModeNoLimit() override;
};

ZEO_OPERATORS_API ZEOQDPolyWireBodyReducerTopOper* ZEOCreatePolyWireBodyReducerTopOper(ZEOGeoFactory* factory,
                                                                                       ZEOTopData* topData,
                                                                                       ZEOBody* body,
                                                                                       unsigned char declaredPlanar);
