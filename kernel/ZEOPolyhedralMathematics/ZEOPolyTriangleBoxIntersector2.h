#pragma once

#include "ZEOPolyhedralMathematics/ZEOPolyExactArithmetic.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOMathBox;

// Tests whether a triangle and an axis-aligned box have a common point. Touching counts.
class ZEO_KERNEL_API ZEOPolyTriangleBoxIntersector2 {
 public:
  explicit ZEOPolyTriangleBoxIntersector2(const ZEOPolyExactArithmetic& arithmetic) : _arithmetic(arithmetic) {}

  unsigned char Run(const ZEOMathPoint triangle[3], const ZEOMathBox& box) const;

 private:
  ZEOPolyExactArithmetic _arithmetic;
};
