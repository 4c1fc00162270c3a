#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOIPolyMesh;

// Turns a mesh round: its triangles, and its vertex normals with them.
class ZEO_KERNEL_API ZEOPolyFlipNormalOper {
 public:
  HRESULT Run(ZEOIPolyMesh* mesh);
};
