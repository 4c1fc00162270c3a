#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOIPolyMesh;
class ZEOPolyBody;

// Puts the triangles of all faces of a body into one mesh, joined along common edges and vertices, so that a closed
// body gives a closed mesh. A face that counts turned round is turned.
class ZEO_KERNEL_API ZEOPolyBodyToPolyMeshConverter {
 public:
  // Neighbours that face opposite ways are turned to agree; the lowest triangle of each connected piece leads.
  void SetOrientConsistently(unsigned char on) { _orientConsistently = on; }
  // Vertices of faces without normals get computed ones, when the mesh has a layer for them.
  void SetComputeMissingNormals(unsigned char on) { _computeMissingNormals = on; }

  // Adds to an editable mesh.
  HRESULT Run(ZEOPolyBody* body, ZEOIPolyMesh* mesh);

 private:
  unsigned char _orientConsistently = 0;
  unsigned char _computeMissingNormals = 0;
};
