#include "ZEOPolygonalTools/ZEOPolyOutline2D.h"

#include <algorithm>
#include <utility>

#include "ZEOPolygonalTools/ZEOPolyTriangulator.h"
#include "ZEOPolyhedralMathematics/ZEOPolyExactArithmetic.h"

namespace {

struct Plane {
  static constexpr bool HasExactCircles = true;

  std::vector<ZEOMathPoint2D> places;
  ZEOPolyExactArithmetic arithmetic{2};

  int Turn(int a, int b, int c) const { return arithmetic.Orient2D(places[a], places[b], places[c]); }
  bool IsInCircle(int a, int b, int c, int d) const {
    return arithmetic.InCircle2D(places[a], places[b], places[c], places[d]) > 0;
  }
};

// Appends three corners far outside all places.
void AppendFarTriangle(std::vector<ZEOMathPoint2D>& places) {
  double low[2] = {places[0].GetX(), places[0].GetY()}, high[2] = {low[0], low[1]};
  for (const ZEOMathPoint2D& place : places) {
    for (int axis = 0; axis < 2; ++axis) {
      low[axis] = std::min(low[axis], place.GetCoord(axis));
      high[axis] = std::max(high[axis], place.GetCoord(axis));
    }
  }
  const double x = 0.5 * (low[0] + high[0]), y = 0.5 * (low[1] + high[1]);
  const double size = std::max(high[0] - low[0], high[1] - low[1]);
  places.emplace_back(x - 40 * size, y - 20 * size);
  places.emplace_back(x + 40 * size, y - 20 * size);
  places.emplace_back(x, y + 40 * size);
}

// Calls `insert` for 0 to count - 1: first for a few numbers spread over the range, then for those in between.
// Neighbours in the outline are inserted soon after each other, and no point is surrounded by many triangles.
template <class Insert>
bool InsertCoarseToFine(int count, Insert&& insert) {
  int step = 1;
  while (step < count) step *= 2;
  if (!insert(0)) return false;
  for (; step > 1; step /= 2) {
    for (int k = step / 2; k < count; k += step) {
      if (!insert(k)) return false;
    }
  }
  return true;
}

// The bars of an outline, by their start. A border bar counts in its own direction only, other bars in both.
class Laid {
 public:
  struct Bar {
    int to;
    bool isBorder;
    int next;  // next bar from the same place
  };

  explicit Laid(const ZEOPolyOutline2D& outline) : _first(outline.places.size(), -1) {
    _bars.reserve(outline.bars.size());
    for (const ZEOPolyOutline2D::Bar& bar : outline.bars) {
      Set(bar.from, bar.to, bar.isBorder);
      if (!bar.isBorder) Set(bar.to, bar.from, false);
    }
  }
  int Count() const { return static_cast<int>(_bars.size()); }
  const Bar* Find(int from, int to) const {
    int bar = from < std::ssize(_first) ? _first[from] : -1;
    while (bar >= 0 && _bars[bar].to != to) bar = _bars[bar].next;
    return bar < 0 ? nullptr : &_bars[bar];
  }

 private:
  void Set(int from, int to, bool isBorder) {
    if (const Bar* known = Find(from, to)) {
      _bars[known - _bars.data()].isBorder |= isBorder;
    } else {
      _bars.push_back({to, isBorder, std::exchange(_first[from], Count())});
    }
  }

  std::vector<int> _first;  // by place
  std::vector<Bar> _bars;
};

// Triangulates a convex outline of four corners, as most planar faces have. Returns false for any other outline.
bool CutQuadrangle(const ZEOPolyOutline2D& outline, std::vector<std::array<int, 3>>& triangles) {
  if (outline.places.size() != 4 || outline.bars.size() != 4) return false;
  std::array<int, 4> next{};
  for (const ZEOPolyOutline2D::Bar& bar : outline.bars) {
    if (!bar.isBorder) return false;
    next[bar.from] = bar.to;
  }
  const int a = 0, b = next[a], c = next[b], d = next[c];
  const Plane plane{outline.places};
  if (next[d] != a || plane.Turn(a, b, c) <= 0 || plane.Turn(b, c, d) <= 0 || plane.Turn(c, d, a) <= 0 ||
      plane.Turn(d, a, b) <= 0) {
    return false;
  }
  if (plane.IsInCircle(a, b, c, d)) {
    triangles = {{a, b, d}, {b, c, d}};
  } else {
    triangles = {{a, b, c}, {a, c, d}};
  }
  return true;
}

// Returns for each triangle whether it can be reached from the left side of the border without crossing the border.
// Returns an empty list if a bar of the outline is missing.
template <class Triangles>
std::vector<char> FindInside(const Triangles& all, const Laid& laid) {
  std::vector<char> isInside(all.size());
  std::vector<int> open;
  const auto reach = [&](int triangle) {
    if (std::exchange(isInside[triangle], 1) == 0) open.push_back(triangle);
  };
  int nbFoundBars = 0;
  for (std::size_t t = 0; t < all.size(); ++t) {
    for (int k = 0; k < 3; ++k) {
      const Laid::Bar* bar = all[t].fixed[k] ? laid.Find(all[t].vertex[k], all[t].vertex[(k + 1) % 3]) : nullptr;
      if (!bar) continue;
      ++nbFoundBars;
      if (bar->isBorder) reach(static_cast<int>(t));
    }
  }
  if (nbFoundBars != laid.Count()) return {};
  while (!open.empty()) {
    const auto& triangle = all[open.back()];
    open.pop_back();
    for (int k = 0; k < 3; ++k) {
      const Laid::Bar* bar = triangle.fixed[k] ? laid.Find(triangle.vertex[k], triangle.vertex[(k + 1) % 3]) : nullptr;
      if (!triangle.fixed[k] || (bar && !bar->isBorder)) reach(triangle.neighbour[k]);
    }
  }
  return isInside;
}

}  // namespace

bool ZEOPolyTriangulateOutline(const ZEOPolyOutline2D& outline, std::vector<std::array<int, 3>>& triangles) {
  triangles.clear();
  const int count = static_cast<int>(outline.places.size());
  if (count < 3) return false;
  if (CutQuadrangle(outline, triangles)) return true;
  Plane plane;
  plane.places.reserve(count + 3);
  plane.places = outline.places;
  AppendFarTriangle(plane.places);
  ZEOPolyTriangulator<Plane> triangulator;
  triangulator.Start(plane, count + 3, count, count + 1, count + 2);
  if (!InsertCoarseToFine(count, [&](int place) { return triangulator.Insert(place) == place; })) return false;

  for (const ZEOPolyOutline2D::Bar& bar : outline.bars) {
    if (!triangulator.Lay(bar.from, bar.to)) return false;
  }

  const auto& all = triangulator.GetTriangles();
  const std::vector<char> isInside = FindInside(all, Laid(outline));
  if (isInside.empty()) return false;
  for (std::size_t t = 0; t < all.size(); ++t) {
    if (!isInside[t]) continue;
    const std::array<int, 3>& corners = all[t].vertex;
    if (*std::max_element(corners.begin(), corners.end()) >= count) return false;
    triangles.push_back(corners);
  }
  return !triangles.empty();
}
