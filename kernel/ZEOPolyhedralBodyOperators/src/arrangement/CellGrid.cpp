#include "CellGrid.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstdint>

// A grid with two levels. Each element puts the mark of its group into the tiles of a coarse grid that it may touch.
// Elements in tiles with several marks do the same in the 8 x 8 x 8 cells of these tiles, and those that find several
// marks there too are selected.
namespace Arrangement {

namespace {

using Mark = std::uint16_t;  // 0 for none, otherwise the group + 1
constexpr Mark Several = 0xffff;

// Groups that don't fit into a mark count as several groups: that only selects more.
Mark GetMark(const GroupedElements& list, int element) {
  const int group = list.groupOf.empty() ? list.group : list.groupOf[element];
  return group >= 0 && group < Several ? static_cast<Mark>(group + 1) : Several;
}

void AddMark(Mark& place, Mark mark) {
  const std::atomic_ref shared(place);
  Mark old = shared.load(std::memory_order_relaxed);
  if (old == 0 && shared.compare_exchange_strong(old, mark, std::memory_order_relaxed)) return;
  if (old != mark && old != Several) shared.store(Several, std::memory_order_relaxed);
}

// The cells that something may touch: bytes 0 to 2 are the lowest cell along each axis, bytes 4 to 6 the highest one,
// counted down from 255. So the bytewise minimum of two spans covers both. The first and the last tile lie outside the
// grid.
using Span = std::uint8_t __attribute__((vector_size(8)));
constexpr int TileShift = 3, TileSize = 1 << TileShift, MostCells = 256 - 2 * TileSize;

// A range of cells, both ends included.
struct Range {
  int from[3], to[3];

  bool IsEmpty() const { return from[0] > to[0] || from[1] > to[1] || from[2] > to[2]; }
  // Returns whether it lies in at most two blocks of 2^shift cells along each axis.
  bool IsSmall(int shift) const {
    const auto count = [&](int axis) { return (to[axis] >> shift) - (from[axis] >> shift); };
    return (count(0) | count(1) | count(2)) < 2;
  }
  // Calls `visit(x, y, z)` for all blocks of 2^shift cells in the range.
  template <class Visit>
  void ForEachBlock(int shift, Visit&& visit) const {
    for (int z = from[2] >> shift; z <= to[2] >> shift; ++z)
      for (int y = from[1] >> shift; y <= to[1] >> shift; ++y)
        for (int x = from[0] >> shift; x <= to[0] >> shift; ++x) visit(x, y, z);
  }
  // Visits the blocks of a small range. Eight calls, some of them for the same block, are faster than loops whose
  // lengths can't be predicted.
  template <class Visit>
  [[gnu::flatten]] void ForEachCorner(int shift, Visit&& visit) const {
    const auto alongX = [&](int y, int z) { visit(from[0] >> shift, y, z), visit(to[0] >> shift, y, z); };
    const auto alongY = [&](int z) { alongX(from[1] >> shift, z), alongX(to[1] >> shift, z); };
    alongY(from[2] >> shift), alongY(to[2] >> shift);
  }
  Range GetPartIn(const std::array<int, 3>& block, int shift) const {
    Range part;
    for (int axis = 0; axis < 3; ++axis) {
      part.from[axis] = std::max(from[axis], block[axis] << shift);
      part.to[axis] = std::min(to[axis], ((block[axis] + 1) << shift) - 1);
    }
    return part;
  }
};

// Four pairs of parallel planes around an element that is larger than a few cells. They exclude most cells of its box.
class Slabs {
 public:
  // Takes corners and margin in cells.
  Slabs(const std::array<ZEOMathPoint, 3>& corner, double margin) : _margin(margin) {
    const ZEOMathVector bar = corner[1] - corner[0];
    ZEOMathVector normal = bar ^ (corner[2] - corner[0]);
    if (normal.SquareNorm() == 0) normal = bar ^ (std::fabs(bar.GetX()) < std::fabs(bar.GetY()) ? ZEOMathI : ZEOMathJ);
    for (int k = 0; k < 4; ++k) {
      const ZEOMathVector direction = k == 3 ? normal : normal ^ (corner[(k + 1) % 3] - corner[k]);
      const auto [low, high] = std::minmax({direction * ZEOMathVector(corner[0]), direction * ZEOMathVector(corner[1]),
                                            direction * ZEOMathVector(corner[2])});
      _slab[k] = {direction, low, high,
                  std::fabs(direction.GetX()) + std::fabs(direction.GetY()) + std::fabs(direction.GetZ())};
    }
  }

