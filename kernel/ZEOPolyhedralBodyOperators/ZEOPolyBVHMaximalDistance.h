#pragma once

#include "ZEOPolyhedralBodyOperators/ZEOPolyBVHMaximalDistance1To2.h"

// Measures the Hausdorff distance: the largest distance from a point of either side to the other side.
class ZEO_KERNEL_API ZEOPolyBVHMaximalDistance : public ZEOPolyBVHMaximalDistance1To2 {
 public:
  using ZEOPolyBVHMaximalDistance1To2::ZEOPolyBVHMaximalDistance1To2;

 protected:
  bool Measure(const ZEOBVHTree& tree1, const ZEOBVHTree& tree2, Result& result) const override;
};
