#pragma once

#include "ZEOPolyhedralBodyOperators/ZEOPolyBVHMeasureBetween.h"

// Measures the smallest distance between what two trees hold.
class ZEO_KERNEL_API ZEOPolyBVHMinimalDistance : public ZEOPolyBVHMeasureBetween {
 public:
  explicit ZEOPolyBVHMinimalDistance(const ZEOTolerance& tolerance) : ZEOPolyBVHMeasureBetween(tolerance) {}

 protected:
  bool Measure(const ZEOBVHTree& tree1, const ZEOBVHTree& tree2, Result& result) const override;
};
