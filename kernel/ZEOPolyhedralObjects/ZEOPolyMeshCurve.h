/*
 * Describes a polyline by places on a single mesh rather than by coordinates, with one vertex for
 * each stored place.
 */
#pragma once

#include <vector>

#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMeshCurve.h"
#include "ZEOPolyhedralInterfaces/ZEOPolyMeshPointDef.h"

// A curve across a mesh.
class ZEO_KERNEL_API ZEOPolyMeshCurve : public ZEOIPolyMeshCurve {
 public:
  static ZEOPolyMeshCurve* New(ZEOIPolyMesh* mesh);

  HRESULT Append(const ZEOPolyMeshPointDef& place) override;
  HRESULT GetMeshPoint(int rank, ZEOPolyMeshPointDef& place) const override;

  // A place that is stored twice counts as two vertices.
  int GetNbVertices() const override { return static_cast<int>(_places.size()); }
  HRESULT GetVertexPosition(int rank, ZEOMathPoint& position) const override;
  ZEOIPolyMesh* GetMesh() const override { return _mesh.Get(); }
  ZEOPolyMeshCurve* CastToMeshCurve() override { return this; }

 private:
  explicit ZEOPolyMeshCurve(ZEOIPolyMesh* mesh);

  // The entries of `_places` are positions on this mesh and mean nothing without it.
  ZEORef<ZEOIPolyMesh> _mesh;
  std::vector<ZEOPolyMeshPointDef> _places;
};
