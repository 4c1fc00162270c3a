/*
 * Counts, in one pass over the triangles and only as far as requested, those with their corners in
 * line and the vertices that no triangle uses.
 */
#include "ZEOPolyhedralBodyOperators/ZEOPolyMeshChecker.h"

#include <algorithm>
#include <vector>

#include "MeshMeasure.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"

HRESULT ZEOPolyMeshChecker::Run(const ZEOIPolyMesh& mesh) {
  _nbDegenerate = _nbUnreferenced = 0;
  const ZEOPolyMeshView view = mesh.GetView();
  // Indexed by vertex id, hence one more than the largest. Ids without a vertex stay false and
  // don't disturb the count.
  std::vector<bool> isUsed(_withUnreferenced ? mesh.GetMaxVertexId() + std::size_t(1) : 0);
  for (int k = 0; k < view.count; ++k) {
    const auto [a, b, c] = view.GetVertices(view.GetTriangleId(k));
    if (_withDegenerate) _nbDegenerate += Checks::AreInLine(view.position[a], view.position[b], view.position[c]);
    if (_withUnreferenced) isUsed[a] = isUsed[b] = isUsed[c] = true;
  }
  if (_withUnreferenced)
    _nbUnreferenced = mesh.GetNbVertices() - static_cast<int>(std::count(isUsed.begin(), isUsed.end(), true));
  return S_OK;
}
