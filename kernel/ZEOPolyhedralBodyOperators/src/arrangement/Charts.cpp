#include "Charts.h"

#include <cmath>
#include <numbers>
#include <optional>

#include "UnionFind.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshBars.h"

// Connected triangles that face along the same axis make a piece. Seen along that axis they all have the same
// orientation, so the number of them that cover a point is the winding number of the piece's border around it. The
// chart of a piece is the part where that number is one.
namespace Checks {

namespace {

using namespace Arrangement;

// A view along an axis: 2 * axis from its positive end, 2 * axis + 1 from its negative one.
using View = signed char;
constexpr View NoView = -1;

// Returns the view in which the triangle is largest and counter-clockwise, or `NoView` if rounding could have reversed
// it.
View GetView(const ZEOMathPoint& a, const ZEOMathPoint& b, const ZEOMathPoint& c) {
  const ZEOMathVector u = b - a, v = c - a, normal = u ^ v;
  // With equal weights, rounding would decide for each triangle of a face at 45 degrees.
  const double x = std::fabs(normal.GetX()), y = 1.03 * std::fabs(normal.GetY()), z = 1.07 * std::fabs(normal.GetZ());
  const int axis = x > y && x > z ? 0 : y > z ? 1 : 2;
  const double size = normal.GetCoord(axis);
  if (!(size * size > 1e-28 * u.SquareNorm() * v.SquareNorm())) return NoView;
  return static_cast<View>(2 * axis + (size < 0));
}

struct Place {
  double x, y;
};
using Segment = std::array<Place, 2>;

Place See(const ZEOMathPoint& point, View view) {
  const double x = point.GetCoord((view / 2 + 1) % 3), y = point.GetCoord((view / 2 + 2) % 3);
  return {view % 2 == 0 ? x : -x, y};
}

// A raster over a piece, with the cells that the border doesn't touch and winds around at most once.
class Raster {
 public:
  Raster(std::span<const Segment> border, int nbTriangles) {
    Place high = _low = border[0][0];
    for (const auto& [start, end] : border) {
      _low = {std::min(_low.x, start.x), std::min(_low.y, start.y)};
      high = {std::max(high.x, start.x), std::max(high.y, start.y)};
    }
    const double width = high.x - _low.x, height = high.y - _low.y;
    _nbColumns = static_cast<int>(std::clamp(std::sqrt(nbTriangles * width / height), 1.0, double(nbTriangles)));
    _nbRows = nbTriangles / _nbColumns;
    _scale = {_nbColumns / width, _nbRows / height};
    std::vector<Cell> cells(_nbColumns * _nbRows);
    for (const auto& [start, end] : border) Draw(ToCells(start), ToCells(end), cells);
    CountDoubts(cells);
  }

  // Returns whether the piece covers all cells of the triangle's box at most once.
  bool IsAlone(const Place& a, const Place& b, const Place& c) const {
    const Place low = ToCells({std::min({a.x, b.x, c.x}), std::min({a.y, b.y, c.y})});
    const Place high = ToCells({std::max({a.x, b.x, c.x}), std::max({a.y, b.y, c.y})});
    const int left = GetColumn(low.x), right = GetColumn(high.x) + 1;
    const int *below = &_doubts[GetRow(low.y) * (_nbColumns + 1)],
              *above = &_doubts[(GetRow(high.y) + 1) * (_nbColumns + 1)];
    return above[right] - above[left] == below[right] - below[left];
  }

 private:
  struct Cell {
    int step = 0;  // change of the winding number, along the middle of the row
    bool isOnBorder = false;
  };
  static constexpr double Margin = 0.01;  // of a cell, far beyond all rounding

  Place ToCells(const Place& place) const { return {(place.x - _low.x) * _scale.x, (place.y - _low.y) * _scale.y}; }
  int GetColumn(double x) const { return std::clamp(static_cast<int>(x), 0, _nbColumns - 1); }
  int GetRow(double y) const { return std::clamp(static_cast<int>(y), 0, _nbRows - 1); }