  bool MayTouch(int x, int y, int z, int shift) const {
    const double size = 1 << shift;
    const ZEOMathVector middle = size * ZEOMathVector(x + 0.5, y + 0.5, z + 0.5);
    return std::ranges::all_of(_slab, [&](const Slab& slab) {
      const double place = slab.way * middle, reach = (0.51 * size + _margin) * slab.width;
      return !(place + reach < slab.low || place - reach > slab.high);
    });
  }

 private:
  struct Slab {
    ZEOMathVector way;
    double low, high, width;  // along `way`: extent of the element, and width of a cell
  };
  std::array<Slab, 4> _slab;
  double _margin;
};

class CellGrid {
 public:
  CellGrid(std::span<const GroupedElements> lists, const ZEOMathBox& box, double margin) : _lists(lists) {
    constexpr double CellsPerRoot = 2.5;  // along the widest side, divided by the cube root of the number of vertices
    const double count = EstimateVerticesIn(box);
    const double widest = std::max({box.GetSize(0), box.GetSize(1), box.GetSize(2)});
    // Along an element of average length: long needles shouldn't pass through many cells.
    constexpr double CellsPerElement = 4;
    const double size = std::max({widest / std::clamp(CellsPerRoot * std::cbrt(count), 4.0, MostCells - 1.0),
                                  EstimateLengthIn(box) / CellsPerElement, 4 * margin});
    _scale = size > 0 ? 1 / size : 1;
    _margin = margin * _scale;
    _low = box.GetLow();
    for (int axis = 0; axis < 3; ++axis) {
      _last[axis] = (TileSize + static_cast<int>(box.GetSize(axis) * _scale)) | (TileSize - 1);
      _nbTiles[axis] = _last[axis] >> TileShift;
    }
    _tile.resize(_nbTiles[0] * _nbTiles[1] * _nbTiles[2]);
    for (const GroupedElements& list : lists)
      _span.push_back(Tabulate(list.position.size(), LongBlock, [&](int v) { return GetSpan(list.position[v]); }));
  }

  std::vector<RawVector<int>> Run() {
    const int count = static_cast<int>(_lists.size());
    std::vector<RawVector<int>> selected(count);
    for (int k = 0; k < count; ++k) MarkTiles(k);
    MakeCells();
    for (int k = 0; k < count; ++k) selected[k] = SelectByTiles(k);
    for (int k = 0; k < count; ++k) MarkCells(k, selected[k]);
    for (int k = 0; k < count; ++k) selected[k] = SelectByCells(k, selected[k]);
    return selected;
  }

 private:
  // ---- Positions ----

  double EstimateVerticesIn(const ZEOMathBox& box) const {
    constexpr std::size_t NbSamples = 500;
    double count = 0;
    for (const GroupedElements& list : _lists) {
      const std::size_t step = list.position.size() / NbSamples + 1;
      for (std::size_t v = 0; v < list.position.size(); v += step)
        count += box.IsContaining(list.position[v]) ? step : 0;
    }
    return count;
  }

