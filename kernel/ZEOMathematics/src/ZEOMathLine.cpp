/*
 * Defines a line by an origin and a vector, and measures points against it. Parameters count in
 * lengths of that vector, so 1 is the second point given to `Set`.
 */
#include "ZEOMathematics/ZEOMathPlane.h"

HRESULT ZEOMathLine::Set(const ZEOMathPoint& first, const ZEOMathPoint& second) {
  const ZEOMathVector vector = second - first;
  // Written as a negation so that NaN fails too. With magnitudes of 1e6, the points must be more
  // than 1e-8 apart.
  if (!(vector.Norm() > 1e-14 * std::fmax(first.GetMagnitude(), second.GetMagnitude()))) return E_FAIL;
  _origin = first;
  _vector = vector;
  return S_OK;
}

double ZEOMathLine::Project(const ZEOMathPoint& point) const {
  const double square = _vector.SquareNorm();
  return square > 0 ? (point - _origin) * _vector / square : 0.0;
}

double ZEOMathLine::SquareDistanceTo(const ZEOMathPoint& point) const {
  return (point - _origin - Project(point) * _vector).SquareNorm();
}

unsigned char ZEOMathLine::GetParam(const ZEOMathPoint& point, double tolerance, double bound, double& t) const {
  const double param = Project(point);
  if (!(SquareDistanceTo(point) <= tolerance * tolerance) || std::fabs(param) > bound) return 0;
  t = param;
  return 1;
}
