#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOIPolyMesh;
class ZEOPolyBody;

// Puts the triangles of all faces of a body into one mesh, joined along common edges and vertices, so that a closed
// body gives a closed mesh. A face that counts turned round is turned.
class ZEO_KERNEL_API ZEOPolyBodyToPolyMeshConverter {
 public:
  // Adds to an editable mesh.
  HRESULT Run(ZEOPolyBody* body, ZEOIPolyMesh* mesh);
};
