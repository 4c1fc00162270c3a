#include "ZEOPolyhedralMathematics/ZEOPolyExactArithmetic.h"

#include <algorithm>
#include <array>
#include <limits>
#include <optional>

namespace {

// An exact number as a floating-point expansion (Shewchuk): the sum of its terms. They are in ascending order of size,
// don't overlap in their bits, and none is 0. So the last term has the sign of the number.
template <int CAPACITY>
struct Exact {
  double term[CAPACITY];
  int size = 0;

  Exact() {}  // leaves the terms uninitialised
  // Ignores NaN, too: after an overflow, rounding errors that should be 0 are NaN, and there is no space for them.
  void Append(double value) {
    if (std::abs(value) > 0.0) term[size++] = value;
  }
  int Sign() const { return size == 0 ? 0 : term[size - 1] > 0.0 ? 1 : -1; }
};

// Returns the rounding error of a + b, if `sum` is the rounded value.
double GetRest(double a, double b, double sum) {
  const double roundedB = sum - a;
  return (a - (sum - roundedB)) + (b - roundedB);
}

struct Halves {
  double high, low;
  explicit Halves(double a) {
    const double scaled = 134217729.0 * a;  // 2^27 + 1
    high = scaled - (scaled - a);
    low = a - high;
  }
};

// Returns the rounding error of a * b, if `product` is the rounded value.
double GetProductRest(double a, double b, double product) {
  const Halves p(a), q(b);
  return p.low * q.low - (((product - p.high * q.high) - p.low * q.high) - p.high * q.low);
}

Exact<2> Difference(double a, double b) {
  Exact<2> result;
  const double difference = a - b;
  result.Append(GetRest(a, -b, difference));
  result.Append(difference);
  return result;
}

// Returns e + sign * f: adds up all terms, sorted by size, from the smallest.
template <int N, int M>
Exact<N + M> Add(const Exact<N>& e, const Exact<M>& f, double sign) {
  Exact<N + M> result;
  double sum = 0.0;
  for (int i = 0, j = 0; i < e.size || j < f.size;) {
    const bool takeE = j == f.size || (i < e.size && std::abs(e.term[i]) < std::abs(f.term[j]));
    const double next = takeE ? e.term[i++] : sign * f.term[j++];
    const double newSum = sum + next;
    result.Append(GetRest(sum, next, newSum));
    sum = newSum;
  }
  result.Append(sum);
  return result;
}

template <int N, int M>
Exact<N + M> operator+(const Exact<N>& e, const Exact<M>& f) {
  return Add(e, f, 1.0);
}

template <int N, int M>
Exact<N + M> operator-(const Exact<N>& e, const Exact<M>& f) {
  return Add(e, f, -1.0);
}

template <int N>
Exact<2 * N> operator*(const Exact<N>& e, double factor) {
  Exact<2 * N> result;
  double sum = 0.0;
  for (int i = 0; i < e.size; ++i) {
    const double product = e.term[i] * factor;
    const double rest = GetProductRest(e.term[i], factor, product);
    const double low = sum + rest;
    result.Append(GetRest(sum, rest, low));
    sum = product + low;
    result.Append(GetRest(product, low, sum));
  }
  result.Append(sum);
  return result;
}

// Returns e times the sum of up to M factors, by divide and conquer.
template <int M, int N>
Exact<2 * N * M> Multiply(const Exact<N>& e, const double* factors, int count) {
  if constexpr (M == 1) {
    return count > 0 ? e * factors[0] : Exact<2 * N>();
  } else {
    return Multiply<M / 2>(e, factors, count) + Multiply<M - M / 2>(e, factors + M / 2, count - M / 2);
  }
}

template <int N, int M>
Exact<2 * N * M> operator*(const Exact<N>& e, const Exact<M>& f) {
  return Multiply<M>(e, f.term, f.size);
}

}  // namespace

