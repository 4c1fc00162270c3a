/*
 * Gives polyline curves cumulative lengths at their vertices, plus the default answers for curves
 * that have no tangents, mesh or more specific kind.
 */
#include "ZEOPolyhedralInterfaces/ZEOIPolyCurve.h"

#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMeshCurve.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolySurfaceVertexLine.h"

ZEOIPolyCurve::~ZEOIPolyCurve() = default;
ZEOIPolySurfaceVertexLine::~ZEOIPolySurfaceVertexLine() = default;
ZEOIPolyMeshCurve::~ZEOIPolyMeshCurve() = default;

double ZEOIPolyCurve::GetVertexLength(int rank) const {
  if (rank < 1 || rank > GetNbVertices()) return 0.0;
  // The first call with a valid rank sums the bar lengths for the whole curve, and later calls
  // only read the list. Bars of length 3 and 4 give 0, 3, 7, so rank 3 returns 7. Ranks start at
  // 1, the list at 0.
  const std::vector<double>& lengths = _lengths.Get([this] {
    std::vector<double> sums(GetNbVertices());
    ZEOMathPoint last, next;
    GetVertexPosition(1, last);
    for (std::size_t k = 1; k < sums.size(); ++k, last = next) {
      GetVertexPosition(static_cast<int>(k) + 1, next);
      sums[k] = sums[k - 1] + last.DistanceTo(next);
    }
    return sums;
  });
  return lengths[rank - 1];
}

unsigned char ZEOIPolyCurve::HasVertexTangents() const { return 0; }
HRESULT ZEOIPolyCurve::GetVertexTangent(int, ZEOMathVector&) const { return S_FALSE; }
ZEOIPolyMesh* ZEOIPolyCurve::GetMesh() const { return nullptr; }

ZEOPolySurfaceVertexLine* ZEOIPolyCurve::CastToSurfaceVertexLine() { return nullptr; }
ZEOPolyMeshCurve* ZEOIPolyCurve::CastToMeshCurve() { return nullptr; }
