#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOMathPoint;
class ZEOPolyBody;

// Tells whether a point lies in what a body encloses: in one of its volumes, or inside its skin, whichever way that
// faces.
class ZEO_KERNEL_API ZEOPolyBodyInclusion {
 public:
  explicit ZEOPolyBodyInclusion(const ZEOTolerance& tolerance) : _tolerance(tolerance) {}

  // 0 inside, 1 outside, negative on the skin (within the resolution), or when the skin is open towards the point.
  [[nodiscard]] HRESULT Run(const ZEOMathPoint& point, ZEOPolyBody& body, void* = nullptr, int = 1) const;

 private:
  ZEOTolerance _tolerance;
};
