#pragma once

#include "ZEOPolyhedralBodyOperators/ZEOPolyBVHMeasureBetween.h"

// The smallest gap on a line along a direction, whichever of them comes first on it.
class ZEO_KERNEL_API ZEOPolyBVHDirectionalMinimalDistance : public ZEOPolyBVHMeasureBetween {
 public:
  explicit ZEOPolyBVHDirectionalMinimalDistance(const ZEOTolerance& tolerance) : ZEOPolyBVHMeasureBetween(tolerance) {}

  // Of any length.
  void SetDirection(const ZEOMathVector& direction) { _direction = ZEOMathDirection(direction); }

 protected:
  bool Measure(const ZEOBVHTree& tree1, const ZEOBVHTree& tree2, Result& result) const override;

 private:
  ZEOMathDirection _direction;
};
