#pragma once

#include "ZEOQDModelInterfaces/ZEOOperatorOptions.h"
#include "ZEOQDOperatorsInterfaces/ZEOIPQDTopOperator.h"

class ZEOCrvLimits;
class ZEOCurve;
class ZEOMathDirection;
class ZEOMathPlane;
class ZEOMathPoint;
class ZEOMathTransformation;

// Finds the line or circle on which an edge runs: its exact curve, or the one that its polyline represents.
class ZEO_KERNEL_API ZEOIPQDEdgeToCanonic : public ZEOIPQDOperator {
 public:
  // Accepts only circles. `Run` returns 0 if the edge is recognised, otherwise 1.
  virtual void AskForCircle() = 0;
  // Returns the line or circle itself, and the edge's limits on it. Returns null if there is none.
  virtual ZEOCurve* GetCanonicalCurve(ZEOCrvLimits& limits) const = 0;
  // Returns whether the curve is a circle. The smaller angle is the first one. Angles run from the first to the second
  // direction of the plane.
  virtual unsigned char GetCircle(ZEOMathPlane& plane, double& radius, double& startAngle, double& endAngle) const = 0;
};
// `mode` is always 1.
ZEO_KERNEL_API ZEOIPQDEdgeToCanonic* ZEOPQDCreateEdgeToCanonic(ZEOGeoFactory* factory,
                                                               ZEOSoftwareConfiguration* configuration, ZEOEdge* edge,
                                                               int mode);

// Suitable sags for a model. The caller deletes the object.
class ZEO_KERNEL_API ZEOPQDTessParamAccess {
 public:
  explicit ZEOPQDTessParamAccess(double resolution) : _Resolution(resolution) {}

  // Returns E_FAIL for an unknown level.
  HRESULT GetSagValue(ZEOQDTessAccuracyLevel level, double& sag) const;
  double GetOptimizedSagValue() const;
  HRESULT GetSagRange(double& minimum, double& maximum) const;

 private:
  double _Resolution;
};
// Returns null without a factory.
ZEO_KERNEL_API ZEOPQDTessParamAccess* ZEOPQDCreateTessParamAccess(ZEOGeoFactory* factory,
                                                                  ZEOSoftwareConfiguration* configuration);

class ZEO_KERNEL_API ZEOKVXPickOperatorResultIterator : public ZEOKVXUnknown {
 public:
  virtual unsigned char IsAtEnd() const = 0;
};

// Finds the faces of bodies that a ray meets.
class ZEO_KERNEL_API ZEOIPQDPickOperator : public ZEOKVXUnknown {
 public:
  // The transformation moves the body to the model. Only faces are found, at any distance, so `tolerance`, `range` and
  // `angle` have no effect. Returns E_FAIL for a body without faces.
  virtual HRESULT AddBody(ZEOBody* body, const ZEOMathTransformation& transformation, unsigned char flag,
                          double tolerance, double range, double angle) = 0;
  // Returns 0 on success.
  virtual int Run(const ZEOMathPoint& origin, const ZEOMathDirection& direction) = 0;
  // Returns 1 and null if nothing was met.
  virtual HRESULT GetResult(ZEOKVXPickOperatorResultIterator*& result) = 0;
};
// Returns null without a configuration.
ZEO_KERNEL_API ZEOIPQDPickOperator* ZEOPQDCreatePickOperator(ZEOSoftwareConfiguration* configuration);
