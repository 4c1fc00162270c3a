#pragma once

#include <cmath>
#include <limits>

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOKVXOutput;

// A position in space. Arrays of points are plain arrays of coordinates, three per point.
class ZEO_KERNEL_API ZEOMathPoint {
 public:
  constexpr ZEOMathPoint() = default;
  constexpr ZEOMathPoint(double x, double y, double z) : _coord{x, y, z} {}

  constexpr double GetX() const { return _coord[0]; }
  constexpr double GetY() const { return _coord[1]; }
  constexpr double GetZ() const { return _coord[2]; }
  constexpr double GetCoord(int axis) const { return _coord[axis]; }
  constexpr void SetCoord(int axis, double value) { _coord[axis] = value; }
  constexpr void SetCoord(double x, double y, double z) { *this = ZEOMathPoint(x, y, z); }

  constexpr double SquareDistanceTo(const ZEOMathPoint& other) const;
  double DistanceTo(const ZEOMathPoint& other) const { return std::sqrt(SquareDistanceTo(other)); }

  // Returns the largest coordinate in absolute value. Rounding errors are proportional to it.
  double GetMagnitude() const;

  // Writes the coordinates without a line end.
  void Dump(ZEOKVXOutput& out) const;

 private:
  double _coord[3] = {0, 0, 0};
};

// A displacement in space, of any length.
class ZEO_KERNEL_API ZEOMathVector {
 public:
  constexpr ZEOMathVector() = default;
  constexpr ZEOMathVector(double x, double y, double z) : _coord{x, y, z} {}
  // The vector from the origin to the point.
  constexpr explicit ZEOMathVector(const ZEOMathPoint& point) : _coord{point.GetX(), point.GetY(), point.GetZ()} {}

  constexpr double GetX() const { return _coord[0]; }
  constexpr double GetY() const { return _coord[1]; }
  constexpr double GetZ() const { return _coord[2]; }
  constexpr double GetCoord(int axis) const { return _coord[axis]; }
  constexpr void SetCoord(int axis, double value) { _coord[axis] = value; }
  constexpr void SetCoord(double x, double y, double z) { *this = ZEOMathVector(x, y, z); }

  constexpr double SquareNorm() const;
  double Norm() const { return std::sqrt(SquareNorm()); }
  // Keeps a vector of square length 1 bit for bit. A vector without a direction becomes (1, 0, 0). This holds for all
  // unit vectors.
  constexpr void Normalize();

  // Returns an angle from 0 to pi: exactly 0 for equal vectors, exactly pi for opposite ones, and 0 for a null vector.
  double GetAngleTo(const ZEOMathVector& other) const;
  // Returns an angle from 0 to 2 pi, counter-clockwise seen from the tip of the axis. For equal directions, it is never
  // just below 2 pi.
  double GetAngleTo(const ZEOMathVector& other, const ZEOMathVector& axis) const;
  // Also true for opposite vectors. A null vector is parallel to all others.
  unsigned char IsParallel(const ZEOMathVector& other) const;

 private:
  double _coord[3] = {0, 0, 0};
};

// A unit vector. It can be used in place of a vector, but its length can't be changed.
class ZEO_KERNEL_API ZEOMathDirection {
 public:
  constexpr ZEOMathDirection() : _vector(1, 0, 0) {}
  constexpr ZEOMathDirection(double x, double y, double z) : ZEOMathDirection(ZEOMathVector(x, y, z)) {}
  constexpr explicit ZEOMathDirection(const ZEOMathVector& vector) : _vector(vector) { _vector.Normalize(); }
  // Keeps a vector of length 1, up to rounding, as it is, so that stored directions are restored bit for bit.
  static constexpr ZEOMathDirection FromUnitVector(const ZEOMathVector& unit);

  constexpr operator const ZEOMathVector&() const { return _vector; }
  constexpr double GetX() const { return _vector.GetX(); }
  constexpr double GetY() const { return _vector.GetY(); }
  constexpr double GetZ() const { return _vector.GetZ(); }
  constexpr double GetCoord(int axis) const { return _vector.GetCoord(axis); }

  double GetAngleTo(const ZEOMathVector& other) const { return _vector.GetAngleTo(other); }
  double GetAngleTo(const ZEOMathVector& other, const ZEOMathVector& axis) const {
    return _vector.GetAngleTo(other, axis);
  }
  unsigned char IsParallel(const ZEOMathVector& other) const { return _vector.IsParallel(other); }
  constexpr void Reverse();

 private:
  ZEOMathVector _vector;
};

