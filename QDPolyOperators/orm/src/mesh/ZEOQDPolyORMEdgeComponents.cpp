/*
 * Groups bars that hang together through common elements, keeping bars with iso-nodes apart from
 * those without. GenerateEdgeComponents links each bar to itself or to an earlier one of its
 * group, and Collect then turns these links into lists. A separate function tells whether a bar
 * lies on the border of the tetrahedra.
 */
#include "orm/ZEOQDPolyORMEdgeComponents.h"

#include <algorithm>

void ZEOQDPolyORMEdgeComponents::GenerateEdgeComponents(std::span<ZEOQDPolyORMNode* const> nodes,
                                                        std::span<ZEOQDPolyORMEdge* const> edges) {
  _Edges.assign(edges.begin(), edges.end());
  _Former.resize(edges.size());
  for (int k = 0; k < std::ssize(edges); ++k) _PositionOf[edges[k]->GetId()] = _Former[k] = k;
  for (const ZEOQDPolyORMNode* node : nodes) {
    for (const ZEOQDPolyORMElement* element : node->GetElements()) {
      int first[2] = {None, None};  // first uncut bar and first cut bar of this element
      for (const ZEOQDPolyORMEdge* edge : element->GetBars()) {
        const int position = _PositionOf[edge->GetId()];
        if (position == None) continue;
        int& one = first[edge->HasIsoNodes()];
        const int other = FindFirst(position);
        if (one == None) one = other;
        // `one` may have been linked to a lower bar since it was stored, so its first is looked up
        // again. Linking high to low keeps the lowest position at the head of a group.
        const auto [low, high] = std::minmax({FindFirst(one), other});
        _Former[high] = low;
      }
    }
  }
  _NbCut = _NbUncut = 0;
  for (int k = 0; k < std::ssize(edges); ++k) {
    // Reset so that a later call doesn't take these bars for its own.
    _PositionOf[edges[k]->GetId()] = None;
    if (_Former[k] == k) ++(edges[k]->HasIsoNodes() ? _NbCut : _NbUncut);
  }
}

std::vector<ZEOQDPolyORMEdgeComponents::Component> ZEOQDPolyORMEdgeComponents::Collect(bool cut) const {
  std::vector<Component> components;
  std::vector<int> numberOf(_Edges.size());
  for (int k = 0; k < std::ssize(_Edges); ++k) {
    if (_Edges[k]->HasIsoNodes() != cut) continue;
    if (_Former[k] == k) {
      numberOf[k] = static_cast<int>(components.size());
      components.emplace_back();
    } else {
      // The former bar comes earlier and is cut or uncut alike, so its number is already known.
      numberOf[k] = numberOf[_Former[k]];
    }
    components[numberOf[k]].push_back(_Edges[k]);
  }
  return components;
}

bool ZEOQDPolyORMIsBorderEdge(const ZEOQDPolyORMEdge& edge, bool ofOptimizedPart) {
  ZEORawCollint facets;
  for (const ZEOQDPolyORMElement* element : edge.GetElements()) {
    if (element->GetType() != ZEOORMTetrahedron) continue;
    // GetFacetsOfBar appends, so the facets of the previous element must go first.
    facets.RemoveAll();
    element->GetFacetsOfBar(&edge, facets);
    for (const int facet : facets) {
      const ZEOQDPolyORMElement* neighbour = element->GetNeighbour(facet);
      if (!neighbour || (ofOptimizedPart && !neighbour->IsNormal())) return true;
    }
  }
  return false;
}
