#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOIPolyMesh;

class ZEO_KERNEL_API ZEOPolyMeshNormalComputer {
 public:
  // Sets the normal of each vertex to the unit mean of the normals of its triangles, weighted by their angles there.
  // Adds the normal layer if it is missing. Vertices for which there is no such direction keep their normals.
  static HRESULT ComputeVertexNormals(ZEOIPolyMesh* mesh, int = 0);
  // Returns whether all vertex normals point against the triangles there, as in a part of a mesh that folds back.
  // Triangles narrower than `width` are ignored.
  static bool ArePointingBack(const ZEOIPolyMesh& mesh, double width);
};
