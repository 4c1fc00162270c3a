#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOMathematics/ZEOMathConstants.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOIPolyCurve;
class ZEOSoftwareConfiguration;
class ZEOTolerance;

// Finds the corners of polylines.
class ZEO_KERNEL_API ZEOPolyFoldsDetectionTool {
 public:
  // Tolerance and configuration have no effect.
  ZEOPolyFoldsDetectionTool(const ZEOTolerance&, ZEOSoftwareConfiguration*) {}

  // Sets the angle between two bars, seen from their common point, below which this point is a fold. For a straight
  // line, that angle is 180 degrees. The default is 120 degrees.
  void SetAngularThresholdInsideCurve(double angle) { _threshold = angle; }

  // `ranks` receives the ranks of the inner points with a fold, in ascending order. Returns 1 if there are none. The
  // first list stays empty.
  HRESULT DetectFoldPointsOnCurve(const ZEOIPolyCurve* curve, ZEORawCollint& unused, ZEORawCollint& ranks) const;

 private:
  double _threshold = 2 * ZEOPI / 3;
};
