#pragma once

#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"

// A mesh that can be edited at any time.
class ZEO_KERNEL_API ZEOPolyMeshImpl : public ZEOIPolyMesh {
 public:
  // Positions are always stored as doubles, whatever `precision` is.
  static ZEOPolyMeshImpl* New(int precision, unsigned char vertexNormals, unsigned char vertexUVs);

 private:
  ZEOPolyMeshImpl(unsigned char vertexNormals, unsigned char vertexUVs);
};
