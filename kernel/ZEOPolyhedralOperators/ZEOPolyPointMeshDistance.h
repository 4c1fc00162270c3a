#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOIPolyMeshTriangleIterator;
class ZEOMathPoint;

// Finds the place on a mesh that is nearest to a point.
class ZEO_KERNEL_API ZEOPolyPointMeshDistance {
 public:
  // A place nearer than the margin to a bar or corner counts as on it. The resolution changes nothing.
  ZEOPolyPointMeshDistance(double resolution, double margin);

  // The triangle, on a tie the first one, the SQUARED distance, and the weights of the triangle's corners.
  // Kind: 0 inside the triangle; 1, 2, 3 on its bar first-second, second-third, first-third; 4, 5, 6 at its first,
  // second, third corner. E_FAIL without any triangle.
  HRESULT Run(ZEOIPolyMeshTriangleIterator& triangles, const ZEOMathPoint& point, int& triangle, double& squareDistance,
              int& kind, double weights[3]) const;

 private:
  double _margin;
};
