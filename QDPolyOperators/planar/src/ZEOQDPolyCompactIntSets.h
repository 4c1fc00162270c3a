#pragma once

#include <algorithm>
#include <cmath>

#include "WQ2CLAMP/ZEOSmallVector.h"

// A table of a few positive numbers in ascending order, each with a value. Most tables have a single member and need no
// additional memory. If a member is inserted again, COMBINE computes its new value from both.
template <class Value, Value (*COMBINE)(Value, Value)>
class ZEOQDPolyCompactIntTable {
 public:
  struct Entry {
    int member;
    Value value;
  };

  // A member 0 is ignored.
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

// The edges that run along a bar. The value is how many times they do, minus how many times they run against it.
class ZEOQDPolyCompactIntCountSet : public ZEOQDPolyCompactIntTable<int, ZEOQDPolyAddCounts> {
 public:
  int GetTotal() const {
    int total = 0;
    for (const Entry& entry : *this) total += entry.value;
    return total;
  }
  // For the opposite direction of the bar.
  void Flip() {
    for (Entry& entry : _Entries) entry.value = -entry.value;
  }
};

// The cells that are projected onto a vertex, each with its smallest depth.
class ZEOQDPolyCompactIntDepthSet : public ZEOQDPolyCompactIntTable<double, ZEOQDPolyTakeSmaller> {
 public:
  bool GetDepth(int member, double& depth) const {
    for (const Entry& entry : *this) {
      if (entry.member == member) depth = entry.value;
      if (entry.member >= member) return entry.member == member;
    }
    return false;
  }
  // Returns 0 for an empty set.
  double GetMaxAbsoluteDepth() const {
    double largest = 0;
    for (const Entry& entry : *this) largest = std::max(largest, std::abs(entry.value));
    return largest;
  }
};
