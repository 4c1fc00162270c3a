/*
 * Divides space into tetrahedra whose spheres have no vertex inside (Delaunay), by inserting
 * points one at a time. Coordinates are first rounded to an integer grid, so that the geometric
 * tests can fall back from doubles to exact integers. For each point, Locate walks to the cell
 * around it, CollectConflicts gathers the cells whose spheres contain it, and MakeCells replaces
 * these by cells that meet at the new vertex. The steps must run in this order, as they hand over
 * their results in _state, _conflicts, _border and _behind.
 */
#include "ZEOPolyhedralMathematics/ZEOPolyDelaunay3D.h"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <cstdint>
#include <random>
#include <span>

#include "ZEOMathStream/ZEOBarOfRun.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOPolyhedralInterfaces/ZEOPolyRawVector.h"
#include "ZEOPolyhedralMathematics/ZEOPolyFixedInteger.h"

namespace {

using Int128 = __int128;

constexpr double FarAway = 0x1p36;  // coordinates of the first four vertices
constexpr double Room = 0x1p32;     // largest coordinate of all others

// The corners of the side opposite each vertex, counter-clockwise seen from inside the cell.
constexpr int Opposite[4][3] = {{1, 3, 2}, {0, 2, 3}, {0, 3, 1}, {0, 1, 2}};

int SignOf(Int128 value) { return (value > 0) - (value < 0); }

template <class Number>
Number Determinant(const std::array<Number, 3>& u, const std::array<Number, 3>& v, const std::array<Number, 3>& w) {
  return u[0] * (v[1] * w[2] - v[2] * w[1]) + u[1] * (v[2] * w[0] - v[0] * w[2]) + u[2] * (v[0] * w[1] - v[1] * w[0]);
}

// Interleaves the highest bits of the coordinates.
std::uint64_t GetMortonCode(const std::array<double, 3>& place) {
  constexpr int Bits = 21;
  std::uint64_t code = 0;
  for (int i = 0; i < 3; ++i) {
    // Maps -Room to 0 and Room to 2^21 - 1, so three coordinates fill 63 bits. Bit 1 of the second
    // coordinate, for example, becomes bit 3 * 1 + 1 = 4 of the code.
    const auto number = static_cast<std::uint64_t>((place[i] + Room) / (2 * Room) * ((1 << Bits) - 1));
    for (int bit = 0; bit < Bits; ++bit) code |= (number >> bit & 1) << (3 * bit + i);
  }
  return code;
}

}  // namespace

// Entry 0 of the lists stays unused, so that 0 as a neighbour can mean that there is none.
ZEOPolyDelaunay3D::ZEOPolyDelaunay3D(const ZEOMathBox& room)
    : _centre{}, _places(5), _points(5), _cells(2), _state(2), _behind(2) {
  ZEOMathPoint low, high;
  room.GetExtremities(low, high);
  double size = 0.0;
  for (int i = 0; i < 3; ++i) {
    _centre[i] = (low.GetCoord(i) + high.GetCoord(i)) / 2;
    size = std::max(size, high.GetCoord(i) - _centre[i]);
  }
  // The step is a power of two that brings the largest half extent to at most Room: 3 is raised to
  // 4, which gives a step of 4 / 2^32 = 2^-30. The lower limit keeps the logarithm finite if the
  // room is a single point.
  _step = std::exp2(std::ceil(std::log2(std::max(size, 1e-9)))) / Room;
  // These four corners surround all other places. The side opposite vertex 1, for example, lies in
  // the plane x + y + z = -2^36, whereas the sum for a place within Room is at least -3 * 2^32.
  _places[1] = {FarAway, FarAway, FarAway};
  _places[2] = {FarAway, -FarAway, -FarAway};
  _places[3] = {-FarAway, FarAway, -FarAway};
  _places[4] = {-FarAway, -FarAway, FarAway};
  _cells[1].vertex = {1, 2, 3, 4};
  // The table Opposite requires that Orient is positive for the corners in their order. Swapping
  // two of them reverses the sign.
  if (Orient(_places[1], _places[2], _places[3], _places[4]) < 0) std::swap(_cells[1].vertex[2], _cells[1].vertex[3]);
}

