#pragma once

#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"

// An edited version of a mesh that isn't changed itself. Its vertices and triangles keep their numbers; new ones get
// higher numbers.
class ZEO_KERNEL_API ZEOPolyDeltaMeshRemove : public ZEOIPolyMesh {
 public:
  // `layers` combines 1 for positions, 2 for normals and 4 for UVs; layers that the mesh doesn't have are ignored.
  static ZEOPolyDeltaMeshRemove* New(ZEOIPolyMesh* mesh, int, int layers);

  HRESULT RemoveParentTriangle(int triangle) { return RemoveTriangle(triangle); }

 private:
  ZEOPolyDeltaMeshRemove(const ZEOIPolyMesh& mesh, unsigned char vertexNormals, unsigned char vertexUVs);
};