  void Draw(Place from, Place to, std::vector<Cell>& cells) const {
    const int step = to.y < from.y ? 1 : -1;  // the piece lies on the left
    if (to.y < from.y) std::swap(from, to);
    const auto getX = [&](double y) {
      return y <= from.y ? from.x : y >= to.y ? to.x : from.x + (y - from.y) / (to.y - from.y) * (to.x - from.x);
    };
    for (int row = GetRow(from.y - Margin); row <= GetRow(to.y + Margin); ++row) {
      const auto [left, right] = std::minmax({getX(row - 2 * Margin), getX(row + 1 + 2 * Margin)});
      Cell* cell = &cells[row * _nbColumns];
      for (int column = GetColumn(left - Margin); column <= GetColumn(right + Margin); ++column)
        cell[column].isOnBorder = true;
      if (from.y <= row + 0.5 && row + 0.5 < to.y) cell[GetColumn(left)].step += step;
    }
  }

  void CountDoubts(const std::vector<Cell>& cells) {
    _doubts.assign((_nbColumns + 1) * (_nbRows + 1), 0);
    for (int row = 0; row < _nbRows; ++row) {
      int *below = &_doubts[row * (_nbColumns + 1)], *above = below + _nbColumns + 1;
      for (int column = 0, winding = 0, count = 0; column < _nbColumns; ++column) {
        const Cell& cell = cells[row * _nbColumns + column];
        winding += cell.step;
        count += cell.isOnBorder || winding > 1;
        above[column + 1] = below[column + 1] + count;
      }
    }
  }

  Place _low, _scale;
  int _nbColumns, _nbRows;
  // By corner of the cells: the number of cells on its left and below it that may be covered more than once (a
  // summed-area table).
  std::vector<int> _doubts;
};

class ChartFinder {
 public:
  ChartFinder(const ZEOPolyMeshBars& bars, std::span<const ZEOMathPoint> position)
      : _bars(bars), _position(position), _count(bars.GetNbTriangles()) {
    _view =
        Tabulate(_count, LongBlock, [&](int t) { return GetView(GetCorner(t, 0), GetCorner(t, 1), GetCorner(t, 2)); });
  }

  RawVector<int> Run() {
    FindPieces();
    MakeRasters();
    RawVector<int> charts = Tabulate(_count, LongBlock, [&](int t) {
      const int chart = _chartOf[_piece[t]];
      if (chart < 0) return -1;
      const auto see = [&](int k) { return See(GetCorner(t, k), _view[t]); };
      return _raster[chart]->IsAlone(see(0), see(1), see(2)) ? chart : -1;
    });
    AddFans(charts);
    return charts;
  }

 private:
  const ZEOMathPoint& GetCorner(int triangle, int k) const { return _position[_bars.GetCorners(triangle)[k]]; }

  void FindPieces() {
    UnionFind pieces(_count);
    const RawVector<int> border = Collect<int>(_count, LongBlock, [&](int t, std::vector<int>& list) {
      for (int half = 3 * t; half < 3 * t + 3 && _view[t] != NoView; ++half) {
        const int other = _bars.GetAround(half), neighbour = ZEOPolyMeshBars::TriangleOf(other);
        if (_view[neighbour] != _view[t] || _bars.GetAround(other) != half ||
            _bars.GetStart(other) == _bars.GetStart(half))
          list.push_back(half);
        else if (neighbour < t)
          pieces.Join(t, neighbour);
      }
    });
    _piece = Tabulate(_count, LongBlock, [&](int t) { return pieces.Find(t); });
    _border = Tabulate(border.size(), LongBlock, [&](int i) { return std::pair(_piece[border[i] / 3], border[i]); });
    SortPairs(_border);
  }

  // Makes rasters of the pieces that have an inside.
  void MakeRasters() {
    RawVector<int> size = Repeat(_count, 0);
    const RawVector<int> stretch = FindRuns(_piece, std::equal_to());
    for (std::size_t i = 1; i < stretch.size(); ++i) size[_piece[stretch[i - 1]]] += stretch[i] - stretch[i - 1];
    const RawVector<int> run =
        FindRuns(_border, [](const auto& one, const auto& two) { return one.first == two.first; });
    const RawVector<int> large = Select(run.size() - 1, LongBlock,
                                        [&](int i) { return size[_border[run[i]].first] > 2 * (run[i + 1] - run[i]); });
    _chartOf = Repeat(_count, -1);
    _raster.resize(large.size());
    ForEach(large.size(), 1, [&](int chart) {
      const int begin = run[large[chart]], end = run[large[chart] + 1], piece = _border[begin].first;
      const auto see = [&](int vertex) { return See(_position[vertex], _view[piece]); };
      std::vector<Segment> border;
      for (int i = begin; i < end; ++i)
        border.push_back({see(_bars.GetStart(_border[i].second)), see(_bars.GetEnd(_border[i].second))});
      _raster[chart].emplace(border, size[piece]);
      _chartOf[piece] = chart;
    });
  }

