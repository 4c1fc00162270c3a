#pragma once

#include <memory>
#include <utility>

#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOPolyhedralInterfaces/ZEOPolyRefCounted.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOMathTransformation;
class ZEOPolyMathLineCurve;
class ZEOPolyMathCircleCurve;
class ZEOPolyMathPlaneSurface;
class ZEOPolyMathCylinderSurface;
class ZEOPolyMathSphereSurface;
class ZEOPolyMathConeSurface;
class ZEOPolyMathTorusSurface;

// Canonical supports: the mathematical curve or surface that a polyline or mesh stands for.
// They don't change once made, but for their base axes: the frame in which the exact geometry was defined, when known.

// Curve that a polyline approximates.
class ZEO_KERNEL_API ZEOPolyMathCurve {
 public:
  virtual ~ZEOPolyMathCurve();

  virtual const ZEOPolyMathLineCurve* CastToLine() const { return nullptr; }
  virtual const ZEOPolyMathCircleCurve* CastToCircle() const { return nullptr; }

  // The curve after a transformation; null when the kind of curve does not survive it.
  virtual std::unique_ptr<ZEOPolyMathCurve> MakeTransformed(const ZEOMathTransformation& transformation) const = 0;

 protected:
  ZEOPolyMathCurve() = default;
  ZEOPolyMathCurve(const ZEOPolyMathCurve&) = default;
  ZEOPolyMathCurve& operator=(const ZEOPolyMathCurve&) = default;
};

// Surface that a mesh approximates.
class ZEO_KERNEL_API ZEOPolyMathSurface {
 public:
  virtual ~ZEOPolyMathSurface();

  virtual const ZEOPolyMathPlaneSurface* CastToPlane() const { return nullptr; }
  virtual const ZEOPolyMathCylinderSurface* CastToCylinder() const { return nullptr; }
  virtual const ZEOPolyMathSphereSurface* CastToSphere() const { return nullptr; }
  virtual const ZEOPolyMathTorusSurface* CastToTorus() const { return nullptr; }
  virtual const ZEOPolyMathConeSurface* CastToCone() const { return nullptr; }

  // The surface after a transformation; null when the kind of surface does not survive it.
  virtual std::unique_ptr<ZEOPolyMathSurface> MakeTransformed(const ZEOMathTransformation& transformation) const = 0;

 protected:
  ZEOPolyMathSurface() = default;
  ZEOPolyMathSurface(const ZEOPolyMathSurface&) = default;
  ZEOPolyMathSurface& operator=(const ZEOPolyMathSurface&) = default;
};

// Part of all supports that turn about an axis. The base axes are the first two directions of the frame about it.
template <class Base>
class ZEOPolyMathAxial : public Base {
 public:
  const ZEOMathPoint& GetCentre() const { return _centre; }
  const ZEOMathDirection& GetAxis() const { return _axis; }

  unsigned char HasBaseAxes() const { return _hasBaseAxes; }
  void SetBaseAxes(const ZEOMathDirection& first, const ZEOMathDirection& second) {
    _hasBaseAxes = 1;
    _first = first;
    _second = second;
  }
  // Leaves the arguments as they are when there are none.
  void GetBaseAxes(ZEOMathDirection& first, ZEOMathDirection& second) const {
    if (!_hasBaseAxes) return;
    first = _first;
    second = _second;
  }

 protected:
  ZEOPolyMathAxial(const ZEOMathPoint& centre, const ZEOMathDirection& axis) : _centre(centre), _axis(axis) {}
  void Move(const ZEOMathTransformation& transformation);

 private:
  ZEOMathPoint _centre;
  ZEOMathDirection _axis;
  unsigned char _hasBaseAxes = 0;
  ZEOMathDirection _first, _second;
};

class ZEO_KERNEL_API ZEOPolyMathLineCurve : public ZEOPolyMathCurve {
 public:
  ZEOPolyMathLineCurve(const ZEOMathPoint& start, const ZEOMathPoint& end) : _start(start), _end(end) {}

