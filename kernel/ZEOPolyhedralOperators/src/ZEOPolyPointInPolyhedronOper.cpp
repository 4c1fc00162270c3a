/*
 * Classifies a point against a mesh by adding up the signed crossings of its upward ray with the
 * iterator's triangles; the first triangle that holds the point ends the search with 0.
 */
#include "ZEOPolyhedralOperators/ZEOPolyPointInPolyhedronOper.h"

#include "RayUpwards.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"

int ZEOPolyPointInPolyhedronOper::Run(const ZEOIPolyMesh& mesh, const ZEOMathPoint& point) const {
  ZEOIPolyMeshTriangleIterator triangles(&mesh);
  return Run(mesh, triangles, point);
}

int ZEOPolyPointInPolyhedronOper::Run(const ZEOIPolyMesh& mesh, ZEOIPolyMeshTriangleIterator& triangles,
                                      const ZEOMathPoint& point) const {
  const ZEOPolyMeshView view = mesh.GetView();
  const RayUpwards ray(_arithmetic, point);
  int nbWindings = 0;
  for (triangles.Begin(); !triangles.End(); ++triangles) {
    const auto [a, b, c] = view.GetVertices(triangles.GetTriangleId());
    const int crossing = ray.Cross({view.position[a], view.position[b], view.position[c]});
    if (crossing == RayUpwards::OnTriangle) return 0;
    nbWindings += crossing;
  }
  // The sign of the sum doesn't matter, and without triangles the result is -1.
  return nbWindings != 0 ? 1 : -1;
}
