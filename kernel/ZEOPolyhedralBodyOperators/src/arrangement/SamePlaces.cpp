/*
 * Gives coinciding points of the cut one number by redirecting their entries in `mergedInto`.
 * Vertices take the numbers below `_band.place.size()` and points of the cut follow, so a point's
 * index in `fine` is its number less that size. Points are joined with vertices first, then the
 * rest with each other. In both passes, hashing rounded positions only proposes pairs, and the
 * exact comparison in `AreSame` decides.
 */
#include "SamePlaces.h"

#include <atomic>
#include <bit>
#include <cmath>

#include "ZEOMathStream/ZEOBarOfRun.h"

namespace Arrangement {

namespace {

// Points by number, in a hash grid whose cells are one step wide.
class PlaceGrid {
 public:
  // Also the largest difference per axis between the rounded places of two points that can still
  // be joined.
  static constexpr double Reach = 0x1p-9;

  // For `count` points with numbers below `end`.
  PlaceGrid(std::size_t count, std::size_t end) : _head(std::bit_ceil(2 * count + 2), -1), _next(end) {}

  // Files a point under its own cell only; `Find` makes up for that by visiting the neighbours
  // within reach.
  void Add(int number, const Real3& place) {
    int& slot = _head[GetSlot(GetCell(place, 0))];
    _next[number] = slot;
    slot = number;
  }
  // Returns a point within reach for which `isSame` is true, or -1.
  template <class IsSame>
  int Find(const Real3& place, const IsSame& isSame) const {
    int found = -1;
    VisitCells(place, [&](const GridPoint& cell) {
      for (int other = _head[GetSlot(cell)]; other >= 0 && found < 0; other = _next[other])
        if (isSame(other)) found = other;
    });
    return found;
  }

  // Returns the numbers of points that may have others within reach, ascending. Where surfaces cross, these are few.
  static RawVector<int> FindCrowded(std::span<const Real3> places) {
    enum : unsigned char { One = 1, Several = 2 };
    RawVector<unsigned char> state = Repeat<unsigned char>(std::bit_ceil(4 * places.size()), 0);
    const auto getSlot = [&](const GridPoint& cell) { return Mix(cell) & (state.size() - 1); };
    // Whichever thread comes second at a slot sees `One` and adds `Several`, so the order of
    // threads doesn't matter.
    ForEach(places.size(), 4 * ShortBlock, [&](int i) {
      const std::atomic_ref slot(state[getSlot(GetCell(places[i], 0))]);
      if (slot.fetch_or(One, std::memory_order_relaxed) & One) slot.fetch_or(Several, std::memory_order_relaxed);
    });
    return Select(places.size(), 4 * ShortBlock, [&](int i) {
      const std::size_t slot = getSlot(GetCell(places[i], 0));
      bool isCrowded = (state[slot] & Several) != 0;
      // A neighbour in the point's own slot is left out, since the point itself has marked that
      // slot. Hash collisions can only add points needlessly.
      VisitCells(places[i], [&](const GridPoint& cell) { isCrowded |= getSlot(cell) != slot && state[getSlot(cell)]; });
      return isCrowded;
    });
  }

 private:
  template <class Visit>
  static void VisitCells(const Real3& place, Visit&& visit) {
    // Reach is far below a cell's width, so at most two cells per axis: 2.999 gives cells 2 and 3,
    // but 2.5 only cell 2.
    const GridPoint from = GetCell(place, -Reach), to = GetCell(place, Reach);
    for (GridPoint cell = from; cell[0] <= to[0]; ++cell[0])
      for (cell[1] = from[1]; cell[1] <= to[1]; ++cell[1])
        for (cell[2] = from[2]; cell[2] <= to[2]; ++cell[2]) visit(cell);
  }
  static GridPoint GetCell(const Real3& place, double shift) {
    GridPoint cell;
    for (int axis = 0; axis < 3; ++axis) cell[axis] = static_cast<std::int64_t>(std::floor(place[axis] + shift));
    return cell;
  }
  std::size_t GetSlot(const GridPoint& cell) const { return Mix(cell) & (_head.size() - 1); }

  std::vector<int> _head, _next;  // by slot; by number
};

}  // namespace

void SamePlaces::Join() {
  const int first = static_cast<int>(_band.place.size()), count = _band.GetNbVertices();
  if (std::exchange(_nbJoined, count) == count || count == first) return;
  JoinWithVertices();
  const RawVector<int> crowded = PlaceGrid::FindCrowded(_band.fine);
  PlaceGrid known(crowded.size(), _band.fine.size());
  int nbDone = 0;
  for (const int number : crowded) {
    constexpr int Many = 65536;
    if (++nbDone % Many == 0) ZEOBarOfRun::CheckForCancel();
    const int point = first + number;
    // Already joined points stay out of `known`, so each merge below leads straight to a point
    // that stands for itself.
    if (_band.mergedInto[point] != point) continue;
    const Real3 place = _band.GetPlace(point);
    const int same = known.Find(place, [&](int other) { return AreSame(point, first + other); });
    if (same < 0)
      known.Add(point - first, place);
    else
      _band.mergedInto[point] = first + same;
  }
}

bool SamePlaces::AreSame(int a, int b) const {
  const Real3 gap = _band.GetPlace(a) - _band.GetPlace(b);
  // Spares most pairs the exact comparison.
  for (double x : gap)
    if (std::fabs(x) > PlaceGrid::Reach) return false;
  return IsSame(_band.GetExactPlace(a), _band.GetExactPlace(b));
}

// Merges points of the cut with vertices. Vertices lie on the grid and few points do, so only those are looked up.
void SamePlaces::JoinWithVertices() {
  using Entry = std::pair<std::uint64_t, int>;  // hashed position, and point
  auto onGrid = Collect<Entry>(_band.fine.size(), 4 * ShortBlock, [&](int i, std::vector<Entry>& list) {
    GridPoint nearest;
    bool isNear = true;
    for (int axis = 0; axis < 3; ++axis) {
      nearest[axis] = std::llrint(_band.fine[i][axis]);
      // With a reach of about 0.00195, 7.001 counts as near 7, but 7.01 doesn't.
      isNear &= std::fabs(_band.fine[i][axis] - double(nearest[axis])) < PlaceGrid::Reach;
    }
    if (isNear) list.emplace_back(Mix(nearest), static_cast<int>(_band.place.size()) + i);
  });
  if (onGrid.empty()) return;
  SortByKey(onGrid, [](const Entry& entry) { return entry.first; });
  const auto same = Collect<std::pair<int, int>>(_band.place.size(), 4 * ShortBlock, [&](int vertex, auto& list) {
    if (_band.mergedInto[vertex] != vertex) return;
    for (const auto& [hash, point] : std::ranges::equal_range(onGrid, Mix(_band.place[vertex]), {}, &Entry::first))
      if (AreSame(point, vertex)) list.emplace_back(point, vertex);
  });
  // Applied only after the search, which reads `mergedInto` itself.
  for (const auto& [point, vertex] : same) {
    _band.mergedInto[point] = vertex;
    _band.shared[vertex] = 1;
  }
}

}  // namespace Arrangement
