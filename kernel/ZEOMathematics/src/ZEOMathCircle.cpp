#include "ZEOMathematics/ZEOMathConstants.h"
#include "ZEOMathematics/ZEOMathPlane.h"

namespace {

// Returns the margin for rounding errors of a parameter at the end of its range.
double Slack(double bound) { return 1e-12 * std::fmax(1.0, std::fabs(bound)); }

}  // namespace

int ZEOMathCircle::Intersect(const ZEOMathLine& line, double lineMin, double lineMax, double circleMin,
                             double circleMax, double tolerance, double* lineParams, double* circleParams) const {
  // The line seen along the normal of the circle: a point (x, y) that moves by (dx, dy) with t.
  const ZEOMathVector toOrigin = line.GetOrigin() - _centre;
  const double x = toOrigin * _first, dx = line.GetDirection() * _first;
  const double y = toOrigin * _second, dy = line.GetDirection() * _second;
  const double square = dx * dx + dy * dy;
  const double scale = line.GetScale();
  if (!(scale > 0)) return 0;

  // If the line is perpendicular to the circle's plane, there is one candidate, otherwise one on each side of the point
  // nearest to the centre.
  double nearest = -(toOrigin * line.GetDirection()) / (scale * scale), half = 0;
  if (square > 1e-20 * scale * scale) {
    nearest = -(x * dx + y * dy) / square;
    const double distance = std::fabs(x * dy - y * dx) / std::sqrt(square);
    half = std::sqrt(std::fmax(0.0, (_radius - distance) * (_radius + distance) / square));
  }
  const bool touches = 2 * half * scale <= tolerance;
  const double candidates[2] = {touches ? nearest : nearest - half, nearest + half};

  int count = 0;
  for (int i = 0; i < (touches ? 1 : 2); ++i) {
    const double t = candidates[i];
    if (t < lineMin - Slack(lineMin) || t > lineMax + Slack(lineMax)) continue;

    const double px = x + t * dx, py = y + t * dy;
    const double height = (toOrigin + t * line.GetDirection()) * (_first ^ _second);
    if (std::hypot(std::hypot(px, py) - _radius, height) > tolerance) continue;

    double angle = std::atan2(py, px);
    angle += 2 * ZEOPI * std::ceil((circleMin - Slack(circleMin) - angle) / (2 * ZEOPI));
    if (angle > circleMax + Slack(circleMax)) continue;

    lineParams[count] = t;
    circleParams[count++] = angle;
  }
  return count;
}