  // ---- Fans ----

  // Gives the triangles around a vertex a chart of their own if there are many, as at the tip of a cone, and they lie
  // side by side. Their boxes all meet there.
  void AddFans(RawVector<int>& charts) const {
    constexpr int Many = 50;
    std::vector<int> nbAround(_position.size());
    for (int t = 0; t < _count; ++t)
      if (charts[t] < 0)
        for (const int vertex : _bars.GetCorners(t)) ++nbAround[vertex];
    int nbCharts = static_cast<int>(_raster.size());
    std::vector<char> isSeen;  // by half-edge
    for (int half = 0; half < 3 * _count; ++half) {
      if (charts[half / 3] >= 0 || nbAround[_bars.GetStart(half)] < Many) continue;
      isSeen.resize(3 * _count);
      if (isSeen[half]) continue;
      const std::vector<int> fan = GetFan(half);
      for (const int other : fan) isSeen[other] = 1;
      if (!AreSideBySide(fan)) continue;
      for (const int other : fan)
        if (charts[other / 3] < 0) charts[other / 3] = nbCharts;
      ++nbCharts;
    }
  }

  // Returns the opposite half-edge, or -1 unless just two triangles meet there.
  int GetOpposite(int half) const {
    const int other = _bars.GetAround(half);
    return other != half && _bars.GetAround(other) == half ? other : -1;
  }

  // Returns the half-edges that start at the same vertex, of triangles that are connected there.
  std::vector<int> GetFan(int start) const {
    using Bars = ZEOPolyMeshBars;
    std::vector<int> fan = {start};
    for (int half = start; (half = GetOpposite(Bars::Next(Bars::Next(half)))) >= 0; fan.push_back(half))
      if (half == start) return fan;
    for (int half = start; (half = GetOpposite(half)) >= 0;) fan.push_back(half = Bars::Next(half));
    return fan;
  }

  // Returns whether all triangles have the same orientation seen from one side, and surround the vertex no more than
  // once.
  bool AreSideBySide(const std::vector<int>& fan) const {
    const auto getArms = [&](int half) {
      const ZEOMathPoint& tip = _position[_bars.GetStart(half)];
      return std::pair(_position[_bars.GetEnd(half)] - tip, _position[_bars.GetEnd(ZEOPolyMeshBars::Next(half))] - tip);
    };
    ZEOMathVector axis;
    for (const int half : fan) {
      const auto [u, v] = getArms(half);
      axis = axis + (1 / std::max((u ^ v).Norm(), 1e-300)) * (u ^ v);
    }
    if (axis.SquareNorm() == 0) return false;
    axis.Normalize();
    double angle = 0;
    for (const int half : fan) {
      const auto [u, v] = getArms(half);
      const double sine = (u ^ v) * axis;
      if (!(sine > 1e-14 * u.Norm() * v.Norm())) return false;
      angle += std::atan2(sine, u * v - (u * axis) * (v * axis));
    }
    return angle < 2 * std::numbers::pi + 1e-6;
  }

  const ZEOPolyMeshBars& _bars;
  std::span<const ZEOMathPoint> _position;
  const int _count;
  RawVector<View> _view;                   // by triangle
  RawVector<int> _piece;                   // by triangle: the first triangle of its piece
  RawVector<std::pair<int, int>> _border;  // piece and half-edge, sorted
  RawVector<int> _chartOf;                 // by piece, -1 for none
  std::vector<std::optional<Raster>> _raster;
};

}  // namespace

RawVector<int> FindCharts(const ZEOPolyMeshBars& bars, std::span<const ZEOMathPoint> position) {
  return ChartFinder(bars, position).Run();
}

}  // namespace Checks
