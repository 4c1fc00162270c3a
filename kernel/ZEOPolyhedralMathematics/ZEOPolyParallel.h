#pragma once

#include <algorithm>
#include <functional>
#include <numeric>
#include <type_traits>
#include <utility>
#include <vector>

#include "ZEOPolyhedralInterfaces/ZEOPolyRawVector.h"

// Parallel loops over long lists. Results never depend on the number of threads, and short lists are processed on the
// calling thread.
namespace Parallel {

// ---- Memory ----

template <class T>
using RawVector = ZEOPolyRawVector<T>;

// ---- Loops ----

// Number of loop steps per task, for steps of a few instructions and of a few hundred.
constexpr int LongBlock = 8192, ShortBlock = 512;

inline int CountBlocks(std::size_t count, int blockSize) {
  return static_cast<int>((count + blockSize - 1) / blockSize);
}

// Returns a smaller block size for loops of several tasks, so that every thread gets some, even if these are rather
// short.
inline int GetFineBlock(std::size_t count, int blockSize) {
  if (count <= static_cast<std::size_t>(blockSize)) return blockSize;
  return std::clamp(static_cast<int>(count / 16), blockSize / 4 + 1, blockSize);
}

// Calls `visit(block)` for each number below `count`.
ZEO_KERNEL_API void RunTasks(int count, const std::function<void(int)>& visit);

// Calls `visit(block, begin, end)` for each block of the numbers below `count`. A single block isn't made a task: runs
// on small bodies consist of hundreds of such loops.
template <class Visit>
void ForBlocks(std::size_t count, int blockSize, Visit&& visit) {
  const auto visitBlock = [&](int block) {
    visit(block, block * blockSize, std::min((block + 1) * blockSize, static_cast<int>(count)));
  };
  const int nbBlocks = CountBlocks(count, blockSize);
  if (nbBlocks == 1) visitBlock(0);
  if (nbBlocks > 1) RunTasks(nbBlocks, std::ref(visitBlock));
}

template <class Visit>
void ForEach(std::size_t count, int blockSize, Visit&& visit) {
  ForBlocks(count, GetFineBlock(count, blockSize), [&](int, int begin, int end) {
    for (int i = begin; i < end; ++i) visit(i);
  });
}

// Returns the list of `make(i)` for the numbers below `count`.
template <class Make>
auto Tabulate(std::size_t count, int blockSize, Make&& make) {
  RawVector<std::invoke_result_t<Make, int>> list(count);
  ForEach(count, blockSize, [&](int i) { list[i] = make(i); });
  return list;
}

// Combines the numbers below `count` into one value: `add(sum, i)` is called for the numbers of each block, beginning
// with `start`, and `join` combines the sums of the blocks in order.
template <class T, class Add, class Join>
T Reduce(std::size_t count, int blockSize, const T& start, Add&& add, Join&& join) {
  blockSize = GetFineBlock(count, blockSize);
  if (count <= static_cast<std::size_t>(blockSize)) {  // a single sum needs no list
    T sum = start;
    for (int i = 0; i < static_cast<int>(count); ++i) add(sum, i);
    return count > 0 ? join(start, sum) : start;
  }
  std::vector<T> sums(CountBlocks(count, blockSize), start);
  ForBlocks(count, blockSize, [&](int block, int begin, int end) {
    T sum = start;  // a local variable, as neighbours in `sums` would share a cache line
    for (int i = begin; i < end; ++i) add(sum, i);
    sums[block] = std::move(sum);
  });
  return std::accumulate(sums.begin(), sums.end(), start, join);
}

// Divides the numbers below `count` into blocks of about equal cost, where a few numbers may cost more than thousands
// of others. Returns where the blocks begin, and the end. A block that costs less than `least` isn't worth a task.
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

// Calls `visit(i)` for each number below `count`, in blocks of about equal cost.
template <class GetCost, class Visit>
void ForEachByCost(std::size_t count, double least, GetCost&& getCost, Visit&& visit) {
  const std::vector<int> begin = BalanceBlocks(count, least, getCost);
  RunTasks(static_cast<int>(begin.size()) - 1, [&](int block) {
    for (int i = begin[block]; i < begin[block + 1]; ++i) visit(i);
  });
}

// Returns the list of the numbers below `count`.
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

// Returns all lists joined into one.
template <class T>
RawVector<T> Concatenate(const std::vector<std::vector<T>>& lists) {
  std::vector<std::size_t> begin{0};
  for (const auto& list : lists) begin.push_back(begin.back() + list.size());
  RawVector<T> all(begin.back());
  const int listsPerBlock = static_cast<int>(lists.size() / (1 + all.size() / LongBlock)) + 1;
  ForEach(lists.size(), listsPerBlock, [&](int i) { std::ranges::copy(lists[i], all.data() + begin[i]); });
  return all;
}

// Returns everything that `add(begin, end, list)` appends for the blocks of numbers below `count`, in their order.
template <class T, class Add>
RawVector<T> CollectBlocks(std::size_t count, int blockSize, Add&& add) {
  blockSize = GetFineBlock(count, blockSize);
  if (count <= static_cast<std::size_t>(blockSize)) {  // a single list needs no list of lists
    std::vector<T> list;
    if (count > 0) add(0, static_cast<int>(count), list);
    RawVector<T> all(list.size());
    std::ranges::copy(list, all.data());
    return all;
  }
  std::vector<std::vector<T>> lists(CountBlocks(count, blockSize));
  ForBlocks(count, blockSize, [&](int block, int begin, int end) {
    std::vector<T> list;  // a local variable, as neighbours in `lists` would share a cache line
    add(begin, end, list);
    lists[block] = std::move(list);
  });
  return Concatenate(lists);
}

// Returns everything that `add(begin, end, list)` appends for the blocks returned by `BalanceBlocks`, in their order.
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

// Returns everything that `add(i, list)` appends for the numbers below `count`, in their order.
template <class T, class Add>
RawVector<T> Collect(std::size_t count, int blockSize, Add&& add) {
  return CollectBlocks<T>(count, blockSize, [&](int begin, int end, std::vector<T>& list) {
    for (int i = begin; i < end; ++i) add(i, list);
  });
}

// Returns the numbers below `count` that pass the test, in order.
template <class Test>
RawVector<int> Select(std::size_t count, int blockSize, Test&& test) {
  return Collect<int>(count, blockSize, [&](int i, std::vector<int>& list) {
    if (test(i)) list.push_back(i);
  });
}

// Like `Collect`, but without intermediate lists: `getSize(i)` returns how many entries `write(i, first)` will write.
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

// Removes the entries whose numbers pass the test.
template <class T, class Test>
void RemoveIf(RawVector<T>& list, Test&& test) {
  if (Select(list.size(), LongBlock, test).empty()) return;
  list = Expand<T>(
      list.size(), LongBlock, [&](int i) { return !test(i); }, [&](int i, T* entry) { *entry = list[i]; });
}

// Removes repeated entries from a sorted list.
template <class T>
void RemoveRepeats(RawVector<T>& list) {
  RemoveIf(list, [&](int i) { return i > 0 && list[i] == list[i - 1]; });
}

// Returns where the runs of similar entries begin in a list, and its end.
template <class List, class AreAlike>
RawVector<int> FindRuns(const List& list, AreAlike&& areAlike) {
  const int count = static_cast<int>(list.size());
  return Select(count + 1, LongBlock, [&](int i) { return i == 0 || i == count || !areAlike(list[i - 1], list[i]); });
}

// ---- Loops that don't ask the user whether to go on ----

// For long loops of a few instructions per step, in functions whose callers don't expect that they can be stopped.
constexpr int RangeSize = 1 << 13;

// Calls `visit(begin, end)` for consecutive ranges of this size of the numbers below `count`. For only a few ranges,
// calls it once for all, since one thread is done before others have woken up.
ZEO_KERNEL_API void ForRanges(int count, const std::function<void(int, int)>& visit);

// Returns everything that `add(begin, end, list)` appends for these ranges, in their order.
template <class T, class Add>
std::vector<T> CollectFromRanges(int count, Add&& add) {
  std::vector<std::vector<T>> lists(count / RangeSize + 1);
  ForRanges(count, [&](int begin, int end) {
    std::vector<T> list;  // a local variable, as neighbours in `lists` would share a cache line
    add(begin, end, list);
    lists[begin / RangeSize] = std::move(list);
  });
  std::vector<T> all = std::move(lists.front());
  for (std::size_t i = 1; i < lists.size(); ++i) all.insert(all.end(), lists[i].begin(), lists[i].end());
  return all;
}

// ---- Steps ----

// Runs two independent steps in parallel; `count` is the number of triangles or the like over which they loop. `longer`
// stays on this thread and should be the longer one: only this thread asks the user whether to go on.
ZEO_KERNEL_API void RunBoth(int count, const std::function<void()>& longer, const std::function<void()>& other);

// Runs a step whose loops use at most this many threads.
ZEO_KERNEL_API void RunOnThreads(int most, const std::function<void()>& step);

// Runs a step on so little data that it is done before other threads have woken up.
template <class Step>
auto RunOnThisThread(Step&& step) {
  std::invoke_result_t<Step> answer;
  RunOnThreads(1, [&] { answer = step(); });
  return answer;
}

}  // namespace Parallel