ZEOMathPoint ZEOPolyDelaunay3D::GetPosition(int vertex) const {
  const Place& place = _places[vertex];
  return {_centre[0] + _step * place[0], _centre[1] + _step * place[1], _centre[2] + _step * place[2]};
}

// The point must lie in the room given to the constructor. The result has whole numbers as
// coordinates, on which the exact tests rely.
ZEOPolyDelaunay3D::Place ZEOPolyDelaunay3D::GetPlace(const ZEOMathPoint& point) const {
  Place place;
  for (int i = 0; i < 3; ++i) {
    place[i] = std::round((point.GetCoord(i) - _centre[i]) / _step);
    assert(std::abs(place[i]) <= Room);
  }
  return place;
}

// Inserts points in a biased randomised order (BRIO): random subsets, each twice as large as the previous one and
// sorted along a Morton curve.
std::vector<int> ZEOPolyDelaunay3D::AddPoints(const std::vector<ZEOMathPoint>& points) {
  constexpr std::size_t FirstShare = 64, Many = 4096;
  struct Entry {
    std::uint64_t code;
    int point;
  };
  std::vector<Entry> order;
  order.reserve(points.size());
  for (const ZEOMathPoint& point : points)
    order.push_back({GetMortonCode(GetPlace(point)), static_cast<int>(order.size())});
  if (points.size() > Many) ZEOBarOfRun::CheckForCancel();
  // The generator has its default seed, so the same input gives the same order on each run.
  std::shuffle(order.begin(), order.end(), std::minstd_rand());
  const auto makeRoom = [&](auto& list) {
    constexpr std::size_t CellsPerPoint = 7;  // for points with random positions; others give fewer cells
    const std::size_t count = list.size() + CellsPerPoint * points.size();
    if (count <= list.capacity()) return;
    // At least doubles the capacity, so that many calls with few points don't copy the lists each
    // time.
    list.reserve(std::max(count, 2 * list.capacity()));
    ZEOPolyAskForLargePages(list.data(), list.capacity() * sizeof(list[0]));
  };
  makeRoom(_cells);
  makeRoom(_state);
  makeRoom(_behind);
  std::vector<int> vertices(points.size());
  // With 300 points, the shares are 0 to 64, 64 to 128, 128 to 256 and 256 to 300.
  for (std::size_t start = 0, end = FirstShare; start < order.size(); start = end, end *= 2) {
    end = std::min(end, order.size());
    const std::span share(order.begin() + start, order.begin() + end);
    std::ranges::sort(share, {}, &Entry::code);
    for (std::size_t k = 0; k < share.size(); ++k) {
      if (k % Many == Many - 1) ZEOBarOfRun::CheckForCancel();
      // Results are stored by the original index, not by the order of insertion. Points that round
      // to the same place get the same vertex.
      vertices[share[k].point] = AddPoint(points[share[k].point]);
    }
  }
  return vertices;
}

int ZEOPolyDelaunay3D::AddPoint(const ZEOMathPoint& point) {
  const Place place = GetPlace(point);
  const int found = Locate(place);
  // The corners of this cell are enough to find a duplicate: a place that equals a vertex lies
  // only in cells that have this vertex as a corner.
  for (const int vertex : _cells[found].vertex) {
    if (_places[vertex] == place) return vertex;
  }
  const int added = static_cast<int>(_places.size());
  // CollectConflicts derives the number of the new vertex from the size of _places, so this must
  // come first.
  _places.push_back(place);
  _points.push_back(point);
  CollectConflicts(found, place);
  // The next walk starts here. The old value may be one of the cells that have just been freed.
  _last = MakeCells(added);
  return added;
}

