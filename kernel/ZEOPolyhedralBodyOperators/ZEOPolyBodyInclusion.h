#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOMathPoint;
class ZEOPolyBody;

// Determines whether a point lies inside a body: in one of its volumes, or inside its skin, whichever way that faces.
class ZEO_KERNEL_API ZEOPolyBodyInclusion {
 public:
  explicit ZEOPolyBodyInclusion(const ZEOTolerance& tolerance) : _tolerance(tolerance) {}

  // Returns 0 inside, 1 outside, and a negative value if the point is on the skin (within the resolution), or if the
  // skin has an opening.
  [[nodiscard]] HRESULT Run(const ZEOMathPoint& point, ZEOPolyBody& body, void* = nullptr, int = 1) const;

 private:
  ZEOTolerance _tolerance;
};
