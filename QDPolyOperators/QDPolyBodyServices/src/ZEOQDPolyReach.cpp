#include "QDPolyBodyServices/ZEOQDPolyReach.h"

#include <algorithm>
#include <cmath>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOSurface.h"
#include "ZEOMathematics/ZEOMathOBB.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"

namespace {

// The box of the points in the frame of the plane: the third axis is the normal.
ZEOMathBox GetBoxInFrame(const ZEOMathPlane& plane, const ZEOListValZEOMathPoint& points) {
  ZEOMathBox box;
  for (const ZEOMathPoint& point : points) {
    double u = 0, v = 0;
    plane.Project(point, u, v);
    box.Add(ZEOMathPoint(u, v, plane.GetSignedDistance(point)));
  }
  return box;
}

}  // namespace

ZEOQDPolyReach::ZEOQDPolyReach(const ZEOTopology& moved, const ZEOMathDirection& direction)
    : _Resolution(moved.GetContainer()->GetTolerance().GetResolution()), _Across(ZEOMathPoint(), direction) {
  ZEOMathOBB box;
  if (moved.GetOrientedBox(box) >= 0) box.GetCorners(_Corners);
}

HRESULT ZEOQDPolyReach::GetRange(const ZEOBody& target, double margin, double& low, double& high) const {
  if (_Corners.Size() == 0) return E_FAIL;
  HRESULT code = S_OK;
  if (const ZEOPlane* surface = ZEOTopBodyTools::GetInfinitePlanarBodySurface(&target)) {
    const ZEOMathPlane& plane = surface->GetPlane();
    const double slope = _Across.GetNormal() * plane.GetNormal();
    if (std::fabs(slope) < ZEOGetDefaultTolerance().EpsgForAngleTest()) return S_FALSE;
    low = high = -plane.GetSignedDistance(_Corners[1]) / slope;
    for (const ZEOMathPoint& corner : _Corners) {
      const double offset = -plane.GetSignedDistance(corner) / slope;
      low = std::min(low, offset);
      high = std::max(high, offset);
    }
  } else {
    ZEOMathBox box;
    ZEOListValZEOMathPoint corners;
    if (target.GetBoundingBox(box) < 0 || box.GetCorners(corners) < 0) return E_FAIL;
    ZEOMathPoint first, last, targetFirst, targetLast;
    GetBoxInFrame(_Across, _Corners).GetExtremities(first, last);
    GetBoxInFrame(_Across, corners).GetExtremities(targetFirst, targetLast);
    for (const int axis : {0, 1}) {
      if (targetLast.GetCoord(axis) + _Resolution < first.GetCoord(axis)) code = S_FALSE;
      if (last.GetCoord(axis) + _Resolution < targetFirst.GetCoord(axis)) code = S_FALSE;
    }
    low = targetFirst.GetZ() - last.GetZ();
    high = targetLast.GetZ() - first.GetZ();
  }
  low -= margin;
  high += margin;
  return code;
}