  const ZEOMathPoint& GetStart() const { return _start; }
  const ZEOMathPoint& GetEnd() const { return _end; }

  const ZEOPolyMathLineCurve* CastToLine() const override { return this; }
  std::unique_ptr<ZEOPolyMathCurve> MakeTransformed(const ZEOMathTransformation& transformation) const override;

 private:
  ZEOMathPoint _start, _end;
};

class ZEO_KERNEL_API ZEOPolyMathCircleCurve : public ZEOPolyMathAxial<ZEOPolyMathCurve> {
 public:
  ZEOPolyMathCircleCurve(const ZEOMathPoint& centre, const ZEOMathDirection& axis, double radius)
      : ZEOPolyMathAxial(centre, axis), _radius(radius) {}

  double GetRadius() const { return _radius; }

  const ZEOPolyMathCircleCurve* CastToCircle() const override { return this; }
  std::unique_ptr<ZEOPolyMathCurve> MakeTransformed(const ZEOMathTransformation& transformation) const override;

 private:
  double _radius;
};

class ZEO_KERNEL_API ZEOPolyMathPlaneSurface : public ZEOPolyMathSurface {
 public:
  ZEOPolyMathPlaneSurface(const ZEOMathPoint& origin, const ZEOMathDirection& u, const ZEOMathDirection& v)
      : _origin(origin), _u(u), _v(v) {}

  const ZEOMathPoint& GetOrigin() const { return _origin; }
  const ZEOMathDirection& GetU() const { return _u; }
  const ZEOMathDirection& GetV() const { return _v; }

  const ZEOPolyMathPlaneSurface* CastToPlane() const override { return this; }
  std::unique_ptr<ZEOPolyMathSurface> MakeTransformed(const ZEOMathTransformation& transformation) const override;

 private:
  ZEOMathPoint _origin;
  ZEOMathDirection _u, _v;
};

class ZEO_KERNEL_API ZEOPolyMathCylinderSurface : public ZEOPolyMathAxial<ZEOPolyMathSurface> {
 public:
  ZEOPolyMathCylinderSurface(double radius, const ZEOMathPoint& centre, const ZEOMathDirection& axis)
      : ZEOPolyMathAxial(centre, axis), _radius(radius) {}

  double GetRadius() const { return _radius; }

  const ZEOPolyMathCylinderSurface* CastToCylinder() const override { return this; }
  std::unique_ptr<ZEOPolyMathSurface> MakeTransformed(const ZEOMathTransformation& transformation) const override;

 private:
  double _radius;
};

class ZEO_KERNEL_API ZEOPolyMathTorusSurface : public ZEOPolyMathAxial<ZEOPolyMathSurface> {
 public:
  // The main radius is that of the circle about the axis.
  ZEOPolyMathTorusSurface(double mainRadius, double secondRadius, const ZEOMathPoint& centre,
                          const ZEOMathDirection& axis)
      : ZEOPolyMathAxial(centre, axis), _mainRadius(mainRadius), _secondRadius(secondRadius) {}

  double GetMainRadius() const { return _mainRadius; }
  double GetSecondRadius() const { return _secondRadius; }

  const ZEOPolyMathTorusSurface* CastToTorus() const override { return this; }
  std::unique_ptr<ZEOPolyMathSurface> MakeTransformed(const ZEOMathTransformation& transformation) const override;

 private:
  double _mainRadius, _secondRadius;
};

class ZEO_KERNEL_API ZEOPolyMathConeSurface : public ZEOPolyMathSurface {
 public:
  ZEOPolyMathConeSurface(const ZEOMathPoint& apex, double halfAngle, const ZEOMathDirection& axis)
      : _apex(apex), _halfAngle(halfAngle), _axis(axis) {}

  const ZEOMathPoint& GetApex() const { return _apex; }
  double GetHalfAngle() const { return _halfAngle; }
  const ZEOMathDirection& GetAxis() const { return _axis; }

