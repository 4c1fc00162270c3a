#pragma once

#include <algorithm>
#include <cmath>
#include <span>

#include "ZEOMathematics/ZEOMathPoint.h"

// An oriented bounding box: a close bound for long oblique objects, and for groups of them.
struct ZEOSlantBox {
  ZEOMathPoint middle;
  ZEOMathVector axis[3];  // unit vectors, perpendicular to each other; the first one along the longest bar
  double half[3];         // half the size along each axis

  // Returns the box around a point, a bar, a triangle or a polyline, enlarged by `margin`.
  static ZEOSlantBox Around(std::span<const ZEOMathPoint> points, double margin);
  // Returns a box around all of them, with the axes of the largest one.
  static ZEOSlantBox Around(std::span<const ZEOSlantBox> boxes);

  // Returns whether there is a gap wider than `gap` along an axis of either box, or perpendicular to the first axes of
  // both. Other separating axes aren't tried, so boxes that are apart aren't always recognised.
  bool IsApartFrom(const ZEOSlantBox& other, double gap) const {
    return FindGap(other, [gap](double own, double) { return own > gap; });
  }
  // Returns a lower bound of the squared distance between anything in the boxes. The gaps along the axes of one box are
  // perpendicular to each other, so their squares can be added.
  double GetSquareBound(const ZEOSlantBox& other) const {
    // Along the axes of this box, those of the other one, and perpendicular to both first axes.
    double squares[3] = {};
    int number = 0;
    FindGap(other, [&](double gap, double squareLength) {
      double& square = squares[number++ / 3];
      if (gap > 0) square += gap * gap / squareLength;
      return false;
    });
    return std::max({squares[0], squares[1], squares[2]});
  }
  double GetSquareBound(const ZEOMathPoint& point) const {
    double square = 0;
    for (int k = 0; k < 3; ++k) {
      const double gap = std::max(std::fabs((point - middle) * axis[k]) - half[k], 0.0);
      square += gap * gap;
    }
    return square;
  }

 private:
  double GetSize() const { return half[0] + half[1] + half[2]; }

  // Tries separating axes: calls `visit(gap, squareLength)` for each until it returns true. `gap` is the gap multiplied
  // by the length of the axis.
  template <class Visit>
  bool FindGap(const ZEOSlantBox& other, Visit&& visit) const {
    const ZEOMathVector way = other.middle - middle;
    double cosine[3][3];  // absolute cosines of the angles between the axes
    for (int i = 0; i < 3; ++i) {
      for (int k = 0; k < 3; ++k) cosine[i][k] = std::fabs(axis[i] * other.axis[k]);
      const double reach = other.half[0] * cosine[i][0] + other.half[1] * cosine[i][1] + other.half[2] * cosine[i][2];
      if (visit(std::fabs(way * axis[i]) - half[i] - reach, 1)) return true;
    }
    for (int k = 0; k < 3; ++k) {
      const double reach = half[0] * cosine[0][k] + half[1] * cosine[1][k] + half[2] * cosine[2][k];
      if (visit(std::fabs(way * other.axis[k]) - other.half[k] - reach, 1)) return true;
    }
    const ZEOMathVector both = axis[0] ^ other.axis[0];
    const double reach =
        half[1] * cosine[2][0] + half[2] * cosine[1][0] + other.half[1] * cosine[0][2] + other.half[2] * cosine[0][1];
    // For almost parallel axes, the value may consist of little but rounding errors.
    const double rounding = 1e-15 * (way.Norm() + GetSize() + other.GetSize());
    return visit(std::fabs(way * both) - reach - rounding, both.SquareNorm());
  }
};
