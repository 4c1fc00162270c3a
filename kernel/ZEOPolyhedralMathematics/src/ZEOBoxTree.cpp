#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"

#include <tbb/parallel_invoke.h>

#include <algorithm>
#include <array>
#include <cmath>

#include "ZEOPolyhedralMathematics/ZEOPolyParallel.h"

namespace {

// The data that the builder moves for each box. Single precision is enough to choose where to split; the boxes of the
// nodes are computed from the exact ones.
struct Item {
  float low[3], high[3];
  float centre;  // along the axis of the current division
  int box;
};

struct Bounds {
  std::array<float, 3> low = {HUGE_VALF, HUGE_VALF, HUGE_VALF}, high = {-HUGE_VALF, -HUGE_VALF, -HUGE_VALF};

  void Add(const float* otherLow, const float* otherHigh) {
    for (int i = 0; i < 3; ++i) {
      low[i] = std::min(low[i], otherLow[i]);
      high[i] = std::max(high[i], otherHigh[i]);
    }
  }
  float HalfArea() const {
    const float x = high[0] - low[0], y = high[1] - low[1], z = high[2] - low[2];
    return x * y + y * z + z * x;
  }
};

// Splits top-down by the surface area heuristic: where the area of both boxes times the number of their objects is
// smallest. All splits are at multiples of the leaf size. So the leaves are full, and the number of nodes is known in
// advance. The children of a node that is split at place m are nodes 2 m / LeafSize - 1 and the next one, so branches
// can be built in parallel.
class Builder {
 public:
  Builder(std::span<const ZEOMathBox> boxes, ZEOPolyRawVector<ZEOBoxTree::Node>& nodes)
      : _boxes(boxes), _nodes(nodes) {}

  std::vector<int> Run() {
    const int count = static_cast<int>(_boxes.size());
    _items = Parallel::Tabulate(count, 4 * Parallel::ShortBlock, [this](int i) { return MakeItem(i); });
    _nodes.resize(2 * ((count + LeafSize - 1) / LeafSize) - 1);
    Divide(0, 0, count, 0);

    std::vector<int> order(count);
    std::transform(_items.begin(), _items.end(), order.begin(), [](const Item& item) { return item.box; });
    return order;
  }

 private:
  static constexpr int LeafSize = ZEOBoxTree::LeafSize;
  static constexpr int NbBins = 16;
  static constexpr int MaxChosenDepth = 32;  // deeper nodes are halved, so that no input gives a deep tree
  static constexpr int ParallelSize = 4096;

  Item MakeItem(int box) const {
    Item item{};
    item.box = box;
    if (_boxes[box].IsEmpty()) return item;
    for (int i = 0; i < 3; ++i) {
      item.low[i] = ToFloat(_boxes[box].GetLow().GetCoord(i));
      item.high[i] = ToFloat(_boxes[box].GetHigh().GetCoord(i));
    }
    return item;
  }
  // Rounds a coordinate. Infinite ones are clamped, as they have no centre.
  static float ToFloat(double value) { return static_cast<float>(std::clamp(value, -1e18, 1e18)); }

  void Divide(int node, int first, int end, int depth) {
    ZEOBoxTree::Node& result = _nodes[node];
    result = {{}, 0, first, end - first};
    if (result.count <= LeafSize) {
      for (int i = first; i < end; ++i) result.box.Add(_boxes[_items[i].box]);
      return;
    }
    const int middle = Partition(first, end, depth);
    const int child = result.child = 2 * (middle / LeafSize) - 1;
    const auto left = [&] { Divide(child, first, middle, depth + 1); };
    const auto right = [&] { Divide(child + 1, middle, end, depth + 1); };
    if (result.count > ParallelSize) {
      tbb::parallel_invoke(left, right);
    } else {
      left();
      right();
    }
    result.box = _nodes[child].box;
    result.box.Add(_nodes[child + 1].box);
  }

  // Moves the items of the left child to the front and returns where the right child begins.
  int Partition(int first, int end, int depth) {
    Bounds centres;
    for (int i = first; i < end; ++i) {
      const Item& item = _items[i];
      const float centre[3] = {item.low[0] + item.high[0], item.low[1] + item.high[1], item.low[2] + item.high[2]};
      centres.Add(centre, centre);
    }
    int axis = 0;
    for (int i = 1; i < 3; ++i) {
      if (centres.high[i] - centres.low[i] > centres.high[axis] - centres.low[axis]) axis = i;
    }
    for (int i = first; i < end; ++i) _items[i].centre = _items[i].low[axis] + _items[i].high[axis];

    const int half = (end - first) / 2;
    const int left = depth < MaxChosenDepth ? ChooseLeft(first, end, centres.low[axis], centres.high[axis]) : half;
    const int lastMiddle = first + (end - first - 1) / LeafSize * LeafSize;
    const int middle = std::clamp(first + (left + LeafSize / 2) / LeafSize * LeafSize, first + LeafSize, lastMiddle);
    std::nth_element(_items.begin() + first, _items.begin() + middle, _items.begin() + end,
                     [](const Item& a, const Item& b) { return a.centre < b.centre; });
    return middle;
  }

