#pragma once

#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralMathematics/ZEOPolyParallel.h"

// Calls add(sum, a, b, c) for the corners of each triangle, on several threads, and returns the total of the sums. The
// rounding doesn't depend on the number of threads.
template <class Sum, class Add>
Sum SumOverTriangles(const ZEOIPolyMesh& mesh, Add&& add) {
  const ZEOPolyMeshView view = mesh.GetView();
  const auto addTriangle = [&](Sum& sum, int k) {
    const auto [a, b, c] = view.GetVertices(view.GetTriangleId(k));
    add(sum, view.position[a], view.position[b], view.position[c]);
  };
  return Parallel::Reduce(view.count, Parallel::LongBlock, Sum(), addTriangle,
                          [](Sum one, const Sum& two) { return one += two; });
}
