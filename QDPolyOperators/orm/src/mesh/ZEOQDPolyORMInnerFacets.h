#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <vector>

// Finds the facets inside a mesh of tetrahedra behind which a neighbour lies that is numbered alike and of one kind:
// nearly all. Each node adds up what the elements say of the facets of which it is the first node: of common facets
// they say the opposite. Only where the sum isn't 0 the facets are compared one by one.
class ZEOQDPolyORMInnerFacets {
 public:
  // Nodes count from 0, and stand in the usual order. The facets are those of ZEOQDPolyORMElement.
  struct Element {
    std::array<int, 4> nodes;
    std::uint64_t kind;
  };

  void Begin(std::size_t nbElements, std::size_t nbNodes) {
    _Sums.assign(nbNodes, 0);
    _Masks.assign(nbElements, AllFacets);
    _LastAt.assign(nbNodes, -1);
    _Open.reserve(nbElements);  // What isn't used of the room costs nothing.
  }
  // First all elements are added, then all are compared, by their numbers from 0. No when two lie on the same side of a
  // common facet.
  void Add(const Element& element);
  [[nodiscard]] bool Compare(int number, const Element& element) {
    const auto [a, b, c, d] = element.nodes;
    return (_Sums[a] | _Sums[b] | _Sums[c] | _Sums[d]) == 0 || CompareFacets(number, element);
  }

  static constexpr unsigned char AllFacets = 15;
  int GetNbOpen() const { return static_cast<int>(_Open.size()); }
  // One bit for each facet that was found.
  unsigned char GetMask(int element) const { return _Masks[element]; }

 private:
  // Its lowest node comes first; the others are turned when the last one is the lower of them.
  struct Facet {
    int first, low, high;
    bool isTurned;
  };
  struct Open {
    std::uint64_t kind;
    int low, high;
    int former;  // At the same first node.
    int element;
    unsigned char number;
    bool isTurned;
  };

  bool CompareFacets(int number, const Element& element);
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
    return b < c ? Facet{a, b, c, false} : Facet{a, c, b, true};
  }
  // Sums of different numbers cancel by chance once in 2^64 times.
  static std::uint64_t Mix(std::uint64_t value) {
    value = (value ^ (value >> 32)) * 0xD6E8FEB86659FD93u;
    return (value ^ (value >> 32)) * 0xD6E8FEB86659FD93u;
  }

  std::vector<std::uint64_t> _Sums;  // By node.
  std::vector<unsigned char> _Masks;
  std::vector<int> _LastAt;  // By node: the last open facet of which it is the first one, -1 for none.
  std::vector<Open> _Open;
};

// Its nodes are put into ascending order, a < b < c < d. Then it says abc - abd + acd - bcd of its facets, and the
// opposite after an odd number of swaps.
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
  _Sums[a] += isTurned ? -sum : sum;
  _Sums[b] += isTurned ? last : -last;
}
