#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"

class ZEOMathPlane;

// Smooths the edges of a wire body between their vertices, which stay in place. Edges that coincide afterwards are
// merged; others may cross.
class ZEO_OPERATORS_API ZEOPolyhedralWireSmoother : public ZEOQDPolyTopOperator {
  ZEO_META_CLASS(ZEOPolyhedralWireSmoother, ZEOQDPolyTopOperator)

 public:
  // Sets how far a point may be moved. There is no limit by default.
  virtual void SetChordalDeviation(double deviation) = 0;
  // Ends the smoothing of an edge once all its bars turn by less than this angle. By default, it ends when the points
  // hardly move any more.
  virtual void SetMaxAngleStopCriterion(double angle) = 0;
  // Divides bars that are longer than this before the smoothing.
  virtual void EnableInputSubdivision(double maxBarLength) = 0;
  // Removes the points that carry no shape after the smoothing.
  virtual void EnableOutputDecimation() = 0;
  // Sets the plane of the wires. Edges that would cross in it are smoothed less. The run fails if they still cross.
  virtual void SetRefMathPlane(const ZEOMathPlane& plane) = 0;

 protected:
  using ZEOQDPolyTopOperator::ZEOQDPolyTopOperator;
};

// Return null unless the body is polyhedral and made of wires alone. The plane of a body that is declared planar is
// computed.
ZEO_OPERATORS_API ZEOPolyhedralWireSmoother* ZEOCreatePolyhedralWireSmoother(ZEOGeoFactory* factory,
                                                                             ZEOTopData* topData, ZEOBody* body,
                                                                             unsigned char declaredPlanar);
ZEO_OPERATORS_API ZEOPolyhedralWireSmoother* ZEOCreatePlanarPolyWireSmoother(ZEOGeoFactory* factory,
                                                                             ZEOTopData* topData, ZEOBody* body);
