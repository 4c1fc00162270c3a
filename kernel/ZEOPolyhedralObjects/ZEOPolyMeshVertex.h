/*
 * Adds only its own `New`; the inherited constructor stays protected, as in the base.
 */
#pragma once

#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertex.h"

class ZEO_KERNEL_API ZEOPolyMeshVertex : public ZEOPolySurfaceVertex {
 public:
  static ZEOPolyMeshVertex* New(ZEOIPolyMesh* mesh, int vertex);

 private:
  using ZEOPolySurfaceVertex::ZEOPolySurfaceVertex;
};
