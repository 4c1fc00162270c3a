#include <algorithm>

#include "CuttingSurface.h"
#include "PolyRoughOffsetIntersectionSolver.h"
#include "ZEOMathStream/ZEOKVXOutput.h"

HRESULT HealMeshCurves(MeshCurves& curves, std::vector<BorderCurves> curvesOfBorders) {
  curves.curves.clear();
  for (BorderCurves& border : curvesOfBorders) {
    for (MeshCurve& curve : border) {
      if (curve.front() != curve.back()) {
        ZEOKVXOutput::GetOut() << "ERROR : open mesh curves cannot be joined yet.\n";
        return E_FAIL;
      }
      curves.curves.push_back(std::move(curve));
    }
  }
  if (curves.curves.empty()) return S_FALSE;
  return PolyRoughOffsetIntersectionSolver(curves).HealIntersectionsInMC();
}
