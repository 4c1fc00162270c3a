#pragma once

#include <algorithm>
#include <bit>
#include <cassert>
#include <concepts>
#include <cstdint>
#include <functional>
#include <numeric>
#include <span>
#include <type_traits>
#include <utility>
#include <vector>

#include "ZEOPolyhedralMathematics/ZEOPolyRawVector.h"

// Loops over long lists on many threads. What they give never depends on the number of threads, and short lists stay on
// the calling one.
namespace Arrangement {

// ---- Memory ----

template <class T>
using RawVector = ZEOPolyRawVector<T>;

// For long lists that have to be plain vectors.
template <class T>
std::vector<T> MakeLongVector(std::size_t count) {
  std::vector<T> list;
  list.reserve(count);
  ZEOPolyAskForLargePages(list.data(), count * sizeof(T));
  list.resize(count);
  return list;
}

// ---- Loops ----

// So many steps are worth a task: of a few instructions each, and of a few hundred.
constexpr int LongBlock = 8192, ShortBlock = 512;

inline int CountBlocks(std::size_t count, int blockSize) {
  return static_cast<int>((count + blockSize - 1) / blockSize);
}

// A loop that is worth several tasks gets some for each thread, also where these are a little small.
inline int GetFineBlock(std::size_t count, int blockSize) {
  if (count <= static_cast<std::size_t>(blockSize)) return blockSize;
  return std::clamp(static_cast<int>(count / 16), blockSize / 4 + 1, blockSize);
}

// Calls `visit(block)` for each number below the count.
void RunTasks(int count, const std::function<void(int)>& visit);

// Calls `visit(block, begin, end)` for the numbers below the count, a block at a time.
template <class Visit>
void ForBlocks(std::size_t count, int blockSize, Visit&& visit) {
  RunTasks(CountBlocks(count, blockSize), [&](int block) {
    visit(block, block * blockSize, std::min((block + 1) * blockSize, static_cast<int>(count)));
  });
}

template <class Visit>
void ForEach(std::size_t count, int blockSize, Visit&& visit) {
  ForBlocks(count, GetFineBlock(count, blockSize), [&](int, int begin, int end) {
    for (int i = begin; i < end; ++i) visit(i);
  });
}

// A list of `make(i)` for the numbers below the count.
template <class Make>
auto Tabulate(std::size_t count, int blockSize, Make&& make) {
  RawVector<std::invoke_result_t<Make, int>> list(count);
  ForEach(count, blockSize, [&](int i) { list[i] = make(i); });
  return list;
}

// For numbers below the count of which a few may cost more than thousands of others: where blocks begin that cost about
// the same, and the end. A block of less than the least isn't worth a task.
template <class GetCost>
std::vector<int> BalanceBlocks(std::size_t count, double least, GetCost&& getCost) {
  const RawVector<double> costs = Tabulate(count, LongBlock, [&](int i) -> double { return getCost(i); });
  const double most = std::max(least, std::accumulate(costs.begin(), costs.end(), 0.0) / 128);
  std::vector<int> begin{0};
  double sum = 0;
  for (std::size_t i = 0; i < count; ++i) {
    if (sum > 0 && sum + costs[i] > most) {
      begin.push_back(static_cast<int>(i));
      sum = 0;
    }
    sum += costs[i];
  }
  if (count > 0) begin.push_back(static_cast<int>(count));
  return begin;
}

// The numbers below the count.
inline RawVector<int> CountUpTo(std::size_t count) {
  return Tabulate(count, LongBlock, [](int i) { return i; });
}

template <class T>
RawVector<T> Copy(const RawVector<T>& list) {
  return Tabulate(list.size(), LongBlock, [&](int i) { return list[i]; });
}

template <class T>
RawVector<T> Repeat(std::size_t count, T value) {
  RawVector<T> list(count);
  ForBlocks(count, 8 * LongBlock,
            [&](int, int begin, int end) { std::fill(list.data() + begin, list.data() + end, value); });
  return list;
}

// One list after the other.
template <class T>
RawVector<T> Concatenate(const std::vector<std::vector<T>>& lists) {
  std::vector<std::size_t> begin{0};
  for (const auto& list : lists) begin.push_back(begin.back() + list.size());
  RawVector<T> all(begin.back());
  const int listsPerBlock = static_cast<int>(lists.size() / (1 + all.size() / LongBlock)) + 1;
  ForEach(lists.size(), listsPerBlock, [&](int i) { std::ranges::copy(lists[i], all.data() + begin[i]); });
  return all;
}

// All that `add(begin, end, list)` appends for the blocks of numbers below the count, in their order.
template <class T, class Add>
RawVector<T> CollectBlocks(std::size_t count, int blockSize, Add&& add) {
  blockSize = GetFineBlock(count, blockSize);
  std::vector<std::vector<T>> lists(CountBlocks(count, blockSize));
  ForBlocks(count, blockSize, [&](int block, int begin, int end) {
    std::vector<T> list;  // Neighbours in `lists` would share a line of the cache.
    add(begin, end, list);
    lists[block] = std::move(list);
  });
  return Concatenate(lists);
}

// The same for the blocks that BalanceBlocks gave.
template <class T, class Add>
RawVector<T> CollectBlocks(const std::vector<int>& blocks, Add&& add) {
  std::vector<std::vector<T>> lists(blocks.size() - 1);
  RunTasks(static_cast<int>(lists.size()), [&](int block) {
    std::vector<T> list;
    add(blocks[block], blocks[block + 1], list);
    lists[block] = std::move(list);
  });
  return Concatenate(lists);
}

// The same with `add(i, list)` for each number.
template <class T, class Add>
RawVector<T> Collect(std::size_t count, int blockSize, Add&& add) {
  return CollectBlocks<T>(count, blockSize, [&](int begin, int end, std::vector<T>& list) {
    for (int i = begin; i < end; ++i) add(i, list);
  });
}

// The numbers below the count that pass the test, in order.
template <class Test>
RawVector<int> Select(std::size_t count, int blockSize, Test&& test) {
  return Collect<int>(count, blockSize, [&](int i, std::vector<int>& list) {
    if (test(i)) list.push_back(i);
  });
}

// Like Collect, without lists between: `getSize(i)` tells how many entries `write(i, first)` is going to write.
template <class T, class GetSize, class Write>
RawVector<T> Expand(std::size_t count, int blockSize, GetSize&& getSize, Write&& write) {
  blockSize = GetFineBlock(count, blockSize);
  std::vector<std::size_t> first(CountBlocks(count, blockSize) + 1);
  ForBlocks(count, blockSize, [&](int block, int begin, int end) {
    std::size_t size = 0;
    for (int i = begin; i < end; ++i) size += getSize(i);
    first[block + 1] = size;
  });
  for (std::size_t block = 1; block < first.size(); ++block) first[block] += first[block - 1];
  RawVector<T> all(first.back());
  ForBlocks(count, blockSize, [&](int block, int begin, int end) {
    T* next = all.data() + first[block];
    for (int i = begin; i < end; ++i)
      if (const std::size_t size = getSize(i); size > 0) {
        write(i, next);
        next += size;
      }
  });
  return all;
}

// Takes out the entries whose numbers pass the test.
template <class T, class Test>
void RemoveIf(RawVector<T>& list, Test&& test) {
  if (Select(list.size(), LongBlock, test).empty()) return;
  list = Expand<T>(
      list.size(), LongBlock, [&](int i) { return !test(i); }, [&](int i, T* entry) { *entry = list[i]; });
}

// Leaves each entry of a sorted list once.
template <class T>
void RemoveRepeats(RawVector<T>& list) {
  RemoveIf(list, [&](int i) { return i > 0 && list[i] == list[i - 1]; });
}

// Where the runs of like entries begin in a list; one more entry for its end.
template <class List, class AreAlike>
RawVector<int> FindRuns(const List& list, AreAlike&& areAlike) {
  const int count = static_cast<int>(list.size());
  return Select(count + 1, LongBlock, [&](int i) { return i == 0 || i == count || !areAlike(list[i - 1], list[i]); });
}

// ---- Sorting ----

// Deals entries into buckets by the leading bits of their keys, again and again, until few are left to be compared.
template <class T, class GetKey, class Less>
class KeySorter {
 public:
  KeySorter(GetKey getKey, Less less) : _getKey(getKey), _less(less) {}

