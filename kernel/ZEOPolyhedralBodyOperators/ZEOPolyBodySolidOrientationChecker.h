#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOPolyBody;

// Determines on which side of its triangles a closed body has its matter. Two-sided faces are ignored.
class ZEO_KERNEL_API ZEOPolyBodySolidOrientationChecker {
 public:
  explicit ZEOPolyBodySolidOrientationChecker(const ZEOTolerance& tolerance) : _tolerance(tolerance) {}

  // Returns 0 if the triangles face outwards, 1 if they face inwards, a negative value if the body is open or encloses
  // nothing.
  [[nodiscard]] HRESULT Run(ZEOPolyBody& body, int = 1) const;

 private:
  ZEOTolerance _tolerance;
};
