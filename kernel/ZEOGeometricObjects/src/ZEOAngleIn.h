#pragma once

#include <cmath>

#include "ZEOMathematics/ZEOMathConstants.h"

// The angle with as many full turns as bring it between low and high; the first one above low when none does.
// What misses an end by rounding is that end.
inline double ZEOAngleIn(double angle, double low, double high) {
  constexpr double turn = 2 * ZEOPI;
  constexpr double rounding = 1e-9;
  const double turned = angle - turn * std::floor((angle - low) / turn);
  if (turned <= high) return turned;
  if (turned - high < rounding) return high;
  return low + turn - turned < rounding ? low : turned;
}
