#include "ZEOPolyhedralMathematics/ZEOPolyTriangleIntersector.h"

#include <algorithm>

namespace {

constexpr int Vertex = 1, Edge = 2, Interior = 3;

int Next(int k) { return k == 2 ? 0 : k + 1; }

bool AreAll(const int sides[3], int side) { return sides[0] == side && sides[1] == side && sides[2] == side; }

}  // namespace

int ZEOPolyTriangleIntersector::GetFeature(int point, int triangle, int& index) const {
  if (point < 1 || point > _nbPoints || triangle < 1 || triangle > 2) return 0;
  const Place& place = _points[point - 1].on[triangle - 1];
  index = place.index;
  return place.feature;
}

// A position inside the triangle is on the same side of all three edges, or on some of them. Feature 0 means outside.
template <class Sign>
ZEOPolyTriangleIntersector::Place ZEOPolyTriangleIntersector::Locate(Sign&& signAtEdge) {
  int side = 0, nbOn = 0, on[3];
  for (int k = 0; k < 3; ++k) {
    const int sign = signAtEdge(k);
    if (sign == 0) {
      on[nbOn++] = k;
    } else if (sign == -side) {
      return {0, 0};
    } else {
      side = sign;
    }
  }
  if (nbOn == 0) return {Interior, 0};
  if (nbOn == 1) return {Edge, on[0]};
  return {Vertex, Next(on[0]) == on[1] ? on[1] : on[0]};
}

int ZEOPolyTriangleIntersector::Run(const ZEOMathPoint first[3], const ZEOMathPoint second[3]) {
  _nbPoints = 0;
  int firstSides[3], secondSides[3];
  for (int k = 0; k < 3; ++k) firstSides[k] = _arithmetic.Orient3D(second[0], second[1], second[2], first[k]);
  if (AreAll(firstSides, 1) || AreAll(firstSides, -1)) return 0;
  for (int k = 0; k < 3; ++k) secondSides[k] = _arithmetic.Orient3D(first[0], first[1], first[2], second[k]);
  if (AreAll(secondSides, 1) || AreAll(secondSides, -1)) return 0;

  const bool isFirstIn = AreAll(firstSides, 0), isSecondIn = AreAll(secondSides, 0);
  if (isFirstIn && isSecondIn) return RunInPlane(first, second);
  if (isFirstIn || isSecondIn) return 0;  // one of them has no area

  CrossBorder(0, first, firstSides, second);
  CrossBorder(1, second, secondSides, first);
  return _nbPoints;
}

int ZEOPolyTriangleIntersector::RunInPlane(const ZEOMathPoint first[3], const ZEOMathPoint second[3]) {
  // Project them along an axis for which both have an area.
  ZEOMathPoint2D corners[2][3];
  int senses[2] = {0, 0};
  for (int axis = 0; axis < 3 && senses[0] == 0; ++axis) {
    const auto seen = [&](const ZEOMathPoint& p) {
      return ZEOMathPoint2D(p.GetCoord((axis + 1) % 3), p.GetCoord((axis + 2) % 3));
    };
    std::transform(first, first + 3, corners[0], seen);
    std::transform(second, second + 3, corners[1], seen);
    for (int t = 0; t < 2; ++t) senses[t] = _arithmetic.Orient2D(corners[t][0], corners[t][1], corners[t][2]);
  }
  if (senses[0] == 0 || senses[1] == 0) return 0;

  // side[t][k][j]: whether corner j of the other triangle lies inside (1) or outside (-1) edge k of triangle t, or on
  // its line (0).
  int side[2][3][3];
  bool overlap = true;
  for (int t = 0; t < 2; ++t) {
    for (int k = 0; k < 3; ++k) {
      int innermost = -1;
      for (int j = 0; j < 3; ++j) {
        const int turn = _arithmetic.Orient2D(corners[t][k], corners[t][Next(k)], corners[1 - t][j]);
        side[t][k][j] = senses[t] * turn;
        innermost = std::max(innermost, side[t][k][j]);
      }
      if (innermost < 0) return 0;
      if (innermost == 0) overlap = false;
    }
  }

  for (int t = 0; t < 2; ++t) {
    for (int j = 0; j < 3; ++j) {
      const Place place = Locate([&](int k) { return side[t][k][j]; });
      if (place.feature) AddPoint(t, place, {Vertex, j});
    }
  }
  for (int k = 0; k < 3; ++k) {
    for (int j = 0; j < 3; ++j) {
      const bool isCrossed = side[0][k][j] * side[0][k][Next(j)] < 0 && side[1][j][k] * side[1][j][Next(k)] < 0;
      if (isCrossed) AddPoint(0, {Edge, k}, {Edge, j});
    }
  }
  return overlap ? 3 : _nbPoints;
}

// Each point can be found from both triangles, so duplicates are skipped.
void ZEOPolyTriangleIntersector::AddPoint(int triangle, const Place& on, const Place& onOther) {
  Point point;
  point.on[triangle] = on;
  point.on[1 - triangle] = onOther;
  if (_nbPoints < MaxPoints && std::find(_points, _points + _nbPoints, point) == _points + _nbPoints) {
    _points[_nbPoints++] = point;
  }
}

// Adds the points where the border of a triangle passes through the other one. `sides` are the sides of the other
// triangle's plane on which its corners lie.
void ZEOPolyTriangleIntersector::CrossBorder(int triangle, const ZEOMathPoint corners[3], const int sides[3],
                                             const ZEOMathPoint other[3]) {
  // Returns where the line through p and q, which aren't both in the plane of the other triangle, passes through it.
  const auto locate = [&](const ZEOMathPoint& p, const ZEOMathPoint& q) {
    return Locate([&](int k) { return _arithmetic.Orient3D(p, q, other[k], other[Next(k)]); });
  };
  for (int k = 0; k < 3; ++k) {
    const int next = Next(k), last = Next(next);
    Place on, onOther;
    if (sides[k] == 0) {
      on = {Vertex, k};
      onOther = locate(corners[k], corners[sides[next] != 0 ? next : last]);
    } else if (sides[k] == -sides[next]) {
      on = {Edge, k};
      onOther = locate(corners[k], corners[next]);
    } else {
      continue;
    }
    if (onOther.feature) AddPoint(triangle, on, onOther);
  }
}
