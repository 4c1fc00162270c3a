#pragma once

#include <array>
#include <memory>

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOGeometricObjects/ZEOCrvParam.h"
#include "ZEOGeometricObjects/ZEOGeometry.h"
#include "ZEOMathematics/ZEOMathPoint.h"

class ZEOCurve;
class ZEOGeoPolySurface;
class ZEOIPolyCurve;
class ZEOIPolyMeshCurve;
class ZEOIPolySurfaceVertexLine;
class ZEOPlane;
class ZEOSurface;

// A polyline as the geometry of an edge, parametrised by its length. It isn't a `ZEOCurve`: these are exact.
class ZEO_KERNEL_API ZEOGeoPolyCurve : public ZEOGeometry {
 public:
  static constexpr unsigned int TypeId = ZEOKVXTypeId(ZEOKVXKind::GeoPolyCurve);
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::GeoPolyCurve, ZEOKVXKind::GeoPolyCouplingCurve};

  int GetNbPoints() const;
  // The lists are parallel; each may be null. Returns the number of points.
  int GetPoints(ZEOListValZEOMathPoint* points, ZEOListValZEOCrvParam* params = nullptr) const;
  HRESULT GetPointParam(int rank, ZEOCrvParam& param) const;
  HRESULT GetEndParams(ZEOCrvParam& start, ZEOCrvParam& end) const;
  double GetLength() const;

  HRESULT EvalPoint(const ZEOCrvParam& param, ZEOMathPoint& point) const;
  // The derivative has unit length, as the parameter is a length.
  HRESULT EvalFirstDerivative(const ZEOCrvParam& param, ZEOMathVector& derivative) const;
  // Returns a single direction: that of the bar; at an inner point the mean of both bars; at an end the tangent given
  // at creation (`computed` is 0 then), or otherwise that of the last bar.
  HRESULT EvalTangent(const ZEOCrvParam& param, ZEOMathDirection& tangent, int* computed = nullptr) const;
  // Returns two directions at an inner point, before and after it, otherwise one.
  HRESULT EvalTangents(const ZEOCrvParam& param, int& count, ZEOMathDirection tangents[2]) const;

  // Finds the corresponding position on another curve: if both have equally many points, in the same bar at the same
  // ratio, otherwise at the same ratio of the total length. A curve with the opposite direction is counted from its far
  // end. E_FAIL if the parameter belongs to a third curve.
  virtual HRESULT ConvertParam(const ZEOCrvParam& param, const ZEOGeometry& other, ZEOCrvParam& converted) const;

  // Returns the position at this length from the start, limited to the curve.
  ZEOCrvParam ParamAtLength(double length) const;
  // Returns whether the other curve has its points in the same order rather than the opposite one. Their positions must
  // be about the same.
  bool RunsLike(const ZEOGeoPolyCurve& other) const;

  // Returns the exact curve that this one approximates, or null.
  ZEOGeometry* GetBaseGeometry() const override;
  ZEOIPolyCurve* GetPolyCurve() const { return _polyCurve.Get(); }
  ZEOCurve* GetReferenceCurve() const { return _reference.Get(); }
  // Returns the directions given at creation, along the curve; false if there were none.
  unsigned char GetEndTangents(ZEOMathVector& start, ZEOMathVector& end) const;

 protected:
  friend class ZEOGeoFactory;
  friend class ZEOGeoPolyFactory;
  friend class ZEOCrvParam;
  ZEOGeoPolyCurve(ZEOGeoFactory& factory, ZEOIPolyCurve& polyCurve, ZEOCurve* reference,
                  ZEOKVXKind kind = ZEOKVXKind::GeoPolyCurve);
  ~ZEOGeoPolyCurve() override;
  void Empty(std::vector<ZEOIKVXObject*>& used) override;

  // Returns whether the parameter belongs to this curve, or to one with the same polyline.
  bool Owns(const ZEOCrvParam& param) const;
  void SetEndTangents(const ZEOMathVector& start, const ZEOMathVector& end);

 private:
  // Converts a position to its unique form and returns its length from the start.
  double Normalize(int& arcNumber, double& localParam) const;
  double LengthAt(int rank) const;
  ZEOMathPoint PointOf(int rank) const;
  // Returns the direction along the curve, to the next point (`step` 1) or from the previous one (`step` -1).
  ZEOMathDirection DirectionFrom(int rank, int step) const;

  ZEORef<ZEOIPolyCurve> _polyCurve;
  ZEOKVXUse<ZEOCurve> _reference;
  std::unique_ptr<std::array<ZEOMathVector, 2>> _endTangents;  // null if none were given
};

