/*
 * Computes angles between vectors, tests whether they are parallel, and expresses a point by
 * weights of two or three corners. The limits for lengths and parallelism scale with the input.
 */
#include "ZEOMathematics/ZEOMathPoint.h"

#include "ZEOMathematics/ZEOMathConstants.h"

double ZEOMathVector::GetAngleTo(const ZEOMathVector& other) const {
  // A product with a null vector may be -0.0, and atan2(0, -0.0) is pi. Adding 0.0 makes it 0.0.
  return std::atan2((*this ^ other).Norm(), *this * other + 0.0);
}

double ZEOMathVector::GetAngleTo(const ZEOMathVector& other, const ZEOMathVector& axis) const {
  const double angle = GetAngleTo(other);
  // Otherwise a rounding error in the sign could turn an angle of almost 0 into almost a full
  // turn.
  if (angle < 1e-9) return 0.0;
  return (*this ^ other) * axis < 0.0 ? 2 * ZEOPI - angle : angle;
}

unsigned char ZEOMathVector::IsParallel(const ZEOMathVector& other) const {
  // Compares the sine of the angle with 1e-6. A null vector counts as parallel to any finite one.
  return (*this ^ other).Norm() <= 1e-6 * Norm() * other.Norm();
}

HRESULT ZEOMathGetBarycentricWeights(const ZEOMathPoint& point, const ZEOMathPoint* corners, int count,
                                     double* weights) {
  if (count != 2 && count != 3) return E_FAIL;
  double rounding = 0;
  for (int i = 0; i < count; ++i) rounding = std::fmax(rounding, 1e-14 * corners[i].GetMagnitude());

  const ZEOMathVector toPoint = point - corners[0], first = corners[1] - corners[0];
  if (!(first.Norm() > rounding)) return E_FAIL;
  if (count == 2) {
    weights[1] = toPoint * first / first.SquareNorm();
    weights[0] = 1 - weights[1];
    return S_OK;
  }

  const ZEOMathVector second = corners[2] - corners[0], normal = first ^ second;
  const double longest = std::fmax(first.Norm(), std::fmax(second.Norm(), (second - first).Norm()));
  // Doubled area divided by the longest side is the smallest height of the triangle, which has to
  // exceed the rounding error.
  if (!(normal.Norm() > rounding * longest)) return E_FAIL;
  // Weights are signed area ratios, negative beyond an edge. A point off the plane gets those of
  // its projection.
  weights[1] = (toPoint ^ second) * normal / normal.SquareNorm();
  weights[2] = (first ^ toPoint) * normal / normal.SquareNorm();
  weights[0] = 1 - weights[1] - weights[2];
  return S_OK;
}
