/*
 * Evaluates surfaces, projects points onto them and computes their boxes. The public queries of
 * `ZEOSurface` refuse removed surfaces, then leave the geometry to `Eval` and `Project` of the
 * concrete class. Cylinder, sphere, cone and torus share one implementation, which turns a profile
 * around the axis: u is the angle of the turn. With a positive bend, the profile is an arc and v
 * an angle; otherwise it is a straight line and v a length along it.
 */
#include "ZEOGeometricObjects/ZEOSurface.h"

#include <cmath>

#include "ZEOAngleIn.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOMathematics/ZEOMathBox.h"

HRESULT ZEOSurface::EvalPoint(const ZEOSurParam& param, ZEOMathPoint& point) const {
  if (IsRemoved()) return E_FAIL;
  ZEOMathVector normal;
  Eval(param.GetU(), param.GetV(), point, normal);
  return S_OK;
}

HRESULT ZEOSurface::EvalNormal(const ZEOSurParam& param, ZEOMathDirection& normal) const {
  if (IsRemoved()) return E_FAIL;
  ZEOMathPoint point;
  ZEOMathVector vector;
  Eval(param.GetU(), param.GetV(), point, vector);
  normal = ZEOMathDirection(vector);
  return S_OK;
}

HRESULT ZEOSurface::GetLimits(ZEOSurLimits& limits) const {
  if (IsRemoved()) return E_FAIL;
  limits = _limits;
  return S_OK;
}

HRESULT ZEOSurface::GetAxis(ZEOMathAxis& axis) const {
  if (IsRemoved()) return E_FAIL;
  axis = _axis;
  return S_OK;
}

HRESULT ZEOSurface::ProjectPoint(const ZEOMathPoint& point, const ZEOSurLimits& limits, ZEOSurParam& foot) const {
  if (IsRemoved()) return E_FAIL;
  double u, v;
  Project(point, limits, u, v);
  foot = ZEOSurParam(u, v, this);
  // The foot is set even if it lies outside: with v limits 0 to 10, a foot at v = 12 is returned
  // with S_FALSE. The limits themselves count as inside.
  return limits.umin <= u && u <= limits.umax && limits.vmin <= v && v <= limits.vmax ? S_OK : S_FALSE;
}

ZEOPlane::ZEOPlane(ZEOGeoFactory& factory, const ZEOMathPlane& plane, double infinite)
    : ZEOSurface(factory, ZEOKVXKind::Plane, plane.GetAxis(), {-infinite, infinite, -infinite, infinite}),
      _plane(plane) {}

void ZEOPlane::Eval(double u, double v, ZEOMathPoint& point, ZEOMathVector& normal) const {
  _plane.EvalPoint(u, v, point);
  normal = _plane.GetNormal();
}

void ZEOPlane::Project(const ZEOMathPoint& point, const ZEOSurLimits&, double& u, double& v) const {
  _plane.Project(point, u, v);
}

void ZEOPlane::AddToBox(const ZEOSurLimits& limits, ZEOMathBox& box) const {
  // A plane is linear in u and v, so the four corners span the box.
  for (const double u : {limits.umin, limits.umax}) {
    for (const double v : {limits.vmin, limits.vmax}) {
      ZEOMathPoint corner;
      _plane.EvalPoint(u, v, corner);
      box.Add(corner);
    }
  }
}

void ZEORevolutionSurface::Eval(double u, double v, ZEOMathPoint& point, ZEOMathVector& normal) const {
  const ZEOMathVector outward = std::cos(u) * _axis.GetFirstDirection() + std::sin(u) * _axis.GetSecondDirection();
  const ZEOMathVector& up = _axis.GetThirdDirection();
  const double along = _profile.bend > 0 ? v : _profile.slope;
  const double cosine = std::cos(along), sine = std::sin(along);
  if (_profile.bend > 0) {
    // With distance 10 and bend 2, v = 0 gives a point 12 away from the axis, and v = pi one 8
    // away.
    point = _axis.GetOrigin() + ((_profile.distance + _profile.bend * cosine) * outward + _profile.bend * sine * up);
    normal = cosine * outward + sine * up;
  } else {
    // With distance 5 and a slope of 45 degrees, v = sqrt(2) leads to radius 6 and height 1. The
    // normal then points outward and down.
    point = _axis.GetOrigin() + ((_profile.distance + v * cosine) * outward + v * sine * up);
    normal = sine * outward - cosine * up;
  }
}

