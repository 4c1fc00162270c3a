#pragma once

#include <algorithm>
#include <climits>
#include <cstdint>
#include <vector>

#include "orm/ZEOQDPolyORMElement.h"

// Tells of nearly all facets inside a mesh of tetrahedra that they lie between two elements which are numbered alike
// and of one kind, without a look at the neighbours. Each node adds up what such elements say of the facets of which it
// is the first node: of common facets they say the opposite. Where the sum isn't 0, something else may lie there.
class ZEOQDPolyORMInnerFacets {
 public:
  // All elements must be tetrahedra.
  void Find(const std::vector<ZEOQDPolyORMElement*>& elements, std::size_t nbNodes);
  // No also where it isn't known.
  bool Contains(const ZEOQDPolyORMElement& element, int facet) const {
    return !_Sums.empty() && _Sums[GetFirstNode(element, facet)] == 0;
  }

 private:
  static int GetFirstNode(const ZEOQDPolyORMElement& element, int facet) {
    int first = INT_MAX;
    for (int k = 0; k < 4; ++k) {
      if (k != ZEOQDPolyORMElement::NodeOppositeToFacet[facet]) {
        first = std::min(first, element.GetNodes()[k]->GetPositionInMesh());
      }
    }
    return first;
  }

  std::vector<std::uint64_t> _Sums;  // By the position of the node in the mesh.
};
