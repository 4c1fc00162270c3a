/*
 * Sums up area and signed volume of a mesh on many threads, and tells whether three points lie
 * exactly on a line.
 */
#include "MeshMeasure.h"

#include <tbb/blocked_range.h>
#include <tbb/parallel_reduce.h>

#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralMathematics/ZEOPolyExactArithmetic.h"

namespace Checks {

MeshMeasure MeasureMesh(const ZEOIPolyMesh& mesh, const ZEOMathPoint& origin) {
  const ZEOPolyMeshView view = mesh.GetView();
  // Deterministic, so that the sums are rounded in the same way whatever the number of threads.
  return tbb::parallel_deterministic_reduce(
      tbb::blocked_range<int>(0, view.count, 1 << 13), MeshMeasure(),
      [&](const auto& range, MeshMeasure sum) {
        for (int k = range.begin(); k < range.end(); ++k) {
          const auto [a, b, c] = view.GetVertices(view.GetTriangleId(k));
          const ZEOMathPoint& corner = view.position[a];
          const ZEOMathVector normal = (view.position[b] - corner) ^ (view.position[c] - corner);
          // The normal is twice as long as the triangle is large, hence 6 for the tetrahedron with
          // the origin. Corners (1,0,0), (0,1,0), (0,0,1) seen from zero give 1/6. The sum is the
          // enclosed volume only if the mesh is closed and faces outwards.
          sum.volume += (corner - origin) * normal / 6;
          sum.area += normal.Norm() / 2;
        }
        return sum;
      },
      [](const MeshMeasure& one, const MeshMeasure& two) {
        return MeshMeasure{one.volume + two.volume, one.area + two.area};
      });
}

bool AreInLine(const ZEOMathPoint& a, const ZEOMathPoint& b, const ZEOMathPoint& c) {
  const ZEOMathVector u = b - a, v = c - a;
  // Settles clear cases cheaply: the sine of the angle exceeds 1e-12. Coincident points get past
  // this and count as in line.
  if ((u ^ v).SquareNorm() > 1e-24 * u.SquareNorm() * v.SquareNorm()) return false;
  const ZEOPolyExactArithmetic arithmetic(2);
  for (int axis = 0; axis < 3; ++axis) {
    // Drops one coordinate. All three views are needed, since a proper triangle may look like a
    // line in one of them.
    const auto see = [&](const ZEOMathPoint& p) {
      return ZEOMathPoint2D(p.GetCoord((axis + 1) % 3), p.GetCoord((axis + 2) % 3));
    };
    if (arithmetic.Orient2D(see(a), see(b), see(c)) != 0) return false;
  }
  return true;
}

}  // namespace Checks
