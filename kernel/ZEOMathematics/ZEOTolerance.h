#pragma once

#include "ZEOMathematics/ZEOMathConstants.h"
#include "ZEOSysTS/ZEOExport.h"

// The thresholds of one geometry factory. All lengths grow in proportion to the resolution, their squares with its
// square; angles and ratios are the same at every scale.
class ZEO_KERNEL_API ZEOTolerance {
 public:
  // A resolution that is no positive number gives the default values and the error state.
  // Without a model size, the model is 1e9 resolutions large.
  explicit constexpr ZEOTolerance(double resolution = 0.001, double modelSize = 0.0);

  // Above 0: the set was asked for with a wrong resolution.
  constexpr int GetErrorCount() const { return _errorCount; }

  // Lengths, from the smallest that is more than rounding to one that no model reaches.
  constexpr double EpsilonForLengthTest() const { return 1e-7 * _scale; }
  constexpr double EpsgForLengthTest() const { return 1e-5 * _scale; }
  constexpr double LargeEpsgForLengthTest() const { return 1e-4 * _scale; }
  // Two points closer than this are one.
  constexpr double ResolutionForLengthTest() const { return _resolution; }
  constexpr double GetResolution() const { return _resolution; }
  constexpr double LargeResolutionForLengthTest() const { return 1e-2 * _scale; }
  constexpr double CoarseResolutionForLengthTest() const { return 1e-1 * _scale; }
  // Wires on a shell lie up to a resolution beside it, and what cuts along them moves them as far again.
  constexpr double ReachOfWiresOnShells() const { return 2 * _resolution; }
  // The model is the cube in which every coordinate lies within plus and minus this.
  constexpr double ModelSize() const { return _modelSize; }
  constexpr double ModelInfinite() const { return 100 * _modelSize; }
  constexpr double Infinite() const { return ZEOMathInfinite; }

  // For comparison with squared lengths.
  constexpr double SquareEpsgForLengthTest() const { return 1e-10 * _scale * _scale; }
  constexpr double SquareResolutionForLengthTest() const { return 1e-6 * _scale * _scale; }
  constexpr double SquareLargeResolutionForLengthTest() const { return 1e-4 * _scale * _scale; }

  // Ratios, parameters from 0 to 1, products of unit vectors.
  constexpr double EpsgForRelativeTest() const { return 1e-6; }
  constexpr double LargeEpsgForRelativeTest() const { return 1e-4; }

  // Angles.
  constexpr double EpsgForAngleTest() const { return 1e-6; }
  constexpr double LargeEpsgForAngleTest() const { return 1e-3; }
  constexpr double SharpAngleForTest() const { return ZEOMathSharpAngle; }

  // Factor for lengths that are given for the default resolution.
  constexpr double GetScale() const { return _scale; }
  // From 1 (tiny) over 3 (default) to 5 (huge); 6 in error state.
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

// Writes to the trace stream that the set is in error state, and returns.
ZEO_KERNEL_API void ZEOToleranceError(const ZEOTolerance& tolerance);

// The set for the resolution 0.001, for work without a factory.
ZEO_KERNEL_API const ZEOTolerance& ZEOGetDefaultTolerance();
