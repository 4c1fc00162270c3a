#pragma once

#include "ZEOGeometricObjects/ZEOCrvParam.h"
#include "ZEOGeometricObjects/ZEOGeometry.h"
#include "ZEOMathematics/ZEOMathPlane.h"

class ZEOMathBox;

// An exact surface. Its normal is independent of the orientation of faces on it.
class ZEO_KERNEL_API ZEOSurface : public ZEOGeometry {
 public:
  static constexpr unsigned int TypeId = ZEOKVXTypeId(ZEOKVXKind::Surface);
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::Surface, ZEOKVXKind::Torus};

  HRESULT EvalPoint(const ZEOSurParam& param, ZEOMathPoint& point) const;
  HRESULT EvalNormal(const ZEOSurParam& param, ZEOMathDirection& normal) const;
  HRESULT GetLimits(ZEOSurLimits& limits) const;
  HRESULT GetAxis(ZEOMathAxis& axis) const;
  // Finds the foot of the perpendicular, adding full turns to bring u into the limits. On an axis or at a centre, u is
  // the lower limit. Returns 1 if the foot lies outside the limits; it is set nevertheless.
  HRESULT ProjectPoint(const ZEOMathPoint& point, const ZEOSurLimits& limits, ZEOSurParam& foot) const;
  // Returns whether the point lies on the axis of a surface of revolution, where u is undefined.
  virtual unsigned char IsPole(const ZEOMathPoint&) const { return 0; }
  // Extends the box by the rectangle within the limits.
  virtual void AddToBox(const ZEOSurLimits& limits, ZEOMathBox& box) const = 0;

 protected:
  ZEOSurface(ZEOGeoFactory& factory, ZEOKVXKind kind, const ZEOMathAxis& axis, const ZEOSurLimits& limits)
      : ZEOGeometry(factory, kind), _axis(axis), _limits(limits) {}

  virtual void Eval(double u, double v, ZEOMathPoint& point, ZEOMathVector& normal) const = 0;
  virtual void Project(const ZEOMathPoint& point, const ZEOSurLimits& limits, double& u, double& v) const = 0;

  const ZEOMathAxis _axis;
  const ZEOSurLimits _limits;
};

// An unbounded plane: its limits are those of the tolerance, -ModelInfinite and ModelInfinite.
class ZEO_KERNEL_API ZEOPlane : public ZEOSurface {
 public:
  static constexpr unsigned int TypeId = ZEOKVXTypeId(ZEOKVXKind::Plane);
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::Plane, ZEOKVXKind::Plane};

  // (u, v) are those of `ZEOMathPlane::EvalPoint`.
  const ZEOMathPlane& GetPlane() const { return _plane; }

  void AddToBox(const ZEOSurLimits& limits, ZEOMathBox& box) const override;

 private:
  friend class ZEOGeoFactory;
  ZEOPlane(ZEOGeoFactory& factory, const ZEOMathPlane& plane, double infinite);
  void Eval(double u, double v, ZEOMathPoint& point, ZEOMathVector& normal) const override;
  void Project(const ZEOMathPoint& point, const ZEOSurLimits& limits, double& u, double& v) const override;

  const ZEOMathPlane _plane;
};

// A surface of revolution: a profile rotated about the third direction of the axis. u is the angle from the first
// direction, v runs along the profile. The normal points away from the axis, or from the centre of the profile.
class ZEO_KERNEL_API ZEORevolutionSurface : public ZEOSurface {
 public:
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::Cylinder, ZEOKVXKind::Torus};

  unsigned char IsPole(const ZEOMathPoint& point) const override;
  void AddToBox(const ZEOSurLimits& limits, ZEOMathBox& box) const override;

 protected:
  // The profile in the half-plane of distance from the axis and height along it: a line that starts at (`distance`, 0)
  // and rises by the angle `slope`, or, if `bend` isn't 0, an arc of radius `bend` around (`distance`, 0).
  struct Profile {
    double distance, slope, bend;
  };
  ZEORevolutionSurface(ZEOGeoFactory& factory, ZEOKVXKind kind, const ZEOMathAxis& axis, const ZEOSurLimits& limits,
                       const Profile& profile)
      : ZEOSurface(factory, kind, axis, limits), _profile(profile) {}

  const Profile _profile;

 private:
  void Eval(double u, double v, ZEOMathPoint& point, ZEOMathVector& normal) const override;
  void Project(const ZEOMathPoint& point, const ZEOSurLimits& limits, double& u, double& v) const override;
};

class ZEO_KERNEL_API ZEOCylinder : public ZEORevolutionSurface {
 public:
  static constexpr unsigned int TypeId = ZEOKVXTypeId(ZEOKVXKind::Cylinder);
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::Cylinder, ZEOKVXKind::Cylinder};

  double GetRadius() const { return _profile.distance; }

 private:
  friend class ZEOGeoFactory;
  ZEOCylinder(ZEOGeoFactory& factory, const ZEOMathAxis& axis, double radius, const ZEOSurLimits& limits);
};

// A sphere; v is the latitude.
class ZEO_KERNEL_API ZEOSphere : public ZEORevolutionSurface {
 public:
  static constexpr unsigned int TypeId = ZEOKVXTypeId(ZEOKVXKind::Sphere);
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::Sphere, ZEOKVXKind::Sphere};

  double GetRadius() const { return _profile.bend; }

 private:
  friend class ZEOGeoFactory;
  ZEOSphere(ZEOGeoFactory& factory, const ZEOMathAxis& axis, double radius);
};

// A cone; v is the length along its lines, 0 on the circle around the origin of the axis.
class ZEO_KERNEL_API ZEOCone : public ZEORevolutionSurface {
 public:
  static constexpr unsigned int TypeId = ZEOKVXTypeId(ZEOKVXKind::Cone);
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::Cone, ZEOKVXKind::Cone};

  // The radius of the circle around the origin of the axis, and the angle between the plane of that circle and the
  // lines of the cone.
  double GetRadius() const { return _profile.distance; }
  double GetAngle() const { return _profile.slope; }
  ZEOMathPoint GetApex() const;

 private:
  friend class ZEOGeoFactory;
  ZEOCone(ZEOGeoFactory& factory, const ZEOMathAxis& axis, double radius, double angle, const ZEOSurLimits& limits);
};

class ZEO_KERNEL_API ZEOTorus : public ZEORevolutionSurface {
 public:
  static constexpr unsigned int TypeId = ZEOKVXTypeId(ZEOKVXKind::Torus);
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::Torus, ZEOKVXKind::Torus};

  // The radii of the centre circle and of the tube.
  double GetMainRadius() const { return _profile.distance; }
  double GetSecondRadius() const { return _profile.bend; }

 private:
  friend class ZEOGeoFactory;
  ZEOTorus(ZEOGeoFactory& factory, const ZEOMathAxis& axis, double mainRadius, double secondRadius,
           const ZEOSurLimits& limits);
};
