#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <utility>
#include <vector>

#include "Outlines.h"
#include "Parallel.h"
#include "ZEOPolyhedralMathematics/ZEOSlantBox.h"

namespace Arrangement {

// A box with single-precision limits, never smaller than what it was made for.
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
};

// A bounding volume hierarchy without pointers: boxes in the order of a space-filling curve, and above them the boxes
// of 4, 16, 64 … neighbours. It finds pairs of items whose boxes meet. Items of the same group are no pair, except in
// group Everyone, whose items pair with all.
class BoxTree {
 public:
  static constexpr int Everyone = -1;

  struct Item {
    Box box;
    int group = Everyone;
  };
  void Build(std::span<const Item> items);
  // Builds the tree of `getItem(i)` for all i below the count.
  template <class GetItem>
  void Build(std::size_t count, GetItem&& getItem) {
    Build(Tabulate(count, 4 * ShortBlock, getItem));
  }

  // Builds the tree of points, bars and triangles with these corners. The boxes of long, tilted needles nearly all
  // meet. If there are many, the nodes also get oriented boxes, and items that are farther apart than `gap` may be left
  // out as pairs.
  //
  // `getVertices` gives the numbers of the corners, with -1 behind the last one. With them, two items with a common
  // corner may also be left out if they leave it in directions that differ by more than `slack`. This spares nearly all
  // pairs around a vertex with thousands of triangles.
  using GetCorners = std::function<Checks::Corners(int)>;
  using GetVertices = std::function<std::array<int, 3>(int)>;
  template <class GetItem>
  void Build(std::size_t count, GetItem&& getItem, const GetCorners& getCorners, double gap,
             const GetVertices& getVertices = nullptr, double slack = 0) {
    Build(Tabulate(count, 4 * ShortBlock, getItem), getCorners, gap, getVertices, slack);
  }

  // Calls `test(i, j, list)` for each pair whose boxes meet, i < j, on many threads. Each block of pairs has its own
  // list. Returns all lists joined; their order is that of the tree, and the same in every run.
  template <class Record, class Test>
  RawVector<Record> Collect(Test&& test) const;

  // Calls `visit(i)` for each item whose box meets the given one, until it returns true. Returns whether it did.
  template <class Visit>
  bool Find(const Box& box, Visit&& visit) const;

 private:
  // Four nodes side by side, which are tested at once. Missing nodes have empty boxes.
  struct Quad {
    using Floats = float __attribute__((vector_size(16)));
    using Ints = int __attribute__((vector_size(16)));

    Floats low[3], high[3];
    Ints group;  // the group of all items below, or Everyone if they differ

    Item Get(int k) const {
      return {{{low[0][k], low[1][k], low[2][k]}, {high[0][k], high[1][k], high[2][k]}}, group[k]};
    }
    void Set(int k, const Item& node);
    Item GetAll() const;
    // Returns all bits for the nodes that may pair with the given one, none for the others.
    Ints MayPair(const Item& node) const {
      const auto meets = [&](int axis) {
        return (low[axis] <= node.box.high[axis]) & (high[axis] >= node.box.low[axis]);
      };
      return meets(0) & meets(1) & meets(2) & ((group != node.group) | (group == Everyone));
    }
  };
  // Two quads of one level, or the same one twice.
  struct NodePair {
    int level, i, j;
  };

  // The vertices that all items of a node share with many others (hubs), -1 behind the last one. Pairs with a common
  // hub are left to the tree of that hub.
  using Hubs = std::array<int, 4>;
  static constexpr Hubs NoHubs{-1, -1, -1, -1};
  struct HubTree;
  class HubTreeMaker;
  static Hubs GetCommon(const Hubs& one, const Hubs& two) {
    Hubs common = NoHubs;
    int count = 0;
    for (const int hub : one)
      if (hub >= 0 && std::ranges::find(two, hub) != two.end()) common[count++] = hub;
    return common;
  }

