#pragma once

#include "ZEOGeometricObjects/ZEOCrvParam.h"
#include "ZEOGeometricObjects/ZEOGeometry.h"
#include "ZEOMathematics/ZEOMathPlane.h"

class ZEOMathBox;
class ZEOSurface;

// An exact curve. Answers run along the curve, whatever the edges on it do.
class ZEO_KERNEL_API ZEOCurve : public ZEOGeometry {
 public:
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::Curve, ZEOKVXKind::CurveOnSurface};

  HRESULT EvalPoint(const ZEOCrvParam& param, ZEOMathPoint& point) const;
  HRESULT EvalTangent(const ZEOCrvParam& param, ZEOMathDirection& tangent) const;
  // Infinite ends of an unbounded line are those of the tolerance: -ModelInfinite and ModelInfinite.
  HRESULT GetLimits(ZEOCrvLimits& limits) const;
  // Between an edge's curve and its curves on faces, where the number stays the same. Any other curve: E_FAIL.
  HRESULT ConvertParam(const ZEOCrvParam& param, const ZEOGeometry& other, ZEOCrvParam& converted) const;
  // The nearest place within the limits.
  HRESULT ProjectPoint(const ZEOMathPoint& point, const ZEOCrvLimits& limits, ZEOCrvParam& foot) const;
  // Grows the box by the stretch within the limits.
  void AddToBox(const ZEOCrvLimits& limits, ZEOMathBox& box) const;

  // The same for plain numbers. They ask nothing of a removed curve.
  virtual ZEOMathPoint PointAt(double param) const = 0;
  virtual ZEOMathVector DerivativeAt(double param) const = 0;
  virtual double FootOf(const ZEOMathPoint& point, double low, double high) const = 0;
  virtual void AddToBox(double low, double high, ZEOMathBox& box) const = 0;
  double GetStart() const { return _start; }
  double GetEnd() const { return _end; }

 protected:
  ZEOCurve(ZEOGeoFactory& factory, ZEOKVXKind kind, double start, double end)
      : ZEOGeometry(factory, kind), _start(start), _end(end) {}

 private:
  double _start, _end;
};

// A line, bounded by two points or unbounded; its parameter is a length.
class ZEO_KERNEL_API ZEOLine : public ZEOCurve {
 public:
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::Line, ZEOKVXKind::Line};

  // Origin and unit direction.
  const ZEOMathLine& GetLine() const { return _line; }
  unsigned char IsUnbounded() const { return _unbounded; }
  // The points it was made from, bit for bit; for an unbounded one the end is a length of 1 from the origin.
  const ZEOMathPoint& GetEndPoint() const { return _endPoint; }

  ZEOMathPoint PointAt(double param) const override;
  ZEOMathVector DerivativeAt(double param) const override;
  double FootOf(const ZEOMathPoint& point, double low, double high) const override;
  void AddToBox(double low, double high, ZEOMathBox& box) const override;

 private:
  friend class ZEOGeoFactory;
  ZEOLine(ZEOGeoFactory& factory, const ZEOMathPoint& start, const ZEOMathPoint& end);
  ZEOLine(ZEOGeoFactory& factory, const ZEOMathPoint& origin, const ZEOMathDirection& direction);

  ZEOMathLine _line;
  ZEOMathPoint _endPoint;
  bool _unbounded;
};

// A full circle; its parameter is the angle from the first to the second direction of its plane.
class ZEO_KERNEL_API ZEOCircle : public ZEOCurve {
 public:
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::Circle, ZEOKVXKind::Circle};

  const ZEOMathPlane& GetPlane() const { return _plane; }
  double GetRadius() const { return _radius; }

  ZEOMathPoint PointAt(double param) const override;
  ZEOMathVector DerivativeAt(double param) const override;
  double FootOf(const ZEOMathPoint& point, double low, double high) const override;
  void AddToBox(double low, double high, ZEOMathBox& box) const override;

 private:
  friend class ZEOGeoFactory;
  ZEOCircle(ZEOGeoFactory& factory, const ZEOMathPlane& plane, double radius);

  ZEOMathPlane _plane;
  double _radius;
};

// A stretch of another curve as the geometry of one edge. The parameters are those of the curve; orientation -1 runs
// from the end of the stretch to its start.
class ZEO_KERNEL_API ZEOEdgeCurve : public ZEOCurve {
 public:
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::EdgeCurve, ZEOKVXKind::EdgeCurve};

  ZEOGeometry* GetBaseGeometry() const override;
  ZEOCurve* GetCurve() const { return _curve.Get(); }
  short GetOrientation() const { return _orientation; }

  ZEOMathPoint PointAt(double param) const override;
  ZEOMathVector DerivativeAt(double param) const override;
  double FootOf(const ZEOMathPoint& point, double low, double high) const override;
  void AddToBox(double low, double high, ZEOMathBox& box) const override;

 private:
  friend class ZEOGeoFactory;
  ZEOEdgeCurve(ZEOGeoFactory& factory, ZEOCurve& curve, double start, double end, short orientation);
  void Empty(std::vector<ZEOIKVXObject*>& used) override;
  double ToCurve(double param) const;

  ZEOKVXUse<ZEOCurve> _curve;
  short _orientation;
};

// The curve of an exact edge on a face: the edge's curve, read through the face's surface. Parameters are those of the
// edge's curve.
class ZEO_KERNEL_API ZEOCurveOnSurface : public ZEOCurve {
 public:
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::CurveOnSurface, ZEOKVXKind::CurveOnSurface};

  ZEOGeometry* GetBaseGeometry() const override;
  ZEOCurve* GetCurve() const { return _curve.Get(); }
  ZEOSurface* GetSurface() const { return _surface.Get(); }
  // The face's rectangle on the surface.
  const ZEOSurLimits& GetSurfaceLimits() const { return _surfaceLimits; }
  // The foot of the curve's point, with u within the limits; at a pole u is that of the curve's middle.
  HRESULT EvalSurParam(const ZEOCrvParam& param, ZEOSurParam& surParam) const;

  ZEOMathPoint PointAt(double param) const override;
  ZEOMathVector DerivativeAt(double param) const override;
  double FootOf(const ZEOMathPoint& point, double low, double high) const override;
  void AddToBox(double low, double high, ZEOMathBox& box) const override;

 private:
  friend class ZEOGeoFactory;
  ZEOCurveOnSurface(ZEOGeoFactory& factory, ZEOCurve& curve, ZEOSurface& surface, const ZEOSurLimits& limits);
  void Empty(std::vector<ZEOIKVXObject*>& used) override;

  ZEOKVXUse<ZEOCurve> _curve;
  ZEOKVXUse<ZEOSurface> _surface;
  ZEOSurLimits _surfaceLimits;
};
