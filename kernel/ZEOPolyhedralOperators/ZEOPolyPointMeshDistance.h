#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOIPolyMeshTriangleIterator;
class ZEOMathPoint;

// Finds the position on a mesh that is nearest to a point.
class ZEO_KERNEL_API ZEOPolyPointMeshDistance {
 public:
  // A position closer to a bar or corner than `margin` counts as on it. The resolution has no effect.
  ZEOPolyPointMeshDistance(double resolution, double margin);

  // Returns the nearest triangle (the first one of several), the SQUARED distance, and the weights of the triangle's
  // corners. `kind` receives 0 inside the triangle; 1, 2, 3 on its bar first-second, second-third, first-third; 4, 5, 6
  // at its first, second, third corner. Returns E_FAIL if there are no triangles.
  HRESULT Run(ZEOIPolyMeshTriangleIterator& triangles, const ZEOMathPoint& point, int& triangle, double& squareDistance,
              int& kind, double weights[3]) const;

 private:
  double _margin;
};
