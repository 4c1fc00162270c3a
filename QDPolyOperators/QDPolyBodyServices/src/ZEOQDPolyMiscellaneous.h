#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOMathDirection;
class ZEOMathPoint;
class ZEOMathTransformation;
class ZEOTolerance;

// Geometry for callers that have no tool kit.
class ZEO_OPERATORS_API ZEOQDPolyMiscellaneous {
 public:
  // The similarity that takes the segment from[0]-from[1] to to[0]-to[1], and the plane through the one and the given
  // direction to the plane through the other and that direction. By default it is the direction of the move.
  // E_FAIL for segments that are too short or run along the given direction, and without one for those that stay where
  // they are.
  static HRESULT ComputeTransfoMatrix(const ZEOMathPoint from[2], const ZEOMathPoint to[2],
                                      const ZEOTolerance& tolerance, ZEOMathTransformation& transformation,
                                      const ZEOMathDirection* direction = nullptr);
  // The same with a threshold of its own for 1 - |cos| of the angle below which two directions are parallel.
  static HRESULT ComputeTransfoMatrix(const ZEOMathPoint from[2], const ZEOMathPoint to[2],
                                      const ZEOTolerance& tolerance, double parallelism,
                                      ZEOMathTransformation& transformation, const ZEOMathDirection* direction);
};
