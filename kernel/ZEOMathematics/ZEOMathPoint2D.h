#pragma once

#include <cmath>
#include <limits>

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOMathematics/ZEOMathBoxBase.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOTolerance;

// A position in a plane.
class ZEO_KERNEL_API ZEOMathPoint2D {
 public:
  constexpr ZEOMathPoint2D() = default;
  constexpr ZEOMathPoint2D(double x, double y) : _coord{x, y} {}

  constexpr double GetX() const { return _coord[0]; }
  constexpr double GetY() const { return _coord[1]; }
  constexpr double GetCoord(int axis) const { return _coord[axis]; }
  constexpr void SetCoord(int axis, double value) { _coord[axis] = value; }
  constexpr void SetCoord(double x, double y) { *this = ZEOMathPoint2D(x, y); }

  constexpr double SquareDistanceTo(const ZEOMathPoint2D& other) const;
  double DistanceTo(const ZEOMathPoint2D& other) const { return std::sqrt(SquareDistanceTo(other)); }

 private:
  double _coord[2] = {0, 0};
};

// A displacement in a plane, of any length.
class ZEO_KERNEL_API ZEOMathVector2D {
 public:
  constexpr ZEOMathVector2D() = default;
  constexpr ZEOMathVector2D(double x, double y) : _coord{x, y} {}
  constexpr explicit ZEOMathVector2D(const ZEOMathPoint2D& point) : _coord{point.GetX(), point.GetY()} {}

  constexpr double GetX() const { return _coord[0]; }
  constexpr double GetY() const { return _coord[1]; }
  constexpr double GetCoord(int axis) const { return _coord[axis]; }
  constexpr void SetCoord(int axis, double value) { _coord[axis] = value; }
  constexpr void SetCoord(double x, double y) { *this = ZEOMathVector2D(x, y); }

  constexpr double SquareNorm() const;
  double Norm() const { return std::sqrt(SquareNorm()); }
  // As in space: keeps a vector of square length 1 bit for bit, and a vector without a direction becomes (1, 0).
  constexpr void Normalize();

  // Returns an angle above -pi and up to pi, positive counter-clockwise, and 0 for a null vector.
  double GetAngleTo(const ZEOMathVector2D& other) const;
  // Returns the vector after a quarter turn counter-clockwise.
  constexpr ZEOMathVector2D GetLeftNormal() const { return {-_coord[1], _coord[0]}; }

 private:
  double _coord[2] = {0, 0};
};

// A unit vector in a plane. It can be used in place of a vector, but its length can't be changed.
class ZEO_KERNEL_API ZEOMathDirection2D {
 public:
  constexpr ZEOMathDirection2D() : _vector(1, 0) {}
  constexpr ZEOMathDirection2D(double x, double y) : ZEOMathDirection2D(ZEOMathVector2D(x, y)) {}
  constexpr explicit ZEOMathDirection2D(const ZEOMathVector2D& vector) : _vector(vector) { _vector.Normalize(); }

  constexpr operator const ZEOMathVector2D&() const { return _vector; }
  constexpr double GetX() const { return _vector.GetX(); }
  constexpr double GetY() const { return _vector.GetY(); }
  constexpr double GetCoord(int axis) const { return _vector.GetCoord(axis); }

  double GetAngleTo(const ZEOMathVector2D& other) const { return _vector.GetAngleTo(other); }
  constexpr void Reverse() { _vector = ZEOMathVector2D(-_vector.GetX(), -_vector.GetY()); }

 private:
  ZEOMathVector2D _vector;
};

constexpr bool operator==(const ZEOMathPoint2D& a, const ZEOMathPoint2D& b) {
  return a.GetX() == b.GetX() && a.GetY() == b.GetY();
}
constexpr ZEOMathVector2D operator-(const ZEOMathPoint2D& a, const ZEOMathPoint2D& b) {
  return {a.GetX() - b.GetX(), a.GetY() - b.GetY()};
}
constexpr ZEOMathPoint2D operator+(const ZEOMathPoint2D& p, const ZEOMathVector2D& v) {
  return {p.GetX() + v.GetX(), p.GetY() + v.GetY()};
}
constexpr ZEOMathPoint2D operator-(const ZEOMathPoint2D& p, const ZEOMathVector2D& v) {
  return {p.GetX() - v.GetX(), p.GetY() - v.GetY()};
}
// Sums and multiples of points are for weighted sums.
constexpr ZEOMathPoint2D operator+(const ZEOMathPoint2D& a, const ZEOMathPoint2D& b) {
  return {a.GetX() + b.GetX(), a.GetY() + b.GetY()};
}
constexpr ZEOMathPoint2D operator*(double factor, const ZEOMathPoint2D& p) {
  return {factor * p.GetX(), factor * p.GetY()};
}

