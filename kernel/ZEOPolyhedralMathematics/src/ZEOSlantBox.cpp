/*
 * Builds slanted boxes, each given by a middle, three perpendicular axes and half widths, around
 * points or other boxes. For points, the axes follow the longest bar between neighbours and the
 * point farthest from its line. For boxes, they are taken from the largest one. Both then measure
 * the extent along each axis and move the middle to its centre.
 */
#include "ZEOPolyhedralMathematics/ZEOSlantBox.h"

#include <algorithm>

namespace {

// Returns any direction perpendicular to a unit vector.
ZEOMathVector GetSquareTo(const ZEOMathVector& unit) {
  // Crossing with an axis that is far from parallel keeps the product at least 0.5 long, so
  // normalizing it is accurate.
  ZEOMathVector square = unit ^ (std::fabs(unit.GetX()) < 0.5 ? ZEOMathI : ZEOMathJ);
  square.Normalize();
  return square;
}

}  // namespace

// There has to be at least one point, as `points[0]` is the reference for all measurements.
ZEOSlantBox ZEOSlantBox::Around(std::span<const ZEOMathPoint> points, double margin) {
  ZEOMathVector along, across;
  // The first bar closes the loop from the last point.
  for (std::size_t k = 0; k < points.size(); ++k)
    if (const ZEOMathVector bar = points[k] - points[k == 0 ? points.size() - 1 : k - 1];
        bar.SquareNorm() > along.SquareNorm())
      along = bar;
  const double rounding = 2e-15 * along.Norm();  // below this width, the direction of `across` isn't reliable
  along.Normalize();
  for (const ZEOMathPoint& point : points) {
    const ZEOMathVector way = point - points[0], perpendicular = way - (way * along) * along;
    if (perpendicular.SquareNorm() > across.SquareNorm()) across = perpendicular;
  }
  if (across.Norm() > rounding) {
    across.Normalize();
    across = across - (across * along) * along;  // again, to be exactly perpendicular
    across.Normalize();
  } else {
    across = GetSquareTo(along);
  }
  ZEOSlantBox box{points[0], {along, across, along ^ across}, {}};
  for (int k = 0; k < 3; ++k) {
    double low = 0, high = 0;
    for (const ZEOMathPoint& point : points) {
      const double place = (point - points[0]) * box.axis[k];
      low = std::min(low, place);
      high = std::max(high, place);
    }
    // Example: low -1 and high 5 move the middle by 2 and give a half width of 3 plus the margin.
    box.middle = box.middle + 0.5 * (low + high) * box.axis[k];
    box.half[k] = 0.5 * (high - low) + margin;
  }
  return box;
}

ZEOSlantBox ZEOSlantBox::Around(std::span<const ZEOSlantBox> boxes) {
  // `boxes` must not be empty, because the result of `max_element` is dereferenced.
  const ZEOSlantBox& largest =
      *std::ranges::max_element(boxes, {}, [](const ZEOSlantBox& box) { return box.half[0] * box.half[1]; });
  ZEOSlantBox all = largest;
  for (int k = 0; k < 3; ++k) {
    double low = 0, high = 0;
    for (const ZEOSlantBox& box : boxes) {
      double reach = 0;
      // A box reaches as far as its projected half axes add up to: half widths 1 and 1, turned by
      // 45 degrees, reach about 1.41.
      for (int i = 0; i < 3; ++i) reach += box.half[i] * std::fabs(box.axis[i] * largest.axis[k]);
      const double place = (box.middle - largest.middle) * largest.axis[k];
      low = std::min(low, place - reach);
      high = std::max(high, place + reach);
    }
    all.middle = all.middle + 0.5 * (low + high) * largest.axis[k];
    all.half[k] = 0.5 * (high - low);
  }
  return all;
}
