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

// Canonical supports: the mathematical curve or surface that a polyline or mesh approximates. They are immutable except
// for their base axes: the frame in which the exact geometry was defined, if known.

// The curve that a polyline approximates.
class ZEO_KERNEL_API ZEOPolyMathCurve {
 public:
  virtual ~ZEOPolyMathCurve();

  virtual const ZEOPolyMathLineCurve* CastToLine() const { return nullptr; }
  virtual const ZEOPolyMathCircleCurve* CastToCircle() const { return nullptr; }

  // Returns the curve after a transformation, or null if it would be a curve of another kind.
  virtual std::unique_ptr<ZEOPolyMathCurve> MakeTransformed(const ZEOMathTransformation& transformation) const = 0;

 protected:
  ZEOPolyMathCurve() = default;
  ZEOPolyMathCurve(const ZEOPolyMathCurve&) = default;
  ZEOPolyMathCurve& operator=(const ZEOPolyMathCurve&) = default;
};

// The surface that a mesh approximates.
class ZEO_KERNEL_API ZEOPolyMathSurface {
 public:
  virtual ~ZEOPolyMathSurface();

  virtual const ZEOPolyMathPlaneSurface* CastToPlane() const { return nullptr; }
  virtual const ZEOPolyMathCylinderSurface* CastToCylinder() const { return nullptr; }
  virtual const ZEOPolyMathSphereSurface* CastToSphere() const { return nullptr; }
  virtual const ZEOPolyMathTorusSurface* CastToTorus() const { return nullptr; }
  virtual const ZEOPolyMathConeSurface* CastToCone() const { return nullptr; }

  // Returns the surface after a transformation, or null if it would be a surface of another kind.
  virtual std::unique_ptr<ZEOPolyMathSurface> MakeTransformed(const ZEOMathTransformation& transformation) const = 0;

 protected:
  ZEOPolyMathSurface() = default;
  ZEOPolyMathSurface(const ZEOPolyMathSurface&) = default;
  ZEOPolyMathSurface& operator=(const ZEOPolyMathSurface&) = default;
};

// Common part of the supports with an axis of revolution. The base axes are the first two directions of the frame
// around it.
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
  // Leaves the arguments unchanged if there are no base axes.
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
  // The main radius is that of the circle around the axis.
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
  // Leaves the arguments unchanged if there are no base axes.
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
  // Leaves the arguments unchanged if there are no base axes.
  void GetBaseAxes(ZEOMathDirection& first, ZEOMathDirection& second, ZEOMathDirection& third) const;

  const ZEOPolyMathSphereSurface* CastToSphere() const override { return this; }
  std::unique_ptr<ZEOPolyMathSurface> MakeTransformed(const ZEOMathTransformation& transformation) const override;

 private:
  double _radius;
  ZEOMathPoint _centre;
  unsigned char _hasBaseAxes = 0;
  ZEOMathDirection _first, _second, _third;
};

// A layer that attaches a mathematical curve to a polyline.
class ZEO_KERNEL_API ZEOPolyMathCurveSupport : public ZEOPolyRefCounted {
 public:
  // Takes ownership of the curve; returns null for null.
  static ZEOPolyMathCurveSupport* New(ZEOPolyMathCurve* owned);

  const ZEOPolyMathCurve& GetCurve() const { return *_curve; }

  // Returns a support with the transformed curve, with a reference for the caller; null if that would be a curve of
  // another kind.
  ZEOPolyMathCurveSupport* MakeTransformed(const ZEOMathTransformation& transformation) const;

 private:
  explicit ZEOPolyMathCurveSupport(std::shared_ptr<const ZEOPolyMathCurve> curve) : _curve(std::move(curve)) {}

  std::shared_ptr<const ZEOPolyMathCurve> _curve;
};

// A layer that attaches a mathematical surface to a mesh, with the orientation of the triangles relative to it.
class ZEO_KERNEL_API ZEOPolyMathSurfaceSupport : public ZEOPolyRefCounted {
 public:
  // Takes ownership of the surface; returns null for null.
  static ZEOPolyMathSurfaceSupport* New(ZEOPolyMathSurface* owned);
  // Returns another support with the same surface, whose orientation can be changed separately.
  ZEOPolyMathSurfaceSupport* Share() const;

  const ZEOPolyMathSurface& GetSurface() const { return *_surface; }

  // Orientation of the surface's normal relative to that of the triangles: 1 if equal, -1 if opposite, 0 if unknown.
  void SetOrientation(int orientation) { _orientation = orientation; }
  int GetOrientation() const { return _orientation; }

  // Returns a support with the transformed surface, with a reference for the caller; null if that would be a surface of
  // another kind.
  ZEOPolyMathSurfaceSupport* MakeTransformed(const ZEOMathTransformation& transformation) const;

 private:
  explicit ZEOPolyMathSurfaceSupport(std::shared_ptr<const ZEOPolyMathSurface> surface)
      : _surface(std::move(surface)) {}

  std::shared_ptr<const ZEOPolyMathSurface> _surface;
  int _orientation = 0;
};
