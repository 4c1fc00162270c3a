#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOIPolyMesh;

// Counts what a mesh should be without. Nothing is looked for unless it is asked for.
class ZEO_KERNEL_API ZEOPolyMeshChecker {
 public:
  // The only mode is 2: exact.
  explicit ZEOPolyMeshChecker(int /*exactMode*/) {}

  // Triangles whose corners lie in line.
  void CheckDegenerate(unsigned char on) { _withDegenerate = on; }
  // Vertices without triangle.
  void CheckUnreferenced(unsigned char on) { _withUnreferenced = on; }

  HRESULT Run(const ZEOIPolyMesh& mesh);
  int GetNbDegenerateTriangles() const { return _nbDegenerate; }
  int GetNbUnreferencedVertices() const { return _nbUnreferenced; }

 private:
  unsigned char _withDegenerate = 0, _withUnreferenced = 0;
  int _nbDegenerate = 0, _nbUnreferenced = 0;
};
