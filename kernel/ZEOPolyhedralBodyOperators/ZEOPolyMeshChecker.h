#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOIPolyMesh;

// Counts defects of a mesh.
class ZEO_KERNEL_API ZEOPolyMeshChecker {
 public:
  // The only mode is 2: exact.
  explicit ZEOPolyMeshChecker(int /*exactMode*/) {}

  [[nodiscard]] HRESULT Run(const ZEOIPolyMesh& mesh);
  // Returns the number of triangles whose corners are collinear.
  int GetNbDegenerateTriangles() const { return _nbDegenerate; }
  // Returns the number of vertices that no triangle uses.
  int GetNbUnreferencedVertices() const { return _nbUnreferenced; }

 private:
  int _nbDegenerate = 0, _nbUnreferenced = 0;
};
