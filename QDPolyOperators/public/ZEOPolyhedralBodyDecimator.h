#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"

// Removes points from the meshes of a polyhedral body, or from the polylines of a body of wires. The result has the
// same cells as the body and stays within the chordal deviation of it.
class ZEO_OPERATORS_API ZEOPolyhedralBodyDecimator : public ZEOQDPolyTopOperator {
  ZEO_META_CLASS(ZEOPolyhedralBodyDecimator, ZEOQDPolyTopOperator)

 public:
  // Sets the chordal deviation, for faces and edges together or for each. The default is the resolution.
  virtual void SetChordalDeviation(double deviation) = 0;
  virtual void SetChordalDeviations(double face, double edge) = 0;
  // Edges that bound only one face keep all their points.
  virtual void DoFreezeBoundaryBars(unsigned char on) = 0;
  // Sets by how much the bars that one new bar replaces on an edge may turn in total. There is no limit by default.
  virtual void SetEdgeBarAngleLimiter(double maxAngle) = 0;

 protected:
  using ZEOQDPolyTopOperator::ZEOQDPolyTopOperator;
};

// Returns null unless the body is polyhedral.
ZEO_OPERATORS_API ZEOPolyhedralBodyDecimator* ZEOCreatePolyhedralBodyDecimator(ZEOGeoFactory* factory,
                                                                               ZEOTopData* topData, ZEOBody* body);
