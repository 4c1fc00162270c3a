#pragma once

#include "ZEOMathematics/ZEOMathConstants.h"
#include "ZEOSysTS/ZEOExport.h"

// The thresholds of one geometry factory. All lengths are proportional to the resolution, and squares to its square.
// Angles and ratios are the same at every scale.
class ZEO_KERNEL_API ZEOTolerance {
 public:
  // A resolution that isn't a positive number gives the default values and the error state. Without a model size, it is
  // 1e9 resolutions.
  explicit constexpr ZEOTolerance(double resolution = 0.001, double modelSize = 0.0);

  // Above 0 if the resolution was invalid.
  constexpr int GetErrorCount() const { return _errorCount; }

  // Lengths, from the smallest one above rounding errors to one that no model reaches.
  constexpr double EpsilonForLengthTest() const { return 1e-7 * _scale; }
  constexpr double EpsgForLengthTest() const { return 1e-5 * _scale; }
  constexpr double LargeEpsgForLengthTest() const { return 1e-4 * _scale; }
  // Points that are closer than this count as one.
  constexpr double ResolutionForLengthTest() const { return _resolution; }
  constexpr double GetResolution() const { return _resolution; }
  constexpr double LargeResolutionForLengthTest() const { return 1e-2 * _scale; }
  constexpr double CoarseResolutionForLengthTest() const { return 1e-1 * _scale; }
  // Wires on a shell may lie a resolution beside it, and cuts along them may move them as far again.
  constexpr double ReachOfWiresOnShells() const { return 2 * _resolution; }
  // All coordinates of a model lie between minus and plus this.
  constexpr double ModelSize() const { return _modelSize; }
  constexpr double ModelInfinite() const { return 100 * _modelSize; }
  constexpr double Infinite() const { return ZEOMathInfinite; }

  // To compare with squared lengths.
  constexpr double SquareEpsgForLengthTest() const { return 1e-10 * _scale * _scale; }
  constexpr double SquareResolutionForLengthTest() const { return 1e-6 * _scale * _scale; }
  constexpr double SquareLargeResolutionForLengthTest() const { return 1e-4 * _scale * _scale; }

  // For ratios, parameters from 0 to 1, and products of unit vectors.
  constexpr double EpsgForRelativeTest() const { return 1e-6; }
  constexpr double LargeEpsgForRelativeTest() const { return 1e-4; }

  // Angles, in radians.
  constexpr double EpsgForAngleTest() const { return 1e-6; }
  constexpr double LargeEpsgForAngleTest() const { return 1e-3; }
  constexpr double SharpAngleForTest() const { return ZEOMathSharpAngle; }

  // The factor for lengths that are given for the default resolution.
  constexpr double GetScale() const { return _scale; }
  // Returns a number from 1 (tiny) to 5 (huge), by default 3, or 6 in the error state.
  constexpr int GetScaleCategory() const;

 private:
  double _resolution = 0.001;
  double _scale = 1.0;
  double _modelSize = 1e6;
  int _errorCount = 0;
};

constexpr ZEOTolerance::ZEOTolerance(double resolution, double modelSize) {
  if (resolution > 0.0 && resolution <= ZEOMathInfinite) {
    _resolution = resolution;
    _scale = resolution / 0.001;
    _modelSize = modelSize > 0.0 ? modelSize : 1e6 * _scale;
  } else {
    _errorCount = 1;
  }
}

constexpr int ZEOTolerance::GetScaleCategory() const {
  if (_errorCount > 0) return 6;
  if (_scale < 0.001) return 1;
  if (_scale < 0.1) return 2;
  if (_scale < 10) return 3;
  return _scale < 1000 ? 4 : 5;
}

// Writes to the trace stream that the tolerance is in the error state. Then the run continues.
ZEO_KERNEL_API void ZEOToleranceError(const ZEOTolerance& tolerance);

// Returns the thresholds for the resolution 0.001, for work without a factory.
ZEO_KERNEL_API const ZEOTolerance& ZEOGetDefaultTolerance();
