#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOMathPoint;
class ZEOPolyBody;

// Measures the edges of a body along the chains that they form.
class ZEO_KERNEL_API ZEOPolyBodyLength {
 public:
  // `start` and `end` are those of the chain with the first edge, in that edge's direction; `middle` is the point
  // halfway. If there are several chains, they are followed one after the other, and `end` is that of the last one.
  // Returns 1 and zeros if there is no length.
  HRESULT ComputeEdgesLength(const ZEOPolyBody& body, double& length, ZEOMathPoint& start, ZEOMathPoint& end,
                             ZEOMathPoint& middle, ZEOMathPoint& centre) const;
};
