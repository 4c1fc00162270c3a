#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"

// Thins out a polyhedral body: the meshes of its faces, or of a body of wires the polylines. The result has the same
// cells as the body, and lies no farther from it than allowed.
class ZEO_OPERATORS_API ZEOPolyhedralBodyDecimator : public ZEOQDPolyTopOperator {
  ZEO_META_CLASS(ZEOPolyhedralBodyDecimator, ZEOQDPolyTopOperator)

 public:
  // For faces and edges alike, or for each. Without, it is the resolution.
  virtual void SetChordalDeviation(double deviation) = 0;
  virtual void SetChordalDeviations(double face, double edge) = 0;
  // Edges of one face alone keep all their points.
  virtual void DoFreezeBoundaryBars(unsigned char on) = 0;
  // The old bars in the place of a new one on an edge turn by no more than that in all. No limit unless set.
  virtual void SetEdgeBarAngleLimiter(double maxAngle) = 0;

 protected:
  using ZEOQDPolyTopOperator::ZEOQDPolyTopOperator;
};

// Null unless the body is polyhedral.
ZEO_OPERATORS_API ZEOPolyhedralBodyDecimator* ZEOCreatePolyhedralBodyDecimator(ZEOGeoFactory* factory,
                                                                               ZEOTopData* topData, ZEOBody* body);
