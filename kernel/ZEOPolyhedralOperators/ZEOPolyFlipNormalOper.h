#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOIPolyMesh;

// Reverses the orientation of a mesh: of its triangles and its vertex normals.
class ZEO_KERNEL_API ZEOPolyFlipNormalOper {
 public:
  HRESULT Run(ZEOIPolyMesh* mesh);
};
