#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOSysTS/ZEOExport.h"

// A matrix of 3 rows and 3 columns; both count from 0.
class ZEO_KERNEL_API ZEOMath3x3Matrix {
 public:
  // All coefficients are 0.
  constexpr ZEOMath3x3Matrix() = default;
  // A right-handed rotation about the axis.
  ZEOMath3x3Matrix(const ZEOMathVector& axis, double angle);

  constexpr void SetFirstColumn(const ZEOMathVector& column) { _columns[0] = column; }
  constexpr void SetSecondColumn(const ZEOMathVector& column) { _columns[1] = column; }
  constexpr void SetThirdColumn(const ZEOMathVector& column) { _columns[2] = column; }
  constexpr const ZEOMathVector& GetFirstColumn() const { return _columns[0]; }
  constexpr const ZEOMathVector& GetSecondColumn() const { return _columns[1]; }
  constexpr const ZEOMathVector& GetThirdColumn() const { return _columns[2]; }
  constexpr double GetCoef(int row, int column) const { return _columns[column].GetCoord(row); }
  constexpr void SetCoef(int row, int column, double value) { _columns[column].SetCoord(row, value); }
  constexpr double GetDeterminant() const { return (_columns[0] ^ _columns[1]) * _columns[2]; }

 private:
  ZEOMathVector _columns[3];
};

// The map from x to matrix * x + vector.
class ZEO_KERNEL_API ZEOMathTransformation {
 public:
  // The identity.
  constexpr ZEOMathTransformation() : ZEOMathTransformation(ZEOMathPoint(), 1.0) {}
  constexpr ZEOMathTransformation(const ZEOMath3x3Matrix& matrix, const ZEOMathVector& vector)
      : _matrix(matrix), _vector(vector) {}
  constexpr explicit ZEOMathTransformation(const ZEOMathVector& translation) : ZEOMathTransformation() {
    _vector = translation;
  }
  // A scaling about the centre.
  constexpr ZEOMathTransformation(const ZEOMathPoint& centre, double ratio);
  // Moves the first frame to the second one. From a frame to ZEOMathOIJK, this converts points of the model to
  // coordinates in that frame. From ZEOMathOIJK to a frame, it converts coordinates to points.
  ZEOMathTransformation(const ZEOMathAxis& from, const ZEOMathAxis& to);

  constexpr const ZEOMath3x3Matrix& GetMatrix() const { return _matrix; }
  constexpr const ZEOMathVector& GetVector() const { return _vector; }
  constexpr void SetMatrix(const ZEOMath3x3Matrix& matrix) { _matrix = matrix; }
  constexpr void SetVector(const ZEOMathVector& vector) { _vector = vector; }

  // Returns E_FAIL for a singular matrix. `inverse` may be the object itself.
  HRESULT ComputeInverse(ZEOMathTransformation& inverse) const;
  unsigned char IsIdentity() const;
  // Returns whether all lengths are kept. They also are by a mirror.
  unsigned char IsIsometry() const;

 private:
  ZEOMath3x3Matrix _matrix;
  ZEOMathVector _vector;
};

constexpr ZEOMathVector operator*(const ZEOMath3x3Matrix& m, const ZEOMathVector& v) {
  return v.GetX() * m.GetFirstColumn() + v.GetY() * m.GetSecondColumn() + v.GetZ() * m.GetThirdColumn();
}
ZEO_KERNEL_API ZEOMath3x3Matrix operator*(const ZEOMath3x3Matrix& a, const ZEOMath3x3Matrix& b);
ZEO_KERNEL_API ZEOMath3x3Matrix operator*(const ZEOMath3x3Matrix& m, double factor);
ZEO_KERNEL_API ZEOMath3x3Matrix operator+(const ZEOMath3x3Matrix& a, const ZEOMath3x3Matrix& b);

constexpr ZEOMathPoint operator*(const ZEOMathTransformation& t, const ZEOMathPoint& p) {
  return ZEOMathPoint() + (t.GetMatrix() * ZEOMathVector(p) + t.GetVector());
}
// The translation has no effect on vectors.
constexpr ZEOMathVector operator*(const ZEOMathTransformation& t, const ZEOMathVector& v) { return t.GetMatrix() * v; }
ZEO_KERNEL_API ZEOMathLine operator*(const ZEOMathTransformation& t, const ZEOMathLine& line);
// The image is a right-handed frame of unit directions, even after a mirror or a scaling.
ZEO_KERNEL_API ZEOMathPlane operator*(const ZEOMathTransformation& t, const ZEOMathPlane& plane);
ZEO_KERNEL_API ZEOMathAxis operator*(const ZEOMathTransformation& t, const ZEOMathAxis& axis);
// Applies b first.
ZEO_KERNEL_API ZEOMathTransformation operator*(const ZEOMathTransformation& a, const ZEOMathTransformation& b);

constexpr ZEOMathTransformation::ZEOMathTransformation(const ZEOMathPoint& centre, double ratio)
    : _vector((1.0 - ratio) * ZEOMathVector(centre)) {
  for (int i = 0; i < 3; ++i) _matrix.SetCoef(i, i, ratio);
}
