#include <tbb/blocked_range.h>
#include <tbb/parallel_for.h>
#include <tbb/parallel_reduce.h>

#include <algorithm>
#include <atomic>
#include <cmath>
#include <numeric>

#include "Band.h"
#include "ZEOMathematics/ZEOMathBox.h"

namespace Arrangement {

namespace {

using Range = tbb::blocked_range<int>;

ZEOMathBox GetBox(const Operand& operand) {
  return tbb::parallel_reduce(
      Range(operand.firstVertex, operand.nbVertices, LongBlock), ZEOMathBox(),
      [&](const Range& range, ZEOMathBox box) {
        for (int i = range.begin(); i < range.end(); ++i) box.Add(operand.position[i]);
        return box;
      },
      [](ZEOMathBox one, const ZEOMathBox& two) {
        one.Add(two);
        return one;
      });
}

// A coarse grid over the common part of the operands. Each cell tells whose triangles come near it.
class CellGrid {
 public:
  CellGrid(const ZEOMathBox& box, double triangles, double margin) : _margin(margin) {
    const double widest = std::max({box.GetSize(0), box.GetSize(1), box.GetSize(2)});
    const double size = std::max(widest / std::clamp(CellsPerRoot * std::cbrt(triangles), 1.0, 250.0), 4 * margin);
    _scale = size > 0 ? 1 / size : 1;
    _low = box.GetLow();
    // Cells stand in tiles of 8 x 8 x 8, for neighbours are asked after each other.
    int tile = 512;
    for (int i = 0; i < 3; ++i) {
      _count[i] = static_cast<int>(box.GetSize(i) * _scale) + 1;
      for (int k = 0; k < _count[i]; ++k) _offset[i].push_back(k / 8 * tile + (k % 8 << 3 * i));
      tile *= (_count[i] + 7) / 8;
    }
    _cell.resize(tile);
  }

  // Enters the triangles of one operand after the other, and keeps those that touch the grid.
  void Enter(const Operand& operand) {
    const int number = static_cast<int>(_entered.size());
    Entered& entered = _entered.emplace_back();
    SetSpans(operand, entered.span);
    // Operands above 253 count as several at once: that only makes the band wider.
    const unsigned char mark = static_cast<unsigned char>(number < 254 ? number + 1 : Several);
    entered.candidate = Select(operand.nbTriangles, LongBlock, [&](int i) {
      return Visit(operand, entered, i, [mark](unsigned char& cell) {
        const std::atomic_ref shared(cell);
        const unsigned char old = shared.load(std::memory_order_relaxed);
        shared.store(old == 0 || old == mark ? mark : Several, std::memory_order_relaxed);
        return true;
      });
    });
  }
  // The triangles of an operand that share a cell with others, once all are entered.
  RawVector<int> GetNearOthers(const Operand& operand, int number) {
    const Entered& entered = _entered[number];
    return Collect<int>(entered.candidate.size(), LongBlock, [&](int i, std::vector<int>& list) {
      if (Visit(operand, entered, entered.candidate[i], [](unsigned char& cell) { return cell == Several; }))
        list.push_back(entered.candidate[i]);
    });
  }

 private:
  static constexpr unsigned char Several = 255;
  static constexpr double CellsPerRoot = 1.5;  // a side, for the cube root of the number of triangles

  // The cells that something may touch: in bytes 0 to 2 the lowest one along each axis, in 4 to 6 the highest one,
  // counted down from 255. So the bytewise minimum covers two spans. Cells count from 1; 0 lies below the grid.
  using Span = std::uint8_t __attribute__((vector_size(8)));
  struct Entered {
    RawVector<Span> span;      // by vertex
    RawVector<int> candidate;  // triangles that touch the grid
  };

  void SetSpans(const Operand& operand, RawVector<Span>& span) const {
    span.resize(operand.nbVertices);
    const double reach = _margin * _scale;
    tbb::parallel_for(Range(operand.firstVertex, operand.nbVertices, LongBlock), [&](const Range& range) {
      for (int v = range.begin(); v < range.end(); ++v)
        for (int i = 0; i < 3; ++i) {
          const double place = (operand.position[v].GetCoord(i) - _low.GetCoord(i)) * _scale + 1;
          const double last = _count[i] + 1;
          span[v][i] = static_cast<std::uint8_t>(std::clamp(place - reach, 0.0, last));
          span[v][i + 4] = static_cast<std::uint8_t>(255 - static_cast<int>(std::clamp(place + reach, 0.0, last)));
        }
    });
  }

