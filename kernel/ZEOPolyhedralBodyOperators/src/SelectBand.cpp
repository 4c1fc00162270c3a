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
constexpr int BlockSize = 8192;

ZEOMathBox GetBox(const Operand& operand) {
  return tbb::parallel_reduce(
      Range(operand.firstVertex, operand.nbVertices, BlockSize), ZEOMathBox(),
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
  static constexpr unsigned char Several = 255;

  CellGrid(const ZEOMathBox& box, double triangles, double margin) : _margin(margin) {
    const double widest = std::max({box.GetSize(0), box.GetSize(1), box.GetSize(2)});
    const double size = std::max(widest / std::clamp(1.3 * std::cbrt(triangles), 1.0, 200.0), 4 * margin);
    _scale = size > 0 ? 1 / size : 1;
    _low = box.GetLow();
    std::size_t cells = 1;
    for (int i = 0; i < 3; ++i) {
      _count[i] = static_cast<int>(box.GetSize(i) * _scale) + 1;
      cells *= _count[i];
    }
    _cell.resize(cells);
  }

  // Operands above 253 count as several at once: that only makes the band wider.
  void Enter(const Operand& operand, int triangle, int number) {
    const unsigned char mark = static_cast<unsigned char>(number < 254 ? number + 1 : Several);
    Visit(operand, triangle, [&](unsigned char& cell) {
      const unsigned char old = std::atomic_ref(cell).load(std::memory_order_relaxed);
      if (old != mark && old != Several)
        std::atomic_ref(cell).store(old == 0 ? mark : Several, std::memory_order_relaxed);
      return false;
    });
  }
  bool IsNearOthers(const Operand& operand, int triangle) {
    return Visit(operand, triangle, [](unsigned char& cell) { return cell == Several; });
  }

 private:
  // The cells that the triangle, grown by the margin, may touch, until one answers true.
  template <class Test>
  bool Visit(const Operand& operand, int triangle, Test&& test) {
    const std::array<int, 3>& corner = operand.corner[triangle];
    const ZEOMathPoint& a = operand.position[corner[0]];
    const ZEOMathPoint& b = corner[1] < 0 ? a : operand.position[corner[1]];
    const ZEOMathPoint& c = corner[2] < 0 ? b : operand.position[corner[2]];
    int from[3], to[3];
    for (int i = 0; i < 3; ++i) {
      const double low = std::min({a.GetCoord(i), b.GetCoord(i), c.GetCoord(i)}) - _margin - _low.GetCoord(i);
      const double high = std::max({a.GetCoord(i), b.GetCoord(i), c.GetCoord(i)}) + _margin - _low.GetCoord(i);
      if (high < 0 || low * _scale >= _count[i]) return false;
      from[i] = static_cast<int>(std::max(low * _scale, 0.0));
      to[i] = static_cast<int>(std::min(high * _scale, _count[i] - 1.0));
    }
    const bool isWide = (to[0] - from[0] + 1) * (to[1] - from[1] + 1) * (to[2] - from[2] + 1) > 30;
    const ZEOMathVector normal = isWide ? (b - a) ^ (c - a) : ZEOMathVector();
    const double reach =
        0.5 / _scale * (std::fabs(normal.GetX()) + std::fabs(normal.GetY()) + std::fabs(normal.GetZ())) +
        _margin * normal.Norm();
    for (int z = from[2]; z <= to[2]; ++z)
      for (int y = from[1]; y <= to[1]; ++y) {
        unsigned char* row = &_cell[(std::size_t(z) * _count[1] + y) * _count[0]];
        for (int x = from[0]; x <= to[0]; ++x) {
          if (isWide) {
            const ZEOMathPoint middle = _low + ZEOMathVector(x + 0.5, y + 0.5, z + 0.5) / _scale;
            if (std::fabs(normal * (middle - a)) > reach * 1.0001) continue;
          }
          if (test(row[x])) return true;
        }
      }
    return false;
  }

  ZEOMathPoint _low;
  double _scale = 1, _margin;
  int _count[3];
  std::vector<unsigned char> _cell;
};

template <class Visit>
void ForAllTriangles(const Operand& operand, Visit&& visit) {
  tbb::parallel_for(Range(0, operand.nbTriangles, BlockSize), [&](const Range& range) {
    for (int i = range.begin(); i < range.end(); ++i) visit(i);
  });
}

// The triangles that pass the test, in order.
template <class Test>
std::vector<int> SelectTriangles(const Operand& operand, Test&& test) {
  const int blocks = (operand.nbTriangles + BlockSize - 1) / BlockSize;
  std::vector<std::vector<int>> lists(blocks);
  tbb::parallel_for(0, blocks, [&](int block) {
    const int end = std::min((block + 1) * BlockSize, operand.nbTriangles);
    for (int i = block * BlockSize; i < end; ++i)
      if (test(i)) lists[block].push_back(i);
  });
  std::vector<int> all;
  for (const auto& list : lists) all.insert(all.end(), list.begin(), list.end());
  return all;
}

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
    for (int k = 0; k < count; ++k)
      if (boxes[k].IsIntersecting(common)) ForAllTriangles(operands[k], [&](int i) { grid.Enter(operands[k], i, k); });
    for (int k = 0; k < count; ++k)
      if (boxes[k].IsIntersecting(common))
        selection.triangles[k] = SelectTriangles(operands[k], [&](int i) { return grid.IsNearOthers(operands[k], i); });
  }
  for (int k = 0; k < count; ++k)
    if (operands[k].inside) selection.triangles[k] = SelectTriangles(operands[k], [](int) { return true; });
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
  selection.bandVertex.assign(selection.vertexOffset.back(), -1);

  ZEOMathBox box;
  std::vector<ZEOMathPoint> position;
  for (std::size_t k = 0; k < operands.size(); ++k)
    for (int triangle : selection.triangles[k]) {
      Element element{operands[k].corner[triangle], 0, -1, false};
      for (int& vertex : element.vertex) {
        if (vertex < 0) continue;
        int& number = selection.bandVertex[selection.vertexOffset[k] + vertex];
        if (number < 0) {
          number = static_cast<int>(position.size());
          position.push_back(operands[k].position[vertex]);
          box.Add(position.back());
          band.operand.push_back(static_cast<int>(k));
          band.source.push_back(selection.vertexOffset[k] + vertex);
        }
        vertex = number;
      }
      const Source source{static_cast<int>(k), triangle, 1};
      element.sources = band.sources.Add({&source, 1});
      band.element.push_back(element);
    }

  if (position.empty()) return;
  box.Inflate(4 * tolerance);
  const ZEOMathPoint middle = 0.5 * box.GetLow() + 0.5 * box.GetHigh();
  band.grid = Grid(middle, 0.5 * std::max({box.GetSize(0), box.GetSize(1), box.GetSize(2), 1e-300}));
  band.tolerance = tolerance / band.grid.GetStep();
  band.place.resize(position.size());
  tbb::parallel_for(std::size_t(0), position.size(),
                    [&](std::size_t i) { band.place[i] = band.grid.Round(position[i]); });
  band.shared.assign(position.size(), 0);
  band.mergedInto.resize(position.size());
  std::iota(band.mergedInto.begin(), band.mergedInto.end(), 0);
}

}  // namespace Arrangement
