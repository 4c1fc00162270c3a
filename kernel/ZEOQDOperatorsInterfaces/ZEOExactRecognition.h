#pragma once

#include "ZEOQDModelInterfaces/ZEOOperatorOptions.h"
#include "ZEOQDOperatorsInterfaces/ZEOIPQDTopOperator.h"

class ZEOCrvLimits;
class ZEOCurve;
class ZEOMathDirection;
class ZEOMathPlane;
class ZEOMathPoint;
class ZEOMathTransformation;

// Tells the line or circle on which an edge runs: its exact curve, or the one for which its polyline stands.
class ZEO_KERNEL_API ZEOIPQDEdgeToCanonic : public ZEOIPQDOperator {
 public:
  // Only a circle counts. `Run` answers 0 when the edge is recognised, else 1.
  virtual void AskForCircle() = 0;
  // The line or circle itself, with the edge's limits on it; null without.
  virtual ZEOCurve* GetCanonicalCurve(ZEOCrvLimits& limits) const = 0;
  // Yes for a circle. The angles, the smaller one first, turn from the first to the second direction of the plane.
  virtual unsigned char GetCircle(ZEOMathPlane& plane, double& radius, double& startAngle, double& endAngle) const = 0;
};
// The mode is always 1.
ZEO_KERNEL_API ZEOIPQDEdgeToCanonic* ZEOPQDCreateEdgeToCanonic(ZEOGeoFactory* factory,
                                                               ZEOSoftwareConfiguration* configuration, ZEOEdge* edge,
                                                               int mode);

// The sags that suit a model. The caller deletes it.
class ZEO_KERNEL_API ZEOPQDTessParamAccess {
 public:
  explicit ZEOPQDTessParamAccess(double resolution) : _Resolution(resolution) {}

  // E_FAIL for an unknown level.
  HRESULT GetSagValue(ZEOQDTessAccuracyLevel level, double& sag) const;
  double GetOptimizedSagValue() const;
  HRESULT GetSagRange(double& minimum, double& maximum) const;

 private:
  double _Resolution;
};
// Null without factory.
ZEO_KERNEL_API ZEOPQDTessParamAccess* ZEOPQDCreateTessParamAccess(ZEOGeoFactory* factory,
                                                                  ZEOSoftwareConfiguration* configuration);

class ZEO_KERNEL_API ZEOKVXPickOperatorResultIterator : public ZEOKVXUnknown {
 public:
  virtual unsigned char IsAtEnd() const = 0;
};

// Finds what of its bodies a ray meets.
class ZEO_KERNEL_API ZEOIPQDPickOperator : public ZEOKVXUnknown {
 public:
  // The transformation moves the body into the model. Only faces are met, so tolerance and angle change nothing, and
  // they are met at any distance. E_FAIL for a body without faces.
  virtual HRESULT AddBody(ZEOBody* body, const ZEOMathTransformation& transformation, unsigned char flag,
                          double tolerance, double range, double angle) = 0;
  // 0 good.
  virtual int Run(const ZEOMathPoint& origin, const ZEOMathDirection& direction) = 0;
  // 1 and null when nothing was met.
  virtual HRESULT GetResult(ZEOKVXPickOperatorResultIterator*& result) = 0;
};
// Null without configuration.
ZEO_KERNEL_API ZEOIPQDPickOperator* ZEOPQDCreatePickOperator(ZEOSoftwareConfiguration* configuration);
