#pragma once

#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"

// A mesh that is filled once. It can be read while it is being filled.
class ZEO_KERNEL_API ZEOPolyCompactMeshConst : public ZEOIPolyMesh {
 public:
  static ZEOPolyCompactMeshConst* New();

  // The counts only reserve: the mesh may grow beyond them. E_FAIL once something stands in the mesh.
  HRESULT Initialize(int precision, int nbVertices, int nbTriangles, unsigned char vertexNormals,
                     unsigned char vertexUVs);
  // Fixes vertices and triangles; normals can still be written. 1 when they were fixed before.
  HRESULT Finalize();

 private:
  ZEOPolyCompactMeshConst();
};