  // Returns the average length of the elements, counting only what lies in the box.
  double EstimateLengthIn(const ZEOMathBox& box) const {
    constexpr std::size_t NbSamples = 100;
    double sum = 0, count = 0;
    for (const GroupedElements& list : _lists) {
      const std::size_t step = list.corner.size() / NbSamples + 1;
      for (std::size_t i = 0; i < list.corner.size(); i += step, count += step) {
        ZEOMathBox elementBox;
        for (const int vertex : list.corner[i])
          if (vertex >= 0) elementBox.Add(list.position[vertex]);
        elementBox.Clip(box);
        if (!elementBox.IsEmpty())
          sum += step * std::max({elementBox.GetSize(0), elementBox.GetSize(1), elementBox.GetSize(2)});
      }
    }
    return count > 0 ? sum / count : 0;
  }

  ZEOMathPoint ToCells(const ZEOMathPoint& point) const {
    return ZEOMathPoint(TileSize, TileSize, TileSize) + _scale * (point - _low);
  }
  Span GetSpan(const ZEOMathPoint& point) const {
    const ZEOMathPoint place = ToCells(point);
    const auto getCell = [](double x) { return std::uint64_t(int(x > 0 ? (x < 255 ? x : 255) : 0)); };
    const auto getBytes = [&](int axis) {
      return std::bit_cast<Span>(getCell(place.GetCoord(axis) - _margin) << 8 * axis |
                                 (255 - getCell(place.GetCoord(axis) + _margin)) << 8 * (axis + 4));
    };
    static_assert(std::endian::native == std::endian::little);
    return getBytes(0) | getBytes(1) | getBytes(2);
  }
  Span GetSpan(int list, int element) const {
    const auto [a, b, c] = _lists[list].corner[element];
    const Span* span = _span[list].data();
    const auto cover = [](Span one, Span two) { return one < two ? one : two; };
    return cover(cover(span[a], span[b < 0 ? a : b]), span[c < 0 ? a : c]);
  }
  Range GetRange(Span span) const {
    const auto from = [&](int axis) { return std::max<int>(span[axis], TileSize); };
    const auto to = [&](int axis) { return std::min(255 - span[axis + 4], _last[axis]); };
    return {{from(0), from(1), from(2)}, {to(0), to(1), to(2)}};
  }
  int GetTile(int x, int y, int z) const { return ((z - 1) * _nbTiles[1] + y - 1) * _nbTiles[0] + x - 1; }
  // Returns null in a tile without cells.
  Mark* GetCell(int x, int y, int z) {
    const int first = _firstCell[GetTile(x >> TileShift, y >> TileShift, z >> TileShift)];
    return first < 0 ? nullptr : &_cell[first + ((z & 7) << 6 | (y & 7) << 3 | (x & 7))];
  }

  // Calls `visit(x, y, z)` for the tiles or cells, depending on `shift`, that an element may touch.
  template <class Visit>
  void ForEachPlace(int list, int element, int shift, Visit&& visit) const {
    const Range range = GetRange(GetSpan(list, element));
    if (range.IsEmpty()) return;
    if (range.IsSmall(shift)) return range.ForEachCorner(shift, visit);
    const auto [a, b, c] = _lists[list].corner[element];
    const auto position = _lists[list].position;
    const Slabs slabs({ToCells(position[a]), ToCells(position[b < 0 ? a : b]), ToCells(position[c < 0 ? a : c])},
                      _margin);
    int top = shift;
    while (!range.IsSmall(top + 1)) ++top;
    Descend(slabs, range, top, shift, visit);
  }
  template <class Visit>
  void Descend(const Slabs& slabs, const Range& range, int shift, int lastShift, Visit& visit) const {
    range.ForEachBlock(shift, [&](int x, int y, int z) {
      if (!slabs.MayTouch(x, y, z, shift)) return;
      if (shift == lastShift) return visit(x, y, z);
      if (shift != TileShift || _firstCell[GetTile(x, y, z)] >= 0)
        Descend(slabs, range.GetPartIn({x, y, z}, shift), shift - 1, lastShift, visit);
    });
  }

  // ---- Tiles ----