int ZEOPolyExactArithmetic::ExactOrient2D(const ZEOMathPoint2D& a, const ZEOMathPoint2D& b, const ZEOMathPoint2D& c) {
  const auto ax = Difference(a.GetX(), c.GetX()), ay = Difference(a.GetY(), c.GetY());
  const auto bx = Difference(b.GetX(), c.GetX()), by = Difference(b.GetY(), c.GetY());
  return (ax * by - ay * bx).Sign();
}

int ZEOPolyExactArithmetic::ExactOrient3D(const ZEOMathPoint& a, const ZEOMathPoint& b, const ZEOMathPoint& c,
                                          const ZEOMathPoint& d) {
  const auto ax = Difference(a.GetX(), d.GetX()), ay = Difference(a.GetY(), d.GetY()),
             az = Difference(a.GetZ(), d.GetZ());
  const auto bx = Difference(b.GetX(), d.GetX()), by = Difference(b.GetY(), d.GetY()),
             bz = Difference(b.GetZ(), d.GetZ());
  const auto cx = Difference(c.GetX(), d.GetX()), cy = Difference(c.GetY(), d.GetY()),
             cz = Difference(c.GetZ(), d.GetZ());
  return ((bz * cy - by * cz) * ax + (bx * cz - bz * cx) * ay + (by * cx - bx * cy) * az).Sign();
}

namespace {

// Uses extended precision. Returns nothing if rounding errors may have changed the sign.
std::optional<int> GetSideOfCircle(const ZEOMathPoint2D& a, const ZEOMathPoint2D& b, const ZEOMathPoint2D& c,
                                   const ZEOMathPoint2D& d) {
  using Real = long double;
  const auto getWay = [&](const ZEOMathPoint2D& to) {
    return std::array{Real(to.GetX()) - d.GetX(), Real(to.GetY()) - d.GetY()};
  };
  const auto [ux, uy] = getWay(a);
  const auto [vx, vy] = getWay(b);
  const auto [wx, wy] = getWay(c);
  const Real vw = vx * wy, wv = wx * vy, wu = wx * uy, uw = ux * wy, uv = ux * vy, vu = vx * uy;
  const Real uu = ux * ux + uy * uy, vv = vx * vx + vy * vy, ww = wx * wx + wy * wy;
  const Real determinant = uu * (vw - wv) + vv * (wu - uw) + ww * (uv - vu);
  const Real size =
      uu * (std::abs(vw) + std::abs(wv)) + vv * (std::abs(wu) + std::abs(uw)) + ww * (std::abs(uv) + std::abs(vu));
  // 11 rounding errors of half a unit in the last place of 1, with a small margin.
  constexpr Real Rounding = Real(11 * 0.54) * std::numeric_limits<Real>::epsilon();
  if (!(std::abs(determinant) > Rounding * size) && size != 0) return std::nullopt;
  return (determinant > 0) - (determinant < 0);
}

}  // namespace

// Neighbouring points of a smooth curve lie almost on a circle. There, extended precision often decides where double
// precision can't.
int ZEOPolyExactArithmetic::ExactInCircle2D(const ZEOMathPoint2D& a, const ZEOMathPoint2D& b, const ZEOMathPoint2D& c,
                                            const ZEOMathPoint2D& d) {
  if (const auto side = GetSideOfCircle(a, b, c, d)) return *side;

  const auto ax = Difference(a.GetX(), d.GetX()), ay = Difference(a.GetY(), d.GetY());
  const auto bx = Difference(b.GetX(), d.GetX()), by = Difference(b.GetY(), d.GetY());
  const auto cx = Difference(c.GetX(), d.GetX()), cy = Difference(c.GetY(), d.GetY());
  return ((bx * cy - cx * by) * (ax * ax + ay * ay) + (cx * ay - ax * cy) * (bx * bx + by * by) +
          (ax * by - bx * ay) * (cx * cx + cy * cy))
      .Sign();
}
