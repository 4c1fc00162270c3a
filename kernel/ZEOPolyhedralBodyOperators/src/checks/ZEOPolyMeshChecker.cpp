#include "ZEOPolyhedralBodyOperators/ZEOPolyMeshChecker.h"

#include <algorithm>

#include "MeshMeasure.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralInterfaces/ZEOPolyVertexValues.h"

HRESULT ZEOPolyMeshChecker::Run(const ZEOIPolyMesh& mesh) {
  _nbDegenerate = _nbUnreferenced = 0;
  const ZEOPolyMeshView view = mesh.GetView();
  auto isUsed = _withUnreferenced ? ZEOPolyVertexValues<char>(mesh) : ZEOPolyVertexValues<char>();
  for (int k = 0; k < view.count; ++k) {
    const auto [a, b, c] = view.GetVertices(view.GetTriangleId(k));
    if (_withDegenerate) _nbDegenerate += Checks::AreInLine(view.position[a], view.position[b], view.position[c]);
    if (_withUnreferenced) isUsed[a] = isUsed[b] = isUsed[c] = true;
  }
  if (_withUnreferenced)
    _nbUnreferenced = mesh.GetNbVertices() - static_cast<int>(std::count(isUsed.begin(), isUsed.end(), true));
  return S_OK;
}
