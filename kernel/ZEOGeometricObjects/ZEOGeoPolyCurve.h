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

// A polyline as the geometry of an edge, parametrised by its length. Not an exact curve.
class ZEO_KERNEL_API ZEOGeoPolyCurve : public ZEOGeometry {
 public:
  static constexpr unsigned int TypeId = ZEOKVXTypeId(ZEOKVXKind::GeoPolyCurve);
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::GeoPolyCurve, ZEOKVXKind::GeoPolyCouplingCurve};

  int GetNbPoints() const;
  // Parallel lists, each may be null; answers the number of points.
  int GetPoints(ZEOListValZEOMathPoint* points, ZEOListValZEOCrvParam* params = nullptr) const;
  HRESULT GetPointParam(int rank, ZEOCrvParam& param) const;
  HRESULT GetEndParams(ZEOCrvParam& start, ZEOCrvParam& end) const;
  double GetLength() const;

  HRESULT EvalPoint(const ZEOCrvParam& param, ZEOMathPoint& point) const;
  // Of unit length, as the parameter is a length.
  HRESULT EvalFirstDerivative(const ZEOCrvParam& param, ZEOMathVector& derivative) const;
  // One direction: that of the bar; at an inner point the mean of both bars; at an end the tangent given at creation
  // (then computed is 0), else that of the last bar.
  HRESULT EvalTangent(const ZEOCrvParam& param, ZEOMathDirection& tangent, int* computed = nullptr) const;
  // Two directions, before and after, at an inner point; else one.
  HRESULT EvalTangents(const ZEOCrvParam& param, int& count, ZEOMathDirection tangents[2]) const;

  // The same place on another curve: in the same bar at the same ratio when both have as many points, else at the same
  // ratio of the whole length. A curve that runs the other way is counted from its far end. E_FAIL for a parameter of
  // a third curve.
  virtual HRESULT ConvertParam(const ZEOCrvParam& param, const ZEOGeometry& other, ZEOCrvParam& converted) const;

  // The place at a length from the start, within the curve.
  ZEOCrvParam ParamAtLength(double length) const;
  // The other curve has its points at the same places and in the same order, rather than in the opposite one.
  bool RunsLike(const ZEOGeoPolyCurve& other) const;

  // The exact curve it stands for, or null.
  ZEOGeometry* GetBaseGeometry() const override;
  ZEOIPolyCurve* GetPolyCurve() const { return _polyCurve.Get(); }
  ZEOCurve* GetReferenceCurve() const { return _reference.Get(); }
  // The directions given at creation, along the curve; no when there were none.
  unsigned char GetEndTangents(ZEOMathVector& start, ZEOMathVector& end) const;

 protected:
  friend class ZEOGeoFactory;
  friend class ZEOGeoPolyFactory;
  friend class ZEOCrvParam;
  ZEOGeoPolyCurve(ZEOGeoFactory& factory, ZEOIPolyCurve& polyCurve, ZEOCurve* reference,
                  ZEOKVXKind kind = ZEOKVXKind::GeoPolyCurve);
  ~ZEOGeoPolyCurve() override;
  void Empty(std::vector<ZEOIKVXObject*>& used) override;

  // The parameter names this curve, or one on the same polyline.
  bool Owns(const ZEOCrvParam& param) const;
  void SetEndTangents(const ZEOMathVector& start, const ZEOMathVector& end);

 private:
  // Brings a place into its one form and answers its length from the start.
  double Normalize(int& arcNumber, double& localParam) const;
  double LengthAt(int rank) const;
  ZEOMathPoint PointOf(int rank) const;
  // Along the curve, towards the next (step 1) or from the former point (step -1).
  ZEOMathDirection DirectionFrom(int rank, int step) const;

  ZEORef<ZEOIPolyCurve> _polyCurve;
  ZEOKVXUse<ZEOCurve> _reference;
  std::unique_ptr<std::array<ZEOMathVector, 2>> _endTangents;  // Null when none were given.
};

// Runs through the vertices of a face's mesh.
class ZEO_KERNEL_API ZEOGeoPolyCurveOnSurface : public ZEOGeoPolyCurve {
 public:
  static constexpr unsigned int TypeId = ZEOKVXTypeId(ZEOKVXKind::GeoPolyCurveOnSurface);
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::GeoPolyCurveOnSurface, ZEOKVXKind::GeoPolyCurveOnSurface};

  ZEOIPolySurfaceVertexLine* GetVertexLine() const;
  ZEOGeoPolySurface* GetSurface() const { return _surface.Get(); }
  // The same place on the surface.
  HRESULT GetSurfaceParam(const ZEOCrvParam& param, ZEOPolySurfParam& onSurface) const;
  // The surface's normal; at an end the one given at creation.
  HRESULT EvalNormal(const ZEOCrvParam& param, ZEOMathDirection& normal) const;
  // Those given at creation; null where there was none.
  const ZEOMathDirection* GetEndNormal(short end) const;

 private:
  friend class ZEOGeoFactory;
  ZEOGeoPolyCurveOnSurface(ZEOGeoFactory& factory, ZEOIPolySurfaceVertexLine& line, ZEOGeoPolySurface& surface,
                           const ZEOMathDirection* startNormal, const ZEOMathDirection* endNormal);
  void Empty(std::vector<ZEOIKVXObject*>& used) override;

  ZEOKVXUse<ZEOGeoPolySurface> _surface;
  std::unique_ptr<ZEOMathDirection> _endNormal[2];  // Null where none was given.
};

// Runs through any places of a face's mesh.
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

// Another curve with a place (u, v) in a plane for each of its points. Everything else is that of the other curve.
class ZEO_KERNEL_API ZEOGeoPolyCurveOnPlane : public ZEOGeoPolyCurve {
 public:
  static constexpr unsigned int TypeId = ZEOKVXTypeId(ZEOKVXKind::GeoPolyCurveOnPlane);
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::GeoPolyCurveOnPlane, ZEOKVXKind::GeoPolyCurveOnPlane};

  ZEOGeoPolyCurve* GetReferenceCurve3D() const { return _reference3D.Get(); }
  // The surface given at creation, and the plane that it stands for.
  void GetSupports(ZEOSurface*& planar, ZEOPlane*& plane) const;
  // Answers the number of points.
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

// Another curve coupled with a second one: each pair of parameters is one place on both. Everything else is that of the
// reference curve.
class ZEO_KERNEL_API ZEOGeoPolyCouplingCurve : public ZEOGeoPolyCurve {
 public:
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::GeoPolyCouplingCurve, ZEOKVXKind::GeoPolyCouplingCurve};

  ZEOGeoPolyCurve* GetReferenceCurve3D() const { return _reference3D.Get(); }
  ZEOGeoPolyCurve* GetOtherCurve() const { return _other.Get(); }
  // 1 when both run the same way, -1 when not.
  short GetOrientation() const { return _orientation; }
  // Parallel lists; both empty when equal ratios of the lengths belong together.
  HRESULT GetPairs(ZEOListValZEOCrvParam& onReference, ZEOListValZEOCrvParam& onOther) const;
  // The largest distance within a pair.
  double GetMaxGap() const;

  // From the reference curve onto the other one: linear in length between the pairs.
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
