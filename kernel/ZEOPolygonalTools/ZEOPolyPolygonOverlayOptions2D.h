#pragma once

#include <algorithm>

#include "ZEOMathematics/ZEOTolerance.h"

class ZEOSoftwareConfiguration;

// What all algorithms on the planar arrangement can be told.
class ZEO_KERNEL_API ZEOPolyPolygonOverlayOptions2D {
 public:
  void SetSoftwareConfiguration(ZEOSoftwareConfiguration* configuration) { _configuration = configuration; }
  ZEOSoftwareConfiguration* GetSoftwareConfiguration() const { return _configuration; }
  void UpdateLevels() {}  // No behaviour depends on the level so far.

  // What lies nearer becomes common. Without either it is what rounding makes of equal places.
  void SetQDTolerance(const ZEOTolerance& tolerance) { _tolerance = tolerance.GetResolution(); }
  void SetOverlayingTolerance(double tolerance) { _tolerance = tolerance; }

  // Never below rounding, which grows with the coordinates.
  double GetEffectiveTolerance(double largestCoordinate) const {
    return std::max(_SweepMode ? _SweepResolution : _tolerance, 1e-12 * largestCoordinate);
  }

  unsigned char _SweepMode = 0;  // the resolution takes the place of the tolerance
  double _SweepResolution = 0.0;

 private:
  ZEOSoftwareConfiguration* _configuration = nullptr;
  double _tolerance = 0.0;
};
