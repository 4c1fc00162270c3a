#pragma once

#include <numbers>

inline constexpr double ZEOPI = std::numbers::pi;
inline constexpr double ZEOPIBY2 = ZEOPI / 2;
inline constexpr double ZEODegreeToRadian = ZEOPI / 180;
inline constexpr double ZEORadianToDegree = 180 / ZEOPI;

// Start value of minima and maxima, with both signs. Its multiples are still ordinary numbers.
inline constexpr double ZEOMathInfinite = 1e100;

// What turns by more is a corner. Where two edges or faces meet, half a degree is enough: exactly this number, not
// pi / 360. Inside an edge the points may stand for a curve, so there it takes more.
inline constexpr double ZEOMathSharpAngle = 0.0087266463;
inline constexpr double ZEOMathSharpAngleInEdge = ZEOPI / 6;