  // Shows the test all cells that the triangle, grown by the margin, may touch. Whether one answered true.
  template <class Test>
  bool Visit(const Operand& operand, const Entered& entered, int triangle, Test&& test) {
    const std::array<int, 3>& corner = operand.corner[triangle];
    Span span = entered.span[corner[0]];
    for (int k = 1; k < 3; ++k)
      if (corner[k] >= 0) {
        const Span other = entered.span[corner[k]];
        span = span < other ? span : other;
      }
    int from[3], to[3], longest = 0;
    for (int i = 0; i < 3; ++i) {
      from[i] = std::max(span[i] - 1, 0);
      to[i] = std::min(254 - span[i + 4], _count[i] - 1);
      if (from[i] > to[i]) return false;
      longest = std::max(longest, to[i] - from[i]);
    }
    bool isAny = false;
    if (longest < 2) {
      // Most triangles: always eight corners, the same ones several times, are quicker than loops of unforeseen
      // lengths.
      const int x[] = {_offset[0][from[0]], _offset[0][to[0]]}, y[] = {_offset[1][from[1]], _offset[1][to[1]]},
                z[] = {_offset[2][from[2]], _offset[2][to[2]]};
      for (int corner = 0; corner < 8; ++corner)
        isAny |= test(_cell[x[corner & 1] + y[corner >> 1 & 1] + z[corner >> 2]]);
      return isAny;
    }
    const ZEOMathPoint& a = operand.position[corner[0]];
    const bool isFlat = corner[2] >= 0;
    const ZEOMathVector normal =
        isFlat ? (operand.position[corner[1]] - a) ^ (operand.position[corner[2]] - a) : ZEOMathVector();
    const double reach =
        0.5001 / _scale * (std::fabs(normal.GetX()) + std::fabs(normal.GetY()) + std::fabs(normal.GetZ())) +
        1.0001 * _margin * normal.Norm();
    for (int z = from[2]; z <= to[2]; ++z)
      for (int y = from[1]; y <= to[1]; ++y)
        for (int x = from[0]; x <= to[0]; ++x) {
          const ZEOMathPoint middle = _low + ZEOMathVector(x + 0.5, y + 0.5, z + 0.5) / _scale;
          if (std::fabs(normal * (middle - a)) <= reach)
            isAny |= test(_cell[_offset[0][x] + _offset[1][y] + _offset[2][z]]);
        }
    return isAny;
  }

  ZEOMathPoint _low;
  double _scale = 1, _margin;
  int _count[3];
  std::vector<int> _offset[3];  // of each cell along an axis; the sum of three is the place of a cell
  std::vector<unsigned char> _cell;
  std::vector<Entered> _entered;
};

// The box of all places where two operands may meet.
ZEOMathBox GetCommonBox(const std::vector<ZEOMathBox>& boxes, double margin) {
  ZEOMathBox common;
  for (std::size_t i = 0; i < boxes.size(); ++i)
    for (std::size_t j = i + 1; j < boxes.size(); ++j) {
      ZEOMathBox both = boxes[i];
      both.Inflate(margin);
      both.Clip(boxes[j]);
      common.Add(both);
    }
  common.Inflate(margin);
  return common;
}

void SelectTriangles(std::span<const Operand> operands, double margin, Selection& selection) {
  std::vector<ZEOMathBox> boxes;
  double total = 0;
  for (const Operand& operand : operands) {
    boxes.push_back(GetBox(operand));
    total += operand.nbTriangles;
  }
  const ZEOMathBox common = GetCommonBox(boxes, margin);
  const int count = static_cast<int>(operands.size());
  selection.triangles.resize(count);
  if (!common.IsEmpty()) {
    CellGrid grid(common, total, margin);
    for (const Operand& operand : operands) grid.Enter(operand);
    for (int k = 0; k < count; ++k) selection.triangles[k] = grid.GetNearOthers(operands[k], k);
  }
  for (int k = 0; k < count; ++k)
    if (operands[k].inside)
      selection.triangles[k] = Tabulate(operands[k].nbTriangles, LongBlock, [](int i) { return i; });
}

}  // namespace

void SelectBand(std::span<const Operand> operands, double tolerance, Band& band, Selection& selection) {
  SelectTriangles(operands, 2 * tolerance, selection);
  FillBand(operands, tolerance, band, selection);
}

void FillBand(std::span<const Operand> operands, double tolerance, Band& band, Selection& selection) {
  selection.vertexOffset.assign(1, 0);
  for (const Operand& operand : operands)
    selection.vertexOffset.push_back(selection.vertexOffset.back() + operand.nbVertices);
  selection.bandVertex = Tabulate(selection.vertexOffset.back(), LongBlock, [](int) { return -1; });

  ZEOMathBox box;
  RawVector<Source> sources;
  std::size_t count = 0;
  for (const auto& triangles : selection.triangles) count += triangles.size();
  sources.reserve(count);
  band.element.reserve(count);
  for (std::size_t k = 0; k < operands.size(); ++k)
    for (int triangle : selection.triangles[k]) {
      Element& element =
          band.element.emplace_back(Element{operands[k].corner[triangle], static_cast<int>(sources.size()), -1, false});
      sources.push_back({static_cast<int>(k), triangle, 1});
      for (int& vertex : element.vertex) {
        if (vertex < 0) continue;
        int& number = selection.bandVertex[selection.vertexOffset[k] + vertex];
        if (number < 0) {
          number = static_cast<int>(band.source.size());
          box.Add(operands[k].position[vertex]);
          band.operand.push_back(static_cast<int>(k));
          band.source.push_back(selection.vertexOffset[k] + vertex);
        }
        vertex = number;
      }
    }
  band.sources.Assign(std::move(sources));

  if (band.source.empty()) return;
  box.Inflate(4 * tolerance);
  const ZEOMathPoint middle = 0.5 * box.GetLow() + 0.5 * box.GetHigh();
  band.grid = Grid(middle, 0.5 * std::max({box.GetSize(0), box.GetSize(1), box.GetSize(2), 1e-300}));
  band.tolerance = tolerance / band.grid.GetStep();
  band.place.resize(band.source.size());
  ForEach(band.place.size(), LongBlock, [&](int i) {
    const int k = band.operand[i];
    band.place[i] = band.grid.Round(operands[k].position[band.source[i] - selection.vertexOffset[k]]);
  });
  band.shared.assign(band.place.size(), 0);
  band.mergedInto.resize(band.place.size());
  std::iota(band.mergedInto.begin(), band.mergedInto.end(), 0);
}

}  // namespace Arrangement
