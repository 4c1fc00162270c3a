#pragma once

#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"

// A mesh that is filled once. It can be read while it is being filled.
class ZEO_KERNEL_API ZEOPolyCompactMeshConst : public ZEOIPolyMesh {
 public:
  static ZEOPolyCompactMeshConst* New();

  // The counts only reserve: the mesh may grow beyond them. E_FAIL once something stands in the mesh.
  HRESULT Initialize(int precision, int nbVertices, int nbTriangles, unsigned char vertexNormals,
                     unsigned char vertexUVs);
  // Fills the mesh at once, after Initialize and in place of single calls: entry i is vertex or triangle i, those at 0
  // are unused. The corners must be vertices, three different ones a triangle.
  void Fill(ZEOPolyRawVector<ZEOMathPoint> positions, ZEOPolyRawVector<std::array<int, 3>> corners) {
    SetArrays(std::move(positions), std::move(corners));
  }
  // Fixes vertices and triangles; normals can still be written. 1 when they were fixed before.
  HRESULT Finalize();

 private:
  ZEOPolyCompactMeshConst();
};
