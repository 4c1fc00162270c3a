/*
 * Measures meshes by summing over their triangles, and tests exactly whether three points are
 * collinear.
 */
#include "MeshMeasure.h"

#include "SumOverTriangles.h"
#include "ZEOPolyhedralMathematics/ZEOPolyExactArithmetic.h"

namespace Checks {

MeshMeasure MeasureMesh(const ZEOIPolyMesh& mesh, const ZEOMathPoint& origin) {
  return SumOverTriangles<MeshMeasure>(
      mesh, [&](MeshMeasure& sum, const ZEOMathPoint& a, const ZEOMathPoint& b, const ZEOMathPoint& c) {
        const ZEOMathVector normal = (b - a) ^ (c - a);
        // The signed volumes add up to the enclosed volume if the mesh is closed, whatever the
        // origin.
        sum.volume += (a - origin) * normal / 6;
        sum.area += normal.Norm() / 2;
      });
}

bool AreInLine(const ZEOMathPoint& a, const ZEOMathPoint& b, const ZEOMathPoint& c) {
  const ZEOMathVector u = b - a, v = c - a;
  // Quick exit without exact arithmetic if the sine of the angle at a exceeds 1e-12.
  if ((u ^ v).SquareNorm() > 1e-24 * u.SquareNorm() * v.SquareNorm()) return false;
  const ZEOPolyExactArithmetic arithmetic(2);
  for (int axis = 0; axis < 3; ++axis) {
    const auto see = [&](const ZEOMathPoint& p) {
      return ZEOMathPoint2D(p.GetCoord((axis + 1) % 3), p.GetCoord((axis + 2) % 3));
    };
    // Points are collinear only if they are so in all three projections.
    if (arithmetic.Orient2D(see(a), see(b), see(c)) != 0) return false;
  }
  return true;
}

}  // namespace Checks
