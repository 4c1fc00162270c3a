#include "orm/ZEOQDPolyORMEdgeComponents.h"

void ZEOQDPolyORMEdgeComponents::Find(std::span<ZEOQDPolyORMEdge* const> edges) {
  cut.clear();
  uncut.clear();
  // Bars are numbered from 1 in the order in which the mesh made them.
  _State.resize(_Mesh.GetEdges().size() + 1, Free);
  for (const ZEOQDPolyORMEdge* edge : edges) _State[edge->GetId()] = Open;
  for (ZEOQDPolyORMEdge* seed : edges) {
    if (_State[seed->GetId()] != Open) continue;
    _State[seed->GetId()] = Free;
    const bool isCut = seed->HasIsoNodes();
    Component component = {seed};
    for (std::size_t i = 0; i < component.size(); ++i) {
      for (const ZEOQDPolyORMElement* element : component[i]->GetElements()) {
        for (ZEOQDPolyORMEdge* next : element->GetBars()) {
          if (_State[next->GetId()] != Open || next->HasIsoNodes() != isCut) continue;
          _State[next->GetId()] = Free;
          component.push_back(next);
        }
      }
    }
    (isCut ? cut : uncut).push_back(std::move(component));
  }
}

bool ZEOQDPolyORMIsBorderEdge(const ZEOQDPolyORMEdge& edge, bool ofOptimizedPart) {
  ZEORawCollint facets;
  for (const ZEOQDPolyORMElement* element : edge.GetElements()) {
    if (element->GetType() != ZEOORMTetrahedron) continue;
    facets.RemoveAll();
    element->GetFacetsOfBar(&edge, facets);
    for (const int facet : facets) {
      const ZEOQDPolyORMElement* neighbour = element->GetNeighbour(facet);
      if (!neighbour || (ofOptimizedPart && !neighbour->IsNormal())) return true;
    }
  }
  return false;
}
