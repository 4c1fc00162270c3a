#include "ZEOQDPolyPlanarProjectLoopsEngine.h"

#include <cstdlib>

#include "ZEOQDModelInterfaces/ZEOTopology.h"

// Only the sum over each edge counts: where two faces share one and lie on different sides, it is no border.
HRESULT ZEOQDPolyPlanarProjectLoopsEngine::AddOperandFace(const ZEOListPtrZEOEdge& edges,
                                                          const ZEORawCollint& orientations, bool isCounterClockwise) {
  if (orientations.Size() != edges.Size()) return E_FAIL;
  ZEOMapOfPtrToInt balance;  // edges that start at a vertex, less those that end there
  for (int i = 1; i <= edges.Size(); ++i) {
    const ZEOEdge* edge = edges[i];
    if (!edge || !edge->GetStartVertex() || !edge->GetEndVertex()) return E_FAIL;
    balance.Set(edge->GetStartVertex(), balance.Get(edge->GetStartVertex()) + orientations[i]);
    balance.Set(edge->GetEndVertex(), balance.Get(edge->GetEndVertex()) - orientations[i]);
  }
  for (ZEOMapOfPtrToInt::Iterator vertex(balance); !vertex.End(); ++vertex) {
    if (vertex.GetData() != 0) return E_FAIL;
  }

  for (int i = 1; i <= edges.Size(); ++i) {
    int number = _NumberOf.Get(edges[i]);
    if (number == 0) {
      number = _Sources.Add(*edges[i], 0);
      _NumberOf.Insert(edges[i], number);
    }
    _Sources.GetMultiplicity(number) += isCounterClockwise ? orientations[i] : -orientations[i];
  }
  return S_OK;
}

// Each edge once, in the sense and with the weight of its sum.
HRESULT ZEOQDPolyPlanarProjectLoopsEngine::FillPolygon() {
  ZEOMapOfPtrToPtr vertexOf;
  const auto getVertex = [&](ZEOVertex& source, ZEOPolyVertex2D*& vertex) -> HRESULT {
    if (vertexOf.Locate(&source, vertex)) return S_OK;
    ZEOMathPoint point;
    source.GetPoint(point);
    if (AddVertex(point, _Sources.Add(source, 0), vertex) < 0) return E_FAIL;
    return vertexOf.Insert(&source, vertex);
  };
  const int nbEdges = _Sources.GetNbCells();
  for (int number = 1; number <= nbEdges; ++number) {
    const int sum = _Sources.GetMultiplicity(number);
    if (sum == 0 && !_KeepsInnerEdges) continue;
    const ZEOEdge& edge = *_Sources.GetEdge(number);
    ZEOPolyVertex2D *start = nullptr, *end = nullptr;
    if (getVertex(*edge.GetStartVertex(), start) < 0 || getVertex(*edge.GetEndVertex(), end) < 0) return E_FAIL;
    if (sum < 0) std::swap(start, end);
    if (AddBars(number, sum < 0 ? -1 : 1, start, end, std::abs(sum)) < 0) return E_FAIL;
  }
  return S_OK;
}

HRESULT ZEOQDPolyPlanarProjectLoopsEngine::RunOverlay(const ZEOPolyPolygonOverlayOptions2D& options,
                                                      ZEOPolyPolygonObserver2D& observer) {
  _Polygon.SetKeepHoles(1);  // The regions beside the wires need holes, too.
  return ZEOPolyPolygonWNBuilder2D(options, &_Polygon, &observer, _KeepsInnerEdges ? 3 : 0).Run(_Rule);
}
