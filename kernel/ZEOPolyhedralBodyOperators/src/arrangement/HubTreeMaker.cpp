#include "HubTreeMaker.h"

#include <atomic>
#include <cmath>

#include "Band.h"
#include "Directions.h"
#include "Spines.h"

namespace Arrangement {

namespace {

// Number of items above which a vertex is a hub, and a bar between hubs gets a tree of its own.
constexpr int Many = 100;

// Calls `visit(first, seconds)` for each run of pairs with the same first number. The pairs have to be sorted.
template <class Visit>
void ForEachRun(std::span<const std::pair<int, int>> pairs, Visit&& visit) {
  for (std::size_t i = 0, next; i < pairs.size(); i = next) {
    std::vector<int> seconds;
    for (next = i; next < pairs.size() && pairs[next].first == pairs[i].first; ++next)
      seconds.push_back(pairs[next].second);
    visit(pairs[i].first, std::move(seconds));
  }
}

Box MakeBox(std::initializer_list<Real3> directions, double margin) {
  Box box;
  for (const Real3& direction : directions)
    for (int axis = 0; axis < 3; ++axis) box.Add(axis, direction[axis] - margin, direction[axis] + margin);
  return box;
}

}  // namespace

RawVector<BoxTree::Hubs> BoxTree::HubTreeMaker::Run() {
  const auto isAny = [this] { return std::ranges::any_of(_count, [](int count) { return count > Many; }); };
  CountItems();
  if (!isAny()) return {};
  LeaveOutVerticesWithoutPairs();
  if (!isAny()) return {};
  RawVector<Hubs> hubsOf = Tabulate(_items.size(), LongBlock, [this](int i) { return GetHubs(i); });
  const std::vector<Spine> spines = Spine::Find(FindBooks(hubsOf));
  AddSpines(spines, hubsOf);
  auto members = Arrangement::Collect<std::pair<int, int>>(_items.size(), LongBlock, [&](int i, auto& list) {
    for (const int hub : hubsOf[i])
      if (hub >= 0) list.emplace_back(hub, i);
  });
  SortPairs(members);
  ForEachRun(members, [&](int hub, std::vector<int> items) {
    IsVertex(hub) ? AddHubTree(hub, std::move(items), hubsOf)
                  : AddShelf(spines[hub - _count.size()], std::move(items), hubsOf);
  });
  return hubsOf;
}

void BoxTree::HubTreeMaker::CountItems() {
  _vertex = Tabulate(_items.size(), LongBlock, _getVertices);
  int highest = -1;
  for (const auto& [a, b, c] : _vertex) highest = std::max({highest, a, b, c});
  _count = Repeat(highest + 1, 0);
  ForEach(_vertex.size(), LongBlock, [this](int i) {
    for (const int vertex : _vertex[i])
      if (vertex >= 0) std::atomic_ref(_count[vertex]).fetch_add(1, std::memory_order_relaxed);
  });
}

// Items of one group are no pairs, so a vertex where all items are of one group needs no tree.
void BoxTree::HubTreeMaker::LeaveOutVerticesWithoutPairs() {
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

// Returns the vertices of an item that are hubs. Points have none: nothing leaves their vertex.
BoxTree::Hubs BoxTree::HubTreeMaker::GetHubs(int item) const {
  Hubs hubs = NoHubs;
  int count = 0;
  for (const int vertex : GetSorted(_vertex[item]))
    if (_vertex[item][1] >= 0 && vertex >= 0 && _count[vertex] > Many) hubs[count++] = vertex;
  return hubs;
}

// Returns the bars between hubs that many items share.
std::vector<BookBar> BoxTree::HubTreeMaker::FindBooks(std::span<const Hubs> hubsOf) const {
  struct Page {
    Bar bar;
    int item;
  };
  auto pages = Arrangement::Collect<Page>(hubsOf.size(), LongBlock, [&](int i, std::vector<Page>& list) {
    for (int k = 0; k < 3; ++k)
      for (int other = k + 1; other < 3 && hubsOf[i][other] >= 0; ++other)
        list.push_back({Bar(hubsOf[i][k], hubsOf[i][other]), i});
  });
  SortByKey(pages, [](const Page& page) { return page.bar.GetKey(); });
  const RawVector<int> run = FindRuns(pages, [](const Page& one, const Page& two) { return one.bar == two.bar; });
  std::vector<BookBar> books;
  for (std::size_t i = 1; i < run.size(); ++i) {
    if (run[i] - run[i - 1] <= Many) continue;
    const auto& [bar, item] = pages[run[i - 1]];
    const auto getPlace = [&, item = item](int vertex) {
      return ToReal(_getCorners(item).at[std::ranges::find(_vertex[item], vertex) - _vertex[item].begin()] -
                    ZEOMathPoint());
    };
    books.push_back({{bar.a, bar.b}, {getPlace(bar.a), getPlace(bar.b)}});
  }
  return books;
}

// Makes a spine the first hub of all items that have a vertex on it. An item counts for one spine only, the one that
// has most of its vertices.
void BoxTree::HubTreeMaker::AddSpines(std::span<const Spine> spines, RawVector<Hubs>& hubsOf) const {
  if (spines.empty()) return;
  std::vector<std::pair<int, int>> spineAt;  // by vertex
  for (int i = 0; i < std::ssize(spines); ++i)
    for (const int vertex : spines[i].GetVertices()) spineAt.emplace_back(vertex, i);
  std::ranges::sort(spineAt);
  ForEach(hubsOf.size(), LongBlock, [&](int i) {
    int best = -1, most = 0;
    for (const int hub : hubsOf[i])
      for (const auto& [vertex, spine] :
           std::ranges::equal_range(spineAt, hub, {}, [](const auto& entry) { return entry.first; }))
        if (const int nbCommon = spines[spine].CountVertices(_vertex[i]); nbCommon > most) {
          best = spine;
          most = nbCommon;
        }
    if (best >= 0) hubsOf[i] = {static_cast<int>(_count.size()) + best, hubsOf[i][0], hubsOf[i][1], hubsOf[i][2]};
  });
}

void BoxTree::HubTreeMaker::AddShelf(const Spine& spine, std::vector<int> items, std::span<const Hubs> hubsOf) {
  const auto getHubsOfVertices = [&](int k) {
    const auto [shelf, a, b, c] = hubsOf[items[k]];
    return Hubs{a, b, c, -1};
  };
  const RawVector<Item> boxes = Tabulate(items.size(), ShortBlock, [&](int k) {
    return Item{spine.GetBox(_vertex[items[k]], _getCorners(items[k]), _gap), _items[items[k]].group};
  });
  HubTree& hubTree = _hubTrees.emplace_back();
  hubTree.tree.BuildAlongCurve(boxes, Tabulate(items.size(), LongBlock, getHubsOfVertices));
  hubTree.item = std::move(items);
}

void BoxTree::HubTreeMaker::AddHubTree(int hub, std::vector<int> items, std::span<const Hubs> hubsOf) {
  std::vector<std::pair<int, int>> others;  // hub and position in `items`
  for (int k = 0; k < static_cast<int>(items.size()); ++k)
    for (const int other : hubsOf[items[k]])
      if (other >= 0 && other != hub && IsVertex(other)) others.emplace_back(other, k);
  SortPairs(others);
  std::vector<Hubs> leftToOthers(items.size(), NoHubs);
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
  HubTree& hubTree = _hubTrees.emplace_back();
  hubTree.tree.BuildAlongCurve(directions, leftToOthers);
  // The pages of a book stand at all angles, so their boxes also overlap those of other items behind them. Oriented
  // boxes separate them.
  if (hasBooks) hubTree.tree.AddSlantBoxes([&](int k) { return GetSlantBoxFrom(hub, items[k]); });
  hubTree.item = std::move(items);
}

void BoxTree::HubTreeMaker::AddBook(int from, int to, std::vector<int> items) {
  HubTree& hubTree = _hubTrees.emplace_back();
  hubTree.tree.Build(items.size(), [&](int k) {
    return Item{GetBoxAround(from, to, items[k]), _items[items[k]].group};
  });
  hubTree.item = std::move(items);
}

BoxTree::HubTreeMaker::Arc BoxTree::HubTreeMaker::GetArc(int hub, int item) const {
  const Checks::Corners corners = _getCorners(item);
  const int corner = static_cast<int>(std::ranges::find(_vertex[item], hub) - _vertex[item].begin());
  const Real3 one = ToReal(corners.at[(corner + 1) % corners.count] - corners.at[corner]),
              two = ToReal(corners.at[(corner + corners.count - 1) % corners.count] - corners.at[corner]);
  constexpr double rounding = 1e-14;
  // Apart from the hub, two items come near each other only along the bar of one of them that lies opposite the hub.
  return {GetUnit(one), GetUnit(two), GetSpread(GetDistanceToBar(one, two), _gap) + 0.5 * _slack + rounding};
}

// Returns a box around the directions in which an item leaves the hub. It has a wider margin, since an arc rises above
// its chord.
Box BoxTree::HubTreeMaker::GetBoxFrom(int hub, int item) const {
  const auto& [one, two, margin] = GetArc(hub, item);
  return MakeBox({one, two}, GetRise(one, two) + margin);
}

// Scales the directions up to the size of grid coordinates, for which the trees' allowance for rounding is made.
ZEOSlantBox BoxTree::HubTreeMaker::GetSlantBoxFrom(int hub, int item) const {
  constexpr double scale = 0x1p39;
  const auto& [one, two, margin] = GetArc(hub, item);
  const auto toPoint = [](const Real3& direction) {
    return ZEOMathPoint(scale * direction[0], scale * direction[1], scale * direction[2]);
  };
  return ZEOSlantBox::Around(std::array{toPoint(one), toPoint(two), toPoint(GetUnit(one + two))}, scale * margin);
}

// Returns a box around the direction in which an item leaves the common bar at a right angle, or a box around all
// directions if the item has no height over that bar. If two items come near each other, a bar from one end of the
// common bar passes one from its other end. One of the two has then covered at least half of the common bar's length,
// which limits how near the place can be to the common bar.
Box BoxTree::HubTreeMaker::GetBoxAround(int from, int to, int item) const {
  const Checks::Corners corners = _getCorners(item);
  const auto isApex = [&](int vertex) { return vertex != from && vertex != to; };
  const int apex = static_cast<int>(std::ranges::find_if(_vertex[item], isApex) - _vertex[item].begin());
  // All items are measured from the same end of the bar.
  const int start = _vertex[item][(apex + 1) % 3] == from ? (apex + 1) % 3 : (apex + 2) % 3;
  const Real3 along = ToReal(corners.at[3 - apex - start] - corners.at[start]),
              toApex = ToReal(corners.at[apex] - corners.at[start]);
  const double length = GetLength(along), farthest = std::max(GetLength(toApex), GetLength(toApex - along));
  const Real3 up = toApex - (Dot(toApex, along) / (length * length)) * along;
  const double height = GetLength(up), rounding = 1e-14 * farthest / height;
  if (!(rounding < 1)) return MakeBox({{0, 0, 0}}, 2);
  return MakeBox({GetUnit(up)}, GetSpread(0.5 * height * (length - _gap) / farthest, _gap) + 0.5 * _slack + rounding);
}

}  // namespace Arrangement
