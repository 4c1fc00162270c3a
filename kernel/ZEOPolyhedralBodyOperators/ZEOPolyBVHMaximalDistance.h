#pragma once

#include "ZEOPolyhedralBodyOperators/ZEOPolyBVHMaximalDistance1To2.h"

// How far either goes away from the other one.
class ZEO_KERNEL_API ZEOPolyBVHMaximalDistance : public ZEOPolyBVHMaximalDistance1To2 {
 public:
  using ZEOPolyBVHMaximalDistance1To2::ZEOPolyBVHMaximalDistance1To2;

 protected:
  bool Measure(const ZEOBVHTree& tree1, const ZEOBVHTree& tree2, Result& result) const override;
};
