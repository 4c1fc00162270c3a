#include "BoxTree.h"

#include <algorithm>
#include <ranges>

#include "HubTreeMaker.h"

namespace Arrangement {

namespace {

// Spreads 21 bits, with two free bits behind each of them, for the Z-order curve.
std::uint64_t Spread(std::uint64_t bits) {
  bits = (bits | bits << 32) & 0x1f00000000ffff;
  bits = (bits | bits << 16) & 0x1f0000ff0000ff;
  bits = (bits | bits << 8) & 0x100f00f00f00f00f;
  bits = (bits | bits << 4) & 0x10c30c30c30c30c3;
  return (bits | bits << 2) & 0x1249249249249249;
}

struct Place {
  std::uint64_t code;
  int item;
  friend auto operator<=>(const Place&, const Place&) = default;
};

// Returns the items with their positions on the curve, sorted by these.
RawVector<Place> SortAlongCurve(std::span<const BoxTree::Item> items) {
  std::vector<Box> ofBlock(CountBlocks(items.size(), LongBlock));
  ForBlocks(items.size(), LongBlock, [&](int block, int begin, int end) {
    Box box;
    for (int i = begin; i < end; ++i) box.Add(items[i].box);
    ofBlock[block] = box;
  });
  Box all;
  for (const Box& box : ofBlock) all.Add(box);
  double scale = 0;
  for (int axis = 0; axis < 3; ++axis) scale = std::max(scale, double(all.high[axis]) - all.low[axis]);
  scale = scale > 0 ? 0x1p20 / scale : 0;
  RawVector<Place> places = Tabulate(items.size(), LongBlock, [&](int i) {
    const auto spread = [&, &box = items[i].box](int axis) {
      const double middle = 0.5 * (double(box.low[axis]) + box.high[axis]) - all.low[axis];
      return Spread(static_cast<std::int64_t>(middle * scale)) << axis;
    };
    return Place{spread(0) | spread(1) | spread(2), i};
  });
  SortByKey(places, [](const Place& place) { return place.code; });
  return places;
}

struct Needle {
  ZEOMathPoint end[2];
  int item;
  bool isSlim;

