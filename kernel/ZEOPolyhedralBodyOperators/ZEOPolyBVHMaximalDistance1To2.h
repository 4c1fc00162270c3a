#pragma once

#include "ZEOPolyhedralBodyOperators/ZEOPolyBVHMeasureBetween.h"

// Measures the one-sided Hausdorff distance: the largest distance from a point in tree 1 to what tree 2 holds. It is
// exact to the resolution.
class ZEO_KERNEL_API ZEOPolyBVHMaximalDistance1To2 : public ZEOPolyBVHMeasureBetween {
 public:
  explicit ZEOPolyBVHMaximalDistance1To2(const ZEOTolerance& tolerance) : ZEOPolyBVHMeasureBetween(tolerance) {}

 protected:
  bool Measure(const ZEOBVHTree& tree1, const ZEOBVHTree& tree2, Result& result) const override;
};