  // The tiles of the previous element. Most elements are small and lie in the same tiles as the one before, so that
  // nothing is left to do.
  class LastTiles {
   public:
    bool Repeats(Span span, const CellGrid& grid) {
      const auto tiles = std::bit_cast<std::uint64_t>(span | (TileSize - 1));
      if (tiles == _tiles) return true;
      _tiles = grid.GetRange(span).IsSmall(TileShift) ? tiles : 0;
      return false;
    }

   private:
    std::uint64_t _tiles = 0;
  };

  void MarkTiles(int list) {
    ForBlocks(_lists[list].corner.size(), LongBlock, [&](int, int begin, int end) {
      LastTiles last;
      Mark lastMark = 0;
      for (int i = begin; i < end; ++i) {
        const Mark mark = GetMark(_lists[list], i);
        if (last.Repeats(GetSpan(list, i), *this) && mark == lastMark) continue;
        lastMark = mark;
        ForEachPlace(list, i, TileShift, [&](int x, int y, int z) { AddMark(_tile[GetTile(x, y, z)], mark); });
      }
    });
  }

  RawVector<int> SelectByTiles(int list) const {
    return CollectBlocks<int>(
        _lists[list].corner.size(), LongBlock, [&](int begin, int end, std::vector<int>& selected) {
          LastTiles last;
          bool isNear = false;
          for (int i = begin; i < end; ++i) {
            if (!last.Repeats(GetSpan(list, i), *this)) {
              isNear = false;
              ForEachPlace(list, i, TileShift,
                           [&](int x, int y, int z) { isNear |= _tile[GetTile(x, y, z)] == Several; });
            }
            if (isNear) selected.push_back(i);
          }
        });
  }

  // ---- Cells ----

  void MakeCells() {
    int count = 0;
    for (const Mark mark : _tile)
      _firstCell.push_back(mark == Several ? std::exchange(count, count + (1 << 3 * TileShift)) : -1);
    _cell = Repeat(count, Mark(0));
  }

  void MarkCells(int list, std::span<const int> elements) {
    ForEach(elements.size(), 4 * ShortBlock, [&](int i) {
      const Mark mark = GetMark(_lists[list], elements[i]);
      ForEachPlace(list, elements[i], 0, [&](int x, int y, int z) {
        if (Mark* cell = GetCell(x, y, z)) AddMark(*cell, mark);
      });
    });
  }

  RawVector<int> SelectByCells(int list, std::span<const int> elements) {
    return Collect<int>(elements.size(), 4 * ShortBlock, [&](int i, std::vector<int>& selected) {
      bool isNear = false;
      ForEachPlace(list, elements[i], 0, [&](int x, int y, int z) {
        if (const Mark* cell = GetCell(x, y, z)) isNear |= *cell == Several;
      });
      if (isNear) selected.push_back(elements[i]);
    });
  }

  std::span<const GroupedElements> _lists;
  ZEOMathPoint _low;
  double _scale, _margin;              // number of cells per unit of length; the margin in cells
  int _last[3], _nbTiles[3];           // along each axis: the last cell, and the tiles of the grid
  std::vector<RawVector<Span>> _span;  // by list and vertex
  std::vector<Mark> _tile;
  std::vector<int> _firstCell;  // by tile, -1 unless it has several marks
  RawVector<Mark> _cell;
};

}  // namespace

std::vector<RawVector<int>> SelectNearOthers(std::span<const GroupedElements> lists, const ZEOMathBox& box,
                                             double margin) {
  if (box.IsEmpty()) return std::vector<RawVector<int>>(lists.size());
  return CellGrid(lists, box, margin).Run();
}

ZEOMathBox GetBox(std::span<const ZEOMathPoint> points) {
  std::vector<ZEOMathBox> ofBlock(CountBlocks(points.size(), LongBlock));
  ForBlocks(points.size(), LongBlock, [&](int block, int begin, int end) {
    ZEOMathBox box;
    for (int i = begin; i < end; ++i) box.Add(points[i]);
    ofBlock[block] = box;
  });
  ZEOMathBox all;
  for (const ZEOMathBox& box : ofBlock) all.Add(box);
  return all;
}

}  // namespace Arrangement
