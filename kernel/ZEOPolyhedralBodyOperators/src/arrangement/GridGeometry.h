#pragma once

#include <array>
#include <cmath>
#include <cstdint>
#include <utility>

#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOPolyhedralMathematics/ZEOPolyFixedInteger.h"

// Points on a grid of whole numbers, and exact predicates for them. Coordinates have 39 bits with sign, so that their
// differences are exact in doubles, too, and volumes fit into 128 bits.
namespace Arrangement {

using Int128 = __int128;
template <int N>
using FixedInteger = ZEOPolyFixedInteger<N>;

inline int SignOf(Int128 value) { return (value > 0) - (value < 0); }

// Returns the sign of the sum of three products.
inline int SignOfSum(const std::array<std::pair<Int128, Int128>, 3>& products) {
  double sum = 0, size = 0;
  for (const auto& [x, y] : products) {
    const double product = double(x) * double(y);
    sum += product;
    size += std::fabs(product);
  }
  if (std::fabs(sum) > 1e-15 * size) return sum > 0 ? 1 : -1;
  FixedInteger<4> exact;
  for (const auto& [x, y] : products) exact += FixedInteger<2>(x) * FixedInteger<2>(y);
  return exact.Sign();
}

using GridPoint = std::array<std::int64_t, 3>;
using Real3 = std::array<double, 3>;

inline GridPoint operator-(const GridPoint& a, const GridPoint& b) { return {a[0] - b[0], a[1] - b[1], a[2] - b[2]}; }
inline Real3 ToReal(const GridPoint& p) { return {double(p[0]), double(p[1]), double(p[2])}; }
inline Real3 operator+(const Real3& a, const Real3& b) { return {a[0] + b[0], a[1] + b[1], a[2] + b[2]}; }
inline Real3 operator-(const Real3& a, const Real3& b) { return {a[0] - b[0], a[1] - b[1], a[2] - b[2]}; }
inline Real3 operator*(double s, const Real3& a) { return {s * a[0], s * a[1], s * a[2]}; }
inline double Dot(const Real3& a, const Real3& b) { return a[0] * b[0] + a[1] * b[1] + a[2] * b[2]; }
inline Real3 Cross(const Real3& a, const Real3& b) {
  return {a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]};
}

// A grid whose step is a power of two. The origin lies in the middle of what is put on it.
class Grid {
 public:
  Grid() = default;
  // Makes a grid for points within `extent` of the origin along each axis.
  Grid(const ZEOMathPoint& origin, double extent) : _origin(origin), _step(std::exp2(std::ilogb(extent) + 1 - 38)) {}

  double GetStep() const { return _step; }
  GridPoint Round(const ZEOMathPoint& p) const {
    GridPoint g;
    for (int i = 0; i < 3; ++i) g[i] = std::llrint((p.GetCoord(i) - _origin.GetCoord(i)) / _step);
    return g;
  }
  // Returns the nearest position on the grid, also far beyond its extent; without a grid, the point itself.
  ZEOMathPoint GetNearest(const ZEOMathPoint& p) const {
    if (_step == 0) return p;
    const ZEOMathVector steps = (p - _origin) / _step;
    return GetPlace({std::rint(steps.GetX()), std::rint(steps.GetY()), std::rint(steps.GetZ())});
  }
  ZEOMathPoint GetPlace(const Real3& g) const {
    return {_origin.GetX() + g[0] * _step, _origin.GetY() + g[1] * _step, _origin.GetZ() + g[2] * _step};
  }

 private:
  ZEOMathPoint _origin;
  double _step = 0;
};

using Normal = std::array<Int128, 3>;  // 80 bits each

inline Normal Cross(const GridPoint& u, const GridPoint& v) {
  return {Int128(u[1]) * v[2] - Int128(u[2]) * v[1], Int128(u[2]) * v[0] - Int128(u[0]) * v[2],
          Int128(u[0]) * v[1] - Int128(u[1]) * v[0]};
}
inline Int128 Dot(const Normal& n, const GridPoint& v) { return n[0] * v[0] + n[1] * v[1] + n[2] * v[2]; }

