#pragma once

#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"

// Edits a mesh that itself stays untouched: its vertices and triangles keep their numbers, new ones follow them.
class ZEO_KERNEL_API ZEOPolyDeltaMeshRemove : public ZEOIPolyMesh {
 public:
  // Layers: 1 positions + 2 normals + 4 UVs, each as far as the mesh has it.
  static ZEOPolyDeltaMeshRemove* New(ZEOIPolyMesh* mesh, int, int layers);

  HRESULT RemoveParentTriangle(int triangle) { return RemoveTriangle(triangle); }

 private:
  ZEOPolyDeltaMeshRemove(const ZEOIPolyMesh& mesh, unsigned char vertexNormals, unsigned char vertexUVs);
};
