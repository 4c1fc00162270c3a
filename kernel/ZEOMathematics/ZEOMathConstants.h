#pragma once

#include <numbers>

inline constexpr double ZEOPI = std::numbers::pi;
inline constexpr double ZEOPIBY2 = ZEOPI / 2;
inline constexpr double ZEODegreeToRadian = ZEOPI / 180;
inline constexpr double ZEORadianToDegree = 180 / ZEOPI;

// Start value of minima and maxima, with both signs. Its multiples are still ordinary numbers.
inline constexpr double ZEOMathInfinite = 1e100;

// Half a degree, as used wherever an edge or vertex is asked whether it is smooth. Exactly this number, not pi / 360.
inline constexpr double ZEOMathSharpAngle = 0.0087266463;