  // Returns the number of items to the left of the best of 15 planes between the lowest and the highest centre.
  int ChooseLeft(int first, int end, float low, float high) const {
    const int half = (end - first) / 2;
    if (!(high - low > 1e-30f)) return half;  // all centres coincide
    std::array<Bounds, NbBins> bins;
    std::array<int, NbBins> counts{};
    const float scale = NbBins * (1 - 1e-6f) / (high - low);
    for (int i = first; i < end; ++i) {
      const int bin = std::min(static_cast<int>((_items[i].centre - low) * scale), NbBins - 1);
      bins[bin].Add(_items[i].low, _items[i].high);
      ++counts[bin];
    }
    std::array<float, NbBins> rightCost;
    Bounds bounds;
    for (int bin = NbBins - 1, count = 0; bin > 0; --bin) {
      bounds.Add(bins[bin].low.data(), bins[bin].high.data());
      count += counts[bin];
      rightCost[bin] = count ? bounds.HalfArea() * count : 0.0f;
    }
    bounds = Bounds();
    float best = HUGE_VALF;
    int left = half;
    for (int bin = 0, count = 0; bin < NbBins - 1; ++bin) {
      bounds.Add(bins[bin].low.data(), bins[bin].high.data());
      count += counts[bin];
      const float cost = bounds.HalfArea() * count + rightCost[bin + 1];
      if (cost < best) {
        best = cost;
        left = count;
      }
    }
    return left;
  }

  const std::span<const ZEOMathBox> _boxes;
  ZEOPolyRawVector<ZEOBoxTree::Node>& _nodes;
  ZEOPolyRawVector<Item> _items;
};

double GetHalfArea(double x, double y, double z) { return x * y + y * z + z * x; }

double GetHalfArea(const ZEOMathBox& box) { return GetHalfArea(box.GetSize(0), box.GetSize(1), box.GetSize(2)); }

}  // namespace

std::vector<int> ZEOBoxTree::Build(std::span<const ZEOMathBox> boxes) {
  _nodes.clear();
  _slantBoxes.clear();
  if (boxes.empty()) return {};
  return Builder(boxes, _nodes).Run();
}

bool ZEOBoxTree::DoLeavesOverlap() const {
  constexpr double ManyTimes = 16;
  return !IsEmpty() && GetAreaOfLeaves() > ManyTimes * GetHalfArea(GetBox());
}

double ZEOBoxTree::GetAreaOfLeaves() const {
  double area = 0;
  for (const Node& node : _nodes) area += node.child ? 0 : GetHalfArea(node.box);
  return area;
}

void ZEOBoxTree::AddSlantBoxes(const GetPoints& getPoints) {
  constexpr double MuchLess = 0.25;
  if (!DoLeavesOverlap()) return;

  const double margin = 1e-14 * std::max(GetBox().GetLow().GetMagnitude(), GetBox().GetHigh().GetMagnitude());
  _slantBoxes.resize(_nodes.size());
  AddSlantBoxesBelow(_nodes[0], getPoints, margin);
  double slantArea = 0;
  for (std::size_t i = 0; i < _nodes.size(); ++i)
    if (const double* half = _slantBoxes[i].half; !_nodes[i].child)
      slantArea += 4 * GetHalfArea(half[0], half[1], half[2]);
  if (slantArea > MuchLess * GetAreaOfLeaves()) _slantBoxes.clear();
}

// Returns the box of the node.
ZEOSlantBox ZEOBoxTree::AddSlantBoxesBelow(const Node& node, const GetPoints& getPoints, double margin) {
  std::vector<ZEOSlantBox> below;
  if (node.child)
    for (int child : {node.child, node.child + 1})
      below.push_back(AddSlantBoxesBelow(_nodes[child], getPoints, margin));
  else
    for (int place = node.first; place < node.first + node.count; ++place)
      below.push_back(ZEOSlantBox::Around(getPoints(place), margin));
  return _slantBoxes[&node - _nodes.data()] = ZEOSlantBox::Around(below);
}

ZEOSlantBox ZEOBoxTree::GetSlantBox(const Node& node) const {
  if (!_slantBoxes.empty()) return _slantBoxes[&node - _nodes.data()];
  return {0.5 * (node.box.GetLow() + node.box.GetHigh()),
          {ZEOMathI, ZEOMathJ, ZEOMathK},
          {0.5 * node.box.GetSize(0), 0.5 * node.box.GetSize(1), 0.5 * node.box.GetSize(2)}};
}
