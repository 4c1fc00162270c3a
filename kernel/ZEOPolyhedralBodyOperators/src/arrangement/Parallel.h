#pragma once

#include <algorithm>
#include <bit>
#include <cassert>
#include <concepts>
#include <cstdint>
#include <span>
#include <utility>
#include <vector>

#include "ZEOPolyhedralMathematics/ZEOPolyParallel.h"

// Loops and sorts of long lists on many threads.
namespace Arrangement {

using namespace Parallel;

// ---- Sorting ----

// A radix sort from the leading bits on: distributes the entries into buckets by their keys, and sorts each bucket the
// same way, until few are left, which are compared.
template <class T, class GetKey, class Less>
class KeySorter {
 public:
  KeySorter(GetKey getKey, Less less) : _getKey(getKey), _less(less) {}

  // `spare` has to be as long as the list.
  void Sort(std::span<T> list, T* spare) const {
    if (list.size() <= Few) return SortFew(list);
    const int blockSize = GetFineBlock(list.size(), std::max(2 * LongBlock, static_cast<int>(list.size() / 32)));
    const auto [lowest, highest] = GetKeyRange(list, blockSize);
    if (lowest == highest) return std::sort(list.begin(), list.end(), _less);
    const int bits = std::min<int>(std::bit_width(list.size()), 11);
    const int shift = std::max<int>(std::bit_width(highest - lowest), bits) - bits;
    const auto getBucket = [&, lowest = lowest](const T& entry) { return (_getKey(entry) - lowest) >> shift; };
    const int nbBuckets = static_cast<int>((highest - lowest) >> shift) + 1;
    const std::vector<int> end = Deal(list, spare, blockSize, nbBuckets, getBucket);
    const int nbTasks = CountBlocks(list.size(), GetFineBlock(list.size(), LongBlock));
    ForBlocks(nbBuckets, nbBuckets / nbTasks + 1, [&](int, int first, int last) {
      int begin = first > 0 ? end[first - 1] : 0;
      std::copy(spare + begin, spare + end[last - 1], list.begin() + begin);
      for (int bucket = first; bucket < last; begin = end[bucket++])
        if (end[bucket] > begin + 1) Sort(list.subspan(begin, end[bucket] - begin), spare + begin);
    });
  }

 private:
  static constexpr std::size_t Few = 24;
  using KeyRange = std::pair<std::uint64_t, std::uint64_t>;

  void SortFew(std::span<T> list) const {
    for (std::size_t i = 1; i < list.size(); ++i) {
      const T entry = list[i];
      std::size_t place = i;
      for (; place > 0 && _less(entry, list[place - 1]); --place) list[place] = list[place - 1];
      list[place] = entry;
    }
  }

  KeyRange GetKeyRange(std::span<const T> list, int blockSize) const {
    const auto join = [](KeyRange a, KeyRange b) {
      return KeyRange(std::min(a.first, b.first), std::max(a.second, b.second));
    };
    const auto add = [&](KeyRange& range, int i) { range = join(range, {_getKey(list[i]), _getKey(list[i])}); };
    return Reduce(list.size(), blockSize, KeyRange(UINT64_MAX, 0), add, join);
  }

  // Copies the entries bucket by bucket. Returns the end of each bucket.
  template <class GetBucket>
  static std::vector<int> Deal(std::span<const T> list, T* to, int blockSize, int nbBuckets, GetBucket getBucket) {
    std::vector<std::vector<int>> next(CountBlocks(list.size(), blockSize));  // by block and bucket
    ForBlocks(list.size(), blockSize, [&](int block, int begin, int end) {
      next[block].resize(nbBuckets);
      for (int i = begin; i < end; ++i) ++next[block][getBucket(list[i])];
    });
    for (int bucket = 0, place = 0; bucket < nbBuckets; ++bucket)
      for (std::vector<int>& ofBlock : next) place += std::exchange(ofBlock[bucket], place);
    ForBlocks(list.size(), blockSize, [&](int block, int begin, int end) {
      for (int i = begin; i < end; ++i) to[next[block][getBucket(list[i])]++] = list[i];
    });
    return std::move(next.back());
  }

  GetKey _getKey;
  Less _less;
};

// Sorts a list, several times faster than comparisons alone. `getKey(entry)` is a whole number from 0 on, and an entry
// with a lower key must be less.
template <class List, class GetKey, class Less>
void SortByKey(List& list, GetKey getKey, Less less) {
  using T = typename List::value_type;
  const auto getWideKey = [getKey](const T& entry) { return static_cast<std::uint64_t>(getKey(entry)); };
  RawVector<T> spare(list.size());
  KeySorter<T, decltype(getWideKey), Less>(getWideKey, less).Sort(list, spare.data());
  assert(std::is_sorted(list.begin(), list.end(), less));  // otherwise `less` contradicts the keys
}

// Sorts entries with equal keys by their own order, if they have one.
template <class List, class GetKey>
void SortByKey(List& list, GetKey getKey) {
  SortByKey(list, getKey, [getKey]<class T>(const T& one, const T& two) {
    if constexpr (std::totally_ordered<T>)
      if (getKey(one) == getKey(two)) return one < two;
    return getKey(one) < getKey(two);
  });
}

// Returns a key that sorts pairs of numbers from 0 on by the first one, then by the second one.
inline std::uint64_t MakeKey(int first, int second) { return std::uint64_t(first) << 32 | std::uint32_t(second); }

template <class List>
void SortPairs(List& pairs) {
  SortByKey(pairs, [](const std::pair<int, int>& pair) { return MakeKey(pair.first, pair.second); });
}

}  // namespace Arrangement
