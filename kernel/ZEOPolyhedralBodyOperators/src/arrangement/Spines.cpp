/*
 * Groups bars that continue each other in a straight line into spines, and gives items at a spine
 * boxes by which a tree can tell them apart. `Find` joins bars at shared vertices and builds one
 * `Spine` per row. The constructor fits the line and numbers the vertices along it. `GetBox`
 * relies on these numbers and distances, with the direction in which an item leaves the line on
 * axes 0 and 1, and its extent along the line on axis 2.
 */
#include "Spines.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "Directions.h"
#include "UnionFind.h"

namespace Arrangement {

std::vector<Spine> Spine::Find(std::span<const BookBar> books) {
  // Both directions point away from the common vertex, so a straight continuation gives about -1.
  // The limit allows a bend of about 0.8 degrees.
  constexpr double straight = -0.9999;
  struct End {
    int vertex, book;
    Real3 way;
  };
  std::vector<End> ends;
  for (int i = 0; i < std::ssize(books); ++i)
    for (const int k : {0, 1})
      ends.push_back({books[i].vertex[k], i, GetUnit(books[i].place[1 - k] - books[i].place[k])});
  // Brings the ends at one vertex together, since the inner loop below stops at the first other
  // vertex.
  std::ranges::stable_sort(ends, {}, &End::vertex);
  UnionFind rows(static_cast<int>(books.size()));
  for (auto one = ends.begin(); one != ends.end(); ++one)
    for (auto two = one + 1; two != ends.end() && two->vertex == one->vertex; ++two)
      if (Dot(one->way, two->way) < straight) rows.Join(one->book, two->book);

  std::map<int, std::vector<BookBar>> barsOf;
  for (int i = 0; i < std::ssize(books); ++i) barsOf[rows.Find(i)].push_back(books[i]);
  std::vector<Spine> spines;
  for (const auto& [row, bars] : barsOf)
    if (bars.size() > 1) spines.push_back(Spine(bars));
  return spines;
}

Spine::Spine(std::span<const BookBar> bars) : _start(bars[0].place[0]) {
  // The map drops repeated vertices and yields them in ascending order, which the binary search in
  // `FindStop` needs.
  std::map<int, Real3> places;
  for (const BookBar& bar : bars)
    for (const int k : {0, 1}) places.emplace(bar.vertex[k], bar.place[k]);
  const auto getFarthest = [&](const Real3& from) {
    const auto getDistance = [&](const auto& entry) { return GetLength(entry.second - from); };
    return std::ranges::max_element(places, {}, getDistance)->second;
  };
  // The farthest vertex from an arbitrary one is an end of the row, and the farthest from there is
  // the other end. With vertices at 0, 1 and 3, beginning at 1, this finds 3 and then 0.
  _start = getFarthest(_start);
  _along = GetUnit(getFarthest(_start) - _start);
  _across = GetAxesAcross(_along);

  std::vector<std::pair<double, int>> order;
  for (const auto& [vertex, place] : places) {
    const Real3 offset = place - _start;
    const double at = Dot(offset, _along);
    _bend = std::max(_bend, GetLength(offset - at * _along));
    order.emplace_back(at, static_cast<int>(_vertex.size()));
    _vertex.push_back(vertex);
  }
  // Turns ranks into numbers along the line. Vertices 5, 8, 9 at distances 2, 0, 1 get the stops
  // 2, 0, 1.
  std::ranges::sort(order);
  _stop.resize(order.size());
  for (const auto& [at, rank] : order) {
    _stop[rank] = static_cast<int>(_at.size());
    _at.push_back(at);
  }
}

// Returns the vertex's number along the spine, or -1 if it isn't on it.
int Spine::FindStop(int vertex) const {
  const auto found = std::ranges::lower_bound(_vertex, vertex);
  return found != _vertex.end() && *found == vertex ? _stop[found - _vertex.begin()] : -1;
}

// If items without a common vertex come near each other, one of them has covered at least half of the distance along
// the spine to the next vertex there. So it has left the line by then.
Box Spine::GetBox(const std::array<int, 3>& vertex, const Checks::Corners& corners, double gap) const {
  const ZEOMathPoint start(_start[0], _start[1], _start[2]);
  std::vector<int> stops;
  std::vector<Real3> onSpine, beside;
  Box box;
  for (int k = 0; k < corners.count; ++k) {
    const Real3 place = ToReal(corners.at[k] - start);
    // Each of two items adds half of the gap, so together they cover all of it.
    const double at = Dot(place, _along), margin = 0.5 * gap + _bend;
    box.Add(2, (at - margin) / _at.back(), (at + margin) / _at.back());
    const int stop = FindStop(vertex[k]);
    if (stop >= 0) stops.push_back(stop);
    (stop >= 0 ? onSpine : beside).push_back(place);
  }
  const auto addDirections = [&box](const Real3& one, const Real3& two, double margin) {
    for (const Real3& direction : {one, two})
      for (const int axis : {0, 1}) box.Add(axis, direction[axis] - margin, direction[axis] + margin);
  };
  // Needs at least one corner on the spine. Stops 3 and 5 differ by 2 instead of 1, so such an
  // item passes stop 4.
  const auto [first, last] = std::ranges::minmax(stops);
  if (beside.empty() || last - first != std::ssize(stops) - 1) {
    addDirections({}, {}, 2);  // it lies on the line, or passes vertices there
    return box;
  }
  double farthest = 0;
  for (const Real3& from : onSpine)
    for (const Real3& to : beside) farthest = std::max(farthest, GetLength(to - from));
  const auto getUp = [this](const Real3& place) { return Real3{Dot(place, _across[0]), Dot(place, _across[1]), 0}; };
  const Real3 one = getUp(beside.front()), two = getUp(beside.back());
  const double room = std::min(first > 0 ? _at[first] - _at[first - 1] : 1e300,
                               last + 1 < std::ssize(_at) ? _at[last + 1] - _at[last] : 1e300);
  // A height of zero makes `rounding` infinite, and the margin below becomes 2, which admits every
  // direction.
  const double height = GetDistanceToBar(one, two), wide = gap + 8 * _bend, rounding = 1e-14 * farthest / height;
  const double spread = GetSpread(0.5 * height * (room - wide) / farthest, wide);
  addDirections(GetUnit(one), GetUnit(two), rounding < 1 ? GetRise(GetUnit(one), GetUnit(two)) + spread + rounding : 2);
  return box;
}

}  // namespace Arrangement
