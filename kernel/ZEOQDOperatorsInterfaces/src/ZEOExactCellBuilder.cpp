/*
 * Builds exact cells through one factory: vertices, edges on bounded stretches of curves, and
 * faces from loops of edges. A new vertex has no position until an edge is created on it, which
 * ties the vertex to an end of its stretch. So vertices come before edges, and edges before faces.
 */
#include "ZEOQDOperatorsInterfaces/ZEOExactCellBuilder.h"

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

ZEOVertex* ZEOExactCellBuilder::CreateVertex() {
  ZEOVertex* vertex = _Factory.CreateVertex();
  vertex->SetGeometry(_Factory.CreateMacroPoint());
  return vertex;
}

namespace {

// Puts the vertex at an end of the curve, unless it has a position. Further ends would only keep their curves alive.
void PutVertex(ZEOVertex& vertex, ZEOEdgeCurve& curve, short end) {
  auto* point = ZEOKVXCast<ZEOMacroPoint>(vertex.GetGeometry());
  if (point && point->GetNbEnds() == 0) point->AddEnd(curve, end);
}

}  // namespace

ZEOEdge* ZEOExactCellBuilder::CreateEdge(ZEOCurve& curve, double startParam, double endParam, ZEOVertex& start,
                                         ZEOVertex& end) {
  // The limits are passed lowest first, so a falling range is kept in the orientation: 5 to 2
  // gives limits 2 to 5 and -1.
  const short orientation = startParam < endParam ? 1 : -1;
  const ZEOCrvParam params[] = {{&curve, 1, startParam}, {&curve, 1, endParam}};
  const ZEOCrvLimits limits =
      orientation == 1 ? ZEOCrvLimits(params[0], params[1]) : ZEOCrvLimits(params[1], params[0]);
  ZEOEdgeCurve* stretch = _Factory.CreateEdgeCurve(curve, limits, 1);
  if (!stretch) return nullptr;
  ZEOEdge* edge = _Factory.CreateEdge();
  edge->SetGeometry(stretch, orientation);
  edge->SetVertex(start, 1);
  edge->SetVertex(end, -1);
  // With orientation -1, the start vertex lies at the high end of the stretch, so the end numbers
  // swap with the orientation. The sides given to SetVertex do not.
  PutVertex(start, *stretch, orientation);
  PutVertex(end, *stretch, static_cast<short>(-orientation));
  return edge;
}

ZEOEdge* ZEOExactCellBuilder::CreateEdge(const ZEOMathPoint& startPoint, const ZEOMathPoint& endPoint, ZEOVertex& start,
                                         ZEOVertex& end) {
  ZEOLine* line = _Factory.CreateLine(startPoint, endPoint);
  return line ? CreateEdge(*line, line->GetStart(), line->GetEnd(), start, end) : nullptr;
}

ZEOFace* ZEOExactCellBuilder::CreateFace(ZEOSurface& surface, const ZEOSurLimits& limits,
                                         const std::vector<Loop>& loops) {
  ZEOFace* face = _Factory.CreateFace();
  face->SetGeometry(&surface);
  for (std::size_t k = 0; k < loops.size(); ++k) {
    ZEOLoop* loop = _Factory.CreateLoop();
    for (const auto& [edge, orientation] : loops[k]) {
      auto* curve = ZEOKVXCast<ZEOCurve>(edge->GetGeometry());
      face->AddEdge(*edge, orientation, *loop, ZEOCreateCurveOnSurface(_Factory, *curve, surface, limits));
    }
    // The order of the loops matters: the first is added with 1, the later ones with -1.
    face->AddDomain(*loop, k == 0 ? 1 : -1);
  }
  return face;
}
