#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOIPolyMesh;

// Turns all triangles of a mesh round, and its vertex normals with them.
class ZEO_KERNEL_API ZEOPolyBodyFlipTrianglesOper {
 public:
  HRESULT Run(ZEOIPolyMesh* mesh, int);
};
