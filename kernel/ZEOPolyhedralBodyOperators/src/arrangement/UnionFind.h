#pragma once

#include <atomic>
#include <utility>

#include "Parallel.h"

namespace Arrangement {

// Disjoint sets of numbers, which many threads can join at once. The lowest number stands for its set, so the result
// doesn't depend on the order.
class UnionFind {
 public:
  explicit UnionFind(int count) : _parent(CountUpTo(count)) {}

  int GetCount() const { return static_cast<int>(_parent.size()); }
  int Add() {
    _parent.push_back(static_cast<int>(_parent.size()));
    return _parent.back();
  }
  int Find(int i) {
    for (;;) {
      const int parent = Load(i);
      if (parent == i) return i;
      const int next = Load(parent);
      if (next != parent) std::atomic_ref(_parent[i]).store(next, std::memory_order_relaxed);
      i = next;
    }
  }
  void Join(int a, int b) {
    if (Load(a) == Load(b)) return;
    for (;;) {
      a = Find(a);
      b = Find(b);
      if (a == b) return;
      if (a < b) std::swap(a, b);
      int expected = a;
      if (std::atomic_ref(_parent[a]).compare_exchange_strong(expected, b, std::memory_order_relaxed)) return;
    }
  }

 private:
  int Load(int i) { return std::atomic_ref(_parent[i]).load(std::memory_order_relaxed); }

  RawVector<int> _parent;
};

}  // namespace Arrangement
