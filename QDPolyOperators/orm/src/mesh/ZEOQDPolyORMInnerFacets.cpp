#include "ZEOQDPolyORMInnerFacets.h"

bool ZEOQDPolyORMInnerFacets::CompareFacets(int number, const Element& element) {
  for (int k = 0; k < 4; ++k) {
    const Facet facet = GetFacet(element, k);
    if (_Sums[facet.first] == 0) continue;
    _Masks[number] &= ~(1 << k);
    int& last = _LastAt[facet.first];
    for (int open = last; open >= 0; open = _Open[open].former) {
      const Open& other = _Open[open];
      if (other.low != facet.low || other.high != facet.high) continue;
      if (other.isTurned == facet.isTurned) return false;
      if (other.kind != element.kind) continue;
      _Masks[number] |= 1 << k;
      _Masks[other.element] |= 1 << other.number;
    }
    _Open.push_back({element.kind, facet.low, facet.high, last, number, static_cast<unsigned char>(k), facet.isTurned});
    last = static_cast<int>(_Open.size()) - 1;
  }
  return true;
}
