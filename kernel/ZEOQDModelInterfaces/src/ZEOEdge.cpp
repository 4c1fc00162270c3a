/*
 * Links edges to their vertices and evaluates their curves, both in space and on faces. The
 * geometry is either a poly curve, which supplies its own end parameters and length, or an exact
 * curve, which FindStretch limits to the part between the vertices. Results follow the direction
 * of the edge, so an orientation of -1 swaps parameters and turns tangents. Curves on faces are
 * kept in the cell uses, which FindUseInFace looks up.
 */
#include <cmath>

#include "ZEOGeometricObjects/ZEOCurve.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeoPolyCurve.h"
#include "ZEOMathematics/ZEOMathConstants.h"
#include "ZEOQDModelInterfaces/ZEOCell.h"
#include "ZEOQDModelInterfaces/ZEODomain.h"

namespace {

// Returns the curve's parameter at a vertex. If the vertex lies at an end of the curve, it is exactly the parameter of
// that end.
double ParamAt(const ZEOCurve& curve, const ZEOVertex& vertex) {
  ZEOMathPoint point;
  vertex.GetPoint(point);
  const double param = curve.FootOf(point, curve.GetStart(), curve.GetEnd());
  const double rounding = curve.GetContainer()->GetTolerance().EpsilonForLengthTest();
  for (const double end : {curve.GetStart(), curve.GetEnd()}) {
    if (std::abs(param - end) <= rounding) return end;
  }
  return param;
}

// Finds the range of an exact curve between the edge's vertices, in the direction of the edge.
void FindStretch(const ZEOCurve& curve, const ZEOEdge& edge, short orientation, double& start, double& end) {
  start = orientation == -1 ? curve.GetEnd() : curve.GetStart();
  end = orientation == -1 ? curve.GetStart() : curve.GetEnd();
  const ZEOVertex* startVertex = edge.GetStartVertex();
  const ZEOVertex* endVertex = edge.GetEndVertex();
  // The whole curve is used here. With the same vertex at both ends, the projections below would
  // coincide and leave no stretch.
  if (curve.GetKind() == ZEOKVXKind::EdgeCurve || !startVertex || !endVertex || startVertex == endVertex) return;
  start = ParamAt(curve, *startVertex);
  end = ParamAt(curve, *endVertex);
  if (curve.GetKind() == ZEOKVXKind::Circle) {
    // A stretch across the seam of the circle is continued beyond a full turn. Along the curve
    // from 1.5 pi to 0.5 pi, end becomes 2.5 pi and the stretch spans pi. Against the curve, start
    // is raised instead, so that the parameter falls from start to end.
    if (orientation != -1 && end <= start) end += 2 * ZEOPI;
    if (orientation == -1 && end >= start) start += 2 * ZEOPI;
  }
}

}  // namespace

ZEOEdge::ZEOEdge(ZEOGeoFactory& factory) : ZEOCell(factory, ZEOKVXKind::Edge) {
  // The uses are part of the edge and keep these sides for good; SetVertex selects the slot by the
  // same rule.
  for (ZEOVertexUse& end : _ends) end.edge = this;
  _ends[0].side = 1;
  _ends[1].side = -1;
}

void ZEOEdge::Empty(std::vector<ZEOIKVXObject*>& used) {
  ZEOCell::Empty(used);
  for (ZEOVertexUse& end : _ends) {
    if (!end.vertex) continue;
    // The use must be unlinked while end.vertex still leads to the vertex.
    end.vertex->_edges.Remove(end);
    end.vertex.GiveUp(used);
  }
}

HRESULT ZEOEdge::SetVertex(ZEOVertex& vertex, short side) {
  if (IsRemoved() || vertex.IsRemoved() || vertex.GetContainer() != GetContainer()) return E_FAIL;
  if (side != 1 && side != -1) return E_FAIL;
  ZEOVertexUse& end = _ends[side == 1 ? 0 : 1];
  // Setting the same vertex again succeeds without reporting a change.
  if (end.vertex.Get() == &vertex) return S_OK;
  // The use must leave the former vertex's list before it is appended to that of the new one.
  if (end.vertex) end.vertex->_edges.Remove(end);
  end.vertex.Set(&vertex);
  vertex._edges.Append(end);
  Changed(true);
  return S_OK;
}

ZEOGeoPolyCurve* ZEOEdge::GetPolyCurve(short* orientation) const {
  auto* curve = ZEOKVXCast<ZEOGeoPolyCurve>(GetGeometry());
  // Without a poly curve, orientation is left untouched.
  if (curve) GetGeometry(orientation);
  return curve;
}

ZEOListValZEOMathPoint ZEOEdge::GetPolyPoints(short orientation) const {
  short onCurve = 1;
  ZEOListValZEOMathPoint points;
  if (const ZEOGeoPolyCurve* curve = GetPolyCurve(&onCurve)) curve->GetPoints(&points);
  // Two reversals cancel out: if the edge runs against its curve and -1 is asked for, the points
  // stay in the order of the curve.
  if (onCurve != orientation) points.Reverse();
  return points;
}

