#include "Outlines.h"

#include <algorithm>

#include "GridGeometry.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"

namespace Checks {

namespace {

// Returns the gap between two outlines along a direction, multiplied by the length of that. Negative if they overlap.
template <class Shape>
double GetGap(const Shape& a, const Shape& b, const ZEOMathVector& direction) {
  double lowA = 0, highA = 0, lowB = INFINITY, highB = -INFINITY;
  for (int k = 1; k < a.count; ++k) {
    const double value = (a.at[k] - a.at[0]) * direction;
    lowA = std::min(lowA, value);
    highA = std::max(highA, value);
  }
  for (int k = 0; k < b.count; ++k) {
    const double value = (b.at[k] - a.at[0]) * direction;
    lowB = std::min(lowB, value);
    highB = std::max(highB, value);
  }
  return std::max(lowB - highA, lowA - highB);
}

// Does the same as `GetGap` for two triangles. It is written out because most time is spent on them.
double GetGapOfTriangles(const Corners& a, const Corners& b, const ZEOMathVector& direction) {
  const auto along = [&](const ZEOMathPoint& point) { return (point - a.at[0]) * direction; };
  const double a1 = along(a.at[1]), a2 = along(a.at[2]), b0 = along(b.at[0]), b1 = along(b.at[1]), b2 = along(b.at[2]);
  return std::max(std::min(std::min(b0, b1), b2) - std::max(std::max(a1, a2), 0.0),
                  std::min(std::min(a1, a2), 0.0) - std::max(std::max(b0, b1), b2));
}

// Returns a bar that is at least half as long as the longest one.
ZEOMathVector GetLongBar(const Corners& corners) {
  const ZEOMathVector first = corners.GetBar(0), second = corners.at[corners.count - 1] - corners.at[0];
  return first.SquareNorm() > second.SquareNorm() ? first : second;
}

// Returns the cross product without cancellation, also for vectors that are nearly parallel, as the bars of needles
// are.
ZEOMathVector CrossExactly(const ZEOMathVector& u, const ZEOMathVector& v) {
  const auto onGrid = [](const ZEOMathVector& w) {
    return Arrangement::GridPoint{std::int64_t(w.GetX()), std::int64_t(w.GetY()), std::int64_t(w.GetZ())};
  };
  const Arrangement::Normal normal = Arrangement::Cross(onGrid(u), onGrid(v));
  return {double(normal[0]), double(normal[1]), double(normal[2])};
}

template <class Shape>
Depth MeasureDepth(const Shape& a, const Shape& b) {
  Depth depth{INFINITY, INFINITY};
  const auto measure = [&](double& least, const ZEOMathVector& direction) {
    if (const double length = direction.Norm(); length > 0) least = std::min(least, -GetGap(a, b, direction) / length);
  };
  for (const Shape* outline : {&a, &b}) {
    if (!outline->HasPlane()) continue;
    const auto& [first, second, third] = outline->corner;
    const ZEOMathVector normal =
        CrossExactly(outline->at[second] - outline->at[first], outline->at[third] - outline->at[first]);
    measure(depth.across, normal);
    for (int k = 0; k < outline->GetNbBars(); ++k) measure(depth.inPlanes, normal ^ outline->GetBar(k));
  }
  for (int k = 0; k < a.GetNbBars(); ++k)
    for (int l = 0; l < b.GetNbBars(); ++l) measure(depth.across, CrossExactly(a.GetBar(k), b.GetBar(l)));
  return depth;
}

}  // namespace

[[gnu::flatten]] bool AreApart(const Corners& a, const Corners& b, double limit) {
  const double square = limit * limit;
  const auto isApart = [&](const ZEOMathVector& direction) {
    const double gap = a.HasPlane() && b.HasPlane() ? GetGapOfTriangles(a, b, direction) : GetGap(a, b, direction);
    return limit >= 0 ? gap > 0 && gap * gap > square * direction.SquareNorm()
                      : gap > 0 || gap * gap < square * direction.SquareNorm();
  };
  // The directions that separate most pairs come first: from middle to middle for elements that lie apart,
  // perpendicular to the long bars for needles that pass each other, then the normals for neighbours on a smooth
  // surface.
  const ZEOMathVector between =
      (b.at[0] - a.at[0]) + (b.at[b.count / 2] - a.at[a.count / 2]) + (b.at[b.count - 1] - a.at[a.count - 1]);
  if (limit >= 0 && (isApart(between) || isApart(GetLongBar(a) ^ GetLongBar(b)))) return true;
  for (const Corners* outline : {&a, &b})
    if (outline->HasPlane() && isApart(outline->GetNormal())) return true;
  for (const Corners* outline : {&a, &b}) {
    if (!outline->HasPlane()) continue;
    const ZEOMathVector normal = outline->GetNormal();
    for (int k = 0; k < outline->GetNbBars(); ++k)
      if (isApart(normal ^ outline->GetBar(k))) return true;
  }
  for (int k = 0; k < a.GetNbBars(); ++k)
    for (int l = 0; l < b.GetNbBars(); ++l)
      if (isApart(a.GetBar(k) ^ b.GetBar(l))) return true;
  return false;
}

Depth GetDepth(const Corners& a, const Corners& b) { return MeasureDepth(a, b); }
Depth GetDepth(const WideOutline& a, const WideOutline& b) { return MeasureDepth(a, b); }

double GetDistance(const Corners& a, const Corners& b) {
  using Util = ZEOPolyMathGeoDistanceUtil;
  if (!a.HasPlane() && !b.HasPlane())
    return std::sqrt(Util::SqDistanceMin_SegmentSegment(a.at[0], a.GetEnd(0), b.at[0], b.GetEnd(0), 0));
  double square = INFINITY;
  for (const auto& [bars, face] : {std::pair(&a, &b), std::pair(&b, &a)})
    for (int k = 0; face->HasPlane() && k < bars->GetNbBars(); ++k)
      square = std::min(square, Util::SqDistanceMin_SegmentTriangle(bars->at[k], bars->GetEnd(k), face->at[0],
                                                                    face->at[1], face->at[2], 0, 0));
  return std::sqrt(square);
}

}  // namespace Checks
