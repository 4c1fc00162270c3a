/*
 * Provides plane geometry: signed angles, projection on lines and their intersection, box limits,
 * rotation matrices, eigenvectors and a test for similitudes. Line parameters count in lengths of
 * the line's vector, which needn't be 1.
 */
#include "ZEOMathematics/ZEOMathPoint2D.h"

#include "ZEOMathematics/ZEOTolerance.h"

double ZEOMathVector2D::GetAngleTo(const ZEOMathVector2D& other) const {
  // Adding 0.0 turns -0.0 into 0.0, so that opposite vectors give pi and null vectors 0.
  return std::atan2((*this ^ other) + 0.0, *this * other + 0.0);
}

double ZEOMathLine2D::Project(const ZEOMathPoint2D& point) const {
  const double square = _vector.SquareNorm();
  return square > 0 ? (point - _origin) * _vector / square : 0.0;
}

double ZEOMathLine2D::SquareDistanceTo(const ZEOMathPoint2D& point) const {
  return (point - _origin - Project(point) * _vector).SquareNorm();
}

// Returns 1 for a crossing, 2 for the same line and 0 for separate parallels. The parameters are
// only set for a crossing. Null vectors end up in the parallel branch.
int ZEOMathLine2D::Intersect(const ZEOMathLine2D& other, double& t, double& tOther, double tolerance) const {
  const double determinant = _vector ^ other._vector;
  if (!(std::fabs(determinant) > tolerance * _vector.Norm() * other._vector.Norm())) {
    return SquareDistanceTo(other._origin) <= ZEOGetDefaultTolerance().SquareResolutionForLengthTest() ? 2 : 0;
  }
  const ZEOMathVector2D toOther = other._origin - _origin;
  // Lines from (0, 0) along (2, 0) and from (1, 1) along (0, 1) have determinant 2, so t is 0.5
  // and tOther is -1: both give (1, 0).
  t = (toOther ^ other._vector) / determinant;
  tOther = (toOther ^ _vector) / determinant;
  return 1;
}

HRESULT ZEOMathBox2D::GetLimits(double& umin, double& umax, double& vmin, double& vmax) const {
  if (IsEmpty()) return E_FAIL;
  umin = _low.GetX(), umax = _high.GetX();
  vmin = _low.GetY(), vmax = _high.GetY();
  return S_OK;
}

ZEOMath2x2Matrix::ZEOMath2x2Matrix(double angle, int /*type*/)
    : ZEOMath2x2Matrix(std::cos(angle), -std::sin(angle), std::sin(angle), std::cos(angle)) {}

// Takes the matrix as symmetric and reads only the upper of the mixed coefficients. The vector of
// the larger eigenvalue comes first.
int ZEOMath2x2Matrix::ComputeEigenVectors(const ZEOTolerance& tolerance, ZEOMathVector2D vectors[2]) const {
  const double a = _rows[0].GetX(), b = _rows[0].GetY(), d = _rows[1].GetY();
  if (!std::isfinite(a) || !std::isfinite(b) || !std::isfinite(d)) return 0;

  // For the larger eigenvalue, (a - d + root, 2b) and (2b, d - a + root) are the same direction; take the longer one.
  const double root = std::hypot(a - d, 2 * b);
  ZEOMathVector2D first(1, 0);
  // If the eigenvalues are nearly equal, every direction will do, and (1, 0) stays. For a = d = 2
  // and b = 1, root is 2 and the direction (2, 2) before it's normalized.
  if (root > tolerance.EpsgForRelativeTest() * std::fmax(std::fabs(a), std::fabs(d))) {
    first = a >= d ? ZEOMathVector2D(a - d + root, 2 * b) : ZEOMathVector2D(2 * b, d - a + root);
    first.Normalize();
  }
  vectors[0] = first;
  vectors[1] = first.GetLeftNormal();
  return 2;
}

unsigned char ZEOMathTransformation2D::IsSimilitude(double& scale) const {
  const ZEOMathVector2D first(_coefs[0], _coefs[2]), second(_coefs[1], _coefs[3]);
  const double size = first.Norm();
  const double side = (first ^ second) < 0 ? -1 : 1;
  // The second column has to be the first one turned by a quarter, to the right if the map
  // mirrors. Columns (3, 0) and (0, -3) pass with scale -3.
  if (!(size > 0) || !((second - side * first.GetLeftNormal()).Norm() <= 1e-9 * size)) return 0;
  scale = side * size;
  return 1;
}
