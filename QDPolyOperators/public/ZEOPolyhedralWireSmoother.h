#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"

class ZEOMathPlane;

// Draws the edges of a wire body smooth, between vertices that stay. Edges that come to lie on each other become one;
// others may cross afterwards.
class ZEO_OPERATORS_API ZEOPolyhedralWireSmoother : public ZEOQDPolyTopOperator {
  ZEO_META_CLASS(ZEOPolyhedralWireSmoother, ZEOQDPolyTopOperator)

 public:
  // No point moves farther than that. Without, all go as far as the smoothing takes them.
  virtual void SetChordalDeviation(double deviation) = 0;
  // It is smooth enough when all bars of an edge turn by less. Without, it goes on until the points hardly move.
  virtual void SetMaxAngleStopCriterion(double angle) = 0;
  // Cuts longer bars first.
  virtual void EnableInputSubdivision(double maxBarLength) = 0;
  // Removes the points that carry no shape any more.
  virtual void EnableOutputDecimation() = 0;
  // The plane of the wires. Edges that would cross in it are smoothed less; the run fails when they cross still.
  virtual void SetRefMathPlane(const ZEOMathPlane& plane) = 0;

 protected:
  using ZEOQDPolyTopOperator::ZEOQDPolyTopOperator;
};

// Null unless the body is polyhedral and made of wires alone. The plane of one that is declared planar is found.
ZEO_OPERATORS_API ZEOPolyhedralWireSmoother* ZEOCreatePolyhedralWireSmoother(ZEOGeoFactory* factory,
                                                                             ZEOTopData* topData, ZEOBody* body,
                                                                             unsigned char declaredPlanar);
ZEO_OPERATORS_API ZEOPolyhedralWireSmoother* ZEOCreatePlanarPolyWireSmoother(ZEOGeoFactory* factory,
                                                                             ZEOTopData* topData, ZEOBody* body);
