#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOGeometricObjects/ZEOCrvParam.h"
#include "ZEOGeometricObjects/ZEOGeometry.h"
#include "ZEOMathematics/ZEOMathPoint.h"

class ZEOCurve;
class ZEOEdgeCurve;
class ZEOGeoPolyCurve;
class ZEOGeoPolySurface;
class ZEOIPolyPoint;
class ZEOSurface;

// The geometry of a vertex. A cartesian point, unless it is of a derived class.
class ZEO_KERNEL_API ZEOPoint : public ZEOGeometry {
 public:
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::Point, ZEOKVXKind::GeoPolyPointOnSurface};

  virtual HRESULT GetPoint(ZEOMathPoint& point) const;
  // Returns the polyhedral point from which it was created, or null for an exact point.
  ZEOIPolyPoint* GetPolyPoint() const { return _polyPoint.Get(); }

 protected:
  friend class ZEOGeoFactory;
  ZEOPoint(ZEOGeoFactory& factory, const ZEOMathPoint& position, ZEOKVXKind kind = ZEOKVXKind::Point,
           ZEOIPolyPoint* polyPoint = nullptr);
  ~ZEOPoint() override;
  void Empty(std::vector<ZEOIKVXObject*>& used) override;

 private:
  ZEOMathPoint _position;
  ZEORef<ZEOIPolyPoint> _polyPoint;
};

// A point where ends of several exact curves meet. Its position is that of the first end.
class ZEO_KERNEL_API ZEOMacroPoint : public ZEOPoint {
 public:
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::MacroPoint, ZEOKVXKind::MacroPoint};

  // `end` is 1 for the start of the curve, -1 for its end.
  HRESULT AddEnd(ZEOEdgeCurve& curve, short end);
  int GetNbEnds() const { return static_cast<int>(_ends.size()); }
  // By rank from 1; null if out of range.
  ZEOEdgeCurve* GetEnd(int rank, short& end) const;

  // Returns E_FAIL if there is no end.
  HRESULT GetPoint(ZEOMathPoint& point) const override;

 private:
  friend class ZEOGeoFactory;
  explicit ZEOMacroPoint(ZEOGeoFactory& factory);
  void Empty(std::vector<ZEOIKVXObject*>& used) override;

  struct End {
    ZEOKVXUse<ZEOEdgeCurve> curve;
    short end;
  };
  std::vector<End> _ends;
};

class ZEO_KERNEL_API ZEOGeoPolyPoint : public ZEOPoint {
 public:
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::GeoPolyPoint, ZEOKVXKind::GeoPolyPoint};

 private:
  friend class ZEOGeoFactory;
  ZEOGeoPolyPoint(ZEOGeoFactory& factory, const ZEOMathPoint& position, ZEOIPolyPoint& polyPoint);
};

// A point created on a curve.
class ZEO_KERNEL_API ZEOPointOnCurve : public ZEOPoint {
 public:
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::PointOnCurve, ZEOKVXKind::GeoPolyPointOnCurve};

  ZEOGeometry* GetCurve() const { return _curve.Get(); }
  ZEOCrvParam GetParam() const { return _param; }

 protected:
  friend class ZEOGeoFactory;
  ZEOPointOnCurve(ZEOGeoFactory& factory, const ZEOMathPoint& position, ZEOGeometry& curve, const ZEOCrvParam& param,
                  ZEOKVXKind kind = ZEOKVXKind::PointOnCurve, ZEOIPolyPoint* polyPoint = nullptr);
  void Empty(std::vector<ZEOIKVXObject*>& used) override;

 private:
  ZEOKVXUse<ZEOGeometry> _curve;
  ZEOCrvParam _param;
};

class ZEO_KERNEL_API ZEOGeoPolyPointOnCurve : public ZEOPointOnCurve {
 public:
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::GeoPolyPointOnCurve, ZEOKVXKind::GeoPolyPointOnCurve};

 private:
  friend class ZEOGeoFactory;
  ZEOGeoPolyPointOnCurve(ZEOGeoFactory& factory, const ZEOMathPoint& position, ZEOGeoPolyCurve& curve,
                         const ZEOCrvParam& param, ZEOIPolyPoint& polyPoint);
};

// A point created on an exact surface.
class ZEO_KERNEL_API ZEOPointOnSurface : public ZEOPoint {
 public:
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::PointOnSurface, ZEOKVXKind::PointOnSurface};

  ZEOSurface* GetSurface() const { return _surface.Get(); }
  ZEOSurParam GetParam() const { return _param; }

 private:
  friend class ZEOGeoFactory;
  ZEOPointOnSurface(ZEOGeoFactory& factory, const ZEOMathPoint& position, ZEOSurface& surface,
                    const ZEOSurParam& param);
  void Empty(std::vector<ZEOIKVXObject*>& used) override;

  ZEOKVXUse<ZEOSurface> _surface;
  ZEOSurParam _param;
};

// A point on a polyhedral surface: at a vertex of the mesh, or inside a bar or triangle.
class ZEO_KERNEL_API ZEOGeoPolyPointOnSurface : public ZEOPoint {
 public:
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::GeoPolyPointOnSurface, ZEOKVXKind::GeoPolyPointOnSurface};

  ZEOGeoPolySurface* GetSurface() const { return _surface.Get(); }
  ZEOPolySurfParam GetParam() const { return _param; }
  HRESULT EvalNormal(ZEOMathDirection& normal) const;

 private:
  friend class ZEOGeoFactory;
  ZEOGeoPolyPointOnSurface(ZEOGeoFactory& factory, const ZEOMathPoint& position, ZEOGeoPolySurface& surface,
                           const ZEOPolyMeshPointDef& meshPoint, ZEOIPolyPoint& polyPoint);
  void Empty(std::vector<ZEOIKVXObject*>& used) override;

  ZEOKVXUse<ZEOGeoPolySurface> _surface;
  ZEOPolySurfParam _param;
};
