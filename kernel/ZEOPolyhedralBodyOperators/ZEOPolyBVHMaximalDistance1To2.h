#pragma once

#include "ZEOPolyhedralBodyOperators/ZEOPolyBVHMeasureBetween.h"

// How far what tree 1 holds goes away from what tree 2 holds, right to the resolution.
class ZEO_KERNEL_API ZEOPolyBVHMaximalDistance1To2 : public ZEOPolyBVHMeasureBetween {
 public:
  explicit ZEOPolyBVHMaximalDistance1To2(const ZEOTolerance& tolerance) : ZEOPolyBVHMeasureBetween(tolerance) {}

 protected:
  bool Measure(const ZEOBVHTree& tree1, const ZEOBVHTree& tree2, Result& result) const override;
};
