#pragma once

#include <cmath>
#include <limits>

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOKVXOutput;

// A position in space. Arrays of points are plain arrays of coordinates, three a point.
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

  // The largest coordinate in absolute value: what rounding errors are measured by.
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
  // From the origin to the point.
  constexpr explicit ZEOMathVector(const ZEOMathPoint& point) : _coord{point.GetX(), point.GetY(), point.GetZ()} {}

  constexpr double GetX() const { return _coord[0]; }
  constexpr double GetY() const { return _coord[1]; }
  constexpr double GetZ() const { return _coord[2]; }
  constexpr double GetCoord(int axis) const { return _coord[axis]; }
  constexpr void SetCoord(int axis, double value) { _coord[axis] = value; }
  constexpr void SetCoord(double x, double y, double z) { *this = ZEOMathVector(x, y, z); }

  constexpr double SquareNorm() const;
  double Norm() const { return std::sqrt(SquareNorm()); }
  // The rule for all unit vectors: a vector of square length 1 stays bit for bit, one without direction becomes (1, 0,
  // 0).
  constexpr void Normalize();

  // Between 0 and pi, exactly 0 for equal and exactly pi for opposite vectors; 0 for a null vector.
  double GetAngleTo(const ZEOMathVector& other) const;
  // Between 0 and 2 pi, counter-clockwise seen from the tip of the axis. Equal directions never come out just below 2
  // pi.
  double GetAngleTo(const ZEOMathVector& other, const ZEOMathVector& axis) const;
  // In either sense. A null vector is parallel to all.
  unsigned char IsParallel(const ZEOMathVector& other) const;

 private:
  double _coord[3] = {0, 0, 0};
};

// A unit vector. It goes wherever a vector is taken, but nobody can change its length.
class ZEO_KERNEL_API ZEOMathDirection {
 public:
  constexpr ZEOMathDirection() : _vector(1, 0, 0) {}
  constexpr ZEOMathDirection(double x, double y, double z) : ZEOMathDirection(ZEOMathVector(x, y, z)) {}
  constexpr explicit ZEOMathDirection(const ZEOMathVector& vector) : _vector(vector) { _vector.Normalize(); }
  // Takes a vector that has length 1 up to rounding as it stands, so that a stored direction comes back bit for bit.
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
// Sums and multiples of points serve weighted sums: the middle is 0.5 * a + 0.5 * b.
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
// Cross product. It binds weaker than + and ==, so it always stands in brackets.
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
  if (square > 1.0 - 1e-15 && square < 1.0 + 1e-15) return;  // A unit vector stays as it is, however often it is made.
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

// Weights of the point's projection on the line of 2 or the plane of 3 corners; their sum is 1.
// E_FAIL for corners that coincide or lie in line.
ZEO_KERNEL_API HRESULT ZEOMathGetBarycentricWeights(const ZEOMathPoint& point, const ZEOMathPoint* corners, int count,
                                                    double* weights);
