/*
 * Counts the triangles of a mesh whose corners lie in a line, and the vertices that no triangle
 * uses.
 */
#include "ZEOPolyhedralBodyOperators/ZEOPolyMeshChecker.h"

#include <algorithm>

#include "MeshMeasure.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralInterfaces/ZEOPolyVertexValues.h"

HRESULT ZEOPolyMeshChecker::Run(const ZEOIPolyMesh& mesh) {
  _nbDegenerate = 0;
  const ZEOPolyMeshView view = mesh.GetView();
  ZEOPolyVertexValues<char> isUsed(mesh);
  for (int k = 0; k < view.count; ++k) {
    const auto [a, b, c] = view.GetVertices(view.GetTriangleId(k));
    _nbDegenerate += Checks::AreInLine(view.position[a], view.position[b], view.position[c]);
    isUsed[a] = isUsed[b] = isUsed[c] = true;
  }
  // Unmarked entries may be gaps in the numbering, so the marked ones are counted and subtracted
  // instead.
  _nbUnreferenced = mesh.GetNbVertices() - static_cast<int>(std::count(isUsed.begin(), isUsed.end(), true));
  return S_OK;
}
