#include "FanMaker.h"

#include <atomic>
#include <cmath>

#include "Band.h"

namespace Arrangement {

namespace {

constexpr int Many = 100;  // items at one vertex or bar

// Calls `visit(first, seconds)` for sorted pairs with the same first number.
template <class Visit>
void ForEachRun(std::span<const std::pair<int, int>> pairs, Visit&& visit) {
  for (std::size_t i = 0, next; i < pairs.size(); i = next) {
    std::vector<int> seconds;
    for (next = i; next < pairs.size() && pairs[next].first == pairs[i].first; ++next)
      seconds.push_back(pairs[next].second);
    visit(pairs[i].first, std::move(seconds));
  }
}

Real3 ToReal(const ZEOMathVector& way) { return {way.GetX(), way.GetY(), way.GetZ()}; }
double GetLength(const Real3& way) { return std::sqrt(Dot(way, way)); }
Real3 GetUnit(const Real3& way) {
  const double length = GetLength(way);
  return length > 0 ? (1 / length) * way : way;
}

// Of the origin.
double GetDistanceToBar(const Real3& from, const Real3& to) {
  const Real3 along = to - from;
  const double square = Dot(along, along);
  return GetLength(square > 0 ? from + std::clamp(-Dot(from, along) / square, 0.0, 1.0) * along : from);
}

// How much directions can differ to places that are so near to each other, and so far away.
double GetSpread(double distance, double gap) { return distance > gap ? 2 * gap / (2 * distance - gap) : 2; }

Box MakeBox(std::initializer_list<Real3> directions, double margin) {
  Box box;
  for (const Real3& direction : directions)
    for (int axis = 0; axis < 3; ++axis) box.Add(axis, direction[axis] - margin, direction[axis] + margin);
  return box;
}

}  // namespace

RawVector<BoxTree::Hubs> BoxTree::FanMaker::Run() {
  const auto isAny = [this] { return std::ranges::any_of(_count, [](int count) { return count > Many; }); };
  CountItems();
  if (!isAny()) return {};
  LeaveOutVerticesWithoutPairs();
  if (!isAny()) return {};
  const RawVector<Hubs> hubsOf = Tabulate(_items.size(), LongBlock, [this](int i) { return GetHubs(i); });
  auto members = Arrangement::Collect<std::pair<int, int>>(_items.size(), LongBlock, [&](int i, auto& list) {
    for (const int hub : hubsOf[i])
      if (hub >= 0) list.emplace_back(hub, i);
  });
  SortPairs(members);
  ForEachRun(members, [&](int hub, std::vector<int> items) { AddFan(hub, std::move(items), hubsOf); });
  return hubsOf;
}

void BoxTree::FanMaker::CountItems() {
  _vertex = Tabulate(_items.size(), LongBlock, _getVertices);
  int highest = -1;
  for (const auto& [a, b, c] : _vertex) highest = std::max({highest, a, b, c});
  _count = Repeat(highest + 1, 0);
  ForEach(_vertex.size(), LongBlock, [this](int i) {
    for (const int vertex : _vertex[i])
      if (vertex >= 0) std::atomic_ref(_count[vertex]).fetch_add(1, std::memory_order_relaxed);
  });
}

// Where all items are of one group.
void BoxTree::FanMaker::LeaveOutVerticesWithoutPairs() {
  constexpr int none = -2;
  std::vector<int> groupAt(_count.size(), none);
  for (std::size_t i = 0; i < _vertex.size(); ++i)
    for (const int vertex : _vertex[i])
      if (vertex >= 0 && _count[vertex] > Many) {
        int& group = groupAt[vertex];
        group = group == none || group == _items[i].group ? _items[i].group : Everyone;
      }
  for (std::size_t vertex = 0; vertex < _count.size(); ++vertex)
    if (groupAt[vertex] != Everyone) _count[vertex] = 0;
}

// Points have none: they end in their vertex.
BoxTree::Hubs BoxTree::FanMaker::GetHubs(int item) const {
  Hubs hubs{-1, -1, -1};
  int count = 0;
  for (const int vertex : GetSorted(_vertex[item]))
    if (_vertex[item][1] >= 0 && vertex >= 0 && _count[vertex] > Many) hubs[count++] = vertex;
  return hubs;
}

void BoxTree::FanMaker::AddFan(int hub, std::vector<int> items, std::span<const Hubs> hubsOf) {
  std::vector<std::pair<int, int>> others;  // hub and place in the list
  for (int k = 0; k < static_cast<int>(items.size()); ++k)
    for (const int other : hubsOf[items[k]])
      if (other >= 0 && other != hub) others.emplace_back(other, k);
  SortPairs(others);
  std::vector<Hubs> leftToOthers(items.size(), Hubs{-1, -1, -1});
  bool hasBooks = false;
  ForEachRun(others, [&](int other, const std::vector<int>& places) {
    const bool isBook = places.size() > Many;
    hasBooks |= isBook;
    if (!isBook && hub < other) return;
    std::vector<int> pages;
    for (const int k : places) {
      *std::ranges::find(leftToOthers[k], -1) = other;
      pages.push_back(items[k]);
    }
    if (isBook && hub < other) AddBook(hub, other, std::move(pages));
  });
  RawVector<Item> directions = Tabulate(items.size(), ShortBlock, [&](int k) {
    return Item{GetBoxFrom(hub, items[k]), _items[items[k]].group};
  });
  if (others.empty()) leftToOthers.clear();
  Fan& fan = _fans.emplace_back();
  fan.tree.BuildAlongCurve(directions, leftToOthers);
  // The pages of a book stand at all angles, so that their boxes meet those of other items behind them.
  if (hasBooks) fan.tree.AddSlantBoxes([&](int k) { return GetSlantBoxFrom(hub, items[k]); });
  fan.item = std::move(items);
}

void BoxTree::FanMaker::AddBook(int from, int to, std::vector<int> items) {
  Fan& fan = _fans.emplace_back();
  fan.tree.Build(items.size(), [&](int k) { return Item{GetBoxAround(from, to, items[k]), _items[items[k]].group}; });
  fan.item = std::move(items);
}

BoxTree::FanMaker::Arc BoxTree::FanMaker::GetArc(int hub, int item) const {
  const Checks::Corners corners = _getCorners(item);
  const int own = static_cast<int>(std::ranges::find(_vertex[item], hub) - _vertex[item].begin());
  const Real3 one = ToReal(corners.at[(own + 1) % corners.count] - corners.at[own]),
              two = ToReal(corners.at[(own + corners.count - 1) % corners.count] - corners.at[own]);
  constexpr double rounding = 1e-14;
  // What comes near another item, beside the hub, lies on the far bar.
  return {GetUnit(one), GetUnit(two), GetSpread(GetDistanceToBar(one, two), _gap) + 0.5 * _slack + rounding};
}

// An arc rises above its chord.
Box BoxTree::FanMaker::GetBoxFrom(int hub, int item) const {
  const auto& [one, two, margin] = GetArc(hub, item);
  return MakeBox({one, two}, 1 - 0.5 * GetLength(one + two) + margin);
}

// In whole steps, as slanting boxes want them.
ZEOSlantBox BoxTree::FanMaker::GetSlantBoxFrom(int hub, int item) const {
  constexpr double scale = 0x1p39;
  const auto& [one, two, margin] = GetArc(hub, item);
  const auto toPoint = [](const Real3& way) { return ZEOMathPoint(scale * way[0], scale * way[1], scale * way[2]); };
  return ZEOSlantBox::Around(std::array{toPoint(one), toPoint(two), toPoint(GetUnit(one + two))}, scale * margin);
}

// The direction square to the common bar; all of them for a bar that lies on it. Where other bars pass each other, from
// its one end and from its other end, one of them has gone half its length at least.
Box BoxTree::FanMaker::GetBoxAround(int from, int to, int item) const {
  const Checks::Corners corners = _getCorners(item);
  const auto isApex = [&](int vertex) { return vertex != from && vertex != to; };
  const int own = static_cast<int>(std::ranges::find_if(_vertex[item], isApex) - _vertex[item].begin());
  // Seen from the same end by all.
  const int start = _vertex[item][(own + 1) % 3] == from ? (own + 1) % 3 : (own + 2) % 3;
  const Real3 along = ToReal(corners.at[3 - own - start] - corners.at[start]),
              way = ToReal(corners.at[own] - corners.at[start]);
  const double length = GetLength(along), farthest = std::max(GetLength(way), GetLength(way - along));
  const Real3 up = way - (Dot(way, along) / (length * length)) * along;
  const double height = GetLength(up), rounding = 1e-14 * farthest / height;
  if (!(rounding < 1)) return MakeBox({{0, 0, 0}}, 2);
  return MakeBox({GetUnit(up)}, GetSpread(0.5 * height * (length - _gap) / farthest, _gap) + 0.5 * _slack + rounding);
}

}  // namespace Arrangement
