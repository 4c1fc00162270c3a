#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"

class ZEOMathPlane;

// Simplifies a network of wires. A short wire between two junctions, at each of which three or more ends meet, is
// removed, and the junctions are merged, so that the other wires end there. The result is the input body if no wire is
// short, and there is none if no wire is left.
class ZEO_OPERATORS_API ZEOPolyhedralWireBodyReducer : public ZEOQDPolyTopOperator {
  ZEO_META_CLASS(ZEOPolyhedralWireBodyReducer, ZEOQDPolyTopOperator)

 public:
  // Wires below this length are short. It is measured between the ends of a wire or, with `curvilinear`, along it. The
  // default is the large resolution.
  virtual void SetMinimalDistance(double distance, unsigned char curvilinear) = 0;
  // Sets the plane of the network. After each pass, wires that cross in it are cut there, and merged where they
  // overlap.
  virtual void SetRefMathPlane(const ZEOMathPlane& plane) = 0;
  // Sets the number of passes; 1 by default. A pass may leave new short wires for the next one.
  virtual void SetNbMaxIterations(int count) = 0;
  // These deform the edges that have to reach a new end: within `radius` of it, or along their whole length. A radius
  // below a hundred resolutions switches this off.
  virtual void SetImpactLimitDistance(const double& radius) = 0;
  virtual void SetTransfoModeNoLimit() = 0;

 protected:
  using ZEOQDPolyTopOperator::ZEOQDPolyTopOperator;
};

// Return null unless the body is polyhedral and made of wires alone. The plane of a body that is declared planar is
// computed.
ZEO_OPERATORS_API ZEOPolyhedralWireBodyReducer* ZEOCreatePolyhedralWireBodyReducer(ZEOGeoFactory* factory,
                                                                                   ZEOTopData* topData, ZEOBody* body,
                                                                                   unsigned char declaredPlanar);
ZEO_OPERATORS_API ZEOPolyhedralWireBodyReducer* ZEOCreatePlanarPolyWireBodyReducer(ZEOGeoFactory* factory,
                                                                                   ZEOTopData* topData, ZEOBody* body);
