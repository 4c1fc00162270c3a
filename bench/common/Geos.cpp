/*
 * Builds two GEOS polygons once and times their union; freeing each result counts too. Without
 * HAS_GEOS, the time is NaN.
 */
#include <cmath>

#include "common/Timing.h"
#include "common/Yardstick.h"

#ifdef HAS_GEOS

#include <geos_c.h>

#include <memory>
#include <stdexcept>

namespace {

using Polygon = std::unique_ptr<GEOSGeometry, decltype(&GEOSGeom_destroy)>;

// GEOS wants closed rings, so the first point is repeated: four points give five coordinates, and
// i = 4 reads outline[4 % 4]. The outline may not be empty. The ring takes over the coordinates
// and the polygon the ring, so destroying the polygon frees everything.
Polygon MakePolygon(const std::vector<ZEOMathPoint2D>& outline) {
  const unsigned int count = static_cast<unsigned int>(outline.size());
  GEOSCoordSequence* points = GEOSCoordSeq_create(count + 1, 2);
  for (unsigned int i = 0; i <= count; ++i) {
    GEOSCoordSeq_setXY(points, i, outline[i % count].GetX(), outline[i % count].GetY());
  }
  return {GEOSGeom_createPolygon(GEOSGeom_createLinearRing(points), nullptr, 0), GEOSGeom_destroy};
}

}  // namespace

double bench::GetGeosTime(const std::vector<ZEOMathPoint2D>& first, const std::vector<ZEOMathPoint2D>& second) {
  initGEOS(nullptr, nullptr);
  const Polygon one = MakePolygon(first), other = MakePolygon(second);
  return GetMedian([&] {
    return Measure([&] {
      const Polygon result(GEOSUnion(one.get(), other.get()), GEOSGeom_destroy);
      if (!result) throw std::runtime_error("GEOS has no union");
    });
  });
}

#else

double bench::GetGeosTime(const std::vector<ZEOMathPoint2D>&, const std::vector<ZEOMathPoint2D>&) { return NAN; }

#endif
