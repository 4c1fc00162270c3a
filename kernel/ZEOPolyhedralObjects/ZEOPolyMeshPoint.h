#pragma once

#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyPoint.h"
#include "ZEOPolyhedralInterfaces/ZEOPolyMeshPointDef.h"

// A point at any position on a mesh.
class ZEO_KERNEL_API ZEOPolyMeshPoint : public ZEOIPolyPoint {
 public:
  static ZEOPolyMeshPoint* New(ZEOIPolyMesh* mesh);

  // Returns E_FAIL if the position isn't on the mesh. The vertices of a triangle may be in any order.
  HRESULT SetDef(const ZEOPolyMeshPointDef& def);

  ZEOIPolyMesh* GetMesh() const { return _mesh.Get(); }
  const ZEOPolyMeshPointDef& GetDef() const { return _def; }

  HRESULT GetPosition(ZEOMathPoint& position) const override { return _mesh->ComputePosition(_def, position); }
  using ZEOIPolyPoint::IsOn;
  unsigned char IsOn(const ZEOIPolySurface& surface) const override { return _mesh.Get() == &surface; }
  ZEOPolyMeshPoint* CastToMeshPoint() override { return this; }

 private:
  explicit ZEOPolyMeshPoint(ZEOIPolyMesh* mesh);

  ZEORef<ZEOIPolyMesh> _mesh;
  ZEOPolyMeshPointDef _def;
};
