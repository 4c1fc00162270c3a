/*
 * Links the facets with the same first node into chains and compares each one, in parallel, with
 * the earlier ones of its chain, so that each pair is met once.
 */
#include "ZEOQDPolyORMInnerFacets.h"

#include <utility>

bool ZEOQDPolyORMInnerFacets::CompareFacets(ZEOPolyRawVector<Facet>& facets) {
  ZEOPolyRawVector<int> lastAt(_Sums.size(), -1);
  for (int k = 0; k < std::ssize(facets); ++k) facets[k].former = std::exchange(lastAt[facets[k].first], k);
  std::atomic<bool> areSidesDifferent = true;
  Parallel::ForEach(facets.size(), Parallel::LongBlock, [&](int k) {
    const Facet& facet = facets[k];
    for (int i = facet.former; i >= 0; i = facets[i].former) {
      const Facet& other = facets[i];
      if (other.low != facet.low || other.high != facet.high) continue;
      // Neighbours on opposite sides of a facet run round it in opposite directions.
      if (other.isTurned == facet.isTurned) areSidesDifferent.store(false, std::memory_order_relaxed);
      if (other.kind != facet.kind) continue;
      SetInner(facet);
      SetInner(other);
    }
  });
  return areSidesDifferent;
}
