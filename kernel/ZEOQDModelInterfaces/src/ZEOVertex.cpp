/*
 * Gives a vertex its point in space and on its faces, and tells whether two edges meet smoothly in
 * it. A point on a face belongs to the use of the vertex in one of that face's domains, so it can
 * be read or set only after the vertex was added there.
 */
#include "ZEOGeometricObjects/ZEOCrvParam.h"
#include "ZEOGeometricObjects/ZEOPoint.h"
#include "ZEOQDModelInterfaces/ZEOCell.h"
#include "ZEOQDModelInterfaces/ZEODomain.h"

namespace {

ZEOCellUse* FindUseInFace(const ZEOVertex& vertex, const ZEOFace& face) {
  for (ZEOCellUse& use : vertex.GetUses()) {
    for (const ZEODomainUse& holder : use.domain->GetHolders()) {
      if (holder.holder == &face) return &use;
    }
  }
  return nullptr;
}

// Computes the direction of travel at the vertex, for a path that leaves it along the edge (`leaving` 1) or arrives by
// it (-1).
bool TangentAt(const ZEOVertex& vertex, const ZEOEdge& edge, short leaving, ZEOMathVector& tangent) {
  // Compared by identity: another vertex at the same position doesn't count as an end of the edge.
  const bool isStart = edge.GetStartVertex() == &vertex;
  const bool isEnd = edge.GetEndVertex() == &vertex;
  if (!isStart && !isEnd) return false;
  // A closed edge leaves at its start and arrives at its end.
  const bool atStart = isStart && isEnd ? leaving == 1 : isStart;
  ZEOCrvParam start, end;
  if (edge.GetParams(start, end) < 0 || !edge.EvalTangent(atStart ? start : end, tangent)) return false;
  // The tangent follows the edge from start to end. It already fits when leaving at the start or
  // arriving at the end; in the other two cases the path runs against the edge.
  if (atStart != (leaving == 1)) tangent = -tangent;
  return true;
}

}  // namespace

void ZEOVertex::ChangeHolders(bool structure) {
  ZEOCell::ChangeHolders(structure);
  // Edges refer to their vertices directly and not through a domain, so the base method doesn't
  // reach them.
  for (const ZEOVertexUse& use : _edges) use.edge->Changed(structure);
}

HRESULT ZEOVertex::GetPoint(ZEOMathPoint& point) const {
  const auto* geometry = ZEOKVXCast<ZEOPoint>(GetGeometry());
  return geometry ? geometry->GetPoint(point) : E_FAIL;
}

ZEOGeometry* ZEOVertex::GetPointOnFace(const ZEOFace& face) const {
  const ZEOCellUse* use = FindUseInFace(*this, face);
  return use ? use->geometryOnFace.Get() : nullptr;
}

HRESULT ZEOVertex::SetPointOnFace(const ZEOFace& face, ZEOGeometry& point) {
  ZEOCellUse* use = FindUseInFace(*this, face);
  if (!use || point.IsRemoved()) return E_FAIL;
  use->geometryOnFace.Set(&point);
  // Only geometry changed, so the domain is notified without a change of structure.
  use->domain->Changed(false);
  return S_OK;
}

int ZEOVertex::GetContinuity(const ZEOEdge& before, const ZEOEdge& after, double angularTolerance) const {
  ZEOMathVector arriving, leaving;
  // An edge that doesn't end here or has no tangent makes the corner sharp. A straight
  // continuation has angle 0 and is smooth for any tolerance from 0 up.
  if (!TangentAt(*this, before, -1, arriving) || !TangentAt(*this, after, 1, leaving)) return ZEOSharp;
  return arriving.GetAngleTo(leaving) <= angularTolerance ? ZEOSmooth : ZEOSharp;
}
