#pragma once

#include <span>

#include "Outlines.h"

namespace Arrangement {

// All places within the radius of a stretch: a close bound for a needle, and for a bundle of them.
struct Rod {
  ZEOMathPoint from, to;
  double radius;

  static Rod Around(const Checks::Corners& corners);
  static Rod Around(std::span<const Rod> rods);

  // Now and then it misses a yes.
  bool IsApartFrom(const Rod& other) const;
};

}  // namespace Arrangement
