#pragma once

#include <cmath>

#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOMathematics/ZEOMathPoint2D.h"
#include "ZEOSysTS/ZEOExport.h"

// Computes signs of determinants of points: -1, 0 or 1, always correct. Uses floating-point arithmetic where its error
// can't change the sign, otherwise exact arithmetic. It has no state, so one object serves all threads.
class ZEO_KERNEL_API ZEOPolyExactArithmetic {
 public:
  // The mode is always 2.
  explicit ZEOPolyExactArithmetic(int /*mode*/) {}

  // Returns 1 if a, b, c are counter-clockwise.
  int Orient2D(const ZEOMathPoint2D& a, const ZEOMathPoint2D& b, const ZEOMathPoint2D& c) const {
    const double left = (a.GetX() - c.GetX()) * (b.GetY() - c.GetY());
    const double right = (a.GetY() - c.GetY()) * (b.GetX() - c.GetX());
    const double size = std::abs(left) + std::abs(right);
    return IsSure(left - right, 4 * size) ? Sign(left - right) : ExactOrient2D(a, b, c);
  }

  // Returns 1 if d lies on the side to which the normal (b - a) ^ (c - a) points.
  int Orient3D(const ZEOMathPoint& a, const ZEOMathPoint& b, const ZEOMathPoint& c, const ZEOMathPoint& d) const {
    const ZEOMathVector u = a - d, v = b - d, w = c - d;
    const double xy = v.GetX() * w.GetY(), yx = v.GetY() * w.GetX();
    const double yz = v.GetY() * w.GetZ(), zy = v.GetZ() * w.GetY();
    const double zx = v.GetZ() * w.GetX(), xz = v.GetX() * w.GetZ();
    const double volume = u.GetX() * (zy - yz) + u.GetY() * (xz - zx) + u.GetZ() * (yx - xy);
    const double size = std::abs(u.GetX()) * (std::abs(zy) + std::abs(yz)) +
                        std::abs(u.GetY()) * (std::abs(xz) + std::abs(zx)) +
                        std::abs(u.GetZ()) * (std::abs(yx) + std::abs(xy));
    return IsSure(volume, 8 * size) ? Sign(volume) : ExactOrient3D(a, b, c, d);
  }

  // Returns 1 if d lies inside the circle through a, b, c, which must be counter-clockwise.
  int InCircle2D(const ZEOMathPoint2D& a, const ZEOMathPoint2D& b, const ZEOMathPoint2D& c,
                 const ZEOMathPoint2D& d) const {
    const double ux = a.GetX() - d.GetX(), uy = a.GetY() - d.GetY(), uu = ux * ux + uy * uy;
    const double vx = b.GetX() - d.GetX(), vy = b.GetY() - d.GetY(), vv = vx * vx + vy * vy;
    const double wx = c.GetX() - d.GetX(), wy = c.GetY() - d.GetY(), ww = wx * wx + wy * wy;
    const double vw = vx * wy, wv = wx * vy, wu = wx * uy, uw = ux * wy, uv = ux * vy, vu = vx * uy;
    const double side = uu * (vw - wv) + vv * (wu - uw) + ww * (uv - vu);
    if (IsSure(side, 11 * (uu * vv + vv * ww + ww * uu))) return Sign(side);  // never less than the exact size below
    const double size =
        uu * (std::abs(vw) + std::abs(wv)) + vv * (std::abs(wu) + std::abs(uw)) + ww * (std::abs(uv) + std::abs(vu));
    return IsSure(side, 11 * size) ? Sign(side) : ExactInCircle2D(a, b, c, d);
  }

 private:
  // `size` is the sum of the absolute terms of the determinant, times the number of rounding errors in each. If all
  // terms are 0, the determinant is exactly 0.
  static bool IsSure(double determinant, double size) {
    constexpr double Rounding = 1.2e-16;  // slightly more than half a unit in the last place of 1
    return std::abs(determinant) > Rounding * size || size == 0.0;
  }
  static int Sign(double value) { return (value > 0.0) - (value < 0.0); }

  static int ExactOrient2D(const ZEOMathPoint2D& a, const ZEOMathPoint2D& b, const ZEOMathPoint2D& c);
  static int ExactOrient3D(const ZEOMathPoint& a, const ZEOMathPoint& b, const ZEOMathPoint& c, const ZEOMathPoint& d);
  static int ExactInCircle2D(const ZEOMathPoint2D& a, const ZEOMathPoint2D& b, const ZEOMathPoint2D& c,
                             const ZEOMathPoint2D& d);
};
