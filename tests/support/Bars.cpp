/*
 * Groups the half-bars of a triangle mesh into bars by their two end points, whichever way they
 * run. The constructor does a counting sort by lower end, then a sort by higher end within each
 * point, and fills the tables that the lookups read. NumberSets gives disjoint sets consecutive
 * numbers.
 */
#include "support/Bars.h"

#include <algorithm>
#include <numeric>

namespace support {

// Bars are in the order of their lower ends, then of their higher ones.
Bars::Bars(const Triangles& mesh) : _mesh(mesh), _barOf(3 * mesh.corners.size()), _halves(_barOf.size()) {
  const int nbHalves = static_cast<int>(_halves.size());
  const auto lowerEnd = [&](int half) { return std::min(StartOf(half), EndOf(half)); };
  const auto higherEnd = [&](int half) { return std::max(StartOf(half), EndOf(half)); };
  std::vector<int> next(mesh.points.size());  // by point: position of its next half-bar
  for (int half = 0; half < nbHalves; ++half) ++next[lowerEnd(half)];
  // Turns counts into start positions. Counts 2, 1, 0 become 0, 2, 3, and placing the half-bars
  // moves them on to the range ends 2, 3, 3, which the last loop reads.
  std::exclusive_scan(next.begin(), next.end(), next.begin(), 0);
  for (int half = 0; half < nbHalves; ++half) _halves[next[lowerEnd(half)]++] = half;

  int begin = 0;
  for (const int end : next) {
    std::ranges::sort(_halves.begin() + begin, _halves.begin() + end, {},
                      [&](int half) { return std::pair(higherEnd(half), half); });
    for (int i = begin; i < end; ++i) {
      if (i == begin || higherEnd(_halves[i]) != higherEnd(_halves[i - 1])) _first.push_back(i);
      _barOf[_halves[i]] = static_cast<int>(_first.size()) - 1;
    }
    begin = end;
  }
  _first.push_back(nbHalves);
}

int Bars::GetOther(int halfBar) const {
  const int bar = _barOf[halfBar];
  return GetHalf(bar, GetHalf(bar, 0) == halfBar ? 1 : 0);
}

bool Bars::IsRegular(int bar) const {
  return CountHalves(bar) == 2 && StartOf(GetHalf(bar, 0)) != StartOf(GetHalf(bar, 1));
}

int NumberSets(ZEODisjointSets& sets, int nbMembers, std::vector<int>& setOf) {
  int count = 0;
  setOf.resize(nbMembers);
  for (int i = 0; i < nbMembers; ++i) {
    // Relies on Find returning the lowest member, whose number is then already set.
    const int lowest = sets.Find(i);
    setOf[i] = lowest == i ? count++ : setOf[lowest];
  }
  return count;
}

}  // namespace support
