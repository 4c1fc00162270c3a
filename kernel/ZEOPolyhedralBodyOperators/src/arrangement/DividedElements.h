#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <numeric>
#include <utility>
#include <vector>

#include "Band.h"
#include "ZEOPolygonalTools/ZEOPolyTriangulator.h"

namespace Arrangement {

// The pieces of the elements that a step divides.
struct DividedElements {
  // A part of one element between fixed bars.
  struct Area {
    int element;
    int begin, end;  // range of its triangles
    // Range of its fixed bars, each as its triangle runs. A bar that ends inside the area comes twice, and one without
    // length is left out.
    int beginOutline, endOutline;
    std::uint64_t outlineHash;
  };
  RawVector<Area> area;
  RawVector<std::array<int, 3>> triangle;
  RawVector<std::array<int, 2>> outline;

  // Joins the lists, one after the other.
  static DividedElements Join(const std::vector<DividedElements>& lists);
  // If elements that lie in one plane have areas with the same outline, gives these areas the same triangles: those of
  // the first one.
  void ShareTriangles();
};

// An element with the points and bars that divide it. Its corners are the local points 0, 1 and 2, in a quadrangle
// also 3.
struct Division {
  int element;
  std::vector<int> vertex;  // by local point
  std::vector<std::array<int, 2>> bars;
  int nbCorners = 3;
};

// Divides an element by a constrained Delaunay triangulation, and appends the pieces. For `Plane` see
// ZEOPolyTriangulator.
template <class Plane>
class Divider {
 public:
  void Run(Plane& plane, Division& division, DividedElements& pieces) {
    const int nbPoints = static_cast<int>(division.vertex.size());
    if (division.nbCorners == 3)
      _triangulator.Start(plane, nbPoints, 0, 1, 2);
    else
      _triangulator.Start(plane, nbPoints, 0, 1, 2, 3);
    SortCoarseToFine(plane, division.bars);
    // Bars without length, where two sides meet, come first: no other bar may pass between these sides.
    std::ranges::stable_partition(division.bars,
                                  [&](const auto& bar) { return division.vertex[bar[0]] == division.vertex[bar[1]]; });
    for (const auto& bar : division.bars) {
      const int a = _triangulator.Insert(bar[0]), b = _triangulator.Insert(bar[1]);
      _triangulator.Lay(a, b);
    }
    _lone.clear();
    for (int point = division.nbCorners; point < nbPoints; ++point) {
      if (!_triangulator.IsInserted(point)) _lone.push_back(point);
    }
    SortCoarseToFine(plane, _lone);
    for (const int point : _lone) _triangulator.Insert(point);
    AppendAreas(division, pieces);
  }

 private:
  // Brings items into a random order, which is always the same, in rounds that double their number (a biased randomized
  // insertion order). Each round runs from one side to the other. So the search for the next point is short, even along
  // a row of points, where triangles lie side by side.
  template <class Item>
  static void SortCoarseToFine(const Plane& plane, std::vector<Item>& items) {
    std::uint64_t random = 1;
    for (std::size_t i = items.size(); i > 1; --i) {
      random = Mix(random + i);
      std::swap(items[i - 1], items[random % i]);
    }
    constexpr std::size_t few = 64;
    if (items.size() < few) return;
    const int axis = GetLongerAxis(plane, items);
    std::vector<std::pair<double, Item>> round;
    for (std::size_t begin = few / 2; begin < items.size(); begin *= 2) {
      const std::size_t end = std::min(2 * begin, items.size());
      round.clear();
      for (std::size_t i = begin; i < end; ++i) round.emplace_back(plane.GetPlace(GetPoint(items[i]))[axis], items[i]);
      std::sort(round.begin(), round.end());
      for (std::size_t i = begin; i < end; ++i) items[i] = round[i - begin].second;
    }
  }
  template <class Item>
  static int GetLongerAxis(const Plane& plane, const std::vector<Item>& items) {
    std::array<double, 2> low = plane.GetPlace(GetPoint(items[0])), high = low;
    for (const Item& item : items) {
      const std::array<double, 2> place = plane.GetPlace(GetPoint(item));
      for (int axis = 0; axis < 2; ++axis) {
        low[axis] = std::min(low[axis], place[axis]);
        high[axis] = std::max(high[axis], place[axis]);
      }
    }
    return high[0] - low[0] < high[1] - low[1] ? 1 : 0;
  }
  static int GetPoint(int point) { return point; }
  static int GetPoint(const std::array<int, 2>& bar) { return bar[0]; }