HRESULT ZEOEdge::GetParams(ZEOCrvParam& start, ZEOCrvParam& end) const {
  short orientation = 1;
  ZEOGeometry* geometry = GetGeometry(&orientation);
  if (const auto* polyCurve = ZEOKVXCast<ZEOGeoPolyCurve>(geometry)) {
    // Swapping the arguments makes the curve's end the start of an edge that runs against it.
    return orientation == -1 ? polyCurve->GetEndParams(end, start) : polyCurve->GetEndParams(start, end);
  }
  const auto* curve = ZEOKVXCast<ZEOCurve>(geometry);
  if (!curve) return E_FAIL;
  double first, last;
  FindStretch(*curve, *this, orientation, first, last);
  start.Set(curve, 1, first);
  end.Set(curve, 1, last);
  return S_OK;
}

double ZEOEdge::GetLength() const {
  if (const ZEOGeoPolyCurve* polyCurve = GetPolyCurve()) return polyCurve->GetLength();
  ZEOCrvParam start, end;
  if (GetParams(start, end) < 0) return 0;
  // Lines and circles have constant speed.
  const auto* curve = static_cast<const ZEOCurve*>(GetGeometry());
  // With a derivative of norm 5, a range of 2 gives length 10. The absolute value is needed
  // because the range descends on an edge that runs against its curve.
  return std::abs(end.GetParam() - start.GetParam()) * curve->DerivativeAt(start.GetParam()).Norm();
}

unsigned char ZEOEdge::EvalTangent(const ZEOCrvParam& param, ZEOMathVector& tangent) const {
  short orientation = 1;
  const ZEOGeometry* geometry = GetGeometry(&orientation);
  ZEOMathDirection direction;
  HRESULT result = E_FAIL;
  if (const auto* polyCurve = ZEOKVXCast<ZEOGeoPolyCurve>(geometry)) {
    result = polyCurve->EvalTangent(param, direction);
  } else if (const auto* curve = ZEOKVXCast<ZEOCurve>(geometry)) {
    result = curve->EvalTangent(param, direction);
  }
  // On failure, tangent keeps its former value.
  if (result < 0) return 0;
  tangent = orientation == -1 ? -direction : direction;
  return 1;
}

// An edge that many bodies share has many uses, and a face may have many edges. Usually one of the oldest or newest
// faces is queried. So the search runs through the uses from both ends, and through the edges of the face at the same
// time.
ZEOCellUse* ZEOEdge::FindUseInFace(const ZEOFace& face, short side) const {
  const auto isAsked = [&](const ZEOCellUse& use) {
    // An unknown side matches any other, whether it is asked for or stored in the use.
    return side == use.orientation || side == ZEOSideUnknown || use.orientation == ZEOSideUnknown;
  };
  const auto isInFace = [&](const ZEOCellUse& use) {
    for (const ZEODomainUse& holder : use.domain->GetHolders()) {
      if (holder.holder == &face) return true;
    }
    return false;
  };
  // In the loop, late can't be null: it starts at the last use and moves back once for each step
  // forward.
  ZEOCellUse* late = GetUses().GetLast();
  int loop = 1, rank = 0;  // in the face
  for (ZEOCellUse& use : GetUses()) {
    if (isAsked(use) && isInFace(use)) return &use;
    if (side != ZEOSideUnknown && side == late->orientation && isInFace(*late)) return late;
    late = late->previous;
    // Moves on to the next edge of the face, passing over exhausted and empty domains. As rank
    // restarts at 0, the increment yields 1 in the next domain.
    while (loop <= face.GetNbDomains() && ++rank > face.GetDomain(loop)->GetNbCells()) {
      ++loop;
      rank = 0;
    }
    // Every edge of the face has been compared by now, so no remaining use can be in it.
    if (loop > face.GetNbDomains()) return nullptr;
    const ZEOCellUse& inFace = face.GetDomain(loop)->GetUse(rank);
    if (inFace.cell.Get() == this && isAsked(inFace)) return const_cast<ZEOCellUse*>(&inFace);
  }
  return nullptr;
}

ZEOGeometry* ZEOEdge::GetCurveOnFace(const ZEOFace& face, short side, short* orientation) const {
  const ZEOCellUse* use = FindUseInFace(face, side);
  ZEOGeometry* onFace = use ? use->geometryOnFace.Get() : nullptr;
  // If there is no curve on the face, orientation isn't written.
  if (!onFace || !orientation) return onFace;

  short ofEdge = 1;
  const auto* polyCurve = ZEOKVXCast<ZEOGeoPolyCurve>(GetGeometry(&ofEdge));
  const auto* polyOnFace = ZEOKVXCast<ZEOGeoPolyCurve>(onFace);
  // Unless both are poly curves, they are taken to run alike. If they run in opposite directions
  // and the edge also runs against its own curve, the result is 1.
  const bool runsLikeCurve = !polyCurve || !polyOnFace || polyCurve->RunsLike(*polyOnFace);
  *orientation = runsLikeCurve == (ofEdge != -1) ? 1 : -1;
  return onFace;
}

HRESULT ZEOEdge::SetCurveOnFace(const ZEOFace& face, short side, ZEOGeometry& curve) {
  ZEOCellUse* use = FindUseInFace(face, side);
  if (!use || curve.IsRemoved()) return E_FAIL;
  // The curve is stored for this use alone, so other uses of the edge, such as those in other
  // faces, keep theirs.
  use->geometryOnFace.Set(&curve);
  // The domain still has the same cells, so the change is reported as not structural.
  use->domain->Changed(false);
  return S_OK;
}
