/*
 * Proposes places for further points where a triangle stands on a finely divided bar, either as
 * rows inside the triangle or as divisions of its two other bars. Both functions measure the
 * triangle through `Standing`, as shares along the bar and a height above it, and take strides
 * that are powers of 4, so that places thin out away from the bar.
 */
#include "SparePlaces.h"

#include <cmath>
#include <numeric>

#include "SharePlane.h"

namespace Arrangement {

namespace {

constexpr double Whole = SharePlane::Whole;

// A triangle that stands on its bar k, with the points that divide this bar.
struct Standing {
  Standing(const Band& band, const Element& element, int k)
      : bar(element.vertex[k], element.vertex[(k + 1) % 3]),
        apex(element.vertex[(k + 2) % 3]),
        points(band.snapped[bar]),
        start(ToReal(band.place[bar.a])),
        along(ToReal(band.place[bar.b]) - start),
        square(Dot(along, along)) {
    const Real3 toApex = ToReal(band.place[apex]) - start;
    // For a bar from (0,0,0) to (10,0,0) and an apex at (4,3,0), the share is 40 / 100 = 0.4 and
    // `up` is (0,3,0).
    apexShare = Dot(toApex, along) / square;
    up = toApex - apexShare * along;
  }

  // The order matters twice: the initializers build on earlier members, and `GetSparePlaces`
  // unpacks the members by position.
  Bar bar;
  int apex;
  std::span<const BarDivisions::Point> points;
  Real3 start, along, up;  // `up` runs from the bar to the apex, perpendicular to the bar
  double square, apexShare;
};

}  // namespace

std::vector<GridPoint> GetSparePlaces(const Band& band, const Element& element, int k) {
  const auto [bar, apex, points, start, along, up, square, apexShare] = Standing(band, element, k);
  std::vector<GridPoint> places;
  // With 40 points the strides are 4 and 16. Wider strides give higher rows.
  for (std::size_t stride = 4; 2 * stride < points.size(); stride *= 4)
    for (std::size_t i = stride; i < points.size(); i += stride) {
      // With these ratios, no row has positions on the faces of regular bodies, since no power of 4 makes them nearly
      // whole.
      const double from = points[i - stride].share / Whole, width = points[i].share / Whole - from;
      const double share = from + 0.41245 * width, height = 0.8381 * width * std::sqrt(square);
      const double rise = height / std::sqrt(Dot(up, up)), room = 1.25 * rise;
      // At height `room` the triangle reaches from `room * apexShare` to `1 - room * (1 -
      // apexShare)`; for 0.4 and an apex share of 0.5, from 0.2 to 0.8. The factor 1.25 keeps a
      // margin to the sides. If `up` is zero, `room` is not below 1 and the place is dropped.
      if (height < Limits::SpareHeight * band.tolerance ||
          !(share > room * apexShare && 1 - share > room * (1 - apexShare) && room < 1))
        continue;
      const Real3 place = start + share * along + rise * up;
      places.push_back({std::llrint(place[0]), std::llrint(place[1]), std::llrint(place[2])});
    }
  return places;
}

std::vector<BarDivisions::Entry> GetSparePlacesBeside(const Band& band, const Element& element, int k) {
  const Standing triangle(band, element, k);
  const auto& points = triangle.points;
  // The triangle's height, counted in mean distances between the bar's points.
  const double height = std::sqrt(Dot(triangle.up, triangle.up) / triangle.square) * double(points.size());
  std::vector<BarDivisions::Entry> places;
  std::size_t stride = 4;
  while (double(stride) < height) stride *= 4;
  for (std::size_t i = stride; i < points.size() && 4 * stride < points.size(); i += stride) {
    const double share = std::midpoint(points[i - 1].share, points[i].share) / Whole, top = triangle.apexShare;
    const int end = share < top ? triangle.bar.a : triangle.bar.b;
    // Follows `up` from the bar to the side it meets: share 0.2 with the apex at 0.5 lies 0.4 of
    // the way from `bar.a` to the apex.
    const double fromEnd = std::rint(Whole * (share < top ? share / top : (1 - share) / (1 - top)));
    const Bar beside(end, triangle.apex);
    // Sides that already have enough points are passed over. The share counts from `beside.a`, so
    // it is turned round if the bar starts at the apex.
    if (stride * band.snapped[beside].size() < points.size())
      places.push_back({beside, {-1, end == beside.a ? fromEnd : Whole - fromEnd}});
  }
  return places;
}

}  // namespace Arrangement
