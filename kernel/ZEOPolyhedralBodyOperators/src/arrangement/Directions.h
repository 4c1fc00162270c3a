#pragma once

#include <algorithm>
#include <array>
#include <cmath>

#include "GridGeometry.h"

// Directions in which items leave a vertex or a bar that many have in common.
namespace Arrangement {

inline Real3 ToReal(const ZEOMathVector& vector) { return {vector.GetX(), vector.GetY(), vector.GetZ()}; }
inline double GetLength(const Real3& vector) { return std::sqrt(Dot(vector, vector)); }
inline Real3 GetUnit(const Real3& vector) {
  const double length = GetLength(vector);
  return length > 0 ? (1 / length) * vector : vector;
}

// Returns the vector from a line to a point, perpendicular to the line.
inline ZEOMathVector GetHeight(const ZEOMathPoint& start, const ZEOMathPoint& end, const ZEOMathPoint& point) {
  ZEOMathVector along = end - start;
  along.Normalize();
  const ZEOMathVector toPoint = point - start;
  return toPoint - (toPoint * along) * along;
}

// Returns two unit vectors that are perpendicular to a unit vector and to each other.
inline std::array<Real3, 2> GetAxesAcross(const Real3& along) {
  Real3 axis{};
  axis[std::ranges::min_element(along, {}, [](double x) { return std::fabs(x); }) - along.begin()] = 1;
  const Real3 first = GetUnit(Cross(along, axis));
  return {first, Cross(along, first)};
}

// Returns the distance of the origin from a bar.
inline double GetDistanceToBar(const Real3& from, const Real3& to) {
  const Real3 along = to - from;
  const double square = Dot(along, along);
  return GetLength(square > 0 ? from + std::clamp(-Dot(from, along) / square, 0.0, 1.0) * along : from);
}

// Returns how much the directions to two points can differ that are `distance` away and no farther than `gap` from each
// other.
inline double GetSpread(double distance, double gap) { return distance > gap ? 2 * gap / (2 * distance - gap) : 2; }

// Returns how far an arc between two unit vectors rises above its chord.
inline double GetRise(const Real3& one, const Real3& two) { return 1 - 0.5 * GetLength(one + two); }

}  // namespace Arrangement
