#pragma once

#include <algorithm>
#include <cmath>
#include <span>

#include "ZEOMathematics/ZEOMathPoint.h"

// A box in directions of its own: a close bound for long things that run aslant, and for bundles of them.
struct ZEOSlantBox {
  ZEOMathPoint middle;
  ZEOMathVector axis[3];  // units, square to each other; the first one along the longest bar
  double half[3];         // how far it reaches along them

  // Of a point, a bar, a triangle or a polyline.
  static ZEOSlantBox Around(std::span<const ZEOMathPoint> points, double margin);
  // In the directions of the largest one, and as far as they reach.
  static ZEOSlantBox Around(std::span<const ZEOSlantBox> boxes);

  // Whether there is a gap wider than that along the axes of both boxes, or square to both first ones. So now and then
  // it misses a yes.
  bool IsApartFrom(const ZEOSlantBox& other, double gap) const {
    return FindGap(other, [gap](double own, double) { return own > gap; });
  }
  // Nothing in the boxes is nearer. The gaps along the axes of one box are square to each other, so their squares add
  // up.
  double GetSquareBound(const ZEOSlantBox& other) const {
    double squares[3] = {};  // along the own axes, those of the other one, and square to both first ones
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

  // Separating axes. Calls visit(gap, squareLength) until it answers true: the gap is as many times too wide as the
  // axis is long.
  template <class Visit>
  bool FindGap(const ZEOSlantBox& other, Visit&& visit) const {
    const ZEOMathVector way = other.middle - middle;
    double cosine[3][3];  // of the angles between the axes, without sign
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
    // Where they are nearly parallel, little but rounding may be left.
    const double rounding = 1e-15 * (way.Norm() + GetSize() + other.GetSize());
    return visit(std::fabs(way * both) - reach - rounding, both.SquareNorm());
  }
};
