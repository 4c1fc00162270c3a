#pragma once

#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"

// A mesh that is filled only once. It can already be read while it is being filled.
class ZEO_KERNEL_API ZEOPolyCompactMeshConst : public ZEOIPolyMesh {
 public:
  static ZEOPolyCompactMeshConst* New();

  // The numbers only reserve memory: the mesh may become larger. Returns E_FAIL if the mesh isn't empty.
  HRESULT Initialize(int precision, int nbVertices, int nbTriangles, unsigned char vertexNormals,
                     unsigned char vertexUVs);
  // Fills the mesh at once, after `Initialize` and instead of single calls. Entry i is vertex or triangle i; the
  // entries at 0 aren't used. The corners must be existing vertices, three different ones per triangle.
  void Fill(ZEOPolyRawVector<ZEOMathPoint> positions, ZEOPolyRawVector<std::array<int, 3>> corners) {
    SetArrays(std::move(positions), std::move(corners));
  }
  // Makes vertices and triangles constant; normals can still be changed. Returns 1 if this was done before.
  HRESULT Finalize();

 private:
  ZEOPolyCompactMeshConst();
};
