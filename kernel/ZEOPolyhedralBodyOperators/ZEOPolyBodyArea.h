#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOMathPoint;
class ZEOPolyBody;
class ZEOPolyFace;

// Measures the area of faces, counting only one side of each.
class ZEO_KERNEL_API ZEOPolyBodyArea {
 public:
  // Return 1 and zeros if there is no area.
  HRESULT ComputeBodyArea(const ZEOPolyBody& body, ZEOMathPoint& centre, double& area) const;
  HRESULT ComputeFacesArea(const std::vector<const ZEOPolyFace*>& faces, ZEOMathPoint& centre, double& area) const;
  // Returns 0 for null.
  static double ComputeFaceArea(const ZEOPolyFace* face);
};
