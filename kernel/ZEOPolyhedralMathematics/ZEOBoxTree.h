#pragma once

#include <algorithm>
#include <functional>
#include <limits>
#include <queue>
#include <span>
#include <type_traits>
#include <utility>
#include <vector>

#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOPolyhedralInterfaces/ZEOPolyRawVector.h"
#include "ZEOPolyhedralMathematics/ZEOSlantBox.h"
#include "ZEOSysTS/ZEOExport.h"

// A flat bounding volume hierarchy, used wherever pairs that meet, distances or rays are computed.
//
// The objects in the boxes stay with their owner. The tree sorts them into its own order, and all descents pass the
// place of an object in this order. `Build` returns which object is at each place, so that the owner can either sort
// its objects once or look them up. The same boxes always give the same tree.
class ZEO_KERNEL_API ZEOBoxTree {
 public:
  // Node 0 is the root.
  struct Node {
    ZEOMathBox box;
    int child;         // the first of two adjacent nodes, or 0 for a leaf
    int first, count;  // range of places below this node
  };
  static constexpr int LeafSize = 4;

  // Builds the tree and returns for each place the number of its box, from 0.
  std::vector<int> Build(std::span<const ZEOMathBox> boxes);
  // Builds the tree of objects with the boxes `getBox(thing)`, and sorts the objects into its order.
  template <class Thing, class GetBox>
  void BuildAndSort(std::vector<Thing>& things, GetBox&& getBox) {
    std::vector<ZEOMathBox> boxes;
    boxes.reserve(things.size());
    for (const Thing& thing : things) boxes.push_back(getBox(thing));
    std::vector<Thing> sorted;
    sorted.reserve(things.size());
    for (const int number : Build(boxes)) sorted.push_back(std::move(things[number]));
    things = std::move(sorted);
  }

  // Axis-aligned boxes of long oblique objects are much larger than the objects, and overlap. In such trees, gives each
  // node a second, oriented box around the points of its objects. Does nothing in other trees.
  using GetPoints = std::function<std::span<const ZEOMathPoint>(int place)>;
  void AddSlantBoxes(const GetPoints& getPoints);
  // Returns whether the boxes of the leaves have many times the area of the root, so that most positions lie in many of
  // them.
  bool DoLeavesOverlap() const;

  // Return a lower bound of the squared distance to everything below the node.
  double GetSquareBound(const Node& node, const ZEOMathPoint& point) const {
    const double square = node.box.SquareDistanceTo(point);
    return _slantBoxes.empty() ? square : std::max(square, GetSlantBox(node).GetSquareBound(point));
  }
  double GetSquareBound(const Node& node, const ZEOBoxTree& other, const Node& nodeOfOther) const {
    const double square = node.box.SquareDistanceTo(nodeOfOther.box);
    if (_slantBoxes.empty() && other._slantBoxes.empty()) return square;
    return std::max(square, GetSlantBox(node).GetSquareBound(other.GetSlantBox(nodeOfOther)));
  }

  unsigned char IsEmpty() const { return _nodes.empty(); }
  std::span<const Node> GetNodes() const { return _nodes; }
  // Returns the box of everything.
  ZEOMathBox GetBox() const { return IsEmpty() ? ZEOMathBox() : _nodes[0].box; }

  // Calls `visit(place)` for the leaves that are reached through boxes for which `enter(box)` is true.
  template <class Enter, class Visit>
  void ForEach(Enter&& enter, Visit&& visit) const {
    if (!IsEmpty() && ApplyTo(enter, _nodes[0])) ForEachBelow(_nodes[0], enter, visit);
  }

  // Calls `visit(place, placeInOther)` for the pairs of leaves that are reached through pairs of boxes for which
  // `meet(box, boxOfOther)` is true. In all descents, such functions may also take the nodes instead of their boxes.
  template <class Meet, class Visit>
  void ForEachPair(const ZEOBoxTree& other, Meet&& meet, Visit&& visit) const {
    if (!IsEmpty() && !other.IsEmpty()) PairsBetween(_nodes[0], other, other._nodes[0], meet, visit);
  }

  // Calls `visit` for the pairs inside this tree. Each pair comes once, in either order.
  template <class Meet, class Visit>
  void ForEachOwnPair(Meet&& meet, Visit&& visit) const {
    if (!IsEmpty()) PairsBelow(_nodes[0], meet, visit);
  }

