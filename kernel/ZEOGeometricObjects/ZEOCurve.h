#pragma once

#include "ZEOGeometricObjects/ZEOCrvParam.h"
#include "ZEOGeometricObjects/ZEOGeometry.h"
#include "ZEOMathematics/ZEOMathPlane.h"

class ZEOMathBox;
class ZEOSurface;

// An exact curve. All directions are those of the curve itself, whatever the orientation of the edges on it.
class ZEO_KERNEL_API ZEOCurve : public ZEOGeometry {
 public:
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::Curve, ZEOKVXKind::CurveOnSurface};

  HRESULT EvalPoint(const ZEOCrvParam& param, ZEOMathPoint& point) const;
  HRESULT EvalTangent(const ZEOCrvParam& param, ZEOMathDirection& tangent) const;
  // The ends of an unbounded line are those of the tolerance, -ModelInfinite and ModelInfinite.
  HRESULT GetLimits(ZEOCrvLimits& limits) const;
  // Converts between an edge's curve and its curves on faces, which share their parameters. E_FAIL for any other curve.
  HRESULT ConvertParam(const ZEOCrvParam& param, const ZEOGeometry& other, ZEOCrvParam& converted) const;
  // Finds the nearest position within the limits.
  HRESULT ProjectPoint(const ZEOMathPoint& point, const ZEOCrvLimits& limits, ZEOCrvParam& foot) const;
  // Extends the box by the interval within the limits.
  void AddToBox(const ZEOCrvLimits& limits, ZEOMathBox& box) const;

  // Functions on plain parameters. They don't check whether the curve was removed.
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

// A line, either bounded by two points or unbounded; its parameter is a length.
class ZEO_KERNEL_API ZEOLine : public ZEOCurve {
 public:
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::Line, ZEOKVXKind::Line};

  // The origin and the unit direction.
  const ZEOMathLine& GetLine() const { return _line; }
  unsigned char IsUnbounded() const { return _unbounded; }
  // Returns exactly the end point given at creation. For an unbounded line it is the point at length 1 from the origin.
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

// A full circle; its parameter is the angle from the first towards the second direction of its plane.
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

// An interval of another curve, as the geometry of one edge. The limits are parameters of the other curve; with
// orientation -1 this curve runs from the end of the interval to its start.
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

// The curve of an exact edge on a face: the edge's own curve, whose points can be projected onto the face's surface. It
// has the parameters of the edge's curve.
class ZEO_KERNEL_API ZEOCurveOnSurface : public ZEOCurve {
 public:
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::CurveOnSurface, ZEOKVXKind::CurveOnSurface};

  ZEOGeometry* GetBaseGeometry() const override;
  ZEOCurve* GetCurve() const { return _curve.Get(); }
  ZEOSurface* GetSurface() const { return _surface.Get(); }
  // The rectangle of the face on its surface.
  const ZEOSurLimits& GetSurfaceLimits() const { return _surfaceLimits; }
  // Projects the curve's point onto the surface, with u within the limits. At a pole, u is taken from the middle of the
  // curve.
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
