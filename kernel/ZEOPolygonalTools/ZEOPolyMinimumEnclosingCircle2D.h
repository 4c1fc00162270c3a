#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOMathematics/ZEOMathPoint2D.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOPolyPolygon2D;

// The smallest circle around all vertices of a polygon.
class ZEO_KERNEL_API ZEOPolyMinimumEnclosingCircle2D {
 public:
  explicit ZEOPolyMinimumEnclosingCircle2D(const ZEOPolyPolygon2D& polygon) : _polygon(polygon) {}
  // The radius may exceed the smallest one by the tolerance. E_FAIL without vertices.
  HRESULT Run(double tolerance, ZEOMathPoint2D& centre, double& radius) const;

 private:
  const ZEOPolyPolygon2D& _polygon;
};
