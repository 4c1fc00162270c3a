#include "orm/ZEOQDPolyORMInnerFacets.h"

#include <algorithm>
#include <tuple>

namespace {

// Sums of different numbers cancel by chance once in 2^64 times.
std::uint64_t Mix(std::uint64_t value) {
  value = (value ^ (value >> 32)) * 0xD6E8FEB86659FD93u;
  value = (value ^ (value >> 32)) * 0xD6E8FEB86659FD93u;
  return value ^ (value >> 32);
}

std::uint64_t GetNumberOfKind(const ZEOQDPolyORMElement& element) {
  return 4 * std::uint64_t(static_cast<std::uint32_t>(element.GetTag())) + 2 * element.IsFrozen() +
         element.IsOptimizable();
}

}  // namespace

void ZEOQDPolyORMInnerFacets::Find(const std::vector<ZEOQDPolyORMElement*>& elements, std::size_t nbNodes) {
  _Sums.assign(nbNodes, 0);
  std::uint64_t kind = 1, mixedKind = Mix(kind);
  for (const ZEOQDPolyORMElement* element : elements) {
    if (GetNumberOfKind(*element) != kind) mixedKind = Mix(kind = GetNumberOfKind(*element));
    std::uint64_t nodes[4];
    for (int k = 0; k < 4; ++k) nodes[k] = element->GetNodes()[k]->GetPositionInMesh();
    for (int facet = 0; facet < 4; ++facet) {
      auto [a, b, c] = element->GetOutwardFacet(facet);
      while (nodes[a] > nodes[b] || nodes[a] > nodes[c]) std::tie(a, b, c) = std::tuple(b, c, a);
      const auto [low, high] = std::minmax(nodes[b], nodes[c]);
      const std::uint64_t word = Mix((low << 32 | high) ^ mixedKind);
      _Sums[nodes[a]] += nodes[b] < nodes[c] ? word : -word;
    }
  }
}
