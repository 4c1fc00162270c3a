#pragma once

#include <algorithm>
#include <climits>
#include <limits>
#include <utility>
#include <vector>

#include "ZEOPolyhedralMathematics/ZEOBVHTree.h"
#include "ZEOPolyhedralMathematics/ZEOPolyParallel.h"

// The closest pair of elements of two trees that has been found so far. What is measured is the square of a length.
//
// Lengths that may differ only by rounding count as equal. Between equal ones the ranks decide, the one in tree 1
// first.
class ClosestPair {
 public:
  using Ranks = std::pair<int, int>;

  explicit ClosestPair(double rounding) : _rounding(rounding) {}

  bool Exists() const { return _square < Infinite; }
  int GetPlace1() const { return _place1; }
  int GetPlace2() const { return _place2; }

  // Returns the value that another pair has to fall short of to replace this one. A pair with lower ranks may also have
  // an equal length.
  double GetLimit(const Ranks& ranks) const { return ranks < _ranks ? _limit : _sure; }

  void Set(double square, const Ranks& ranks, int place1, int place2) {
    _square = std::min(_square, square);
    const double length = std::sqrt(_square), sure = std::max(length - _rounding, 0.0), limit = length + _rounding;
    _sure = sure * sure;
    _limit = limit * limit;
    _ranks = ranks;
    _place1 = place1;
    _place2 = place2;
  }
  void Merge(const ClosestPair& other) {
    if (other._square < GetLimit(other._ranks)) Set(other._square, other._ranks, other._place1, other._place2);
  }

 private:
  static constexpr double Infinite = std::numeric_limits<double>::infinity();

  double _rounding;
  double _square = Infinite;  // the smallest so far
  double _sure = Infinite, _limit = Infinite;
  Ranks _ranks;
  int _place1 = 0, _place2 = 0;
};

// Finds the closest pair of elements of two trees, on several threads, but always with the same result. The metric has
//   double GetBound(int node1, int node2, double limit) const;     lower bound for all pairs below these nodes
//   double Measure(int place1, int place2, double limit) const;
// If the true value reaches the limit, both may return any value that does. An infinite measure means that the elements
// form no pair.
template <class Metric>
class PairSearch {
 public:
  PairSearch(const ZEOBVHTree& tree1, const ZEOBVHTree& tree2, const Metric& metric)
      : _tree1(tree1),
        _tree2(tree2),
        _nodes1(tree1.GetBoxes().GetNodes()),
        _nodes2(tree2.GetBoxes().GetNodes()),
        _bundles1(tree1.GetBundles()),
        _bundles2(tree2.GetBundles()),
        _metric(metric) {}

  // Finds the closest pair. Many pairs of branches may be almost equally near. So first, one pair of leaves is measured
  // for each. Then the most promising pair of branches is searched alone, followed by ever larger groups, each twice
  // the size of the one before. The searches in a group run in parallel, and know all earlier results.
  ClosestPair Run() const {
    ZEOMathBox box = _tree1.GetBoxes().GetBox();
    box.Add(_tree2.GetBoxes().GetBox());
    constexpr double Rounding = 5e-15;
    ClosestPair closest(Rounding * std::max(box.GetLow().GetMagnitude(), box.GetHigh().GetMagnitude()));

    const std::vector<Branches> branches = Divide();
    for (const Branches& at : branches) Dive(at, closest);
    int size = 1;
    for (int begin = 0; begin < std::ssize(branches); begin += size, size *= 2) {
      std::vector<ClosestPair> found(std::min(size, static_cast<int>(branches.size()) - begin), closest);
      Parallel::RunTasks(static_cast<int>(found.size()), [&](int k) { Descend(branches[begin + k], found[k]); });
      for (const ClosestPair& one : found) closest.Merge(one);
    }
    return closest;
  }

 private:
  struct Branches {
    int node1, node2;
    double bound;
    ClosestPair::Ranks ranks;  // the lowest ranks below the nodes

    // Bounds that differ only by rounding count as equal.
    bool operator<(const Branches& other) const {
      const auto round = [](double value) { return static_cast<float>(value); };
      return std::pair(round(bound), ranks) < std::pair(round(other.bound), other.ranks);
    }
  };

  Branches MakeBranches(int node1, int node2, double limit) const {
    return {node1,
            node2,
            _metric.GetBound(node1, node2, limit),
            {_bundles1[node1].lowestRank, _bundles2[node2].lowestRank}};
  }
  bool AreLeaves(const Branches& at) const { return !_nodes1[at.node1].child && !_nodes2[at.node2].child; }
  // Returns the two pairs below this one, the better one first. The larger node is opened.
  std::pair<Branches, Branches> Open(const Branches& at, double limit) const {
    const ZEOBoxTree::Node &a = _nodes1[at.node1], &b = _nodes2[at.node2];
    const bool opensFirst = a.child && (!b.child || a.count >= b.count);
    const int step1 = opensFirst, step2 = !opensFirst;
    const int child1 = opensFirst ? a.child : at.node1, child2 = opensFirst ? at.node2 : b.child;
    std::pair below(MakeBranches(child1, child2, limit), MakeBranches(child1 + step1, child2 + step2, limit));
    if (below.second < below.first) std::swap(below.first, below.second);
    return below;
  }

  std::vector<Branches> Divide() const {
    constexpr int ParallelSize = 4096, NbBranches = 1024;
    constexpr double NoLimit = std::numeric_limits<double>::infinity();
    std::vector<Branches> branches = {MakeBranches(0, 0, NoLimit)};
    if (std::min(_tree1.GetNbElements(), _tree2.GetNbElements()) < ParallelSize) return branches;
    while (branches.size() < NbBranches) {
      std::vector<Branches> below;
      for (const Branches& at : branches) {
        if (AreLeaves(at)) {
          below.push_back(at);
        } else {
          const auto [first, second] = Open(at, NoLimit);
          below.insert(below.end(), {first, second});
        }
      }
      branches = std::move(below);
    }
    std::sort(branches.begin(), branches.end());
    return branches;
  }

  // Descends to the most promising pair of leaves.
  void Dive(Branches at, ClosestPair& closest) const {
    while (at.bound < closest.GetLimit(at.ranks)) {
      if (AreLeaves(at)) return Compare(at, closest);
      at = Open(at, closest.GetLimit(at.ranks)).first;
    }
  }

  void Descend(const Branches& at, ClosestPair& closest) const {
    const double limit = closest.GetLimit(at.ranks);
    if (at.bound >= limit) return;
    if (AreLeaves(at)) return Compare(at, closest);
    const auto [first, second] = Open(at, limit);
    Descend(first, closest);
    Descend(second, closest);
  }

  void Compare(const Branches& leaves, ClosestPair& closest) const {
    const ZEOBoxTree::Node &leaf1 = _nodes1[leaves.node1], &leaf2 = _nodes2[leaves.node2];
    for (int i = leaf1.first; i < leaf1.first + leaf1.count; ++i)
      for (int j = leaf2.first; j < leaf2.first + leaf2.count; ++j) {
        const ClosestPair::Ranks ranks(_tree1.GetRank(i), _tree2.GetRank(j));
        const double limit = closest.GetLimit(ranks);
        if (leaves.bound >= limit) continue;
        const double square = _metric.Measure(i, j, limit);
        if (square < limit) closest.Set(square, ranks, i, j);
      }
  }

  const ZEOBVHTree &_tree1, &_tree2;
  const std::span<const ZEOBoxTree::Node> _nodes1, _nodes2;
  const std::span<const ZEOBVHTree::Bundle> _bundles1, _bundles2;
  const Metric& _metric;
};
