#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOIPolyMesh;

// Reverses the orientation of all triangles of a mesh, and of its vertex normals.
class ZEO_KERNEL_API ZEOPolyBodyFlipTrianglesOper {
 public:
  HRESULT Run(ZEOIPolyMesh* mesh, int);
};
