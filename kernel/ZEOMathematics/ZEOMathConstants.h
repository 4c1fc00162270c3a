#pragma once

#include <numbers>

inline constexpr double ZEOPI = std::numbers::pi;
inline constexpr double ZEOPIBY2 = ZEOPI / 2;
inline constexpr double ZEODegreeToRadian = ZEOPI / 180;
inline constexpr double ZEORadianToDegree = 180 / ZEOPI;

// Start value for minima and maxima, with either sign. Its multiples are still finite.
inline constexpr double ZEOMathInfinite = 1e100;

// Angles above which a change of direction is a corner. Where two edges or faces meet, half a degree is enough: exactly
// this number, not pi / 360. Inside an edge, the angle has to be larger, since the points may represent a curve.
inline constexpr double ZEOMathSharpAngle = 0.0087266463;
inline constexpr double ZEOMathSharpAngleInEdge = ZEOPI / 6;
