#include "SlantBox.h"

#include <algorithm>
#include <cmath>

namespace Arrangement {

namespace {

Real3 ToReal(const ZEOMathVector& way) { return {way.GetX(), way.GetY(), way.GetZ()}; }

double GetLength(const Real3& way) { return std::sqrt(Dot(way, way)); }

// Any direction, where there is no length.
Real3 GetUnit(const Real3& way) {
  const double length = GetLength(way);
  return length > 0 ? (1 / length) * way : Real3{1, 0, 0};
}

// Any direction square to a unit.
Real3 GetSquareTo(const Real3& unit) {
  return GetUnit(Cross(unit, std::fabs(unit[0]) < 0.5 ? Real3{1, 0, 0} : Real3{0, 1, 0}));
}

}  // namespace

SlantBox SlantBox::Around(const Checks::Corners& corners, double margin) {
  int longest = 0;
  for (int k = 1; k < corners.GetNbBars(); ++k)
    if (corners.GetBar(k).SquareNorm() > corners.GetBar(longest).SquareNorm()) longest = k;
  const Real3 bar = ToReal(corners.GetBar(longest)), along = GetUnit(bar);
  Real3 across{0, 0, 0};
  if (corners.HasPlane()) {
    const Real3 way = ToReal(corners.at[(longest + 2) % 3] - corners.at[longest]);
    across = way - Dot(way, along) * along;
  }
  const double width = GetLength(across);
  constexpr double rounding = 1e-3;  // Of a width below it nobody knows where it points.
  Real3 second = width > rounding ? (1 / width) * across : GetSquareTo(along);
  second = GetUnit(second - Dot(second, along) * along);  // once more, for a wider one
  return {ToReal(ZEOMathVector(corners.at[longest])) + 0.5 * (bar + across),
          {along, second, Cross(along, second)},
          {0.5 * GetLength(bar) + margin, 0.5 * width + margin, margin}};
}

// In the directions of the largest one, and as far as they reach.
SlantBox SlantBox::Around(std::span<const SlantBox> boxes) {
  const SlantBox& largest =
      *std::ranges::max_element(boxes, {}, [](const SlantBox& box) { return box.half[0] * box.half[1]; });
  SlantBox all = largest;
  for (int k = 0; k < 3; ++k) {
    double low = 0, high = 0;
    for (const SlantBox& box : boxes) {
      double reach = 0;
      for (int i = 0; i < 3; ++i) reach += box.half[i] * std::fabs(Dot(box.axis[i], largest.axis[k]));
      const double place = Dot(box.middle - largest.middle, largest.axis[k]);
      low = std::min(low, place - reach);
      high = std::max(high, place + reach);
    }
    all.middle = all.middle + 0.5 * (low + high) * largest.axis[k];
    all.half[k] = 0.5 * (high - low);
  }
  return all;
}

// Separating axes. Whatever rounding does to them, a gap of more than this many steps proves it.
bool SlantBox::IsApartFrom(const SlantBox& other) const {
  constexpr double rounding = 0x1p-6;
  const Real3 way = other.middle - middle;
  double cosine[3][3];  // of the angles between the axes, without sign
  Real3 place;          // of the other one's middle along the own axes
  for (int i = 0; i < 3; ++i) {
    for (int k = 0; k < 3; ++k) cosine[i][k] = std::fabs(Dot(axis[i], other.axis[k]));
    place[i] = Dot(way, axis[i]);
    const double reach = other.half[0] * cosine[i][0] + other.half[1] * cosine[i][1] + other.half[2] * cosine[i][2];
    if (std::fabs(place[i]) > half[i] + reach + rounding) return true;
  }
  for (int k = 0; k < 3; ++k) {
    const double reach = half[0] * cosine[0][k] + half[1] * cosine[1][k] + half[2] * cosine[2][k];
    if (std::fabs(Dot(way, other.axis[k])) > other.half[k] + reach + rounding) return true;
  }
  const double reach =
      half[1] * cosine[2][0] + half[2] * cosine[1][0] + other.half[1] * cosine[0][2] + other.half[2] * cosine[0][1];
  return std::fabs(Dot(way, Cross(axis[0], other.axis[0]))) > reach + rounding;
}

}  // namespace Arrangement
