#pragma once

#include <algorithm>

#include "ZEOMathematics/ZEOTolerance.h"

class ZEOSoftwareConfiguration;

// Options of all algorithms based on the planar arrangement.
class ZEO_KERNEL_API ZEOPolyPolygonOverlayOptions2D {
 public:
  void SetSoftwareConfiguration(ZEOSoftwareConfiguration* configuration) { _configuration = configuration; }
  ZEOSoftwareConfiguration* GetSoftwareConfiguration() const { return _configuration; }
  void UpdateLevels() {}  // no behaviour depends on the level so far

  // Elements closer than the tolerance are merged. By default, only rounding errors between equal positions are
  // removed.
  void SetQDTolerance(const ZEOTolerance& tolerance) { _tolerance = tolerance.GetResolution(); }
  void SetOverlayingTolerance(double tolerance) { _tolerance = tolerance; }

  // The tolerance is never below the rounding error, which increases with the coordinates.
  double GetEffectiveTolerance(double largestCoordinate) const {
    return std::max(_SweepMode ? _SweepResolution : _tolerance, 1e-12 * largestCoordinate);
  }

  unsigned char _SweepMode = 0;  // with 1, the resolution replaces the tolerance
  double _SweepResolution = 0.0;

 private:
  ZEOSoftwareConfiguration* _configuration = nullptr;
  double _tolerance = 0.0;
};
