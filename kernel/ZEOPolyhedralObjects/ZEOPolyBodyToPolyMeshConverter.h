#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOIPolyMesh;
class ZEOPolyBody;

// Merges the triangles of all faces of a body into one mesh, connected along common edges and vertices, so that a
// closed body gives a closed mesh. Faces with relative orientation -1 are reversed.
class ZEO_KERNEL_API ZEOPolyBodyToPolyMeshConverter {
 public:
  // Adds the triangles to `mesh`, which must be editable.
  HRESULT Run(ZEOPolyBody* body, ZEOIPolyMesh* mesh);
};