// Returns 1 if d lies on the side to which the normal of (a, b, c) points, -1 if it lies behind, 0 if it lies on the
// plane. Exact, with a floating-point filter.
inline int SideOf(const GridPoint& a, const GridPoint& b, const GridPoint& c, const GridPoint& d) {
  const GridPoint u = b - a, v = c - a, w = d - a;
  const double ux = u[0], uy = u[1], uz = u[2], vx = v[0], vy = v[1], vz = v[2], wx = w[0], wy = w[1], wz = w[2];
  const double yz = uy * vz, zy = uz * vy, zx = uz * vx, xz = ux * vz, xy = ux * vy, yx = uy * vx;
  const double volume = (yz - zy) * wx + (zx - xz) * wy + (xy - yx) * wz;
  const double size = (std::fabs(yz) + std::fabs(zy)) * std::fabs(wx) +
                      (std::fabs(zx) + std::fabs(xz)) * std::fabs(wy) + (std::fabs(xy) + std::fabs(yx)) * std::fabs(wz);
  if (std::fabs(volume) > 1e-15 * size) return volume > 0 ? 1 : -1;
  return SignOf(Dot(Cross(u, v), w));
}

// A plane seen along one axis. Its points are given by the other two coordinates, and have the same orientation as in
// the plane itself.
struct Projection {
  int u = 0, v = 1;

  Projection() = default;
  explicit Projection(const Normal& normal) {
    int axis = 0;
    auto size = [&](int i) { return normal[i] < 0 ? -normal[i] : normal[i]; };
    for (int i = 1; i < 3; ++i)
      if (size(i) > size(axis)) axis = i;
    u = (axis + 1) % 3;
    v = (axis + 2) % 3;
    if (normal[axis] < 0) std::swap(u, v);
  }
};

// Returns the orientation of three points in a plane: 1 counter-clockwise, -1 clockwise, 0 in line.
inline int Turn(const Projection& on, const GridPoint& a, const GridPoint& b, const GridPoint& c) {
  return SignOf(Int128(b[on.u] - a[on.u]) * (c[on.v] - a[on.v]) - Int128(b[on.v] - a[on.v]) * (c[on.u] - a[on.u]));
}

// A point in homogeneous coordinates, w > 0. They are large enough for the intersection of three planes through grid
// points.
struct ExactPoint {
  std::array<FixedInteger<5>, 3> x;
  FixedInteger<4> w;

  // Returns the nearest doubles, except for the last few bits. On the grid the error is below 2^-11 steps.
  Real3 Round() const {
    const double scale = 1 / w.ToDouble();
    return {x[0].ToDouble() * scale, x[1].ToDouble() * scale, x[2].ToDouble() * scale};
  }
};

inline bool IsSame(const ExactPoint& a, const ExactPoint& b) {
  for (int i = 0; i < 3; ++i)
    if ((a.x[i] * b.w - b.x[i] * a.w).Sign() != 0) return false;
  return true;
}

inline int Turn(const Projection& on, const ExactPoint& a, const ExactPoint& b, const ExactPoint& c) {
  const auto minor = [&](const ExactPoint& p, const ExactPoint& q) {
    return p.x[on.u] * q.x[on.v] - q.x[on.u] * p.x[on.v];
  };
  return (minor(b, c) * a.w + minor(c, a) * b.w + minor(a, b) * c.w).Sign();
}

ExactPoint MakeExact(const GridPoint& p);
// Returns the intersection of the line through a and b with the plane of (p, q, r). They must not be parallel.
ExactPoint MeetPlane(const GridPoint& a, const GridPoint& b, const GridPoint& p, const GridPoint& q,
                     const GridPoint& r);
// Returns the intersection of two lines in one plane, which must not be parallel.
ExactPoint MeetLine(const GridPoint& a, const GridPoint& b, const GridPoint& c, const GridPoint& d);
// Returns the intersection of three planes, each given by its normal and a point on it.
ExactPoint MeetPlanes(const std::array<Normal, 3>& normal, const std::array<GridPoint, 3>& onPlane);

}  // namespace Arrangement
