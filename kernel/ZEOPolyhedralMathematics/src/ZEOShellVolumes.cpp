#include "ZEOPolyhedralMathematics/ZEOShellVolumes.h"

#include <cmath>

void ZEOShellVolumes::AddTriangle(int shell, const ZEOMathPoint& a, const ZEOMathPoint& b, const ZEOMathPoint& c) {
  if (!_origin) _origin = a;
  const ZEOMathVector normal = (b - a) ^ (c - a);
  _shells[shell].volume += (a - *_origin) * normal;
  _shells[shell].area += normal.Norm();
  _shells[shell].normal = _shells[shell].normal + normal;
}

std::vector<double> ZEOShellVolumes::GetVolumes(double tolerance) const {
  constexpr double Rounding = 1e-9;
  const auto isOpen = [](const Shell& shell) { return shell.normal.Norm() > Rounding * shell.area; };
  Shell open;  // all open shells together
  double total = 0;
  for (const Shell& shell : _shells) {
    total += shell.volume;
    if (!isOpen(shell)) continue;
    open.volume += shell.volume;
    open.area += shell.area;
  }
  std::vector<double> volumes;
  for (const Shell& shell : _shells) {
    const auto& [volume, area, normal] = isOpen(shell) ? open : shell;
    // If two shells coincide, the one that faces as most others do is the inner one, which fills a hollow.
    const double share = (volume > 0) == (total > 0) ? 1 - Rounding : 1;
    volumes.push_back(std::fabs(volume) > tolerance * area ? share * volume : 0);
  }
  return volumes;
}
