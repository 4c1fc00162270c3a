#include "PolyRoughOffsetIntersectionSolver.h"

#include <algorithm>

// Curves that meet are not taken apart yet; they stay as they are.
HRESULT PolyRoughOffsetIntersectionSolver::HealIntersectionsInMC() {
  for (OffsetSubMesh& piece : _Curves.subMeshes) {
    const auto isOnPiece = [&](const MeshCurve& curve) {
      return piece.mesh->HasTriangle(_Curves.points[curve.front()].place.GetTriangleId());
    };
    piece.isUseful = piece.isUseful || std::ranges::any_of(_Curves.curves, isOnPiece);
  }
  return S_OK;
}