// Returns 1 if a, b, c are counter-clockwise seen from d. Differences of places are exact.
int ZEOPolyDelaunay3D::Orient(const Place& a, const Place& b, const Place& c, const Place& d) {
  std::array<double, 3> u, v, w;
  double size = 1.0;  // bound of the largest product
  for (int i = 0; i < 3; ++i) {
    u[i] = a[i] - d[i];
    v[i] = b[i] - d[i];
    w[i] = c[i] - d[i];
    size *= std::max({std::abs(u[i]), std::abs(v[i]), std::abs(w[i])});
  }
  const double volume = Determinant(u, v, w);
  // The sign of the rounded volume counts only if it is clearly larger than the possible rounding
  // error. Four coplanar places give 0 and always go on to the exact test.
  if (std::abs(volume) > 4e-15 * size) return volume > 0 ? 1 : -1;
  const auto exact = [](const std::array<double, 3>& leg) {
    return std::array<Int128, 3>{static_cast<Int128>(leg[0]), static_cast<Int128>(leg[1]), static_cast<Int128>(leg[2])};
  };
  // Differences are at most 2^37, so each of the six products is at most 2^111 and their sum fits
  // into Int128.
  return SignOf(Determinant(exact(u), exact(v), exact(w)));
}

// Returns whether the place lies inside the cell's sphere. On the sphere it counts as outside, as the latest point is
// lifted the most.
bool ZEOPolyDelaunay3D::IsInSphere(const Cell& cell, const Place& place) const {
  std::array<std::array<double, 3>, 4> leg;
  std::array<double, 4> square;
  std::array<double, 3> largest{};
  for (int k = 0; k < 4; ++k) {
    for (int i = 0; i < 3; ++i) {
      leg[k][i] = _places[cell.vertex[k]][i] - place[i];
      largest[i] = std::max(largest[i], std::abs(leg[k][i]));
    }
    square[k] = leg[k][0] * leg[k][0] + leg[k][1] * leg[k][1] + leg[k][2] * leg[k][2];
  }
  double sum = 0.0;
  for (int k = 0; k < 4; ++k) {
    const auto& [a, b, c] = Opposite[k];
    // For a place inside the cell, each determinant is positive, as in Orient. This is why a
    // positive sum means inside the sphere.
    sum += square[k] * Determinant(leg[a], leg[b], leg[c]);
  }
  const double size = largest[0] * largest[1] * largest[2] * std::ranges::max(square);
  if (std::abs(sum) > 3e-14 * size) return sum > 0;

  std::array<std::array<Int128, 3>, 4> exact;
  for (int k = 0; k < 4; ++k) {
    for (int i = 0; i < 3; ++i) exact[k][i] = static_cast<Int128>(leg[k][i]);
  }
  // A square can take 76 bits and a determinant 114, so their product is too large for Int128.
  ZEOPolyFixedInteger<4> exactSum;
  for (int k = 0; k < 4; ++k) {
    const auto& [a, b, c] = Opposite[k];
    const std::array<Int128, 3>& vector = exact[k];
    exactSum += ZEOPolyFixedInteger<2>(vector[0] * vector[0] + vector[1] * vector[1] + vector[2] * vector[2]) *
                ZEOPolyFixedInteger<2>(Determinant(exact[a], exact[b], exact[c]));
  }
  return exactSum.Sign() > 0;
}

// Walks from cell to cell towards the place.
int ZEOPolyDelaunay3D::Locate(const Place& place) const {
  int cell = _last, from = 0;
  while (true) {
    const Cell& here = _cells[cell];
    int next = 0;
    for (int k = 0; k < 4 && next == 0; ++k) {
      // Neither leaves the outermost tetrahedron nor goes straight back: the place is known to lie
      // on this side of the side just crossed.
      if (here.neighbour[k] == 0 || here.neighbour[k] == from) continue;
      const auto& [a, b, c] = Opposite[k];
      const Place &first = _places[here.vertex[a]], &second = _places[here.vertex[b]], &third = _places[here.vertex[c]];
      if (Orient(first, second, third, place) < 0) next = here.neighbour[k];
    }
    if (next == 0) return cell;
    from = cell;
    cell = next;
  }
}

