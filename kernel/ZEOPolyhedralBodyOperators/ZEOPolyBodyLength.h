#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOMathPoint;
class ZEOPolyBody;

// Measures the edges of a body along the chains that they make.
class ZEO_KERNEL_API ZEOPolyBodyLength {
 public:
  // Start and end of the chain of the first edge, in its direction, and the place halfway. Several chains are walked
  // one after the other: the last one gives the end. 1 and zeros without length.
  HRESULT ComputeEdgesLength(const ZEOPolyBody& body, double& length, ZEOMathPoint& start, ZEOMathPoint& end,
                             ZEOMathPoint& middle, ZEOMathPoint& centre) const;
};
