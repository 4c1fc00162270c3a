#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOMathematics/ZEOMathPlane.h"

class ZEOBody;
class ZEOMathBox;
class ZEOTopology;

// Computes how far a body has to be moved along a direction to pass another one.
class ZEO_OPERATORS_API ZEOQDPolyReach {
 public:
  ZEOQDPolyReach(const ZEOTopology& moved, const ZEOMathDirection& direction);

  // Gets the offset at which the moved object lies completely before the part of the target that it can meet, and the
  // one at which it lies completely behind it, by at least `margin`. Returns 1 if it passes beside the target; if that
  // is an infinite plane, there are no offsets then. Returns E_FAIL if an object has no box.
  HRESULT GetRange(const ZEOBody& target, double margin, double& low, double& high) const;

 private:
  HRESULT GetBoxOver(const ZEOMathBox& moved, const ZEOBody& target, ZEOMathBox& box) const;

  const double _Resolution;
  const ZEOMathPlane _Across;       // perpendicular to the direction
  ZEOListValZEOMathPoint _Corners;  // of the oriented box of the moved object; empty if it has none
};
