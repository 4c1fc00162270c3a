#include "support/Bars.h"

#include <algorithm>
#include <cstdint>

namespace support {

Bars::Bars(const Triangles& mesh) : _mesh(mesh) {
  const int nbHalves = 3 * static_cast<int>(mesh.corners.size());
  std::vector<std::pair<std::uint64_t, int>> sorted(nbHalves);
  for (int half = 0; half < nbHalves; ++half) {
    const std::uint64_t a = StartOf(half), b = EndOf(half);
    sorted[half] = {std::min(a, b) << 32 | std::max(a, b), half};
  }
  std::sort(sorted.begin(), sorted.end());
  _barOf.resize(nbHalves);
  _halves.resize(nbHalves);
  for (int i = 0; i < nbHalves; ++i) {
    if (i == 0 || sorted[i].first != sorted[i - 1].first) _first.push_back(i);
    _halves[i] = sorted[i].second;
    _barOf[_halves[i]] = static_cast<int>(_first.size()) - 1;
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

int JoinedSets::Find(int i) {
  while (_leader[i] != i) i = _leader[i] = _leader[_leader[i]];
  return i;
}

void JoinedSets::Join(int i, int j) {
  i = Find(i);
  j = Find(j);
  _leader[std::max(i, j)] = std::min(i, j);
}

int JoinedSets::Number(std::vector<int>& setOf) {
  int count = 0;
  setOf.resize(_leader.size());
  for (int i = 0; i < static_cast<int>(_leader.size()); ++i) {
    const int leader = Find(i);
    setOf[i] = leader == i ? count++ : setOf[leader];
  }
  return count;
}

}  // namespace support
