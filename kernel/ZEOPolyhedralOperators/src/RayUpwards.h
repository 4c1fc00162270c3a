#pragma once

#include <algorithm>

#include "ZEOPolyhedralMathematics/ZEOPolyExactArithmetic.h"

// The ray from a point upwards. Its crossings with the triangles of a closed mesh, counted with their orientations, add
// up to the winding number of the mesh around the point.
//
// Symbolic perturbation: the point counts as moved by an infinitesimal amount in x, and by a much smaller one in y. So
// the ray never meets the border of a triangle, neighbours agree at their common bar, and no second direction has to be
// tried.
class RayUpwards {
 public:
  RayUpwards(const ZEOPolyExactArithmetic& arithmetic, const ZEOMathPoint& point)
      : _arithmetic(arithmetic), _p(point) {}

  // Returns 1 if the ray crosses the triangle along its normal, -1 if against it, 0 if it misses the triangle, and
  // `OnTriangle` if it starts there.
  static constexpr int OnTriangle = 2;
  int Cross(const ZEOMathPoint (&t)[3]) const {
    const auto [lowX, highX] = std::minmax({t[0].GetX(), t[1].GetX(), t[2].GetX()});
    const auto [lowY, highY] = std::minmax({t[0].GetY(), t[1].GetY(), t[2].GetY()});
    const auto [lowZ, highZ] = std::minmax({t[0].GetZ(), t[1].GetZ(), t[2].GetZ()});
    const bool isBeside =
        _p.GetX() < lowX || _p.GetX() > highX || _p.GetY() < lowY || _p.GetY() > highY || _p.GetZ() > highZ;
    if (isBeside) return 0;

    const int side = _arithmetic.Orient3D(t[0], t[1], t[2], _p);
    if (side == 0) return IsInOutline(t) && _p.GetZ() >= lowZ ? OnTriangle : 0;
    const int turns = Pass(t[0], t[1]) + Pass(t[1], t[2]) + Pass(t[2], t[0]);
    // Seen from above, a counter-clockwise triangle has its normal pointing up. It is above the point if the point is
    // behind it.
    return turns == -side ? turns : 0;
  }

 private:
  // Returns whether the bar passes to the right of the point, upwards (1) or downwards (-1); otherwise 0.
  int Pass(const ZEOMathPoint& a, const ZEOMathPoint& b) const {
    const bool startsBelow = a.GetY() <= _p.GetY(), endsBelow = b.GetY() <= _p.GetY();
    if (startsBelow == endsBelow) return 0;
    const int turn = _arithmetic.Orient2D(See(a, 0, 1), See(b, 0, 1), See(_p, 0, 1));
    return startsBelow ? turn > 0 : -(turn < 0);
  }

  // For a point in the plane and in the box of the triangle. It lies on the triangle if its projection along each axis
  // does.
  bool IsInOutline(const ZEOMathPoint (&t)[3]) const {
    for (int axis = 0; axis < 3; ++axis) {
      const int u = (axis + 1) % 3, v = (axis + 2) % 3;
      int lowest = 1, highest = -1;
      for (int k = 0; k < 3; ++k) {
        const int turn = _arithmetic.Orient2D(See(t[k], u, v), See(t[(k + 1) % 3], u, v), See(_p, u, v));
        lowest = std::min(lowest, turn);
        highest = std::max(highest, turn);
      }
      if (lowest < 0 && highest > 0) return false;
    }
    return true;
  }

  static ZEOMathPoint2D See(const ZEOMathPoint& p, int u, int v) { return {p.GetCoord(u), p.GetCoord(v)}; }

  const ZEOPolyExactArithmetic& _arithmetic;
  const ZEOMathPoint& _p;
};
