#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"

class ZEOMathPlane;

// Simplifies a network of wires: where a short wire joins two junctions, at each of which three ends meet or more, it
// goes, and the junctions become one. The other wires then end there. The result is the input itself when no wire is
// short, and there is none when no wire is left.
class ZEO_OPERATORS_API ZEOPolyhedralWireBodyReducer : public ZEOQDPolyTopOperator {
  ZEO_META_CLASS(ZEOPolyhedralWireBodyReducer, ZEOQDPolyTopOperator)

 public:
  // Wires below this are short, measured along them or between their ends. Without, it is the large resolution.
  virtual void SetMinimalDistance(double distance, unsigned char curvilinear) = 0;
  // The plane of the network. Wires that cross in it after a pass are cut there, and are one where they overlap.
  virtual void SetRefMathPlane(const ZEOMathPlane& plane) = 0;
  // One pass may leave new short wires to the next one; 1 at first.
  virtual void SetNbMaxIterations(int count) = 0;
  // Edges change their shape to reach their new ends: within that distance, or as a whole. A radius below a hundred
  // resolutions switches this off.
  virtual void SetImpactLimitDistance(const double& radius) = 0;
  virtual void SetTransfoModeNoLimit() = 0;

 protected:
  using ZEOQDPolyTopOperator::ZEOQDPolyTopOperator;
};

// Null unless the body is polyhedral and made of wires alone. The plane of one that is declared planar is found.
ZEO_OPERATORS_API ZEOPolyhedralWireBodyReducer* ZEOCreatePolyhedralWireBodyReducer(ZEOGeoFactory* factory,
                                                                                   ZEOTopData* topData, ZEOBody* body,
                                                                                   unsigned char declaredPlanar);
ZEO_OPERATORS_API ZEOPolyhedralWireBodyReducer* ZEOCreatePlanarPolyWireBodyReducer(ZEOGeoFactory* factory,
                                                                                   ZEOTopData* topData, ZEOBody* body);
