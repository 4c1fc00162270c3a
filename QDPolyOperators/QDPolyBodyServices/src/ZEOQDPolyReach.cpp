/*
 * Computes the range of offsets along a direction at which the box of a moved topology can meet a
 * target body. The constructor keeps the corners of that box. GetRange then treats an infinite
 * planar target exactly, corner by corner, and other targets by boxes in the frame of `_Across`,
 * whose third axis is the direction. For those, GetBoxOver narrows the target to the pieces of its
 * triangles that Column finds above and below the moved box.
 */
#include "QDPolyBodyServices/ZEOQDPolyReach.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeoPolySurface.h"
#include "ZEOGeometricObjects/ZEOSurface.h"
#include "ZEOMathematics/ZEOMathOBB.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"

namespace {

// Returns the coordinates of a point in the frame of the plane. Its third axis is the normal.
ZEOMathPoint GetPointInFrame(const ZEOMathPlane& plane, const ZEOMathPoint& point) {
  double u = 0, v = 0;
  plane.Project(point, u, v);
  return {u, v, plane.GetSignedDistance(point)};
}

ZEOMathBox GetBoxInFrame(const ZEOMathPlane& plane, const ZEOListValZEOMathPoint& points) {
  ZEOMathBox box;
  for (const ZEOMathPoint& point : points) box.Add(GetPointInFrame(plane, point));
  return box;
}

// The part of a body above and below a rectangle that is perpendicular to the third axis.
class Column {
 public:
  // The rectangle grows by the tolerance on its four sides, so that triangles which just touch its
  // border still count.
  Column(const ZEOMathBox& rectangle, double tolerance) {
    rectangle.GetExtremities(_Low, _High);
    for (const int axis : {0, 1}) {
      _Low.SetCoord(axis, _Low.GetCoord(axis) - tolerance);
      _High.SetCoord(axis, _High.GetCoord(axis) + tolerance);
    }
  }

  void Add(const std::array<ZEOMathPoint, 3>& triangle) {
    bool isInside = true;
    for (const int axis : {0, 1}) {
      const auto [low, high] =
          std::minmax({triangle[0].GetCoord(axis), triangle[1].GetCoord(axis), triangle[2].GetCoord(axis)});
      // This compares bounds only. A slanted triangle that passes a corner of the rectangle can
      // get through; clipping then leaves an empty polygon, which adds nothing.
      if (high < _Low.GetCoord(axis) || low > _High.GetCoord(axis)) return;
      isInside &= low >= _Low.GetCoord(axis) && high <= _High.GetCoord(axis);
    }
    std::vector<ZEOMathPoint> polygon(triangle.begin(), triangle.end());
    for (const int axis : {0, 1}) {
      if (isInside) break;
      polygon = Clip(polygon, axis, 1.0, _High.GetCoord(axis));
      // The lower limit is cut as an upper one with the signs turned: x >= 2 becomes -x <= -2.
      polygon = Clip(polygon, axis, -1.0, -_Low.GetCoord(axis));
    }
    for (const ZEOMathPoint& point : polygon) box.Add(point);
  }

  ZEOMathBox box;

 private:
  // Cuts off the part of a polygon beyond a limit (the algorithm of Sutherland and Hodgman).
  static std::vector<ZEOMathPoint> Clip(const std::vector<ZEOMathPoint>& polygon, int axis, double sense,
                                        double limit) {
    std::vector<ZEOMathPoint> clipped;
    for (std::size_t i = 0; i < polygon.size(); ++i) {
      const ZEOMathPoint &point = polygon[i], &next = polygon[(i + 1) % polygon.size()];
      const double beyond = sense * point.GetCoord(axis) - limit, nextBeyond = sense * next.GetCoord(axis) - limit;
      if (beyond <= 0) clipped.push_back(point);
      // Only a strict change of side adds a crossing. A corner exactly on the limit gives a
      // product of 0 and was kept above, so it isn't doubled. From 1 to 5 with limit 2, the values
      // are -1 and 3, the factor is -1 / -4 = 0.25, and the new point is at 2.
      if (beyond * nextBeyond < 0) clipped.push_back(point + beyond / (beyond - nextBeyond) * (next - point));
    }
    return clipped;
  }

  ZEOMathPoint _Low, _High;
};

}  // namespace

