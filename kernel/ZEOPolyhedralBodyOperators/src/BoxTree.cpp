/*
 * Builds the tree from the bottom up and prepares the search for pairs. Items are sorted along a
 * curve through the middles of their boxes, so that neighbours in the list are mostly near each
 * other in space. Then every four nodes get a common one above them, until a single node is left.
 */
#include "BoxTree.h"

#include <tbb/parallel_sort.h>

#include <algorithm>

namespace Arrangement {

namespace {

// Spreads 21 bits so that two free ones follow each.
std::uint64_t Spread(std::uint64_t bits) {
  bits = (bits | bits << 32) & 0x1f00000000ffff;
  bits = (bits | bits << 16) & 0x1f0000ff0000ff;
  bits = (bits | bits << 8) & 0x100f00f00f00f00f;
  bits = (bits | bits << 4) & 0x10c30c30c30c30c3;
  // The bits 11 become 1001, which leaves room for the other two axes.
  return (bits | bits << 2) & 0x1249249249249249;
}

using Places = std::vector<std::pair<std::uint64_t, int>>;

// The items with their places on the curve, in its order.
Places SortAlongCurve(const std::vector<Box>& boxes) {
  Box all;
  for (const Box& box : boxes) all.Add(box);
  double scale = 0;
  for (int axis = 0; axis < 3; ++axis) scale = std::max(scale, double(all.high[axis]) - all.low[axis]);
  // The longest side becomes 2^20, which just fits into 21 bits. If all boxes lie in one point, or
  // there are none, the scale is 0 instead of a division by zero.
  scale = scale > 0 ? 0x1p20 / scale : 0;
  Places places(boxes.size());
  tbb::parallel_for(std::size_t(0), boxes.size(), [&](std::size_t i) {
    std::uint64_t code = 0;
    for (int axis = 0; axis < 3; ++axis) {
      const double middle = 0.5 * (double(boxes[i].low[axis]) + boxes[i].high[axis]) - all.low[axis];
      code |= Spread(static_cast<std::uint64_t>(middle * scale)) << axis;
    }
    places[i] = {code, static_cast<int>(i)};
  });
  // Equal codes are ordered by item number, so the result doesn't depend on the threads.
  tbb::parallel_sort(places.begin(), places.end());
  return places;
}

}  // namespace

void BoxTree::Build(const std::vector<Box>& boxes, const std::vector<int>& groups) {
  const Places places = SortAlongCurve(boxes);
  _item.resize(places.size());
  _level.assign(1, std::vector<Node>(places.size()));
  tbb::parallel_for(std::size_t(0), places.size(), [&](std::size_t i) {
    _item[i] = places[i].second;
    _level[0][i] = {boxes[_item[i]], groups.empty() ? Everyone : groups[_item[i]]};
  });
  // 10 items give levels of 10, 3 and 1 nodes.
  while (_level.back().size() > 1) {
    const std::vector<Node>& below = _level.back();
    std::vector<Node> nodes((below.size() + 3) / 4);
    tbb::parallel_for(std::size_t(0), nodes.size(), [&](std::size_t i) {
      nodes[i] = below[4 * i];
      for (std::size_t k = 4 * i + 1; k < std::min(4 * i + 4, below.size()); ++k) {
        nodes[i].box.Add(below[k].box);
        // A mixed node must not keep one group, or pairs below it would be skipped.
        if (below[k].group != nodes[i].group) nodes[i].group = Everyone;
      }
    });
    // Comes last, because it may move the level to which `below` refers.
    _level.push_back(std::move(nodes));
  }
}

// Enough pairs of nodes to keep all threads busy, the same whatever their number.
std::vector<BoxTree::NodePair> BoxTree::GetStartPairs() const {
  std::vector<NodePair> pairs;
  // A single item would otherwise be paired with itself.
  if (_item.size() < 2) return pairs;
  pairs.push_back({static_cast<int>(_level.size()) - 1, 0, 0});
  // All pairs in the list are of the same level, so the first one stands for all.
  while (pairs.size() < 1000 && !pairs.empty() && pairs[0].level > 1) {
    std::vector<NodePair> next;
    for (const NodePair& pair : pairs) Split(pair, [&](const NodePair& below) { next.push_back(below); });
    pairs = std::move(next);
  }
  return pairs;
}

}  // namespace Arrangement