  unsigned char HasBaseAxes() const { return _hasBaseAxes; }
  // The origin lies on the axis.
  void SetBaseAxes(const ZEOMathPoint& origin, const ZEOMathDirection& first, const ZEOMathDirection& second);
  // Leaves the arguments as they are when there are none.
  void GetBaseAxes(ZEOMathPoint& origin, ZEOMathDirection& first, ZEOMathDirection& second) const;

  const ZEOPolyMathConeSurface* CastToCone() const override { return this; }
  std::unique_ptr<ZEOPolyMathSurface> MakeTransformed(const ZEOMathTransformation& transformation) const override;

 private:
  ZEOMathPoint _apex;
  double _halfAngle;
  ZEOMathDirection _axis;
  unsigned char _hasBaseAxes = 0;
  ZEOMathPoint _origin;
  ZEOMathDirection _first, _second;
};

class ZEO_KERNEL_API ZEOPolyMathSphereSurface : public ZEOPolyMathSurface {
 public:
  ZEOPolyMathSphereSurface(double radius, const ZEOMathPoint& centre) : _radius(radius), _centre(centre) {}

  double GetRadius() const { return _radius; }
  const ZEOMathPoint& GetCentre() const { return _centre; }

  unsigned char HasBaseAxes() const { return _hasBaseAxes; }
  void SetBaseAxes(const ZEOMathDirection& first, const ZEOMathDirection& second, const ZEOMathDirection& third);
  // Leaves the arguments as they are when there are none.
  void GetBaseAxes(ZEOMathDirection& first, ZEOMathDirection& second, ZEOMathDirection& third) const;

  const ZEOPolyMathSphereSurface* CastToSphere() const override { return this; }
  std::unique_ptr<ZEOPolyMathSurface> MakeTransformed(const ZEOMathTransformation& transformation) const override;

 private:
  double _radius;
  ZEOMathPoint _centre;
  unsigned char _hasBaseAxes = 0;
  ZEOMathDirection _first, _second, _third;
};

// Layer that attaches a mathematical curve to a polyline.
class ZEO_KERNEL_API ZEOPolyMathCurveSupport : public ZEOPolyRefCounted {
 public:
  // Takes the curve over; null for a null curve.
  static ZEOPolyMathCurveSupport* New(ZEOPolyMathCurve* owned);

  const ZEOPolyMathCurve& GetCurve() const { return *_curve; }

  // A support on the transformed curve, with a reference for the caller; null when the curve does not survive.
  ZEOPolyMathCurveSupport* MakeTransformed(const ZEOMathTransformation& transformation) const;

 private:
  explicit ZEOPolyMathCurveSupport(std::shared_ptr<const ZEOPolyMathCurve> curve) : _curve(std::move(curve)) {}

  std::shared_ptr<const ZEOPolyMathCurve> _curve;
};

// Layer that attaches a mathematical surface to a mesh and says how the triangles face on it.
class ZEO_KERNEL_API ZEOPolyMathSurfaceSupport : public ZEOPolyRefCounted {
 public:
  // Takes the surface over; null for a null surface.
  static ZEOPolyMathSurfaceSupport* New(ZEOPolyMathSurface* owned);
  // Another support on the same surface, with an orientation of its own.
  ZEOPolyMathSurfaceSupport* Share() const;

  const ZEOPolyMathSurface& GetSurface() const { return *_surface; }

  // Normal of the support against that of the triangles: 1 the same, -1 opposite, 0 unknown.
  void SetOrientation(int orientation) { _orientation = orientation; }
  int GetOrientation() const { return _orientation; }

  // A support on the transformed surface, with a reference for the caller; null when the surface does not survive.
  ZEOPolyMathSurfaceSupport* MakeTransformed(const ZEOMathTransformation& transformation) const;

 private:
  explicit ZEOPolyMathSurfaceSupport(std::shared_ptr<const ZEOPolyMathSurface> surface)
      : _surface(std::move(surface)) {}

  std::shared_ptr<const ZEOPolyMathSurface> _surface;
  int _orientation = 0;
};
