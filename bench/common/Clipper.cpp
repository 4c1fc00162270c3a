/*
 * Converts the loops to integer paths once and then times only the union, with a new Clipper
 * object and result tree in every run. Without HAS_CLIPPER, the time is NaN.
 */
#include <cmath>

#include "common/Timing.h"
#include "common/Yardstick.h"

#ifdef HAS_CLIPPER

#include <polyclipping/clipper.hpp>

#include <stdexcept>

double bench::GetClipperTime(const Loops& loops) {
  // Coordinates are rounded to a millionth of a unit: 0.1234567 becomes 123457. Points that are
  // closer than that may coincide.
  constexpr double Fineness = 1e6;  // Clipper uses integers
  ClipperLib::Paths paths;
  for (const std::vector<ZEOMathPoint2D>& loop : loops) {
    ClipperLib::Path& path = paths.emplace_back();
    for (const ZEOMathPoint2D& p : loop) {
      path.emplace_back(std::llround(Fineness * p.GetX()), std::llround(Fineness * p.GetY()));
    }
  }
  return GetMedian([&] {
    return Measure([&] {
      ClipperLib::Clipper clipper;
      ClipperLib::PolyTree result;
      clipper.AddPaths(paths, ClipperLib::ptSubject, true);
      if (!clipper.Execute(ClipperLib::ctUnion, result, ClipperLib::pftNonZero, ClipperLib::pftNonZero)) {
        throw std::runtime_error("Clipper has no union");
      }
    });
  });
}

#else

double bench::GetClipperTime(const Loops&) { return NAN; }

#endif
