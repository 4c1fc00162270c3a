/*
 * Implements 3x3 matrices by their columns, and transformations that apply a matrix and then add a
 * vector. Products act from right to left. Lines, planes and frames are transformed by their
 * origin and directions, and planes and frames are made orthogonal again afterwards, since a
 * general matrix doesn't keep right angles.
 */
#include "ZEOMathematics/ZEOMathTransformation.h"

namespace {

// The limit is absolute, for matrix coefficients as well as for translations in `IsIdentity`.
bool IsNull(const ZEOMathVector& vector) {
  return std::fabs(vector.GetX()) <= 1e-12 && std::fabs(vector.GetY()) <= 1e-12 && std::fabs(vector.GetZ()) <= 1e-12;
}

bool IsUnitMatrix(const ZEOMath3x3Matrix& m) {
  return IsNull(m.GetFirstColumn() - ZEOMathI) && IsNull(m.GetSecondColumn() - ZEOMathJ) &&
         IsNull(m.GetThirdColumn() - ZEOMathK);
}

ZEOMath3x3Matrix FromColumns(const ZEOMathVector& first, const ZEOMathVector& second, const ZEOMathVector& third) {
  ZEOMath3x3Matrix m;
  m.SetFirstColumn(first);
  m.SetSecondColumn(second);
  m.SetThirdColumn(third);
  return m;
}

ZEOMath3x3Matrix Transpose(const ZEOMath3x3Matrix& m) {
  ZEOMath3x3Matrix transposed;
  for (int row = 0; row < 3; ++row) {
    for (int column = 0; column < 3; ++column) transposed.SetCoef(column, row, m.GetCoef(row, column));
  }
  return transposed;
}

ZEOMath3x3Matrix ColumnsOf(const ZEOMathAxis& axis) {
  return FromColumns(axis.GetFirstDirection(), axis.GetSecondDirection(), axis.GetThirdDirection());
}

}  // namespace

// The columns are the images of the unit vectors. The part along the axis stays, the rest turns
// around it: a quarter turn about z takes x to y. The length of the axis has no influence.
ZEOMath3x3Matrix::ZEOMath3x3Matrix(const ZEOMathVector& axis, double angle) {
  const ZEOMathDirection direction(axis);
  const double cosine = std::cos(angle), sine = std::sin(angle);
  const ZEOMathVector units[3] = {ZEOMathI, ZEOMathJ, ZEOMathK};
  for (int i = 0; i < 3; ++i) {
    const ZEOMathVector along = (units[i] * direction) * direction;
    _columns[i] = along + cosine * (units[i] - along) + sine * (direction ^ units[i]);
  }
}

ZEOMath3x3Matrix operator*(const ZEOMath3x3Matrix& a, const ZEOMath3x3Matrix& b) {
  return FromColumns(a * b.GetFirstColumn(), a * b.GetSecondColumn(), a * b.GetThirdColumn());
}

ZEOMath3x3Matrix operator*(const ZEOMath3x3Matrix& m, double factor) {
  return FromColumns(factor * m.GetFirstColumn(), factor * m.GetSecondColumn(), factor * m.GetThirdColumn());
}

ZEOMath3x3Matrix operator+(const ZEOMath3x3Matrix& a, const ZEOMath3x3Matrix& b) {
  return FromColumns(a.GetFirstColumn() + b.GetFirstColumn(), a.GetSecondColumn() + b.GetSecondColumn(),
                     a.GetThirdColumn() + b.GetThirdColumn());
}

// Transposing inverts the matrix of `from`, as its directions are orthogonal unit vectors.
// Positions are thus read in `from` and rebuilt in `to`. The vector makes the origins match; it's
// computed with `_matrix`, which therefore has to be declared before `_vector`.
ZEOMathTransformation::ZEOMathTransformation(const ZEOMathAxis& from, const ZEOMathAxis& to)
    : _matrix(ColumnsOf(to) * Transpose(ColumnsOf(from))),
      _vector(ZEOMathVector(to.GetOrigin()) - _matrix * ZEOMathVector(from.GetOrigin())) {}

HRESULT ZEOMathTransformation::ComputeInverse(ZEOMathTransformation& inverse) const {
  const ZEOMathVector a = _matrix.GetFirstColumn(), b = _matrix.GetSecondColumn(), c = _matrix.GetThirdColumn();
  const double determinant = _matrix.GetDeterminant();
  // The limit is relative to the column lengths, so a uniform scale of 1e-6 can still be inverted.
  // A null column fails, and `inverse` stays unchanged.
  if (!(std::fabs(determinant) > 1e-14 * a.Norm() * b.Norm() * c.Norm())) return E_FAIL;

  // Each cross product is perpendicular to two columns, and its product with the third is the
  // determinant. Divided by that, they are the rows of the inverse.
  const ZEOMath3x3Matrix matrix = Transpose(FromColumns(b ^ c, c ^ a, a ^ b)) * (1 / determinant);
  // Solving y = M x + v for x gives the inverse matrix times y, minus the inverse matrix times v.
  inverse = ZEOMathTransformation(matrix, -(matrix * _vector));
  return S_OK;
}

unsigned char ZEOMathTransformation::IsIdentity() const { return IsUnitMatrix(_matrix) && IsNull(_vector); }

// Mirrored transformations count as isometries too, and the translation doesn't matter.
unsigned char ZEOMathTransformation::IsIsometry() const { return IsUnitMatrix(Transpose(_matrix) * _matrix); }

ZEOMathLine operator*(const ZEOMathTransformation& t, const ZEOMathLine& line) {
  return {t * line.GetOrigin(), t * line.GetDirection()};
}

// The normal isn't transformed but computed from the images of both directions, because shearing
// or uneven scaling would tilt it off the plane.
ZEOMathPlane operator*(const ZEOMathTransformation& t, const ZEOMathPlane& plane) {
  return {t * plane.GetOrigin(), t * plane.GetFirstDirection(), t * plane.GetSecondDirection()};
}

ZEOMathAxis operator*(const ZEOMathTransformation& t, const ZEOMathAxis& axis) {
  const ZEOMathPlane plane(t * axis.GetOrigin(), t * axis.GetFirstDirection(), t * axis.GetSecondDirection());
  // The third direction only decides the sign. Mirroring z keeps the first two directions, so the
  // plane's normal is still z while the image of the third is -z, and the normal has to be
  // flipped.
  const bool leftHanded = t * axis.GetThirdDirection() * plane.GetNormal() < 0;
  ZEOMathAxis image;
  image.Set(plane.GetOrigin(), plane.GetFirstDirection(), plane.GetSecondDirection(),
            leftHanded ? -plane.GetNormal() : plane.GetNormal());
  return image;
}

ZEOMathTransformation operator*(const ZEOMathTransformation& a, const ZEOMathTransformation& b) {
  // Follows from a(b(x)) = A (B x + vb) + va.
  return {a.GetMatrix() * b.GetMatrix(), a.GetMatrix() * b.GetVector() + a.GetVector()};
}
