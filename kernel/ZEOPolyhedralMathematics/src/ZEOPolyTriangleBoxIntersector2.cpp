#include "ZEOPolyhedralMathematics/ZEOPolyTriangleBoxIntersector2.h"

#include "ZEOMathematics/ZEOMathBox.h"

namespace {

// Returns whether all points lie strictly on one side. `sideOf(k)` returns the side of point k: -1, 0 or 1.
template <class SideOf>
bool AreOnOneSide(int count, SideOf&& sideOf) {
  const int side = sideOf(0);
  if (side == 0) return false;
  for (int k = 1; k < count; ++k) {
    if (sideOf(k) != side) return false;
  }
  return true;
}

}  // namespace

// Separating axes: convex bodies are disjoint if a plane separates them. It is enough to try the planes of the box, the
// plane of the triangle, and the planes through an edge of the triangle parallel to an axis. Projected along that axis,
// the latter are lines.
unsigned char ZEOPolyTriangleBoxIntersector2::Run(const ZEOMathPoint triangle[3], const ZEOMathBox& box) const {
  ZEOMathBox ownBox(triangle[0], triangle[1]);
  ownBox.Add(triangle[2]);
  if (!box.IsIntersecting(ownBox)) return 0;

  const ZEOMathPoint limits[2] = {box.GetLow(), box.GetHigh()};
  const auto sideOfCorner = [&](int k) {
    const ZEOMathPoint corner(limits[k & 1].GetX(), limits[k >> 1 & 1].GetY(), limits[k >> 2].GetZ());
    return _arithmetic.Orient3D(triangle[0], triangle[1], triangle[2], corner);
  };
  if (AreOnOneSide(8, sideOfCorner)) return 0;

  for (int axis = 0; axis < 3; ++axis) {
    const int u = (axis + 1) % 3, v = (axis + 2) % 3;
    const auto seen = [&](const ZEOMathPoint& p) { return ZEOMathPoint2D(p.GetCoord(u), p.GetCoord(v)); };
    const ZEOMathPoint2D t[3] = {seen(triangle[0]), seen(triangle[1]), seen(triangle[2])};
    for (int k = 0; k < 3; ++k) {
      const ZEOMathPoint2D &start = t[k], &end = t[(k + 1) % 3], &apex = t[(k + 2) % 3];
      const int inside = _arithmetic.Orient2D(start, end, apex);
      const auto sideInRectangle = [&](int j) {
        const ZEOMathPoint2D corner(limits[j & 1].GetCoord(u), limits[j >> 1].GetCoord(v));
        const int side = _arithmetic.Orient2D(start, end, corner);
        return side == inside ? 0 : side;
      };
      if (AreOnOneSide(4, sideInRectangle)) return 0;
    }
  }
  return 1;
}
