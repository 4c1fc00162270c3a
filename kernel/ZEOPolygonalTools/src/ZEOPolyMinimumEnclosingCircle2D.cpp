#include "ZEOPolygonalTools/ZEOPolyMinimumEnclosingCircle2D.h"

#include <algorithm>
#include <cmath>
#include <random>
#include <vector>

#include "ZEOPolygonalTools/ZEOPolyPolygon2D.h"

namespace {

struct Circle {
  ZEOMathPoint2D centre;
  double radius;

  bool Holds(const ZEOMathPoint2D& p, double tolerance) const { return centre.DistanceTo(p) <= radius + tolerance; }
};

Circle GetCircle(const ZEOMathPoint2D& a, const ZEOMathPoint2D& b) {
  const ZEOMathPoint2D centre = a + 0.5 * (b - a);
  return {centre, std::max(centre.DistanceTo(a), centre.DistanceTo(b))};
}

// Returns the circle through three points. Collinear points have none, so they get the circle of the outermost two,
// which contains the third.
Circle GetCircle(const ZEOMathPoint2D& a, const ZEOMathPoint2D& b, const ZEOMathPoint2D& c) {
  const ZEOMathVector2D u = b - a, v = c - a;
  const double area = 2 * (u ^ v);
  if (area == 0) {
    const Circle circles[] = {GetCircle(a, b), GetCircle(b, c), GetCircle(c, a)};
    return *std::max_element(circles, circles + 3, [](auto& one, auto& two) { return one.radius < two.radius; });
  }
  const double uu = u.SquareNorm(), vv = v.SquareNorm();
  const ZEOMathVector2D way((uu * v.GetY() - vv * u.GetY()) / area, (vv * u.GetX() - uu * v.GetX()) / area);
  return {a + way, way.Norm()};
}

}  // namespace

// Welzl's algorithm: a point outside the circle of the previous points lies on the border of the next circle. In a
// shuffled order this becomes rarer and rarer.
HRESULT ZEOPolyMinimumEnclosingCircle2D::Run(double tolerance, ZEOMathPoint2D& centre, double& radius) const {
  std::vector<ZEOMathPoint2D> points;
  for (const ZEOPolyVertex2D& vertex : const_cast<ZEOPolyPolygon2D&>(_polygon).GetVertices()) {
    points.push_back(vertex.position);
  }
  if (points.empty()) return E_FAIL;
  std::minstd_rand random(1);
  for (std::size_t i = points.size() - 1; i > 0; --i) std::swap(points[i], points[random() % (i + 1)]);

  Circle circle{points[0], 0};
  for (std::size_t i = 1; i < points.size(); ++i) {
    if (circle.Holds(points[i], tolerance)) continue;
    circle = {points[i], 0};
    for (std::size_t j = 0; j < i; ++j) {
      if (circle.Holds(points[j], tolerance)) continue;
      circle = GetCircle(points[i], points[j]);
      for (std::size_t k = 0; k < j; ++k) {
        if (!circle.Holds(points[k], tolerance)) circle = GetCircle(points[i], points[j], points[k]);
      }
    }
  }
  centre = circle.centre;
  radius = 0;
  for (const ZEOMathPoint2D& point : points) radius = std::max(radius, centre.DistanceTo(point));
  return S_OK;
}
