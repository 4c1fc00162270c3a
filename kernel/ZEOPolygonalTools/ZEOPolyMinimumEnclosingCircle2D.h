#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOMathematics/ZEOMathPoint2D.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOPolyPolygon2D;

// Computes the smallest circle around all vertices of a polygon.
class ZEO_KERNEL_API ZEOPolyMinimumEnclosingCircle2D {
 public:
  explicit ZEOPolyMinimumEnclosingCircle2D(const ZEOPolyPolygon2D& polygon) : _polygon(polygon) {}
  // The radius may exceed the smallest one by the tolerance. Returns E_FAIL if there are no vertices.
  HRESULT Run(double tolerance, ZEOMathPoint2D& centre, double& radius) const;

 private:
  const ZEOPolyPolygon2D& _polygon;
};
