/*
 * Splits the quad, and the strip between it and the border below, into two triangles each, and
 * measures the distance of a segment to these four triangles.
 */
#include "ZEOQDPolyRoughOffsetQuadBox.h"

#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"

std::array<ZEOQDPolyRoughOffsetQuadBox::Triangle, 2> ZEOQDPolyRoughOffsetQuadBox::GetTriangles() const {
  const auto& [start, end] = _Ends;
  return {Triangle{start.low, end.low, end.high}, Triangle{start.low, end.high, start.high}};
}

std::array<ZEOQDPolyRoughOffsetQuadBox::Triangle, 2> ZEOQDPolyRoughOffsetQuadBox::GetExtendedQuad() const {
  // Runs from the start to the end and then up, as in GetTriangles, so both pairs of triangles are
  // oriented alike.
  const auto& [start, end] = _Ends;
  return {Triangle{start.onBorder, end.onBorder, end.low}, Triangle{start.onBorder, end.low, start.low}};
}

bool ZEOQDPolyRoughOffsetQuadBox::IsSegmentNearQuad(const ZEOMathPoint& a, const ZEOMathPoint& b,
                                                    double distance) const {
  const auto isNear = [&](const Triangle& t) {
    // Compares squares, which saves a root. The test is strict: with a distance of 0, even a
    // segment that crosses a triangle isn't near.
    return ZEOPolyMathGeoDistanceUtil::SqDistanceMin_SegmentTriangle(a, b, t[0], t[1], t[2], 0, 0) <
           distance * distance;
  };
  for (const auto& triangles : {GetTriangles(), GetExtendedQuad()}) {
    if (isNear(triangles[0]) || isNear(triangles[1])) return true;
  }
  return false;
}