  double GetCoord(int k) const { return end[k / 3].GetCoord(k % 3); }
};

// Visits some of many items, spread over all.
template <class Visit>
void ForSamples(std::size_t count, Visit&& visit) {
  constexpr std::size_t NbSamples = 300;
  for (std::size_t k = 0; k < NbSamples; ++k) visit(static_cast<int>(k * count / NbSamples));
}

// Returns the width that each item would have if all lay side by side in a square as wide as their common box.
double GetRoom(std::span<const BoxTree::Item> items) {
  Box all;
  ForSamples(items.size(), [&](int i) { all.Add(items[i].box); });
  double size = 0;
  for (int axis = 0; axis < 3; ++axis) size = std::max(size, double(all.high[axis]) - all.low[axis]);
  return size / std::sqrt(items.size());
}

ZEOSlantBox GetSlantBox(const Checks::Corners& corners, double margin) {
  return ZEOSlantBox::Around(std::span(corners.at, corners.count), margin);
}

// Returns whether the axis-aligned box around a bar or triangle is many times as wide as the item itself. Bars of
// smooth wires are too short to count.
bool IsTiltedNeedle(const ZEOSlantBox& box, double room) {
  const double x = std::fabs(box.axis[0].GetX()), y = std::fabs(box.axis[0].GetY()), z = std::fabs(box.axis[0].GetZ());
  const double width = 2 * box.half[0] * std::clamp(z, std::min(x, y), std::max(x, y));
  return box.half[1] > 0 ? width > 64 * box.half[1] : width > room;
}

// Halves the needles again and again by the coordinate of their ends in which they differ most. The halves end where
// nodes of the tree will end.
void SortIntoBundles(std::span<Needle> needles) {
  if (needles.size() <= 4) return;
  int widest = 0;
  double width = -1;
  for (int k = 0; k < 6; ++k) {
    const auto [low, high] =
        std::ranges::minmax(needles | std::views::transform([k](const Needle& needle) { return needle.GetCoord(k); }));
    if (high - low <= width) continue;
    width = high - low;
    widest = k;
  }
  const std::size_t half = std::bit_floor(needles.size() - 1);
  std::ranges::nth_element(needles, needles.begin() + half, {},
                           [&](const Needle& needle) { return needle.GetCoord(widest); });
  const std::span<Needle> part[2] = {needles.first(half), needles.subspan(half)};
  ForEach(2, needles.size() > LongBlock / 4 ? 1 : 2, [&](int k) { SortIntoBundles(part[k]); });
}

// Sorts the needles into bundles. All other items follow, in the order of the curve.
void SortOnlyNeedles(RawVector<Needle>& all, std::span<const BoxTree::Item> items) {
  const RawVector<Place> places = SortAlongCurve(items);
  RawVector<Needle> others = Tabulate(places.size(), LongBlock, [&](int i) { return all[places[i].item]; });
  RemoveIf(others, [&](int i) { return others[i].isSlim; });
  RemoveIf(all, [&](int i) { return !all[i].isSlim; });
  SortIntoBundles(all);
  all.insert(all.end(), others.begin(), others.end());
}

// Moves all items with the same first hub to the place of the first of them, and sorts them by their other hubs there.
// So the nodes above them have hubs in common.
template <class T, class List>
void KeepFansTogether(RawVector<T>& sorted, const List& hubsOf) {
  if (hubsOf.empty()) return;
  int nbHubs = 0;
  for (const auto& hubs : hubsOf) nbHubs = std::max(nbHubs, hubs[0] + 1);
  std::vector<int> placeOf(nbHubs, -1);
  std::vector<std::array<int, 5>> order;
  for (int i = 0; i < static_cast<int>(sorted.size()); ++i) {
    const auto [first, second, third, fourth] = hubsOf[sorted[i].item];
    if (first >= 0 && placeOf[first] < 0) placeOf[first] = i;
    order.push_back({first < 0 ? i : placeOf[first], second, third, fourth, i});
  }
  std::ranges::sort(order);
  sorted = Tabulate(sorted.size(), LongBlock, [&](int i) { return sorted[order[i].back()]; });
}

}  // namespace

void BoxTree::Quad::Set(int k, const Item& node) {
  for (int axis = 0; axis < 3; ++axis) {
    low[axis][k] = node.box.low[axis];
    high[axis][k] = node.box.high[axis];
  }
  group[k] = node.group;
}

BoxTree::Item BoxTree::Quad::GetAll() const {
  Item all = Get(0);
  for (int k = 1; k < 4; ++k) {
    all.box.Add(Get(k).box);
    if (group[k] != all.group) all.group = Everyone;
  }
  return all;
}

void BoxTree::Build(std::span<const Item> items) {
  _hubTrees.clear();
  BuildAlongCurve(items, {});
}

void BoxTree::BuildAlongCurve(std::span<const Item> items, std::span<const Hubs> hubs) {
  RawVector<Place> places = SortAlongCurve(items);
  KeepFansTogether(places, hubs);
  _item = Tabulate(places.size(), LongBlock, [&](int i) { return places[i].item; });
  _slant.clear();
  MakeLevels(items, hubs);
}

void BoxTree::Build(std::span<const Item> items, const GetCorners& getCorners, double gap,
                    const GetVertices& getVertices, double slack) {
  _hubTrees.clear();
  RawVector<Hubs> hubs;
  if (getVertices) hubs = HubTreeMaker(items, getCorners, gap, getVertices, slack, _hubTrees).Run();
  constexpr int few = 500, fewPercent = 1, manyPercent = 20;
  if (items.size() < few) return BuildAlongCurve(items, hubs);
  const double room = GetRoom(items);
  int nbNeedles = 0, nbSamples = 0;
  ForSamples(items.size(), [&](int i) {
    nbNeedles += IsTiltedNeedle(GetSlantBox(getCorners(i), 0), room);
    ++nbSamples;
  });
  const int share = 100 * nbNeedles / nbSamples;
  if (share < fewPercent) return BuildAlongCurve(items, hubs);
  RawVector<Needle> needles = Tabulate(items.size(), 4 * ShortBlock, [&](int i) {
    const ZEOSlantBox box = GetSlantBox(getCorners(i), 0);
    const bool isReversed = box.axis[0] * ZEOMathVector(0.83, 0.47, 0.29) < 0;  // so that neighbours point the same way
    const ZEOMathVector toEnd = (isReversed ? -box.half[0] : box.half[0]) * box.axis[0];
    return Needle{{box.middle - toEnd, box.middle + toEnd}, i, IsTiltedNeedle(box, room)};
  });
  share > manyPercent ? SortIntoBundles(needles) : SortOnlyNeedles(needles, items);
  KeepFansTogether(needles, hubs);
  _item = Tabulate(needles.size(), LongBlock, [&](int i) { return needles[i].item; });
  MakeLevels(items, hubs);
  AddSlantBoxes([&](int i) { return GetSlantBox(getCorners(i), 0.5 * gap); });
}

void BoxTree::AddSlantBoxes(const std::function<ZEOSlantBox(int)>& getSlantBox) {
  _slant.clear();
  _slant.push_back(Tabulate(_item.size(), 4 * ShortBlock, [&](int i) { return getSlantBox(_item[i]); }));
  while (_slant.size() < _level.size()) {
    const std::span<const ZEOSlantBox> below = _slant.back();
    _slant.push_back(Tabulate(CountBlocks(below.size(), 4), ShortBlock, [&](std::size_t i) {
      return ZEOSlantBox::Around(below.subspan(4 * i, std::min<std::size_t>(4, below.size() - 4 * i)));
    }));
  }
}

void BoxTree::MakeLevels(std::span<const Item> items, std::span<const Hubs> hubs) {
  const auto makeLevel = [](std::size_t count, const auto& getNode) {
    return Tabulate(CountBlocks(count, 4), 4 * ShortBlock, [&](std::size_t i) {
      Quad quad{};
      for (int k = 0; k < 4; ++k) quad.Set(k, 4 * i + k < count ? getNode(4 * i + k) : Item{{}, quad.group[0]});
      return quad;
    });
  };
  _level.clear();
  _level.push_back(makeLevel(_item.size(), [&](std::size_t i) { return items[_item[i]]; }));
  while (_level.back().size() > 1)
    _level.push_back(makeLevel(_level.back().size(), [&](std::size_t i) { return _level.back()[i].GetAll(); }));

  _hubs.clear();
  if (hubs.empty()) return;
  _hubs.push_back(Tabulate(_item.size(), LongBlock, [&](int i) { return hubs[_item[i]]; }));
  while (_hubs.size() < _level.size()) {
    const std::span<const Hubs> below = _hubs.back();
    _hubs.push_back(Tabulate(CountBlocks(below.size(), 4), LongBlock, [&](std::size_t i) {
      Hubs common = below[4 * i];
      for (std::size_t k = 4 * i + 1; k < std::min(4 * i + 4, below.size()); ++k) common = GetCommon(common, below[k]);
      return common;
    }));
  }
}

// Returns enough pairs of nodes to keep all threads busy, the same ones for any number of threads.
std::vector<BoxTree::NodePair> BoxTree::GetStartPairs() const {
  std::vector<NodePair> pairs;
  if (_item.size() < 2) return pairs;
  pairs.push_back({static_cast<int>(_level.size()) - 1, 0, 0});
  while (pairs.size() < std::min<std::size_t>(2000, _item.size() / 32) && !pairs.empty() && pairs[0].level > 0) {
    std::vector<NodePair> next;
    for (const NodePair& pair : pairs) Split(pair, [&](int i, int j) { next.push_back({pair.level - 1, i, j}); });
    pairs = std::move(next);
  }
  return pairs;
}

}  // namespace Arrangement
