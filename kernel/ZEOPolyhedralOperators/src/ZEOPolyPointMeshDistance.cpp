/*
 * Finds the triangle nearest to a point and describes the nearest position on it by corner
 * weights. A linear search over the iterator keeps the best triangle, whose position is then moved
 * to a corner or bar within the margin.
 */
#include "ZEOPolyhedralOperators/ZEOPolyPointMeshDistance.h"

#include <algorithm>
#include <cmath>

#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"

namespace {

// Moves the position given by the weights to a corner, or otherwise to a bar, that is closer than the margin. Returns
// the kind of position.
int MoveToFeature(const ZEOMathPoint corners[3], double margin, double weights[3]) {
  ZEOMathPoint place;
  for (int k = 0; k < 3; ++k) place = place + weights[k] * corners[k];
  for (int k = 0; k < 3; ++k) {
    // A weight of exactly 1 counts as a corner even if the margin is 0.
    if (weights[k] != 1.0 && place.DistanceTo(corners[k]) >= margin) continue;
    std::fill(weights, weights + 3, 0.0);
    weights[k] = 1.0;
    return 4 + k;
  }
  constexpr int Bars[3][2] = {{0, 1}, {1, 2}, {0, 2}};
  for (int bar = 0; bar < 3; ++bar) {
    const auto [a, b] = Bars[bar];
    const ZEOMathVector along = corners[b] - corners[a];
    // The indices add up to 3, so this is the corner opposite the bar: for bar {1, 2} it is corner
    // 0.
    double& beside = weights[3 - a - b];
    const double square = ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointSegment(place, corners[a], corners[b], 0.0);
    if (beside != 0.0 && square >= margin * margin) continue;
    beside = 0.0;
    weights[b] = std::clamp((place - corners[a]) * along / along.SquareNorm(), 0.0, 1.0);
    weights[a] = 1.0 - weights[b];
    // Kinds are 0 for the interior, 1 to 3 for bars and 4 to 6 for corners.
    return 1 + bar;
  }
  return 0;
}

}  // namespace

ZEOPolyPointMeshDistance::ZEOPolyPointMeshDistance(double, double margin) : _margin(margin) {}

HRESULT ZEOPolyPointMeshDistance::Run(ZEOIPolyMeshTriangleIterator& triangles, const ZEOMathPoint& point, int& triangle,
                                      double& squareDistance, int& kind, double weights[3]) const {
  const ZEOPolyMeshView view = triangles.GetMesh()->GetView();
  const auto getCorners = [&](int id, ZEOMathPoint corners[3]) {
    const std::array<int, 3> vertices = view.GetVertices(id);
    for (int k = 0; k < 3; ++k) corners[k] = view.position[vertices[k]];
  };
  int nearest = 0;
  double best = HUGE_VAL;
  ZEOMathPoint corners[3];
  for (triangles.Begin(); !triangles.End(); ++triangles) {
    double found[3];
    getCorners(triangles.GetTriangleId(), corners);
    const double square = ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointTriangle(point, corners, found);
    // Among equally near triangles, the first one visited stays.
    if (square >= best) continue;
    best = square;
    nearest = triangles.GetTriangleId();
    std::copy(found, found + 3, weights);
  }
  if (nearest == 0) return E_FAIL;
  triangle = nearest;
  squareDistance = best;
  // After the loop, `corners` belongs to the last triangle visited, not to the nearest one.
  getCorners(nearest, corners);
  // Only the weights are moved; `squareDistance` still refers to the position before that.
  kind = MoveToFeature(corners, _margin, weights);
  return S_OK;
}