// A polyline through vertices of a face's mesh.
class ZEO_KERNEL_API ZEOGeoPolyCurveOnSurface : public ZEOGeoPolyCurve {
 public:
  static constexpr unsigned int TypeId = ZEOKVXTypeId(ZEOKVXKind::GeoPolyCurveOnSurface);
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::GeoPolyCurveOnSurface, ZEOKVXKind::GeoPolyCurveOnSurface};

  ZEOIPolySurfaceVertexLine* GetVertexLine() const;
  ZEOGeoPolySurface* GetSurface() const { return _surface.Get(); }
  // Finds the corresponding position on the surface.
  HRESULT GetSurfaceParam(const ZEOCrvParam& param, ZEOPolySurfParam& onSurface) const;
  // Returns the normal of the surface, or at an end the one given at creation.
  HRESULT EvalNormal(const ZEOCrvParam& param, ZEOMathDirection& normal) const;
  // Returns the normal given at creation for the start (1) or the end (-1), or null.
  const ZEOMathDirection* GetEndNormal(short end) const;

 private:
  friend class ZEOGeoFactory;
  ZEOGeoPolyCurveOnSurface(ZEOGeoFactory& factory, ZEOIPolySurfaceVertexLine& line, ZEOGeoPolySurface& surface,
                           const ZEOMathDirection* startNormal, const ZEOMathDirection* endNormal);
  void Empty(std::vector<ZEOIKVXObject*>& used) override;

  ZEOKVXUse<ZEOGeoPolySurface> _surface;
  std::unique_ptr<ZEOMathDirection> _endNormal[2];  // null if none was given
};

// A polyline through any positions on a face's mesh.
class ZEO_KERNEL_API ZEOGeoPolyMeshCurve : public ZEOGeoPolyCurve {
 public:
  static constexpr unsigned int TypeId = ZEOKVXTypeId(ZEOKVXKind::GeoPolyMeshCurve);
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::GeoPolyMeshCurve, ZEOKVXKind::GeoPolyMeshCurve};

  ZEOIPolyMeshCurve* GetMeshCurve() const;
  ZEOGeoPolySurface* GetSurface() const { return _surface.Get(); }
  HRESULT EvalNormal(const ZEOCrvParam& param, ZEOMathDirection& normal) const;

 private:
  friend class ZEOGeoFactory;
  ZEOGeoPolyMeshCurve(ZEOGeoFactory& factory, ZEOIPolyMeshCurve& curve, ZEOGeoPolySurface& surface);
  void Empty(std::vector<ZEOIKVXObject*>& used) override;

  ZEOKVXUse<ZEOGeoPolySurface> _surface;
};

// Adds to another curve a position (u, v) in a plane for each of its points. Everything else is taken from that curve.
class ZEO_KERNEL_API ZEOGeoPolyCurveOnPlane : public ZEOGeoPolyCurve {
 public:
  static constexpr unsigned int TypeId = ZEOKVXTypeId(ZEOKVXKind::GeoPolyCurveOnPlane);
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::GeoPolyCurveOnPlane, ZEOKVXKind::GeoPolyCurveOnPlane};

  ZEOGeoPolyCurve* GetReferenceCurve3D() const { return _reference3D.Get(); }
  // Returns the surface given at creation, and the plane that is its base geometry.
  void GetSupports(ZEOSurface*& planar, ZEOPlane*& plane) const;
  // Returns the number of points.
  int GetPoints2D(ZEOListValZEOMathPoint2D* points) const;

 private:
  friend class ZEOGeoFactory;
  ZEOGeoPolyCurveOnPlane(ZEOGeoFactory& factory, ZEOGeoPolyCurve& reference, ZEOSurface& planar,
                         const ZEOListValZEOMathPoint2D& uv);
  ~ZEOGeoPolyCurveOnPlane() override;
  void Empty(std::vector<ZEOIKVXObject*>& used) override;

  ZEOKVXUse<ZEOGeoPolyCurve> _reference3D;
  ZEOKVXUse<ZEOSurface> _planar;
  ZEOListValZEOMathPoint2D _uv;
};

// A curve coupled with a second one: the two parameters of each pair are corresponding positions. Everything else is
// taken from the reference curve.
class ZEO_KERNEL_API ZEOGeoPolyCouplingCurve : public ZEOGeoPolyCurve {
 public:
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::GeoPolyCouplingCurve, ZEOKVXKind::GeoPolyCouplingCurve};

  ZEOGeoPolyCurve* GetReferenceCurve3D() const { return _reference3D.Get(); }
  ZEOGeoPolyCurve* GetOtherCurve() const { return _other.Get(); }
  // 1 if both curves run in the same direction, otherwise -1.
  short GetOrientation() const { return _orientation; }
  // The lists are parallel. Both are empty if positions at equal ratios of the lengths correspond.
  HRESULT GetPairs(ZEOListValZEOCrvParam& onReference, ZEOListValZEOCrvParam& onOther) const;
  // Returns the largest distance between the two positions of a pair.
  double GetMaxGap() const;

  // Converts from the reference curve to the other one, linear in length between the pairs.
  HRESULT ConvertParam(const ZEOCrvParam& param, const ZEOGeometry& other, ZEOCrvParam& converted) const override;

 private:
  friend class ZEOGeoFactory;
  ZEOGeoPolyCouplingCurve(ZEOGeoFactory& factory, ZEOGeoPolyCurve& reference, ZEOGeoPolyCurve& other, short orientation,
                          const ZEOListValZEOCrvParam& onReference, const ZEOListValZEOCrvParam& onOther);
  void Empty(std::vector<ZEOIKVXObject*>& used) override;

  ZEOKVXUse<ZEOGeoPolyCurve> _reference3D, _other;
  short _orientation;
  ZEOListValZEOCrvParam _onReference, _onOther;
};
