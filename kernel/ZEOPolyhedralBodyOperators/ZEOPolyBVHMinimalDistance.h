#pragma once

#include "ZEOPolyhedralBodyOperators/ZEOPolyBVHMeasureBetween.h"

// How near they come to each other.
class ZEO_KERNEL_API ZEOPolyBVHMinimalDistance : public ZEOPolyBVHMeasureBetween {
 public:
  explicit ZEOPolyBVHMinimalDistance(const ZEOTolerance& tolerance) : ZEOPolyBVHMeasureBetween(tolerance) {}

 protected:
  bool Measure(const ZEOBVHTree& tree1, const ZEOBVHTree& tree2, Result& result) const override;
};
