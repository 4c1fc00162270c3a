#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOIPolyMesh;

// Counts what a mesh should be without.
class ZEO_KERNEL_API ZEOPolyMeshChecker {
 public:
  // The only mode is 2: exact.
  explicit ZEOPolyMeshChecker(int /*exactMode*/) {}

  [[nodiscard]] HRESULT Run(const ZEOIPolyMesh& mesh);
  // Those whose corners lie in line.
  int GetNbDegenerateTriangles() const { return _nbDegenerate; }
  // Those without triangle.
  int GetNbUnreferencedVertices() const { return _nbUnreferenced; }

 private:
  int _nbDegenerate = 0, _nbUnreferenced = 0;
};
