#pragma once

#include <functional>
#include <utility>
#include <vector>

#include "ZEOSysTS/ZEOExport.h"

// Work on several threads, for long loops of a few instructions a step. Unlike those of ZEOPolyParallel.h these loops
// don't ask the user whether to go on: nobody who calls them has to expect an end.

constexpr int ZEOPolyRangeSize = 1 << 13;

// Calls `visit(begin, end)` for the numbers below the count, a range of the above size after the other. One thread is
// done with a few ranges before others have woken up: then it is called once for all.
ZEO_KERNEL_API void ZEOPolyForRanges(int count, const std::function<void(int, int)>& visit);

// All that `add(begin, end, list)` appends for these ranges, in their order.
template <class T, class Add>
std::vector<T> ZEOPolyCollectFromRanges(int count, Add&& add) {
  std::vector<std::vector<T>> lists(count / ZEOPolyRangeSize + 1);
  ZEOPolyForRanges(count, [&](int begin, int end) {
    std::vector<T> list;  // Neighbours in `lists` would share a line of the cache.
    add(begin, end, list);
    lists[begin / ZEOPolyRangeSize] = std::move(list);
  });
  std::vector<T> all = std::move(lists.front());
  for (std::size_t i = 1; i < lists.size(); ++i) all.insert(all.end(), lists[i].begin(), lists[i].end());
  return all;
}

// For two steps that don't need each other, each with loops over so many triangles or the like. The first one stays on
// this thread, so it should be the longer one: only here the user is asked whether to go on.
ZEO_KERNEL_API void ZEOPolyRunBoth(int count, const std::function<void()>& longer, const std::function<void()>& other);
