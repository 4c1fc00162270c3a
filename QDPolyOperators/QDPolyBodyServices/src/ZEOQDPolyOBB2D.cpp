/*
 * Keeps a rectangle in the plane as a centre, two axes and two half extents, and fits it to
 * points, transforms it and tests it against points and other rectangles. The tests project onto
 * the axes, so these must be perpendicular unit vectors, which the constructor doesn't check.
 */
#include "QDPolyBodyServices/ZEOQDPolyOBB2D.h"

#include <algorithm>
#include <cmath>

#include "ZEOMathematics/ZEOTolerance.h"

ZEOQDPolyOBB2D::ZEOQDPolyOBB2D(const ZEOTolerance& tolerance, const ZEOMathVector2D axes[2],
                               const ZEOMathVector2D& halfExtents, const ZEOMathPoint2D& centre)
    : _Tolerance(tolerance), _Frame{true, centre, {axes[0], axes[1]}, {halfExtents.GetX(), halfExtents.GetY()}} {}

ZEOQDPolyOBB2D& ZEOQDPolyOBB2D::operator=(const ZEOQDPolyOBB2D& other) {
  // Just the frame is taken over; this object keeps its own tolerance.
  _Frame = other._Frame;
  return *this;
}

HRESULT ZEOQDPolyOBB2D::DefineOBB2D(const ZEOMathPoint2D* points, int count) {
  if (!points || count < 2) return E_FAIL;
  ZEOMathVector2D mean;
  for (int i = 0; i < count; ++i) mean = mean + ZEOMathVector2D(points[i]) / count;
  double xx = 0, xy = 0, yy = 0;
  for (int i = 0; i < count; ++i) {
    const ZEOMathVector2D d = ZEOMathVector2D(points[i]) - mean;
    xx += d.GetX() * d.GetX() / count;
    xy += d.GetX() * d.GetY() / count;
    yy += d.GetY() * d.GetY() / count;
  }
  Frame frame;
  // The eigenvectors of the covariance matrix are the main directions of the point set. The box
  // follows the distribution of the points and needn't have the smallest area.
  if (ZEOMath2x2Matrix(xx, xy, xy, yy).ComputeEigenVectors(_Tolerance, frame.axes) != 2) return E_FAIL;

  double middle[2];
  for (int axis = 0; axis < 2; ++axis) {
    double low = ZEOMathVector2D(points[0]) * frame.axes[axis], high = low;
    for (int i = 1; i < count; ++i) {
      const double place = ZEOMathVector2D(points[i]) * frame.axes[axis];
      low = std::min(low, place);
      high = std::max(high, place);
    }
    // For places from -1 to 5, the half extent is 3 and the middle 2. A spread within the
    // tolerance counts as flat and leaves the middle at the low end.
    frame.halfExtents[axis] = high - low <= _Tolerance.EpsgForLengthTest() ? 0 : (high - low) / 2;
    middle[axis] = low + frame.halfExtents[axis];
  }
  frame.centre = ZEOMathPoint2D() + (middle[0] * frame.axes[0] + middle[1] * frame.axes[1]);
  frame.isDefined = true;
  // Assigned after all steps have succeeded, so a failed call keeps the earlier box.
  _Frame = frame;
  return S_OK;
}

HRESULT ZEOQDPolyOBB2D::GetCorners(ZEOListValZEOMathPoint2D& corners) const {
  corners.RemoveAll();
  if (!_Frame.isDefined) return E_FAIL;
  const ZEOMathVector2D first = _Frame.halfExtents[0] * _Frame.axes[0];
  const ZEOMathVector2D second = _Frame.halfExtents[1] * _Frame.axes[1];
  // The order runs round the box, so neighbours in the list share a side.
  corners = {_Frame.centre - first - second, _Frame.centre - first + second, _Frame.centre + first + second,
             _Frame.centre + first - second};
  return S_OK;
}

unsigned char ZEOQDPolyOBB2D::IsContaining(const ZEOMathPoint2D& point, double tolerance) const {
  const ZEOMathVector2D fromCentre = point - _Frame.centre;
  return std::fabs(fromCentre * _Frame.axes[0]) <= _Frame.halfExtents[0] + tolerance &&
         std::fabs(fromCentre * _Frame.axes[1]) <= _Frame.halfExtents[1] + tolerance;
}

unsigned char ZEOQDPolyOBB2D::IsIntersecting(const ZEOQDPolyOBB2D& other, double tolerance) const {
  // Two rectangles are apart exactly if one of their four axes separates them, hence the test from
  // both sides.
  return !IsApartAlongAxes(other, tolerance) && !other.IsApartAlongAxes(*this, tolerance);
}

bool ZEOQDPolyOBB2D::IsApartAlongAxes(const ZEOQDPolyOBB2D& other, double tolerance) const {
  const ZEOMathVector2D toOther = other._Frame.centre - _Frame.centre;
  for (int i = 0; i < 2; ++i) {
    const ZEOMathVector2D& axis = _Frame.axes[i];
    // Sums the half widths of both boxes along the axis. For half extents of 1 and a turn of 45
    // degrees, the reach is 1 + 0.707 + 0.707 = 2.414, so centres 2.5 apart are separated at
    // tolerance 0 but not at 0.1. Touching boxes intersect.
    const double reach = _Frame.halfExtents[i] + other._Frame.halfExtents[0] * std::fabs(axis * other._Frame.axes[0]) +
                         other._Frame.halfExtents[1] * std::fabs(axis * other._Frame.axes[1]);
    if (std::fabs(toOther * axis) > reach + tolerance) return true;
  }
  return false;
}

// A reflection reverses the first axis and keeps the second one, so that the axes keep their orientation.
ZEOQDPolyOBB2D ZEOQDPolyOBB2D::operator*(const ZEOMathTransformation2D& transformation) const {
  ZEOQDPolyOBB2D image(_Tolerance);
  double scale = 1;
  if (!_Frame.isDefined || !transformation.IsSimilitude(scale)) return image;
  const double size = std::fabs(scale);
  // The scale is negative for a reflection. Mirroring x and doubling gives -2: the x axis becomes
  // (-2,0) / -2 = (1,0), the y axis (0,2) / 2 = (0,1), and the half extents double.
  image._Frame = {true,
                  transformation * _Frame.centre,
                  {transformation * _Frame.axes[0] / scale, transformation * _Frame.axes[1] / size},
                  {size * _Frame.halfExtents[0], size * _Frame.halfExtents[1]}};
  return image;
}

void ZEOQDPolyOBB2D::Inflate(double d) {
  // Every side moves by this distance, so the full widths grow by twice as much; a negative value
  // shrinks the box.
  for (double& halfExtent : _Frame.halfExtents) halfExtent += d;
}