  // The spare room is as long as the list.
  void Sort(std::span<T> list, T* spare) const {
    if (list.size() <= Few) return SortFew(list);
    const int blockSize = GetFineBlock(list.size(), std::max(2 * LongBlock, static_cast<int>(list.size() / 32)));
    const auto [lowest, highest] = GetLimits(list, blockSize);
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
  using Limits = std::pair<std::uint64_t, std::uint64_t>;

  void SortFew(std::span<T> list) const {
    for (std::size_t i = 1; i < list.size(); ++i) {
      const T entry = list[i];
      std::size_t place = i;
      for (; place > 0 && _less(entry, list[place - 1]); --place) list[place] = list[place - 1];
      list[place] = entry;
    }
  }

  Limits GetLimits(std::span<const T> list, int blockSize) const {
    const auto join = [](Limits a, Limits b) {
      return Limits(std::min(a.first, b.first), std::max(a.second, b.second));
    };
    Limits all(UINT64_MAX, 0);
    std::vector<Limits> ofBlock(CountBlocks(list.size(), blockSize));
    ForBlocks(list.size(), blockSize, [&](int block, int begin, int end) {
      Limits limits = all;
      for (int i = begin; i < end; ++i) limits = join(limits, {_getKey(list[i]), _getKey(list[i])});
      ofBlock[block] = limits;
    });
    for (const Limits& limits : ofBlock) all = join(all, limits);
    return all;
  }

  // Copies the entries bucket by bucket, and tells where each bucket ends.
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

// Several times as quick as a sort by comparisons alone. `getKey(entry)` is a whole number from 0 on, and an entry with
// a lower key must be less.
template <class List, class GetKey, class Less>
void SortByKey(List& list, GetKey getKey, Less less) {
  using T = typename List::value_type;
  const auto getWideKey = [getKey](const T& entry) { return static_cast<std::uint64_t>(getKey(entry)); };
  RawVector<T> spare(list.size());
  KeySorter<T, decltype(getWideKey), Less>(getWideKey, less).Sort(list, spare.data());
  assert(std::is_sorted(list.begin(), list.end(), less));  // Else the order contradicts the keys.
}

// Entries of equal keys are told apart by their own order, if they have one.
template <class List, class GetKey>
void SortByKey(List& list, GetKey getKey) {
  SortByKey(list, getKey, [getKey]<class T>(const T& one, const T& two) {
    if constexpr (std::totally_ordered<T>)
      if (getKey(one) == getKey(two)) return one < two;
    return getKey(one) < getKey(two);
  });
}

// The key of two numbers from 0 on, of which the first one leads.
inline std::uint64_t MakeKey(int first, int second) { return std::uint64_t(first) << 32 | std::uint32_t(second); }

template <class List>
void SortPairs(List& pairs) {
  SortByKey(pairs, [](const std::pair<int, int>& pair) { return MakeKey(pair.first, pair.second); });
}

}  // namespace Arrangement
