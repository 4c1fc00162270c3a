#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOMathematics/ZEOMathPlane.h"

class ZEOBody;
class ZEOMathBox;
class ZEOTopology;

// How far a body has to be moved along a direction to pass another one.
class ZEO_OPERATORS_API ZEOQDPolyReach {
 public:
  ZEOQDPolyReach(const ZEOTopology& moved, const ZEOMathDirection& direction);

  // The offsets at which it lies wholly before and wholly behind what it can meet of the target, by that margin at
  // least. 1 when it passes beside the target, without offsets when that is an infinite plane; E_FAIL without boxes.
  HRESULT GetRange(const ZEOBody& target, double margin, double& low, double& high) const;

 private:
  HRESULT GetBoxOver(const ZEOMathBox& moved, const ZEOBody& target, ZEOMathBox& box) const;

  const double _Resolution;
  const ZEOMathPlane _Across;       // to the direction
  ZEOListValZEOMathPoint _Corners;  // of the oriented box of what is moved; none without box
};
