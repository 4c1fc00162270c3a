#pragma once

#include <tbb/parallel_for.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <utility>
#include <vector>

namespace Arrangement {

// Box with rounded limits, never smaller than what it was made for.
struct Box {
  std::array<float, 3> low{INFINITY, INFINITY, INFINITY}, high{-INFINITY, -INFINITY, -INFINITY};

  void Add(int axis, double from, double to) {
    low[axis] = std::min(low[axis], static_cast<float>(from - std::fabs(from) * 0x1p-23));
    high[axis] = std::max(high[axis], static_cast<float>(to + std::fabs(to) * 0x1p-23));
  }
  void Add(const Box& other) {
    for (int i = 0; i < 3; ++i) {
      low[i] = std::min(low[i], other.low[i]);
      high[i] = std::max(high[i], other.high[i]);
    }
  }
  bool Meets(const Box& other) const {
    return (low[0] <= other.high[0]) & (other.low[0] <= high[0]) & (low[1] <= other.high[1]) &
           (other.low[1] <= high[1]) & (low[2] <= other.high[2]) & (other.low[2] <= high[2]);
  }
};

// Boxes in the order of a space-filling curve, with the boxes of 4, 16, 64 … neighbours above them; no pointers.
// Items of the same group are no pair, except in group Everyone, whose items pair with all.
class BoxTree {
 public:
  static constexpr int Everyone = -1;

  // The lists may be changed by the tree until it is built anew. An empty group list: all items in group Everyone.
  void Build(const std::vector<Box>& boxes, const std::vector<int>& groups);

  // Calls `test(i, j, list)` for each pair whose boxes meet, i < j, on many threads; every call gets the list of its
  // block. Gives all lists joined; their order is that of the tree and the same in every run.
  template <class Record, class Test>
  std::vector<Record> Collect(Test&& test) const;

  // Calls `visit(i)` for each item whose box meets the given one, until it answers true.
  template <class Visit>
  bool Find(const Box& box, Visit&& visit) const;

 private:
  struct Node {
    Box box;
    int group;  // of all items below, else Everyone
  };
  struct NodePair {
    int level, i, j;
  };

  static bool MayPair(const Node& a, const Node& b) {
    return (a.group != b.group || a.group == Everyone) && a.box.Meets(b.box);
  }
  template <class Visit>
  void Split(const NodePair& pair, Visit&& visit) const;
  std::vector<NodePair> GetStartPairs() const;
  template <class Visit>
  void Descend(const NodePair& pair, Visit& visit) const;
  template <class Visit>
  bool FindBelow(int level, int node, const Box& box, Visit& visit) const;

  std::vector<int> _item;                 // item at each place of level 0
  std::vector<std::vector<Node>> _level;  // node i of a level holds the nodes 4i … 4i + 3 of the one below
};

template <class Visit>
void BoxTree::Split(const NodePair& pair, Visit&& visit) const {
  const auto& below = _level[pair.level - 1];
  const int count = static_cast<int>(below.size());
  const int endI = std::min(4 * pair.i + 4, count), endJ = std::min(4 * pair.j + 4, count);
  for (int i = 4 * pair.i; i < endI; ++i)
    for (int j = pair.i == pair.j ? i : 4 * pair.j; j < endJ; ++j)
      if (i == j ? below[i].group == Everyone && pair.level > 1 : MayPair(below[i], below[j]))
        visit(NodePair{pair.level - 1, i, j});
}

template <class Visit>
void BoxTree::Descend(const NodePair& pair, Visit& visit) const {
  if (pair.level == 0) {
    const int i = _item[pair.i], j = _item[pair.j];
    visit(std::min(i, j), std::max(i, j));
  } else {
    Split(pair, [&](const NodePair& next) { Descend(next, visit); });
  }
}

template <class Record, class Test>
std::vector<Record> BoxTree::Collect(Test&& test) const {
  const std::vector<NodePair> starts = GetStartPairs();
  std::vector<std::vector<Record>> lists(starts.size());
  tbb::parallel_for(std::size_t(0), starts.size(), [&](std::size_t k) {
    auto visit = [&](int i, int j) { test(i, j, lists[k]); };
    Descend(starts[k], visit);
  });
  std::size_t total = 0;
  for (const auto& list : lists) total += list.size();
  std::vector<Record> all;
  all.reserve(total);
  for (auto& list : lists) {
    all.insert(all.end(), list.begin(), list.end());
    list = {};
  }
  return all;
}

template <class Visit>
bool BoxTree::FindBelow(int level, int node, const Box& box, Visit& visit) const {
  if (!_level[level][node].box.Meets(box)) return false;
  if (level == 0) return visit(_item[node]);
  const int end = std::min(4 * node + 4, static_cast<int>(_level[level - 1].size()));
  for (int i = 4 * node; i < end; ++i)
    if (FindBelow(level - 1, i, box, visit)) return true;
  return false;
}

template <class Visit>
bool BoxTree::Find(const Box& box, Visit&& visit) const {
  return !_item.empty() && FindBelow(static_cast<int>(_level.size()) - 1, 0, box, visit);
}

}  // namespace Arrangement
