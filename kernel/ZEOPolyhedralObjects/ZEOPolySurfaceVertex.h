/*
 * Refers to a vertex by mesh and number and stores no coordinates, so a position is read from the
 * mesh at each call.
 */
#pragma once

#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyPoint.h"

// A vertex of a mesh.
class ZEO_KERNEL_API ZEOPolySurfaceVertex : public ZEOIPolyPoint {
 public:
  // Returns null for vertex 0.
  static ZEOPolySurfaceVertex* New(ZEOIPolyMesh* mesh, int vertex);

  ZEOIPolyMesh* GetMesh() const { return _mesh.Get(); }
  int GetVertexId() const { return _vertex; }

  HRESULT GetPosition(ZEOMathPoint& position) const override { return _mesh->GetVertexPosition(_vertex, position); }
  using ZEOIPolyPoint::IsOn;
  // Compares addresses, so a sub-mesh or proxy of the same mesh counts as another surface.
  unsigned char IsOn(const ZEOIPolySurface& surface) const override { return _mesh.Get() == &surface; }
  ZEOPolySurfaceVertex* CastToSurfaceVertex() override { return this; }

 protected:
  ZEOPolySurfaceVertex(ZEOIPolyMesh* mesh, int vertex);

 private:
  ZEORef<ZEOIPolyMesh> _mesh;
  int _vertex;
};
