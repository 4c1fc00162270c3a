/*
 * Walks along the inner vertices of a polyline and measures at each one the angle between the
 * directions to its two neighbours.
 */
#include "ZEOPolyhedralOperators/ZEOPolyFoldsDetectionTool.h"

#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyCurve.h"

HRESULT ZEOPolyFoldsDetectionTool::DetectFoldPointsOnCurve(const ZEOIPolyCurve* curve, ZEORawCollint& unused,
                                                           ZEORawCollint& ranks) const {
  unused.RemoveAll();
  ranks.RemoveAll();
  if (!curve) return E_FAIL;
  // Ranks count from 1: with 5 vertices, 2 to 4 are tested, and below 3 vertices none.
  for (int rank = 2; rank < curve->GetNbVertices(); ++rank) {
    ZEOMathPoint before, point, after;
    curve->GetVertexPosition(rank - 1, before);
    curve->GetVertexPosition(rank, point);
    curve->GetVertexPosition(rank + 1, after);
    if ((before - point).GetAngleTo(after - point) < _threshold) ranks.Append(rank);
  }
  return ranks.Size() > 0 ? S_OK : S_FALSE;
}
