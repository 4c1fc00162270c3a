#include "ZEOMathematics/ZEOMathPlane.h"

#include <algorithm>

#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOMathematics/ZEOTolerance.h"

namespace {

bool IsUnit(const ZEOMathVector& vector) { return std::fabs(vector.SquareNorm() - 1) <= 1e-14; }

// Keeps directions from records and other frames bit for bit.
ZEOMathDirection ToDirection(const ZEOMathVector& vector) {
  return IsUnit(vector) ? ZEOMathDirection::FromUnitVector(vector) : ZEOMathDirection(vector);
}

bool AreOrthogonal(const ZEOMathVector& v, const ZEOMathVector& w) {
  return std::fabs(v * w) <= ZEOGetDefaultTolerance().LargeEpsgForAngleTest() * v.Norm() * w.Norm();
}

}  // namespace

HRESULT ZEOMathAxis::Set(const ZEOMathPoint& origin, const ZEOMathVector& first, const ZEOMathVector& second,
                         const ZEOMathVector& third) {
  if (!(first.Norm() > 0 && second.Norm() > 0 && third.Norm() > 0)) return E_FAIL;
  if (!AreOrthogonal(first, second) || !AreOrthogonal(second, third) || !AreOrthogonal(third, first)) return E_FAIL;
  // The arguments may be this frame's own directions, so they are read before anything is written.
  const ZEOMathDirection directions[3] = {ToDirection(first), ToDirection(second), ToDirection(third)};
  _origin = origin;
  std::copy_n(directions, 3, _directions);
  return S_OK;
}

ZEOMathPlane::ZEOMathPlane(const ZEOMathPoint& origin, const ZEOMathVector& normal)
    : _origin(origin), _normal(ToDirection(normal)) {
  int largest = 0;
  for (int i = 1; i < 3; ++i) {
    if (std::fabs(_normal.GetCoord(i)) > std::fabs(_normal.GetCoord(largest))) largest = i;
  }
  ZEOMathVector next;
  next.SetCoord((largest + 1) % 3, 1.0);
  _first = ZEOMathDirection(next - (next * _normal) * _normal);
  _second = ZEOMathDirection::FromUnitVector(_normal ^ _first);
}

ZEOMathPlane::ZEOMathPlane(const ZEOMathPoint& origin, const ZEOMathVector& first, const ZEOMathVector& second) {
  if (Set(origin, first, second) == S_OK) return;
  // Any plane through the first direction will do.
  const ZEOMathPlane across(origin, first);
  _origin = origin;
  _first = across._normal;
  _second = across._first;
  _normal = across._second;
}

HRESULT ZEOMathPlane::Set(const ZEOMathPoint& origin, const ZEOMathVector& first, const ZEOMathVector& second) {
  if (first.IsParallel(second)) return E_FAIL;
  const bool fits = IsUnit(first) && IsUnit(second) && std::fabs(first * second) <= 1e-14;
  const ZEOMathDirection unitFirst = ToDirection(first);
  // The second vector is made orthogonal before the cross product, which would be inaccurate if the angle between both
  // is small.
  const ZEOMathVector across = fits ? second : second - (second * unitFirst) * unitFirst;
  const ZEOMathDirection normal = ToDirection(unitFirst ^ across);
  _origin = origin;
  _first = unitFirst;
  _second = ZEOMathDirection::FromUnitVector(fits ? across : normal ^ unitFirst);
  _normal = normal;
  return S_OK;
}

int ZEOMathPlane::Intersect(const ZEOMathLine& line, double& t, double& u, double& v, double tolerance) const {
  const double slope = line.GetDirection() * _normal;
  const double distance = GetSignedDistance(line.GetOrigin());
  if (!(std::fabs(slope) > tolerance * line.GetDirection().Norm())) {
    return std::fabs(distance) <= ZEOGetDefaultTolerance().ResolutionForLengthTest() ? 2 : 0;
  }
  t = -distance / slope;
  ZEOMathPoint point;
  line.EvalPoint(t, point);
  Project(point, u, v);
  return 1;
}

int ZEOMathPlane::Intersect(const ZEOMathPlane& other, ZEOMathLine& line) const {
  const ZEOTolerance& tolerance = ZEOGetDefaultTolerance();
  const ZEOMathVector along = _normal ^ other._normal;
  if (along.Norm() <= tolerance.LargeEpsgForRelativeTest()) {
    const bool same = std::fabs(GetSignedDistance(other._origin)) <= tolerance.ResolutionForLengthTest() &&
                      std::fabs(other.GetSignedDistance(_origin)) <= tolerance.ResolutionForLengthTest();
    return same ? 2 : 0;
  }
  // The vector from the middle of the origins to the line is perpendicular to it, and cancels the distances to both
  // planes.
  const ZEOMathPoint middle = 0.5 * _origin + 0.5 * other._origin;
  const ZEOMathVector toLine =
      GetSignedDistance(middle) * (other._normal ^ along) + other.GetSignedDistance(middle) * (along ^ _normal);
  line = ZEOMathLine(middle - toLine / along.SquareNorm(), ZEOMathDirection(along));
  return 1;
}

unsigned char ZEOMathPlane::IsIntersecting(const ZEOMathBox& box) const {
  ZEOMathPoint low, high;
  if (box.GetExtremities(low, high) != S_OK) return 0;
  // The corners of the box that lie farthest behind the plane and in front of it.
  ZEOMathPoint behind = low, before = high;
  for (int i = 0; i < 3; ++i) {
    if (_normal.GetCoord(i) >= 0) continue;
    behind.SetCoord(i, high.GetCoord(i));
    before.SetCoord(i, low.GetCoord(i));
  }
  return GetSignedDistance(behind) <= 0 && GetSignedDistance(before) >= 0;
}
