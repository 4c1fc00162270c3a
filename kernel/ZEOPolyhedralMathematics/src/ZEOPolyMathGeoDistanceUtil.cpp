#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "ZEOPolyhedralMathematics/ZEOPolyExactArithmetic.h"

namespace {

// Sine of the smallest angle between bars at which their crossing and their plane can be trusted despite rounding
// errors.
constexpr double SureSine = 1e-6;

int Next(int k) { return k == 2 ? 0 : k + 1; }

// Returns the ratio between s0 and s1 at which the segment is nearest to p.
double GetNearestShare(const ZEOMathPoint& p, const ZEOMathPoint& s0, const ZEOMathPoint& s1) {
  const ZEOMathVector along = s1 - s0;
  const double square = along.SquareNorm();
  return square > 0.0 ? std::clamp((p - s0) * along / square, 0.0, 1.0) : 0.0;
}

// Returns the position at this ratio; exact at the ends.
ZEOMathPoint GetPlace(const ZEOMathPoint& s0, const ZEOMathPoint& s1, double share) {
  return share == 0.0 ? s0 : share == 1.0 ? s1 : s0 + share * (s1 - s0);
}

// Returns the position at this ratio, or the nearer end if that is closer than epsilon.
ZEOMathPoint GetFoot(const ZEOMathPoint& s0, const ZEOMathPoint& s1, double share, double epsilon) {
  const double toEnd = std::min(share, 1.0 - share) * s0.DistanceTo(s1);
  return GetPlace(s0, s1, toEnd < epsilon ? std::round(share) : share);
}

// The ratios at which two segments are nearest to each other.
struct Shares {
  double a, b;
};

Shares GetNearestShares(const ZEOMathPoint& a0, const ZEOMathPoint& a1, const ZEOMathPoint& b0,
                        const ZEOMathPoint& b1) {
  const ZEOMathVector alongA = a1 - a0, alongB = b1 - b0, between = b0 - a0;
  const ZEOMathVector normal = alongA ^ alongB;
  const double square = normal.SquareNorm();
  Shares lines{-1.0, -1.0};
  if (square > 0.0) lines = {(between ^ alongB) * normal / square, (between ^ alongA) * normal / square};
  const bool areInside = lines.a >= 0.0 && lines.a <= 1.0 && lines.b >= 0.0 && lines.b <= 1.0;
  if (areInside && square > SureSine * SureSine * alongA.SquareNorm() * alongB.SquareNorm()) return lines;

  // Otherwise the distance is smallest at an end (or also there, if the segments are parallel). For almost parallel
  // segments, both are tried.
  const Shares tried[5] = {{0.0, GetNearestShare(a0, b0, b1)},
                           {1.0, GetNearestShare(a1, b0, b1)},
                           {GetNearestShare(b0, a0, a1), 0.0},
                           {GetNearestShare(b1, a0, a1), 1.0},
                           lines};
  const auto squareDistance = [&](const Shares& shares) {
    return GetPlace(a0, a1, shares.a).SquareDistanceTo(GetPlace(b0, b1, shares.b));
  };
  return *std::min_element(tried, tried + (areInside ? 5 : 4), [&](const Shares& one, const Shares& other) {
    return squareDistance(one) < squareDistance(other);
  });
}

// Returns whether the segment crosses the triangle, by exact signs. Segments in its plane don't count: they meet its
// border, or both ends lie inside it.
bool IsCrossing(const ZEOMathPoint& s0, const ZEOMathPoint& s1, const ZEOMathPoint corners[3]) {
  const ZEOPolyExactArithmetic arithmetic(2);
  const int side0 = arithmetic.Orient3D(corners[0], corners[1], corners[2], s0);
  const int side1 = arithmetic.Orient3D(corners[0], corners[1], corners[2], s1);
  if (side0 == side1) return false;
  bool left = false, right = false;
  for (int k = 0; k < 3; ++k) {
    const int side = arithmetic.Orient3D(s0, s1, corners[k], corners[Next(k)]);
    left = left || side > 0;
    right = right || side < 0;
  }
  return left != right;
}

// Returns where a segment that crosses the triangle does so.
ZEOMathPoint GetCrossing(const ZEOMathPoint& s0, const ZEOMathPoint& s1, const ZEOMathPoint corners[3]) {
  const ZEOMathVector normal = (corners[1] - corners[0]) ^ (corners[2] - corners[0]);
  const double height0 = std::abs((s0 - corners[0]) * normal), height1 = std::abs((s1 - corners[0]) * normal);
  return GetPlace(s0, s1, height0 > 0.0 ? height0 / (height0 + height1) : 0.0);
}

ZEOMathPoint GetPlace(const ZEOMathPoint corners[3], const double weights[3]) {
  return weights[0] * corners[0] + weights[1] * corners[1] + weights[2] * corners[2];
}

}  // namespace

double ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointSegment(const ZEOMathPoint& p, const ZEOMathPoint& s0,
                                                              const ZEOMathPoint& s1, double epsilon,
                                                              ZEOMathPoint* nearest) {
  const ZEOMathPoint foot = GetFoot(s0, s1, GetNearestShare(p, s0, s1), epsilon);
  if (nearest) *nearest = foot;
  return p.SquareDistanceTo(foot);
}

double ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointLine(const ZEOMathPoint& p, const ZEOMathPoint& l0,
                                                           const ZEOMathPoint& l1, double epsilon) {
  const ZEOMathVector along = l1 - l0;
  const double square = along.SquareNorm();
  if (square <= epsilon * epsilon) return p.SquareDistanceTo(l0);
  return ((p - l0) ^ along).SquareNorm() / square;
}

double ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointPlane(const ZEOMathPoint& p, const ZEOMathVector& normal,
                                                            double constant, ZEOMathPoint* projection) {
  const double square = normal.SquareNorm();
  const double height = square > 0.0 ? normal * ZEOMathVector(p) - constant : 0.0;
  const ZEOMathVector toPlane = square > 0.0 ? -height / square * normal : ZEOMathVector();
  if (projection) *projection = p + toPlane;
  return toPlane.SquareNorm();
}

double ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointTriangle(const ZEOMathPoint& p, const ZEOMathPoint corners[3],
                                                               double weights[3]) {
  const ZEOMathVector bar1 = corners[1] - corners[0], bar2 = corners[2] - corners[0], normal = bar1 ^ bar2;
  const double square = normal.SquareNorm(), longest = std::max(bar1.SquareNorm(), bar2.SquareNorm());
  const bool isNeedle = square <= SureSine * SureSine * longest * longest;
  // Twice the area between the point and the bar opposite corner k, times the normal's length; negative outside that
  // bar.
  double inside[3];
  for (int k = 0; k < 3; ++k) {
    inside[k] = ((corners[Next(k)] - p) ^ (corners[Next(Next(k))] - p)) * normal;
  }
  double best = HUGE_VAL;
  if (square > 0.0 && inside[0] > 0.0 && inside[1] > 0.0 && inside[2] > 0.0) {
    const double sum = inside[0] + inside[1] + inside[2];
    for (int k = 0; k < 3; ++k) weights[k] = inside[k] / sum;
    const double height = (p - corners[0]) * normal;
    best = height * height / square;
    if (!isNeedle) return best;
  }

  // The nearest position lies on a bar beyond which the point lies. For needles, all bars are tried.
  for (int k = 0; k < 3; ++k) {
    if (!isNeedle && inside[k] > 0.0) continue;
    const int start = Next(k), end = Next(start);
    const double share = GetNearestShare(p, corners[start], corners[end]);
    const double distance = p.SquareDistanceTo(GetPlace(corners[start], corners[end], share));
    if (distance >= best) continue;
    best = distance;
    weights[k] = 0.0;
    weights[start] = 1.0 - share;
    weights[end] = share;
  }
  return best;
}

double ZEOPolyMathGeoDistanceUtil::SqDistanceMin_SegmentSegment(const ZEOMathPoint& a0, const ZEOMathPoint& a1,
                                                                const ZEOMathPoint& b0, const ZEOMathPoint& b1,
                                                                double epsilon, ZEOMathPoint* onA, ZEOMathPoint* onB) {
  const Shares shares = GetNearestShares(a0, a1, b0, b1);
  const ZEOMathPoint footA = GetFoot(a0, a1, shares.a, epsilon), footB = GetFoot(b0, b1, shares.b, epsilon);
  if (onA) *onA = footA;
  if (onB) *onB = footB;
  return footA.SquareDistanceTo(footB);
}

double ZEOPolyMathGeoDistanceUtil::SqDistanceMin_SegmentTriangle(const ZEOMathPoint& s0, const ZEOMathPoint& s1,
                                                                 const ZEOMathPoint& t0, const ZEOMathPoint& t1,
                                                                 const ZEOMathPoint& t2, double, double) {
  const ZEOMathPoint corners[3] = {t0, t1, t2};
  if (IsCrossing(s0, s1, corners)) return 0.0;
  double weights[3];
  double best =
      std::min(SqDistanceMin_PointTriangle(s0, corners, weights), SqDistanceMin_PointTriangle(s1, corners, weights));
  for (int k = 0; k < 3; ++k) {
    best = std::min(best, SqDistanceMin_SegmentSegment(s0, s1, corners[k], corners[Next(k)], 0.0));
  }
  return best;
}

double ZEOPolyMathGeoDistanceUtil::SqDistanceMin_TriangleTriangle(const ZEOMathPoint a[3], const ZEOMathPoint b[3],
                                                                  ZEOMathPoint* onA, ZEOMathPoint* onB) {
  double best = HUGE_VAL;
  ZEOMathPoint nearestA, nearestB;
  const auto compare = [&](double square, const ZEOMathPoint& placeA, const ZEOMathPoint& placeB) {
    if (square >= best) return;
    best = square;
    nearestA = placeA;
    nearestB = placeB;
  };
  for (int k = 0; k < 3; ++k) {
    double weights[3];
    const double toB = SqDistanceMin_PointTriangle(a[k], b, weights);
    compare(toB, a[k], GetPlace(b, weights));
    const double toA = SqDistanceMin_PointTriangle(b[k], a, weights);
    compare(toA, GetPlace(a, weights), b[k]);
  }
  for (int i = 0; i < 3; ++i) {
    for (int j = 0; j < 3; ++j) {
      ZEOMathPoint footA, footB;
      const double square = SqDistanceMin_SegmentSegment(a[i], a[Next(i)], b[j], b[Next(j)], 0.0, &footA, &footB);
      compare(square, footA, footB);
    }
  }
  for (int k = 0; k < 3 && best > 0.0; ++k) {
    for (const auto& [bars, corners] : {std::pair(a, b), std::pair(b, a)}) {
      if (!IsCrossing(bars[k], bars[Next(k)], corners)) continue;
      const ZEOMathPoint place = GetCrossing(bars[k], bars[Next(k)], corners);
      // For triangles that almost coincide, rounding errors decide where they cross. Then the positions found before
      // are better.
      double weights[3];
      if (SqDistanceMin_PointTriangle(place, corners, weights) < best) nearestA = nearestB = place;
      best = 0.0;
    }
  }
  if (onA) *onA = nearestA;
  if (onB) *onB = nearestB;
  return best;
}
