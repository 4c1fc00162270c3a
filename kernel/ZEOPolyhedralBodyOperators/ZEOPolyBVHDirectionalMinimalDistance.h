#pragma once

#include "ZEOPolyhedralBodyOperators/ZEOPolyBVHMeasureBetween.h"

// Measures the smallest gap between what two trees hold, on lines along a direction. It doesn't matter which of them
// comes first on the line.
class ZEO_KERNEL_API ZEOPolyBVHDirectionalMinimalDistance : public ZEOPolyBVHMeasureBetween {
 public:
  explicit ZEOPolyBVHDirectionalMinimalDistance(const ZEOTolerance& tolerance) : ZEOPolyBVHMeasureBetween(tolerance) {}

  // The direction may have any length.
  void SetDirection(const ZEOMathVector& direction) { _direction = ZEOMathDirection(direction); }

 protected:
  bool Measure(const ZEOBVHTree& tree1, const ZEOBVHTree& tree2, Result& result) const override;

 private:
  ZEOMathDirection _direction;
};