  void AppendAreas(const Division& division, DividedElements& pieces) {
    const auto& triangles = _triangulator.GetTriangles();
    SortByArea(_triangulator.GetRegions(_areaOf));
    int last = -1;
    for (int t : _order) {
      if (_areaOf[t] != last) {
        const int begin = static_cast<int>(pieces.triangle.size()), outline = static_cast<int>(pieces.outline.size());
        pieces.area.push_back({division.element, begin, begin, outline, outline, 0});
        last = _areaOf[t];
      }
      auto& area = pieces.area.back();
      const auto& triangle = triangles[t];
      std::array<int, 3> vertex;
      for (int k = 0; k < 3; ++k) vertex[k] = division.vertex[triangle.vertex[k]];
      pieces.triangle.push_back(vertex);
      for (int k = 0; k < 3; ++k) {
        if (!triangle.fixed[k] || vertex[k] == vertex[(k + 1) % 3]) continue;
        pieces.outline.push_back({vertex[k], vertex[(k + 1) % 3]});
        area.outlineHash += Mix(Bar(vertex[k], vertex[(k + 1) % 3]));
      }
      area.end = static_cast<int>(pieces.triangle.size());
      area.endOutline = static_cast<int>(pieces.outline.size());
    }
  }

  // Sorts the triangles by area.
  void SortByArea(int nbAreas) {
    _next.assign(nbAreas + 1, 0);
    for (const int area : _areaOf) ++_next[area + 1];
    std::partial_sum(_next.begin(), _next.end(), _next.begin());
    _order.resize(_areaOf.size());
    for (std::size_t i = 0; i < _areaOf.size(); ++i) _order[_next[_areaOf[i]]++] = static_cast<int>(i);
  }

  ZEOPolyTriangulator<Plane> _triangulator;
  std::vector<int> _lone;  // points on no bar
  std::vector<int> _areaOf, _next, _order;
};

// Divides the given elements on many threads. `prepare(element, plane, division)` defines how. `countPoints(element)`
// returns about how many points divide an element, since some have thousands. Returns the pieces in the order of the
// elements.
template <class Plane, class Prepare, class CountPoints = std::size_t (*)(int)>
DividedElements DivideAll(
    std::span<const int> elements, Prepare&& prepare, CountPoints countPoints = [](int) -> std::size_t { return 0; }) {
  const std::vector<int> blocks =
      BalanceBlocks(elements.size(), ShortBlock / 2, [&](int i) { return 3.0 + double(countPoints(elements[i])); });
  std::vector<DividedElements> lists(blocks.size() - 1);
  RunTasks(static_cast<int>(lists.size()), [&](int block) {
    Divider<Plane> divider;
    Plane plane;
    Division division;
    DividedElements pieces;
    for (int i = blocks[block]; i < blocks[block + 1]; ++i) {
      division.element = elements[i];
      division.vertex.clear();
      division.bars.clear();
      prepare(elements[i], plane, division);
      divider.Run(plane, division, pieces);
    }
    lists[block] = std::move(pieces);
  });
  return DividedElements::Join(lists);
}

// Replaces the divided elements of the band by their pieces.
void ReplaceElements(Band& band, const DividedElements& pieces);

// Returns whether d lies inside the circle through a, b and c beyond all rounding, also that of the corners to steps of
// the grid. So the diagonals of rectangles stay as they are.
inline bool IsClearlyInCircle(const std::array<double, 2>& a, const std::array<double, 2>& b,
                              const std::array<double, 2>& c, const std::array<double, 2>& d) {
  const double ax = a[0] - d[0], ay = a[1] - d[1], bx = b[0] - d[0], by = b[1] - d[1], cx = c[0] - d[0],
               cy = c[1] - d[1];
  const double aa = ax * ax + ay * ay, bb = bx * bx + by * by, cc = cx * cx + cy * cy;
  const double value = aa * (bx * cy - by * cx) + bb * (cx * ay - cy * ax) + cc * (ax * by - ay * bx);
  const double size = aa * (std::fabs(bx * cy) + std::fabs(by * cx)) + bb * (std::fabs(cx * ay) + std::fabs(cy * ax)) +
                      cc * (std::fabs(ax * by) + std::fabs(ay * bx));
  const double square = std::max({aa, bb, cc});
  return value > 1e-12 * size + 16 * square * std::sqrt(square);
}

}  // namespace Arrangement