// Finds the cells whose spheres contain the place. They are connected and surround it.
void ZEOPolyDelaunay3D::CollectConflicts(int first, const Place& place) {
  const int vertex = static_cast<int>(_places.size()) - 1;
  // The first cell needs no test: a place in a tetrahedron can lie on its sphere only at a corner,
  // and AddPoint has ruled that out.
  _conflicts = {first};
  _border.clear();
  _state[first] = vertex;
  for (std::size_t k = 0; k < _conflicts.size(); ++k) {
    const int cell = _conflicts[k];
    for (int side = 0; side < 4; ++side) {
      const int next = _cells[cell].neighbour[side];
      // A state of plus or minus the new vertex number means tested in this insertion, with or
      // without conflict. Marks of earlier insertions have other numbers, so nobody has to reset
      // them.
      if (next != 0 && _state[next] != vertex && _state[next] != -vertex) {
        const bool isInConflict = IsInSphere(_cells[next], place);
        _state[next] = isInConflict ? vertex : -vertex;
        if (isInConflict) _conflicts.push_back(next);
      }
      if (next == 0 || _state[next] != vertex) _border.push_back({cell, side});
    }
  }
}

// Connects the border of the hole with the new vertex. Returns one of the new cells.
int ZEOPolyDelaunay3D::MakeCells(int vertex) {
  for (const auto& [cell, side] : _border) {
    const int made = NewCell();
    _behind[cell][side] = made;
    // Taken only after NewCell, which can move the cells in memory when the list grows.
    Cell& inside = _cells[cell];
    _cells[made].vertex = inside.vertex;
    // The new vertex lies on the same side of the border as the corner it replaces, so the
    // orientation of the cell is kept.
    _cells[made].vertex[side] = vertex;
    _cells[made].birth = vertex;
    const int outside = inside.neighbour[side];
    _cells[made].neighbour[side] = outside;
    if (outside == 0) continue;
    const auto back = std::ranges::find(_cells[outside].neighbour, cell);
    *back = made;
  }
  // Needs a second pass, because the neighbours are looked up in _behind, which must be filled for
  // the whole border.
  for (const Side& side : _border) {
    const int made = _behind[side.cell][side.vertex];
    for (int k = 0; k < 4; ++k) {
      // With side.vertex 0 and k = 1, for example, the two new cells share the edge between
      // corners 2 and 3, and the walk turns around it.
      if (k != side.vertex) _cells[made].neighbour[k] = FindNewCellAround(side, k);
    }
  }
  const int answer = _behind[_border[0].cell][_border[0].vertex];
  for (const int cell : _conflicts) {
    // The old cells can be cleared only now, as FindNewCellAround has walked through their
    // neighbours.
    _cells[cell] = {};
    _free.push_back(cell);
  }
  return answer;
}

// Returns the new cell at the next side of the border, around the edge opposite both vertices.
int ZEOPolyDelaunay3D::FindNewCellAround(const Side& side, int across) const {
  const int vertex = _state[side.cell];
  int cell = side.cell, behind = side.vertex, ahead = across;
  while (true) {
    const Cell& here = _cells[cell];
    const int next = here.neighbour[ahead];
    // The side ahead belongs to the border, so the new cell behind it is the one wanted.
    if (next == 0 || _state[next] != vertex) return _behind[cell][ahead];
    // The vertex opposite the side behind becomes opposite the side ahead in the next cell: thus the walk turns around
    // the edge.
    const int pivot = here.vertex[behind];
    const Cell& there = _cells[next];
    const int nextAhead = static_cast<int>(std::ranges::find(there.vertex, pivot) - there.vertex.begin());
    const int nextBehind = static_cast<int>(std::ranges::find(there.neighbour, cell) - there.neighbour.begin());
    cell = next;
    ahead = nextAhead;
    behind = nextBehind;
  }
}

// Reuses a cell freed by an earlier insertion if there is one. Otherwise it extends _cells, _state
// and _behind together, as they share their indices.
int ZEOPolyDelaunay3D::NewCell() {
  if (!_free.empty()) {
    const int cell = _free.back();
    _free.pop_back();
    _state[cell] = 0;
    return cell;
  }
  _cells.emplace_back();
  _state.push_back(0);
  _behind.emplace_back();
  return static_cast<int>(_cells.size()) - 1;
}