void ZEORevolutionSurface::Project(const ZEOMathPoint& point, const ZEOSurLimits& limits, double& u, double& v) const {
  const ZEOMathVector toPoint = point - _axis.GetOrigin();
  const double x = toPoint * _axis.GetFirstDirection();
  const double y = toPoint * _axis.GetSecondDirection();
  // On the axis, every angle fits, so the lower limit is taken.
  u = x == 0 && y == 0 ? limits.umin : ZEOAngleIn(std::atan2(y, x), limits.umin, limits.umax);

  // Negative if the point is nearer to the axis than the profile's reference distance. On a torus,
  // this leads to angles on the inner side.
  const double beyond = std::hypot(x, y) - _profile.distance;
  const double height = toPoint * _axis.GetThirdDirection();
  if (_profile.bend > 0) {
    v = ZEOAngleIn(std::atan2(height, beyond), limits.vmin, limits.vmax);
  } else {
    // Projects onto the unit direction of the line, which reverses `Eval`: 1 beyond and 1 up at 45
    // degrees give v = sqrt(2).
    v = beyond * std::cos(_profile.slope) + height * std::sin(_profile.slope);
  }
}

unsigned char ZEORevolutionSurface::IsPole(const ZEOMathPoint& point) const {
  const ZEOMathVector toPoint = point - _axis.GetOrigin();
  const double distance = std::hypot(toPoint * _axis.GetFirstDirection(), toPoint * _axis.GetSecondDirection());
  // Only the distance from the axis counts; whether the point lies on the surface isn't tested.
  return distance <= GetContainer()->GetTolerance().EpsgForLengthTest();
}

// The extremes of each coordinate lie at the limits, or where the coordinate is stationary along u or v.
void ZEORevolutionSurface::AddToBox(const ZEOSurLimits& limits, ZEOMathBox& box) const {
  ZEOMathPoint point;
  ZEOMathVector normal;
  for (int axis = 0; axis < 3; ++axis) {
    const double first = _axis.GetFirstDirection().GetCoord(axis);
    const double second = _axis.GetSecondDirection().GetCoord(axis);
    // The coordinate varies with u as cos(u) * first + sin(u) * second, so it is stationary at
    // this angle and half a turn further. For first = 0 and second = 1, these are 90 and 270
    // degrees.
    const double highest = std::atan2(second, first);
    for (const double angle : {limits.umin, limits.umax, highest, highest + ZEOPI}) {
      const double u = ZEOAngleIn(angle, limits.umin, limits.umax);
      // An angle that doesn't fit between the limits can still come back above the upper one.
      if (u > limits.umax) continue;
      // The same rule along the arc, for this u. On a sphere with an upright axis, the height
      // gives 90 degrees, the upper pole.
      const double steepest =
          std::atan2(_axis.GetThirdDirection().GetCoord(axis), std::cos(u) * first + std::sin(u) * second);
      for (const double along : {limits.vmin, limits.vmax, steepest, steepest + ZEOPI}) {
        // On a straight profile, the limits alone decide. The other two values are then taken as
        // lengths, and add at most further points of the surface.
        const double v = _profile.bend > 0 ? ZEOAngleIn(along, limits.vmin, limits.vmax) : along;
        if (v < limits.vmin || v > limits.vmax) continue;
        Eval(u, v, point, normal);
        box.Add(point);
      }
    }
  }
}

// The slope of a right angle makes v the height along the axis and keeps the radius constant.
ZEOCylinder::ZEOCylinder(ZEOGeoFactory& factory, const ZEOMathAxis& axis, double radius, const ZEOSurLimits& limits)
    : ZEORevolutionSurface(factory, ZEOKVXKind::Cylinder, axis, limits, {radius, ZEOPIBY2, 0}) {}

// The centre of the arc lies on the axis, so v runs as a latitude from pole to pole.
ZEOSphere::ZEOSphere(ZEOGeoFactory& factory, const ZEOMathAxis& axis, double radius)
    : ZEORevolutionSurface(factory, ZEOKVXKind::Sphere, axis, {0, 2 * ZEOPI, -ZEOPIBY2, ZEOPIBY2}, {0, 0, radius}) {}

ZEOCone::ZEOCone(ZEOGeoFactory& factory, const ZEOMathAxis& axis, double radius, double angle,
                 const ZEOSurLimits& limits)
    : ZEORevolutionSurface(factory, ZEOKVXKind::Cone, axis, limits, {radius, angle, 0}) {}

ZEOMathPoint ZEOCone::GetApex() const {
  // Follows the profile back to radius 0: radius 5 at 45 degrees puts the apex 5 below the origin.
  // The angle is measured from the plane of the base circle, not from the axis, and must stay
  // clear of 90 degrees, where the tangent grows without bound.
  return _axis.GetOrigin() - GetRadius() * std::tan(GetAngle()) * _axis.GetThirdDirection();
}

// The slope of 0 isn't read as long as `secondRadius` is positive.
ZEOTorus::ZEOTorus(ZEOGeoFactory& factory, const ZEOMathAxis& axis, double mainRadius, double secondRadius,
                   const ZEOSurLimits& limits)
    : ZEORevolutionSurface(factory, ZEOKVXKind::Torus, axis, limits, {mainRadius, 0, secondRadius}) {}