constexpr bool operator==(const ZEOMathPoint& a, const ZEOMathPoint& b) {
  return a.GetX() == b.GetX() && a.GetY() == b.GetY() && a.GetZ() == b.GetZ();
}
constexpr ZEOMathVector operator-(const ZEOMathPoint& a, const ZEOMathPoint& b) {
  return {a.GetX() - b.GetX(), a.GetY() - b.GetY(), a.GetZ() - b.GetZ()};
}
constexpr ZEOMathPoint operator+(const ZEOMathPoint& p, const ZEOMathVector& v) {
  return {p.GetX() + v.GetX(), p.GetY() + v.GetY(), p.GetZ() + v.GetZ()};
}
constexpr ZEOMathPoint operator-(const ZEOMathPoint& p, const ZEOMathVector& v) {
  return {p.GetX() - v.GetX(), p.GetY() - v.GetY(), p.GetZ() - v.GetZ()};
}
// Sums and multiples of points are for weighted sums: the middle is 0.5 * a + 0.5 * b.
constexpr ZEOMathPoint operator+(const ZEOMathPoint& a, const ZEOMathPoint& b) {
  return {a.GetX() + b.GetX(), a.GetY() + b.GetY(), a.GetZ() + b.GetZ()};
}
constexpr ZEOMathPoint operator*(double factor, const ZEOMathPoint& p) {
  return {factor * p.GetX(), factor * p.GetY(), factor * p.GetZ()};
}

constexpr bool operator==(const ZEOMathVector& v, const ZEOMathVector& w) {
  return v.GetX() == w.GetX() && v.GetY() == w.GetY() && v.GetZ() == w.GetZ();
}
constexpr ZEOMathVector operator+(const ZEOMathVector& v, const ZEOMathVector& w) {
  return {v.GetX() + w.GetX(), v.GetY() + w.GetY(), v.GetZ() + w.GetZ()};
}
constexpr ZEOMathVector operator-(const ZEOMathVector& v, const ZEOMathVector& w) {
  return {v.GetX() - w.GetX(), v.GetY() - w.GetY(), v.GetZ() - w.GetZ()};
}
constexpr ZEOMathVector operator-(const ZEOMathVector& v) { return {-v.GetX(), -v.GetY(), -v.GetZ()}; }
constexpr ZEOMathVector operator*(double factor, const ZEOMathVector& v) {
  return {factor * v.GetX(), factor * v.GetY(), factor * v.GetZ()};
}
constexpr ZEOMathVector operator*(const ZEOMathVector& v, double factor) { return factor * v; }
constexpr ZEOMathVector operator/(const ZEOMathVector& v, double divisor) {
  return {v.GetX() / divisor, v.GetY() / divisor, v.GetZ() / divisor};
}
// Scalar product.
constexpr double operator*(const ZEOMathVector& v, const ZEOMathVector& w) {
  return v.GetX() * w.GetX() + v.GetY() * w.GetY() + v.GetZ() * w.GetZ();
}
// Cross product. It has a lower precedence than + and ==, so it always needs brackets.
constexpr ZEOMathVector operator^(const ZEOMathVector& v, const ZEOMathVector& w) {
  return {v.GetY() * w.GetZ() - v.GetZ() * w.GetY(), v.GetZ() * w.GetX() - v.GetX() * w.GetZ(),
          v.GetX() * w.GetY() - v.GetY() * w.GetX()};
}
constexpr ZEOMathDirection operator-(const ZEOMathDirection& direction) {
  return ZEOMathDirection::FromUnitVector(-static_cast<const ZEOMathVector&>(direction));
}

constexpr double ZEOMathPoint::SquareDistanceTo(const ZEOMathPoint& other) const {
  return (other - *this).SquareNorm();
}

inline double ZEOMathPoint::GetMagnitude() const {
  return std::fmax(std::fabs(_coord[0]), std::fmax(std::fabs(_coord[1]), std::fabs(_coord[2])));
}

constexpr double ZEOMathVector::SquareNorm() const { return *this * *this; }

constexpr void ZEOMathVector::Normalize() {
  const double square = SquareNorm();
  if (square > 1.0 - 1e-15 && square < 1.0 + 1e-15)
    return;  // unit vectors don't change, however often they are normalized
  const bool hasDirection = square > 0.0 && square <= std::numeric_limits<double>::max();
  *this = hasDirection ? *this / std::sqrt(square) : ZEOMathVector(1, 0, 0);
}

constexpr ZEOMathDirection ZEOMathDirection::FromUnitVector(const ZEOMathVector& unit) {
  ZEOMathDirection direction;
  direction._vector = unit;
  return direction;
}

constexpr void ZEOMathDirection::Reverse() { _vector = -_vector; }

inline constexpr ZEOMathDirection ZEOMathI(1, 0, 0);
inline constexpr ZEOMathDirection ZEOMathJ(0, 1, 0);
inline constexpr ZEOMathDirection ZEOMathK(0, 0, 1);

// Computes the weights of the point's projection on the line of 2 corners, or on the plane of 3. Their sum is 1.
// Returns E_FAIL if corners coincide or lie on a line.
ZEO_KERNEL_API HRESULT ZEOMathGetBarycentricWeights(const ZEOMathPoint& point, const ZEOMathPoint* corners, int count,
                                                    double* weights);
