#pragma once

#include <algorithm>
#include <cmath>

#include "WQ2CLAMP/ZEOSmallVector.h"

// A few numbers above 0 in ascending order, each with a value. Most sets have a single member, which needs no memory of
// its own. Where a member comes again, COMBINE makes one of both values.
template <class Value, Value (*COMBINE)(Value, Value)>
class ZEOQDPolyCompactIntTable {
 public:
  struct Entry {
    int member;
    Value value;
  };

  // 0 stands for no member.
  void Insert(int member, Value value) {
    if (member == 0) return;
    Entry* place = std::lower_bound(_Entries.begin(), _Entries.end(), member,
                                    [](const Entry& entry, int number) { return entry.member < number; });
    if (place != _Entries.end() && place->member == member) {
      place->value = COMBINE(place->value, value);
    } else {
      _Entries.insert(place, {member, value});
    }
  }
  void Union(const ZEOQDPolyCompactIntTable& other) {
    for (const Entry& entry : other) Insert(entry.member, entry.value);
  }

  int Size() const { return static_cast<int>(_Entries.size()); }
  const Entry* begin() const { return _Entries.begin(); }
  const Entry* end() const { return _Entries.end(); }

  template <class Other>
  bool HasSameMembers(const Other& other) const {
    return std::equal(begin(), end(), other.begin(), other.end(),
                      [](const auto& one, const auto& two) { return one.member == two.member; });
  }

 protected:
  ZEOSmallVector<Entry, 1> _Entries;
};

constexpr int ZEOQDPolyAddCounts(int one, int two) { return one + two; }
constexpr double ZEOQDPolyTakeSmaller(double one, double two) { return std::min(one, two); }

// The edges that run along a bar: how many times, less how many times against it.
class ZEOQDPolyCompactIntCountSet : public ZEOQDPolyCompactIntTable<int, ZEOQDPolyAddCounts> {
 public:
  int GetTotal() const {
    int total = 0;
    for (const Entry& entry : *this) total += entry.value;
    return total;
  }
  // As the other end of the bar sees it.
  void Flip() {
    for (Entry& entry : _Entries) entry.value = -entry.value;
  }
};

// The cells behind a vertex, each with its nearest depth.
class ZEOQDPolyCompactIntDepthSet : public ZEOQDPolyCompactIntTable<double, ZEOQDPolyTakeSmaller> {
 public:
  bool GetDepth(int member, double& depth) const {
    for (const Entry& entry : *this) {
      if (entry.member == member) depth = entry.value;
      if (entry.member >= member) return entry.member == member;
    }
    return false;
  }
  // 0 for an empty set.
  double GetMaxAbsoluteDepth() const {
    double largest = 0;
    for (const Entry& entry : *this) largest = std::max(largest, std::abs(entry.value));
    return largest;
  }
};