constexpr bool operator==(const ZEOMathVector2D& v, const ZEOMathVector2D& w) {
  return v.GetX() == w.GetX() && v.GetY() == w.GetY();
}
constexpr ZEOMathVector2D operator+(const ZEOMathVector2D& v, const ZEOMathVector2D& w) {
  return {v.GetX() + w.GetX(), v.GetY() + w.GetY()};
}
constexpr ZEOMathVector2D operator-(const ZEOMathVector2D& v, const ZEOMathVector2D& w) {
  return {v.GetX() - w.GetX(), v.GetY() - w.GetY()};
}
constexpr ZEOMathVector2D operator-(const ZEOMathVector2D& v) { return {-v.GetX(), -v.GetY()}; }
constexpr ZEOMathVector2D operator*(double factor, const ZEOMathVector2D& v) {
  return {factor * v.GetX(), factor * v.GetY()};
}
constexpr ZEOMathVector2D operator*(const ZEOMathVector2D& v, double factor) { return factor * v; }
constexpr ZEOMathVector2D operator/(const ZEOMathVector2D& v, double divisor) {
  return {v.GetX() / divisor, v.GetY() / divisor};
}
// Scalar product.
constexpr double operator*(const ZEOMathVector2D& v, const ZEOMathVector2D& w) {
  return v.GetX() * w.GetX() + v.GetY() * w.GetY();
}
// Determinant: positive if w lies to the left of v. It has a lower precedence than + and ==.
constexpr double operator^(const ZEOMathVector2D& v, const ZEOMathVector2D& w) {
  return v.GetX() * w.GetY() - v.GetY() * w.GetX();
}
constexpr ZEOMathDirection2D operator-(ZEOMathDirection2D direction) {
  direction.Reverse();
  return direction;
}

constexpr double ZEOMathPoint2D::SquareDistanceTo(const ZEOMathPoint2D& other) const {
  return (other - *this).SquareNorm();
}

constexpr double ZEOMathVector2D::SquareNorm() const { return *this * *this; }

constexpr void ZEOMathVector2D::Normalize() {
  const double square = SquareNorm();
  if (square == 1.0) return;
  const bool hasDirection = square > 0.0 && square <= std::numeric_limits<double>::max();
  *this = hasDirection ? *this / std::sqrt(square) : ZEOMathVector2D(1, 0);
}

// An infinite line in a plane: origin + t * vector, where t is the parameter.
class ZEO_KERNEL_API ZEOMathLine2D {
 public:
  // The parameter is 0 at the first point, and 1 at the second one.
  constexpr ZEOMathLine2D(const ZEOMathPoint2D& first, const ZEOMathPoint2D& second)
      : _origin(first), _vector(second - first) {}
  constexpr ZEOMathLine2D(const ZEOMathPoint2D& origin, const ZEOMathVector2D& vector)
      : _origin(origin), _vector(vector) {}

  // Returns the parameter of the point's projection, or 0 if the vector is null.
  double Project(const ZEOMathPoint2D& point) const;
  double SquareDistanceTo(const ZEOMathPoint2D& point) const;
  // Returns 1 for one common point, 0 if the lines are parallel and apart, and 2 if they coincide. The outputs are only
  // set for 1. `tolerance` is the sine of the angle below which the lines are parallel.
  int Intersect(const ZEOMathLine2D& other, double& t, double& tOther, double tolerance) const;

 private:
  ZEOMathPoint2D _origin;
  ZEOMathVector2D _vector;
};

// A box along the axes of a plane, or an empty one.
class ZEO_KERNEL_API ZEOMathBox2D : public ZEOMathBoxBase<ZEOMathPoint2D, 2> {
 public:
  // Returns E_FAIL if the box is empty.
  HRESULT GetLimits(double& umin, double& umax, double& vmin, double& vmax) const;
};

// A matrix of 2 rows and 2 columns.
class ZEO_KERNEL_API ZEOMath2x2Matrix {
 public:
  // A counter-clockwise rotation. The only possible type is 2.
  explicit ZEOMath2x2Matrix(double angle, int type = 2);
  constexpr ZEOMath2x2Matrix(double a11, double a12, double a21, double a22) : _rows{{a11, a12}, {a21, a22}} {}

  constexpr ZEOMathVector2D operator*(const ZEOMathVector2D& v) const { return {_rows[0] * v, _rows[1] * v}; }

  // For a symmetric matrix. Returns two unit vectors: first the one of the larger eigenvalue, then the same after a
  // quarter turn to the left. A multiple of the unit matrix gives (1, 0) and (0, 1). The result is 2, or 0 if a
  // coefficient isn't finite.
  int ComputeEigenVectors(const ZEOTolerance& tolerance, ZEOMathVector2D vectors[2]) const;

 private:
  ZEOMathVector2D _rows[2];
};

// The map from x to matrix * x + vector in a plane.
class ZEO_KERNEL_API ZEOMathTransformation2D {
 public:
  // a11, a12, a21, a22, then the translation.
  void GetCoef(double coefs[6]) const {
    for (int i = 0; i < 6; ++i) coefs[i] = _coefs[i];
  }
  void SetCoef(const double coefs[6]) {
    for (int i = 0; i < 6; ++i) _coefs[i] = coefs[i];
  }

  // Returns whether all lengths change by the same factor other than 0. Only then sets `scale`, which is negative for a
  // mirror.
  unsigned char IsSimilitude(double& scale) const;

  constexpr ZEOMathVector2D operator*(const ZEOMathVector2D& v) const {
    return {_coefs[0] * v.GetX() + _coefs[1] * v.GetY(), _coefs[2] * v.GetX() + _coefs[3] * v.GetY()};
  }
  constexpr ZEOMathPoint2D operator*(const ZEOMathPoint2D& p) const {
    return ZEOMathPoint2D(_coefs[4], _coefs[5]) + *this * ZEOMathVector2D(p);
  }

 private:
  double _coefs[6] = {1, 0, 0, 1, 0, 0};
};
