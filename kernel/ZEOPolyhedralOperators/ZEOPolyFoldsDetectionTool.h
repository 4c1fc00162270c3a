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
  // No answer depends on tolerance or configuration.
  ZEOPolyFoldsDetectionTool(const ZEOTolerance&, ZEOSoftwareConfiguration*) {}

  // Two bars make a fold when the angle between them, seen from their common point, is smaller than that: half a turn
  // for a straight line. 120 degrees at first.
  void SetAngularThresholdInsideCurve(double angle) { _threshold = angle; }

  // The ranks of the inner points with a fold, rising. 1 when there is none. The first list stays empty.
  HRESULT DetectFoldPointsOnCurve(const ZEOIPolyCurve* curve, ZEORawCollint& unused, ZEORawCollint& ranks) const;

 private:
  double _threshold = 2 * ZEOPI / 3;
};
