#pragma once

#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOGeometricObjects/ZEOCrvParam.h"
#include "ZEOGeometricObjects/ZEOGeometry.h"

class ZEOIPolyMesh;
class ZEOIPolySurface;
class ZEOMathDirection;
class ZEOMathPoint;
class ZEOPolyBody;
class ZEOSurface;

// A triangle mesh as the geometry of a face. Not an exact surface.
class ZEO_KERNEL_API ZEOGeoPolySurface : public ZEOGeometry {
 public:
  static constexpr unsigned int TypeId = ZEOKVXTypeId(ZEOKVXKind::GeoPolySurface);
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::GeoPolySurface, ZEOKVXKind::GeoPolySurface};

  ZEOIPolySurface* GetPolySurface() const;
  ZEOIPolyMesh* GetMesh() const { return _mesh.Get(); }
  // The exact surface it stands for, with the orientation of the mesh's normals against it, as given at creation: 1,
  // -1, 0 not known. To be passed on when the mesh is replaced.
  ZEOSurface* GetReferenceSurface(short* orientation = nullptr) const;
  ZEOGeometry* GetBaseGeometry() const override;

  // The nearest place on the mesh.
  HRESULT ProjectPoint(const ZEOMathPoint& point, ZEOPolySurfParam& param) const;
  HRESULT EvalPoint(const ZEOPolySurfParam& param, ZEOMathPoint& point) const;
  // The triangle's normal; on a bar or vertex that of the mesh's normals, else the mean of the triangles there,
  // weighted by their angles.
  HRESULT EvalNormal(const ZEOPolySurfParam& param, ZEOMathDirection& normal) const;

 private:
  friend class ZEOGeoFactory;
  ZEOGeoPolySurface(ZEOGeoFactory& factory, ZEOIPolyMesh& mesh, ZEOSurface* reference, short orientation);
  ~ZEOGeoPolySurface() override;
  void Empty(std::vector<ZEOIKVXObject*>& used) override;

  ZEORef<ZEOIPolyMesh> _mesh;
  ZEOKVXUse<ZEOSurface> _reference;
  short _orientation;
};

// Carries a polyhedral body.
class ZEO_KERNEL_API ZEOGeoPolyBody : public ZEOGeometry {
 public:
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::GeoPolyBody, ZEOKVXKind::GeoPolyBody};

  ZEOPolyBody* GetPolyBody() const { return _body.Get(); }

 private:
  friend class ZEOGeoFactory;
  ZEOGeoPolyBody(ZEOGeoFactory& factory, ZEOPolyBody& body);
  ~ZEOGeoPolyBody() override;
  void Empty(std::vector<ZEOIKVXObject*>& used) override;

  ZEORef<ZEOPolyBody> _body;
};
