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
  // Computes the similarity that maps the segment from[0]-from[1] to the segment to[0]-to[1], and the plane through the
  // first segment and `direction` to the plane through the second segment and `direction`. The default is the direction
  // of the move. Returns E_FAIL if a segment is too short or parallel to `direction`. Without `direction`, returns
  // E_FAIL also if the segments aren't moved.
  static HRESULT ComputeTransfoMatrix(const ZEOMathPoint from[2], const ZEOMathPoint to[2],
                                      const ZEOTolerance& tolerance, ZEOMathTransformation& transformation,
                                      const ZEOMathDirection* direction = nullptr);
  // Computes this similarity with another threshold for parallel directions: `parallelism` is the limit for 1 - |cos|
  // of their angle.
  static HRESULT ComputeTransfoMatrix(const ZEOMathPoint from[2], const ZEOMathPoint to[2],
                                      const ZEOTolerance& tolerance, double parallelism,
                                      ZEOMathTransformation& transformation, const ZEOMathDirection* direction);
};