  void Build(std::span<const Item> items, const GetCorners& getCorners, double gap, const GetVertices& getVertices,
             double slack);
  void BuildAlongCurve(std::span<const Item> items, std::span<const Hubs> hubs);
  void MakeLevels(std::span<const Item> items, std::span<const Hubs> hubs);
  void AddSlantBoxes(const std::function<ZEOSlantBox(int)>& getSlantBox);
  bool ArePair(int level, int i, int j) const {
    return (_slant.empty() || !_slant[level][i].IsApartFrom(_slant[level][j], Rounding)) &&
           (_hubs.empty() || GetCommon(_hubs[level][i], _hubs[level][j])[0] < 0);
  }
  template <class Visit>
  void Split(const NodePair& pair, Visit&& visit) const;
  std::vector<NodePair> GetStartPairs() const;
  template <class Visit>
  void Descend(const NodePair& pair, Visit& visit) const;
  template <class Visit>
  bool FindBelow(int level, int quad, const Box& box, Visit& visit) const;

  RawVector<int> _item;                 // by node of level 0
  std::vector<RawVector<Quad>> _level;  // node i of a level holds quad i of the one below; the last level is one quad
  // The smallest gap between oriented boxes that can't come from rounding.
  static constexpr double Rounding = 0x1p-6;
  // By level and node; empty if there are none.
  std::vector<RawVector<ZEOSlantBox>> _slant;
  std::vector<RawVector<Hubs>> _hubs;
  std::vector<HubTree> _hubTrees;
};

// The items around a hub, in a tree of the directions in which they leave it. Or the items around a bar between two
// hubs, or around a spine.
struct BoxTree::HubTree {
  std::vector<int> item;  // ascending
  BoxTree tree;
};

// Calls `visit(i, j)` for the nodes of two quads that may pair; above level 0 also for a node with itself.
template <class Visit>
void BoxTree::Split(const NodePair& pair, Visit&& visit) const {
  const Quad &one = _level[pair.level][pair.i], &two = _level[pair.level][pair.j];
  const auto row = [&](int k) { return two.MayPair(one.Get(k)) & (Quad::Ints{1, 2, 4, 8} << 4 * k); };
  const Quad::Ints rows = row(0) | row(1) | row(2) | row(3);
  unsigned int bits = rows[0] | rows[1] | rows[2] | rows[3];  // bit 4 i + j for the nodes i and j
  constexpr unsigned int Ascending = 0x08ce, Equal = 0x8421;
  if (pair.i == pair.j) bits &= pair.level > 0 ? Ascending | Equal : Ascending;
  for (; bits != 0; bits &= bits - 1) {
    const int bit = std::countr_zero(bits);
    const int i = 4 * pair.i + bit / 4, j = 4 * pair.j + bit % 4;
    if (ArePair(pair.level, i, j)) visit(i, j);
  }
}

template <class Visit>
void BoxTree::Descend(const NodePair& pair, Visit& visit) const {
  if (pair.level == 0)
    Split(pair, [&](int i, int j) { visit(std::min(_item[i], _item[j]), std::max(_item[i], _item[j])); });
  else
    Split(pair, [&](int i, int j) { Descend({pair.level - 1, i, j}, visit); });
}

template <class Record, class Test>
RawVector<Record> BoxTree::Collect(Test&& test) const {
  const std::vector<NodePair> starts = GetStartPairs();
  RawVector<Record> found = Arrangement::Collect<Record>(starts.size(), 8, [&](int k, std::vector<Record>& list) {
    auto visit = [&](int i, int j) { test(i, j, list); };
    Descend(starts[k], visit);
  });
  if (_hubTrees.empty()) return found;
  const auto atHubs = Arrangement::Collect<Record>(_hubTrees.size(), 1, [&](int k, std::vector<Record>& list) {
    const std::vector<int>& item = _hubTrees[k].item;
    const std::function testPair = [&](int i, int j, std::vector<Record>& records) { test(item[i], item[j], records); };
    const RawVector<Record> atHub = _hubTrees[k].tree.template Collect<Record>(testPair);
    list.insert(list.end(), atHub.begin(), atHub.end());
  });
  found.insert(found.end(), atHubs.begin(), atHubs.end());
  return found;
}

template <class Visit>
bool BoxTree::FindBelow(int level, int quad, const Box& box, Visit& visit) const {
  const Quad::Ints meets = _level[level][quad].MayPair({box});
  for (int k = 0; k < 4; ++k)
    if (meets[k] && (level == 0 ? visit(_item[4 * quad + k]) : FindBelow(level - 1, 4 * quad + k, box, visit)))
      return true;
  return false;
}

template <class Visit>
bool BoxTree::Find(const Box& box, Visit&& visit) const {
  return !_item.empty() && FindBelow(static_cast<int>(_level.size()) - 1, 0, box, visit);
}

}  // namespace Arrangement
