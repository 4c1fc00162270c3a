/*
 * Keeps vertices in a hash table keyed by square cells, so that a search only looks at the cells
 * around a place. Entries are linked by index into one list per slot. The grid stores pointers and
 * reads positions again when it searches or grows, so vertices must outlive it and stay in place.
 */
#pragma once

#include <cmath>
#include <cstdint>
#include <vector>

#include "ZEOPolygonalTools/ZEOPolyElements2D.h"

namespace Planar {

// Hash grid that finds vertices nearer than a reach. Its cells are a few reaches wide.
class VertexGrid {
 public:
  // The reach must be positive, as coordinates are divided by the cell size. Slots double from 16
  // until they suffice: 100 expected vertices give 128.
  VertexGrid(int nbExpected, double reach) : _reach(reach), _size(8 * reach) {
    while (_first.size() < static_cast<std::size_t>(nbExpected)) _first.resize(2 * _first.size(), -1);
    _entries.reserve(nbExpected);
  }

  void Add(ZEOPolyVertex2D& vertex) {
    if (_entries.size() == _first.size()) Grow();
    _entries.push_back({&vertex, -1});
    Link(static_cast<int>(_entries.size()) - 1);
  }

  // The nearest vertex within the reach, of equally near ones the first added; or null.
  ZEOPolyVertex2D* FindNearest(const ZEOMathPoint2D& place) const {
    const std::int64_t fromX = GetCell(place.GetX() - _reach), toX = GetCell(place.GetX() + _reach);
    const std::int64_t fromY = GetCell(place.GetY() - _reach), toY = GetCell(place.GetY() + _reach);
    int nearest = -1;
    double least = _reach * _reach;
    for (std::int64_t x = fromX; x <= toX; ++x) {
      for (std::int64_t y = fromY; y <= toY; ++y) {
        for (int entry = _first[GetSlot(x, y)]; entry >= 0; entry = _entries[entry].next) {
          const double square = place.SquareDistanceTo(_entries[entry].vertex->position);
          // Lists start with their newest entry, so equally near vertices are compared by index.
          // One exactly at the reach still counts.
          if (square > least || (square == least && nearest >= 0 && entry > nearest)) continue;
          least = square;
          nearest = entry;
        }
      }
    }
    return nearest < 0 ? nullptr : _entries[nearest].vertex;
  }

 private:
  struct Entry {
    ZEOPolyVertex2D* vertex;
    int next;  // in the same slot
  };

  // Rounds down, since a cast alone would put both -3 and 3 into cell 0 if the size is 8.
  std::int64_t GetCell(double coordinate) const { return static_cast<std::int64_t>(std::floor(coordinate / _size)); }
  std::size_t GetSlot(std::int64_t x, std::int64_t y) const {
    std::uint64_t hash = static_cast<std::uint64_t>(x) * 0x9E3779B97F4A7C15u + static_cast<std::uint64_t>(y);
    hash = (hash ^ (hash >> 32)) * 0xD6E8FEB86659FD93u;
    return (hash ^ (hash >> 32)) & (_first.size() - 1);
  }
  void Link(int entry) {
    const ZEOMathPoint2D& place = _entries[entry].vertex->position;
    int& first = _first[GetSlot(GetCell(place.GetX()), GetCell(place.GetY()))];
    _entries[entry].next = first;
    first = entry;
  }
  // Slots depend on the table size, so all entries are linked anew. Their indices stay, and with
  // them the choice among equally near vertices.
  void Grow() {
    _first.assign(2 * _first.size(), -1);
    for (std::size_t entry = 0; entry < _entries.size(); ++entry) Link(static_cast<int>(entry));
  }

  double _reach, _size;
  std::vector<int> _first = std::vector<int>(16, -1);  // by slot; a power of two of them
  std::vector<Entry> _entries;
};

}  // namespace Planar
