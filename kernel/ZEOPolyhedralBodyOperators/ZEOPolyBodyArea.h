#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOMathPoint;
class ZEOPolyBody;
class ZEOPolyFace;

// Measures the faces of a body; the two sides of a face count once.
class ZEO_KERNEL_API ZEOPolyBodyArea {
 public:
  // 1 and zeros without area.
  HRESULT ComputeBodyArea(const ZEOPolyBody& body, ZEOMathPoint& centre, double& area) const;
  // The same of some faces.
  HRESULT ComputeFacesArea(const std::vector<const ZEOPolyFace*>& faces, ZEOMathPoint& centre, double& area) const;
  // 0 for null.
  static double ComputeFaceArea(const ZEOPolyFace* face);
};
