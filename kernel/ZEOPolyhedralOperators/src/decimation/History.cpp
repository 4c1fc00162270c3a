/*
 * Keeps the collapses in two flat arrays: an entry stores just the index of its first changed
 * corner, and its corners end where those of the next entry begin. Begin must therefore come
 * before the Add calls of a collapse, and collapses can't be dropped without rebuilding both
 * arrays, as Remove does.
 */
#include "History.h"

#include <utility>

namespace Decimation {

void History::Reserve(std::size_t count) {
  constexpr std::size_t MostTriangles = 7;  // around most points when they are collapsed
  _entries.reserve(count);
  _corners.reserve(MostTriangles * count);
}

void History::Join(const std::vector<History>& others) {
  std::size_t nbEntries = _entries.size(), nbCorners = _corners.size();
  for (const History& other : others) {
    nbEntries += other._entries.size();
    nbCorners += other._corners.size();
  }
  // Leaves space for later collapses.
  _entries.reserve(nbEntries + nbEntries / 4);
  _corners.reserve(nbCorners + nbCorners / 4);
  for (const History& other : others) {
    // The entries of the other history count corners from 0, so they are shifted: with 10 corners
    // already here, its entry at 4 begins at 14.
    const int first = static_cast<int>(_corners.size());
    for (const auto& [from, to, firstCorner] : other._entries) _entries.push_back({from, to, first + firstCorner});
    _corners.insert(_corners.end(), other._corners.begin(), other._corners.end());
  }
}

History::Collapse History::Get(int collapse) const {
  const auto& [from, to, firstCorner] = _entries[collapse];
  const auto end = collapse + 1 < GetCount() ? _corners.begin() + _entries[collapse + 1].firstCorner : _corners.end();
  return {from, to, {_corners.begin() + firstCorner, end}};
}

std::vector<char> History::MarkLast(std::span<const int> triangles, std::size_t nbTriangles) const {
  std::vector<int> last(nbTriangles, -1);
  // Later collapses overwrite earlier ones, so last[t] ends as the highest number that changed t,
  // or -1.
  for (int k = 0; k < GetCount(); ++k) {
    for (const auto& [corner, vertex] : Get(k).corners) last[corner / 3] = k;
  }
  std::vector<char> isLast(GetCount());
  for (const int t : triangles) {
    if (last[t] >= 0) isLast[last[t]] = 1;
  }
  return isLast;
}

void History::Remove(const std::vector<char>& isMarked) {
  History rest;
  for (int k = 0; k < GetCount(); ++k) {
    if (isMarked[k]) continue;
    const auto& [from, to, corners] = Get(k);
    rest.Begin(from, to);
    rest._corners.insert(rest._corners.end(), corners.begin(), corners.end());
  }
  *this = std::move(rest);
}

}  // namespace Decimation
