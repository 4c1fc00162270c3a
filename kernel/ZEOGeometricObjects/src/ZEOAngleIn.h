#pragma once

#include <cmath>

#include "ZEOMathematics/ZEOMathConstants.h"

// Adds full turns to bring the angle between `low` and `high`. If that isn't possible, returns the first such angle
// above `low`. An angle that misses an end by a rounding error becomes that end.
inline double ZEOAngleIn(double angle, double low, double high) {
  constexpr double turn = 2 * ZEOPI;
  constexpr double rounding = 1e-9;
  const double turned = angle - turn * std::floor((angle - low) / turn);
  if (turned <= high) return turned;
  if (turned - high < rounding) return high;
  return low + turn - turned < rounding ? low : turned;
}
