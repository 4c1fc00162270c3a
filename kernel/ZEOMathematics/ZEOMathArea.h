#pragma once

#include <cstddef>

// The area of a polygon, whose last point leads back to the first one: in a plane above 0 when it runs
// counter-clockwise, in space along the normal from whose tip it does.
template <class Polygon>
auto ZEOMathGetArea(const Polygon& polygon) {
  using Way = decltype(polygon[0] - polygon[0]);
  decltype(Way() ^ Way()) twice{};
  for (std::size_t k = 2; k < polygon.size(); ++k) {
    twice = twice + ((polygon[k - 1] - polygon[0]) ^ (polygon[k] - polygon[0]));
  }
  return 0.5 * twice;
}
