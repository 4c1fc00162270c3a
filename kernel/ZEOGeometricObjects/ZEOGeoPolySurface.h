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

// A triangle mesh as the geometry of a face. It isn't a `ZEOSurface`: these are exact.
class ZEO_KERNEL_API ZEOGeoPolySurface : public ZEOGeometry {
 public:
  static constexpr unsigned int TypeId = ZEOKVXTypeId(ZEOKVXKind::GeoPolySurface);
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::GeoPolySurface, ZEOKVXKind::GeoPolySurface};

  ZEOIPolySurface* GetPolySurface() const;
  ZEOIPolyMesh* GetMesh() const { return _mesh.Get(); }
  // Returns the exact surface that the mesh approximates, and the orientation of the mesh's normals relative to it, as
  // given at creation: 1, -1, or 0 if not known. Pass both on when the mesh is replaced.
  ZEOSurface* GetReferenceSurface(short* orientation = nullptr) const;
  ZEOGeometry* GetBaseGeometry() const override;

  // Finds the nearest position on the mesh.
  HRESULT ProjectPoint(const ZEOMathPoint& point, ZEOPolySurfParam& param) const;
  HRESULT EvalPoint(const ZEOPolySurfParam& param, ZEOMathPoint& point) const;
  // Returns the triangle's normal. On a bar or vertex, interpolates the normals of the mesh if it has any, otherwise
  // takes the mean of the triangles there (at a vertex weighted by their angles).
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

// Holds a polyhedral body as an object of the factory.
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
