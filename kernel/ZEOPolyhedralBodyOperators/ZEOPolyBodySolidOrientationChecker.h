#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOPolyBody;

// Tells on which side the triangles of a closed body have its matter. Two-sided faces are left out.
class ZEO_KERNEL_API ZEOPolyBodySolidOrientationChecker {
 public:
  explicit ZEOPolyBodySolidOrientationChecker(const ZEOTolerance& tolerance) : _tolerance(tolerance) {}

  // 0 the triangles face outwards, 1 inwards, negative when the body is open or encloses nothing.
  [[nodiscard]] HRESULT Run(ZEOPolyBody& body, int = 1) const;

 private:
  ZEOTolerance _tolerance;
};
