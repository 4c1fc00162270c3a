#pragma once

#include <algorithm>
#include <array>
#include <atomic>
#include <cstdint>
#include <vector>

#include "ZEOPolyhedralMathematics/ZEOPolyParallel.h"

// Finds the facets inside a mesh of tetrahedra that have a neighbour of the same kind and orientation behind them, as
// nearly all do. For each of its facets, an element adds a number to the sum at the first node of the facet. Two
// neighbours add opposite numbers for their common facet. Only where a sum isn't 0, the facets are compared one by one.
class ZEOQDPolyORMInnerFacets {
 public:
  // Nodes are numbered from 0 and in the usual order. Facets have the numbers of ZEOQDPolyORMElement.
  struct Element {
    std::array<int, 4> nodes;
    std::uint64_t kind;
  };

  void Begin(std::size_t nbElements, std::size_t nbNodes) {
    _Sums.assign(nbNodes, 0);
    _Masks.assign(nbElements, AllFacets);
  }
  // First, all elements are added, on any threads. Then all are compared: `getElement(number)` returns them again, by
  // their numbers from 0. `Compare` returns false if two elements lie on the same side of a common facet.
  void Add(const Element& element);
  template <class GetElement>
  [[nodiscard]] bool Compare(GetElement&& getElement);

  static constexpr unsigned char AllFacets = 15;
  // Returns one bit for each facet that was found.
  unsigned char GetMask(int element) const { return _Masks[element]; }

 private:
  struct Facet {
    std::uint64_t kind;
    // The lowest node comes first. The others are swapped if the last one is the lower of them.
    int first, low, high;
    bool isTurned;
    unsigned char number;
    int element;
    int former;  // earlier facet with the same first node, -1 for none
  };

  static Facet GetFacet(const Element& element, int facet) {
    static constexpr std::array<std::array<int, 3>, 4> corners = {{{0, 2, 1}, {0, 1, 3}, {1, 2, 3}, {0, 3, 2}}};
    int a = element.nodes[corners[facet][0]], b = element.nodes[corners[facet][1]],
        c = element.nodes[corners[facet][2]];
    if (b < a && b < c) {
      const int first = a;
      a = b, b = c, c = first;
    } else if (c < a && c < b) {
      const int first = a;
      a = c, c = b, b = first;
    }
    return {element.kind, a, std::min(b, c), std::max(b, c), c < b, static_cast<unsigned char>(facet), -1, -1};
  }
  bool CompareFacets(ZEOPolyRawVector<Facet>& facets);
  void SetInner(const Facet& facet) {
    std::atomic_ref(_Masks[facet.element]).fetch_or(1 << facet.number, std::memory_order_relaxed);
  }
  // Mixes the bits of a number, so that sums of different numbers are 0 by chance only once in 2^64 times.
  static std::uint64_t Mix(std::uint64_t value) {
    value = (value ^ (value >> 32)) * 0xD6E8FEB86659FD93u;
    return (value ^ (value >> 32)) * 0xD6E8FEB86659FD93u;
  }

  ZEOPolyRawVector<std::uint64_t> _Sums;  // by node
  ZEOPolyRawVector<unsigned char> _Masks;
};

template <class GetElement>
bool ZEOQDPolyORMInnerFacets::Compare(GetElement&& getElement) {
  const auto add = [&](int number, std::vector<Facet>& facets) {
    const Element element = getElement(number);
    const auto [a, b, c, d] = element.nodes;
    if ((_Sums[a] | _Sums[b] | _Sums[c] | _Sums[d]) == 0) return;
    for (int k = 0; k < 4; ++k) {
      Facet facet = GetFacet(element, k);
      if (_Sums[facet.first] == 0) continue;
      _Masks[number] &= ~(1 << k);
      facet.element = number;
      facets.push_back(facet);
    }
  };
  auto facets = Parallel::Collect<Facet>(_Masks.size(), Parallel::LongBlock, add);
  return CompareFacets(facets);
}

// Sorts the nodes, a < b < c < d. The element then adds abc - abd + acd - bcd for its facets, or the opposite after an
// odd number of swaps.
inline void ZEOQDPolyORMInnerFacets::Add(const Element& element) {
  auto [a, b, c, d] = element.nodes;
  bool isTurned = false;
  const auto order = [&](int& one, int& other) {
    isTurned ^= other < one;
    const int lower = std::min(one, other);
    other = std::max(one, other);
    one = lower;
  };
  order(a, b), order(c, d), order(a, c), order(b, d), order(b, c);

  const std::uint64_t mixedKind = (element.kind + 1) * 0x9E3779B97F4A7C15u;
  const auto mix = [&](int low, int high) { return Mix((std::uint64_t(low) << 32 | std::uint32_t(high)) ^ mixedKind); };
  const std::uint64_t last = mix(c, d), sum = mix(b, c) - mix(b, d) + last;
  std::atomic_ref(_Sums[a]).fetch_add(isTurned ? -sum : sum, std::memory_order_relaxed);
  std::atomic_ref(_Sums[b]).fetch_add(isTurned ? last : -last, std::memory_order_relaxed);
}
