#include "ZEOPolygonalTools/ZEOPolyOutline2D.h"

#include <algorithm>

#include "ZEOPolygonalTools/ZEOPolyTriangulator.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOPolyhedralMathematics/ZEOPolyExactArithmetic.h"

namespace {

struct Plane {
  std::vector<ZEOMathPoint2D> places;
  ZEOPolyExactArithmetic arithmetic{2};

  int Turn(int a, int b, int c) const { return arithmetic.Orient2D(places[a], places[b], places[c]); }
  bool IsInCircle(int a, int b, int c, int d) const {
    return arithmetic.InCircle2D(places[a], places[b], places[c], places[d]) > 0;
  }
};

// Three corners far around all places.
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

// Calls insert for 0 to count - 1, a few all over first, then those between: neighbours in the outline come soon after
// each other, and no point is surrounded by many triangles.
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

}  // namespace

bool ZEOPolyTriangulateOutline(const ZEOPolyOutline2D& outline, std::vector<std::array<int, 3>>& triangles) {
  triangles.clear();
  const int count = static_cast<int>(outline.places.size());
  if (count < 3) return false;
  Plane plane{outline.places};
  AppendFarTriangle(plane.places);
  ZEOPolyTriangulator<Plane> triangulator;
  triangulator.Start(plane, count + 3, count, count + 1, count + 2);
  if (!InsertCoarseToFine(count, [&](int place) { return triangulator.Insert(place) == place; })) return false;

  ZEOMapOfIntIntToInt isBorder;
  for (const ZEOPolyOutline2D::Bar& bar : outline.bars) {
    if (!triangulator.Lay(bar.from, bar.to)) return false;
    isBorder.Set(bar.from, bar.to, bar.isBorder);
    if (!bar.isBorder) isBorder.Set(bar.to, bar.from, 0);
  }

  std::vector<int> regionOf;
  std::vector<char> isInside(triangulator.GetRegions(regionOf));
  const auto& all = triangulator.GetTriangles();
  int nbFoundBars = 0;
  for (std::size_t t = 0; t < all.size(); ++t) {
    for (int k = 0; k < 3; ++k) {
      int border = 0;
      if (!all[t].fixed[k] || !isBorder.Locate(all[t].vertex[k], all[t].vertex[(k + 1) % 3], border)) continue;
      ++nbFoundBars;
      if (border) isInside[regionOf[t]] = 1;
    }
  }
  if (nbFoundBars != isBorder.Size()) return false;

  for (std::size_t t = 0; t < all.size(); ++t) {
    if (!isInside[regionOf[t]]) continue;
    const std::array<int, 3>& corners = all[t].vertex;
    if (*std::max_element(corners.begin(), corners.end()) >= count) return false;
    triangles.push_back(corners);
  }
  return !triangles.empty();
}
