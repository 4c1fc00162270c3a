#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOIPolyMesh;

class ZEO_KERNEL_API ZEOPolyMeshNormalComputer {
 public:
  // Gives each vertex the unit mean of the normals of its triangles, weighted by their angles there. Makes the normal
  // layer when there is none. Vertices without a direction keep what they have.
  static HRESULT ComputeVertexNormals(ZEOIPolyMesh* mesh, int = 0);
  // Whether all normals at vertices point against the triangles there, as in a piece of a mesh that folds back.
  // Triangles narrower than the width point nowhere.
  static bool ArePointingBack(const ZEOIPolyMesh& mesh, double width);
};
