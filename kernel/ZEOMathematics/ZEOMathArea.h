#pragma once

#include <cstddef>

// Returns the area of a polygon, whose last point is joined to the first one. In a plane, the area is positive if the
// polygon runs counter-clockwise. In space, it is a vector, and the polygon runs counter-clockwise seen from its tip.
template <class Polygon>
auto ZEOMathGetArea(const Polygon& polygon) {
  using Way = decltype(polygon[0] - polygon[0]);
  decltype(Way() ^ Way()) twice{};
  for (std::size_t k = 2; k < polygon.size(); ++k) {
    twice = twice + ((polygon[k - 1] - polygon[0]) ^ (polygon[k] - polygon[0]));
  }
  return 0.5 * twice;
}