// The axis-aligned box is used only if there is no oriented one. If both calls fail, `_Corners`
// stays empty, and GetRange returns E_FAIL.
ZEOQDPolyReach::ZEOQDPolyReach(const ZEOTopology& moved, const ZEOMathDirection& direction)
    : _Resolution(moved.GetContainer()->GetTolerance().GetResolution()), _Across(ZEOMathPoint(), direction) {
  ZEOMathOBB oriented;
  ZEOMathBox box;
  if (moved.GetOrientedBox(oriented) >= 0) {
    oriented.GetCorners(_Corners);
  } else if (moved.GetBoundingBox(box) >= 0) {
    box.GetCorners(_Corners);
  }
}

// S_FALSE means that the moved box misses the target. If the direction is parallel to a planar
// target, `low` and `high` are then left unset; in the other cases they still get a range.
HRESULT ZEOQDPolyReach::GetRange(const ZEOBody& target, double margin, double& low, double& high) const {
  if (_Corners.Size() == 0) return E_FAIL;
  HRESULT code = S_OK;
  if (const ZEOPlane* surface = ZEOTopBodyTools::GetInfinitePlanarBodySurface(&target)) {
    const ZEOMathPlane& plane = surface->GetPlane();
    const double slope = _Across.GetNormal() * plane.GetNormal();
    if (std::fabs(slope) < ZEOGetDefaultTolerance().EpsgForAngleTest()) return S_FALSE;
    // An offset t changes the signed distance d of a corner to d + t * slope, which is 0 at t = -d
    // / slope. A corner at 6 with slope -0.5 needs an offset of 12.
    low = high = -plane.GetSignedDistance(_Corners[1]) / slope;
    for (const ZEOMathPoint& corner : _Corners) {
      const double offset = -plane.GetSignedDistance(corner) / slope;
      low = std::min(low, offset);
      high = std::max(high, offset);
    }
  } else {
    const ZEOMathBox box = GetBoxInFrame(_Across, _Corners);
    ZEOMathBox others;
    code = GetBoxOver(box, target, others);
    if (code < 0) return E_FAIL;
    ZEOMathPoint first, last, targetFirst, targetLast;
    box.GetExtremities(first, last);
    others.GetExtremities(targetFirst, targetLast);
    // If the boxes are apart across the direction by more than the resolution, no offset can bring
    // them together.
    for (const int axis : {0, 1}) {
      if (targetLast.GetCoord(axis) + _Resolution < first.GetCoord(axis)) code = S_FALSE;
      if (last.GetCoord(axis) + _Resolution < targetFirst.GetCoord(axis)) code = S_FALSE;
    }
    // `low` brings the front of the moved box to the near side of the target, and `high` brings
    // its back to the far side. A box from 0 to 2 and a target from 10 to 15 give 8 and 15.
    low = targetFirst.GetZ() - last.GetZ();
    high = targetLast.GetZ() - first.GetZ();
  }
  low -= margin;
  high += margin;
  return code;
}

// Gets the box of the part of the target that the moved body can meet, in the frame of `_Across`. Uses the whole target
// if it has no meshes, or if there is no such part. In the latter case returns 1.
HRESULT ZEOQDPolyReach::GetBoxOver(const ZEOMathBox& moved, const ZEOBody& target, ZEOMathBox& box) const {
  ZEOMathBox whole;
  ZEOListValZEOMathPoint corners;
  if (target.GetBoundingBox(whole) < 0 || whole.GetCorners(corners) < 0) return E_FAIL;
  // The corners are turned into the frame and boxed again, so this box can be larger than the
  // body.
  box = GetBoxInFrame(_Across, corners);
  Column column(moved, _Resolution);
  const ZEOListPtrZEOCell faces = target.GetCells(2);
  if (faces.Size() == 0) return S_OK;
  for (const ZEOCell* cell : faces) {
    const ZEOGeoPolySurface* surface = static_cast<const ZEOFace*>(cell)->GetPolySurface();
    // One face without a mesh makes the triangles incomplete, so the box of the whole target,
    // already set above, remains the result.
    if (!surface) return S_OK;
    const ZEOPolyMeshView mesh = surface->GetMesh()->GetView();
    for (int k = 0; k < mesh.count; ++k) {
      std::array<ZEOMathPoint, 3> triangle;
      std::ranges::transform(mesh.GetVertices(mesh.GetTriangleId(k)), triangle.begin(),
                             [&](int vertex) { return GetPointInFrame(_Across, mesh.position[vertex]); });
      column.Add(triangle);
    }
  }
  if (column.box.IsEmpty()) return S_FALSE;
  box = column.box;
  return S_OK;
}