  // Finds the smallest value of a measure. `bound(box)` must never exceed the measure of any object in the box;
  // `visit(place)` measures an object and lowers `best`. Nearest boxes come first. Boxes are skipped only if their
  // bound is above `best`, so all objects that equal the smallest value are visited.
  template <class Bound, class Visit>
  void FindSmallest(double& best, Bound&& bound, Visit&& visit) const {
    if (!IsEmpty() && ApplyTo(bound, _nodes[0]) <= best) SmallestBelow(_nodes[0], best, bound, visit);
  }

  // Finds one object with the smallest value: always continues with the nearest box of the whole tree. This costs more
  // per box, but pays off if thousands of boxes are almost equally near.
  template <class Bound, class Visit>
  void FindOneSmallest(double& best, Bound&& bound, Visit&& visit) const {
    std::priority_queue<std::pair<double, int>, std::vector<std::pair<double, int>>, std::greater<>> open;
    const auto add = [&](int number) {
      if (const double square = ApplyTo(bound, _nodes[number]); square < best) open.emplace(square, number);
    };
    if (!IsEmpty()) add(0);
    while (!open.empty() && open.top().first < best) {
      const Node& node = _nodes[open.top().second];
      open.pop();
      if (!node.child) {
        VisitLeaf(node, visit);
        continue;
      }
      add(node.child);
      add(node.child + 1);
    }
  }

 private:
  double GetAreaOfLeaves() const;
  ZEOSlantBox AddSlantBoxesBelow(const Node& node, const GetPoints& getPoints, double margin);
  // Returns the oriented box of the node, or its axis-aligned one in this form if there are no oriented boxes.
  ZEOSlantBox GetSlantBox(const Node& node) const;

  template <class Question, class... Nodes>
  static auto ApplyTo(Question& question, const Nodes&... nodes) {
    if constexpr (std::is_invocable_v<Question&, const Nodes&...>) {
      return question(nodes...);
    } else {
      return question(nodes.box...);
    }
  }

  template <class Visit>
  static void VisitLeaf(const Node& leaf, Visit& visit) {
    for (int place = leaf.first; place < leaf.first + leaf.count; ++place) visit(place);
  }
  template <class Visit>
  static void VisitLeaves(const Node& a, const Node& b, Visit& visit) {
    for (int i = a.first; i < a.first + a.count; ++i) {
      for (int j = b.first; j < b.first + b.count; ++j) visit(i, j);
    }
  }
  // Of two nodes, the one with more objects is opened first.
  static bool OpensFirst(const Node& a, const Node& b) { return a.child && (!b.child || a.count >= b.count); }

  template <class Enter, class Visit>
  void ForEachBelow(const Node& node, Enter& enter, Visit& visit) const {
    if (!node.child) return VisitLeaf(node, visit);
    for (int k = 0; k < 2; ++k) {
      const Node& child = _nodes[node.child + k];
      if (ApplyTo(enter, child)) ForEachBelow(child, enter, visit);
    }
  }

  template <class Meet, class Visit>
  void PairsBetween(const Node& a, const ZEOBoxTree& other, const Node& b, Meet& meet, Visit& visit) const {
    if (!ApplyTo(meet, a, b)) return;
    if (!a.child && !b.child) return VisitLeaves(a, b, visit);
    const bool openA = OpensFirst(a, b);
    for (int k = 0; k < 2; ++k) {
      if (openA) {
        PairsBetween(_nodes[a.child + k], other, b, meet, visit);
      } else {
        PairsBetween(a, other, other._nodes[b.child + k], meet, visit);
      }
    }
  }

  template <class Meet, class Visit>
  void PairsBelow(const Node& node, Meet& meet, Visit& visit) const {
    if (!node.child) {
      for (int i = node.first; i < node.first + node.count; ++i) {
        for (int j = node.first; j < i; ++j) visit(j, i);
      }
      return;
    }
    PairsBelow(_nodes[node.child], meet, visit);
    PairsBelow(_nodes[node.child + 1], meet, visit);
    PairsBetween(_nodes[node.child], *this, _nodes[node.child + 1], meet, visit);
  }

  template <class Bound, class Visit>
  void SmallestBelow(const Node& node, double& best, Bound& bound, Visit& visit) const {
    if (!node.child) return VisitLeaf(node, visit);
    const Node* near = &_nodes[node.child];
    const Node* far = near + 1;
    double nearBound = ApplyTo(bound, *near), farBound = ApplyTo(bound, *far);
    if (farBound < nearBound) {
      std::swap(near, far);
      std::swap(nearBound, farBound);
    }
    if (nearBound <= best) SmallestBelow(*near, best, bound, visit);
    if (farBound <= best) SmallestBelow(*far, best, bound, visit);
  }

  ZEOPolyRawVector<Node> _nodes;
  std::vector<ZEOSlantBox> _slantBoxes;  // by number of the node; empty if there are none
};
