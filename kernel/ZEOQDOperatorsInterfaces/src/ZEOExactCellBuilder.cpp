#include "ZEOQDOperatorsInterfaces/ZEOExactCellBuilder.h"

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

ZEOVertex* ZEOExactCellBuilder::CreateVertex() {
  ZEOVertex* vertex = _Factory.CreateVertex();
  vertex->SetGeometry(_Factory.CreateMacroPoint());
  return vertex;
}

ZEOEdge* ZEOExactCellBuilder::CreateEdge(ZEOCurve& curve, double startParam, double endParam, ZEOVertex& start,
                                         ZEOVertex& end) {
  const ZEOCrvLimits limits(ZEOCrvParam(&curve, 1, startParam), ZEOCrvParam(&curve, 1, endParam));
  ZEOEdgeCurve* stretch = _Factory.CreateEdgeCurve(curve, limits, 1);
  if (!stretch) return nullptr;
  ZEOEdge* edge = _Factory.CreateEdge();
  edge->SetGeometry(stretch);
  edge->SetVertex(start, 1);
  edge->SetVertex(end, -1);
  if (auto* point = ZEOKVXCast<ZEOMacroPoint>(start.GetGeometry())) point->AddEnd(*stretch, 1);
  if (auto* point = ZEOKVXCast<ZEOMacroPoint>(end.GetGeometry())) point->AddEnd(*stretch, -1);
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
    face->AddDomain(*loop, k == 0 ? 1 : -1);
  }
  return face;
}
