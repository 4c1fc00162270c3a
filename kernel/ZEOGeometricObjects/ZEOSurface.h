#pragma once

#include "ZEOGeometricObjects/ZEOCrvParam.h"
#include "ZEOGeometricObjects/ZEOGeometry.h"
#include "ZEOMathematics/ZEOMathPlane.h"

class ZEOMathBox;

// An exact surface. Its normal is its own, whatever the faces on it do.
class ZEO_KERNEL_API ZEOSurface : public ZEOGeometry {
 public:
  static constexpr unsigned int TypeId = ZEOKVXTypeId(ZEOKVXKind::Surface);
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::Surface, ZEOKVXKind::Torus};

  HRESULT EvalPoint(const ZEOSurParam& param, ZEOMathPoint& point) const;
  HRESULT EvalNormal(const ZEOSurParam& param, ZEOMathDirection& normal) const;
  HRESULT GetLimits(ZEOSurLimits& limits) const;
  HRESULT GetAxis(ZEOMathAxis& axis) const;
  // The foot of the perpendicular, with u within the limits if a full turn can bring it there; on an axis or in a
  // centre u is the lower limit. 1 when the foot lies outside the limits: it is answered all the same.
  HRESULT ProjectPoint(const ZEOMathPoint& point, const ZEOSurLimits& limits, ZEOSurParam& foot) const;
  // The point lies on the axis of a surface of revolution, where u has no meaning.
  virtual unsigned char IsPole(const ZEOMathPoint&) const { return 0; }
  // Grows the box by the rectangle within the limits.
  virtual void AddToBox(const ZEOSurLimits& limits, ZEOMathBox& box) const = 0;

 protected:
  ZEOSurface(ZEOGeoFactory& factory, ZEOKVXKind kind, const ZEOMathAxis& axis, const ZEOSurLimits& limits)
      : ZEOGeometry(factory, kind), _axis(axis), _limits(limits) {}

  virtual void Eval(double u, double v, ZEOMathPoint& point, ZEOMathVector& normal) const = 0;
  virtual void Project(const ZEOMathPoint& point, const ZEOSurLimits& limits, double& u, double& v) const = 0;

  const ZEOMathAxis _axis;
  const ZEOSurLimits _limits;
};

// An unbounded plane: its own limits are those of the tolerance, -ModelInfinite and ModelInfinite.
class ZEO_KERNEL_API ZEOPlane : public ZEOSurface {
 public:
  static constexpr unsigned int TypeId = ZEOKVXTypeId(ZEOKVXKind::Plane);
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::Plane, ZEOKVXKind::Plane};

  // (u, v) are those of its EvalPoint.
  const ZEOMathPlane& GetPlane() const { return _plane; }

  void AddToBox(const ZEOSurLimits& limits, ZEOMathBox& box) const override;

 private:
  friend class ZEOGeoFactory;
  ZEOPlane(ZEOGeoFactory& factory, const ZEOMathPlane& plane, double infinite);
  void Eval(double u, double v, ZEOMathPoint& point, ZEOMathVector& normal) const override;
  void Project(const ZEOMathPoint& point, const ZEOSurLimits& limits, double& u, double& v) const override;

  const ZEOMathPlane _plane;
};

// A profile turned about the third direction of the axis. u is the angle from the first direction, v runs along the
// profile; the normal points away from the axis or from the centre of the profile.
class ZEO_KERNEL_API ZEORevolutionSurface : public ZEOSurface {
 public:
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::Cylinder, ZEOKVXKind::Torus};

  unsigned char IsPole(const ZEOMathPoint& point) const override;
  void AddToBox(const ZEOSurLimits& limits, ZEOMathBox& box) const override;

 protected:
  // The profile in the half plane (distance from the axis, height along it): a line from (distance, 0) that rises by
  // the angle slope, or an arc of the radius bend about (distance, 0).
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

// v is the latitude.
class ZEO_KERNEL_API ZEOSphere : public ZEORevolutionSurface {
 public:
  static constexpr unsigned int TypeId = ZEOKVXTypeId(ZEOKVXKind::Sphere);
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::Sphere, ZEOKVXKind::Sphere};

  double GetRadius() const { return _profile.bend; }

 private:
  friend class ZEOGeoFactory;
  ZEOSphere(ZEOGeoFactory& factory, const ZEOMathAxis& axis, double radius);
};

// v is a length along the lines of the cone, 0 on the circle about the origin of the axis.
class ZEO_KERNEL_API ZEOCone : public ZEORevolutionSurface {
 public:
  static constexpr unsigned int TypeId = ZEOKVXTypeId(ZEOKVXKind::Cone);
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::Cone, ZEOKVXKind::Cone};

  // Radius of the circle about the origin of the axis, and the angle between the plane of that circle and the lines of
  // the cone.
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

  // Of the centre circle, and of the tube.
  double GetMainRadius() const { return _profile.distance; }
  double GetSecondRadius() const { return _profile.bend; }

 private:
  friend class ZEOGeoFactory;
  ZEOTorus(ZEOGeoFactory& factory, const ZEOMathAxis& axis, double mainRadius, double secondRadius,
           const ZEOSurLimits& limits);
};
