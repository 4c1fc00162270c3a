#pragma once

#include <array>
#include <cstdint>
#include <type_traits>
#include <utility>
#include <vector>

#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOMathematics/ZEOMathPoint2D.h"
#include "ZEOPolyhedralInterfaces/ZEOPolyRawVector.h"

// Finds points within a given reach of a position while points are still being added. It is a hash grid with cells
// several times as wide as the reach, so that most queries look at one cell only. If all points are known in advance,
// use `ZEOBoxTree`, which needs no reach.
template <class Point, class T>
class ZEOPointGrid {
 public:
  explicit ZEOPointGrid(double reach, int nbExpected = 0) : _reach(reach), _cellsPerLength(1 / (8 * reach)) {
    while (_first.size() < static_cast<std::size_t>(nbExpected)) _first.resize(2 * _first.size(), -1);
    _entries.reserve(nbExpected);
  }

  void Add(const Point& point, const T& value) {
    if (_entries.size() == _first.size()) Grow();
    _entries.push_back({point, value, -1});
    Link(static_cast<int>(_entries.size()) - 1);
  }

  // Returns the value of the nearest point (the first added among equally near ones), or null if there is none within
  // the reach.
  const T* FindNearest(const Point& place) const {
    int nearest = -1;
    double least = _reach * _reach;
    ForEachEntryNear(place, [&](int entry, double square) {
      if (square > least || (square == least && nearest >= 0 && entry > nearest)) return;
      least = square;
      nearest = entry;
    });
    return nearest < 0 ? nullptr : &_entries[nearest].value;
  }

  // Calls `visit(value)` for each point within the reach, in any order. Some may be visited more than once.
  template <class Visit>
  void ForEachNear(const Point& place, Visit&& visit) const {
    ForEachEntryNear(place, [&](int entry, double) { visit(_entries[entry].value); });
  }

 private:
  static constexpr int Dimension = std::is_same_v<Point, ZEOMathPoint2D> ? 2 : 3;
  using Cell = std::array<std::int64_t, Dimension>;
  struct Entry {
    Point point;
    T value;
    int next;  // in the same slot
  };

  Cell GetCell(const Point& place, double shift) const {
    Cell cell;
    for (int axis = 0; axis < Dimension; ++axis) {
      const double cells = (place.GetCoord(axis) + shift) * _cellsPerLength;
      cell[axis] = static_cast<std::int64_t>(cells);
      cell[axis] -= static_cast<double>(cell[axis]) > cells;
    }
    return cell;
  }
  std::size_t GetSlot(const Cell& cell) const {
    std::uint64_t hash = 0;
    for (const std::int64_t part : cell) {
      hash = (hash ^ static_cast<std::uint64_t>(part)) * 0x9E3779B97F4A7C15u;
      hash ^= hash >> 32;
    }
    return hash & (_first.size() - 1);
  }

  template <class Visit>
  void ForEachEntryNear(const Point& place, Visit&& visit) const {
    const double margin = 1.01 * _reach;  // allows for rounding errors at the borders of cells
    const Cell from = GetCell(place, -margin), to = GetCell(place, margin);
    Cell cell = from;
    for (int axis = 0; axis < Dimension;) {
      for (int entry = _first[GetSlot(cell)]; entry >= 0; entry = _entries[entry].next) {
        const double square = place.SquareDistanceTo(_entries[entry].point);
        if (square <= _reach * _reach) visit(entry, square);
      }
      // Advance to the next cell, like a counter.
      for (axis = 0; axis < Dimension && ++cell[axis] > to[axis]; ++axis) cell[axis] = from[axis];
    }
  }

  void Link(int entry) {
    int& first = _first[GetSlot(GetCell(_entries[entry].point, 0))];
    _entries[entry].next = std::exchange(first, entry);
  }
  void Grow() {
    _first.assign(2 * _first.size(), -1);
    for (std::size_t entry = 0; entry < _entries.size(); ++entry) Link(static_cast<int>(entry));
  }

  double _reach, _cellsPerLength;
  std::vector<int> _first = std::vector<int>(16, -1);  // by slot; the size is a power of two
  ZEOPolyRawVector<Entry> _entries;
};
