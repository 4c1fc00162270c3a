#pragma once

#include <tbb/blocked_range.h>
#include <tbb/parallel_reduce.h>

#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"

// Calls add(sum, a, b, c) for the corners of each triangle, on many threads, and answers the sum of the sums. These are
// rounded in the same way whatever the number of threads.
template <class Sum, class Add>
Sum SumOverTriangles(const ZEOIPolyMesh& mesh, Add&& add) {
  const ZEOPolyMeshView view = mesh.GetView();
  return tbb::parallel_deterministic_reduce(
      tbb::blocked_range<int>(0, view.count, 1 << 13), Sum(),
      [&](const auto& range, Sum sum) {
        for (int k = range.begin(); k < range.end(); ++k) {
          const auto [a, b, c] = view.GetVertices(view.GetTriangleId(k));
          add(sum, view.position[a], view.position[b], view.position[c]);
        }
        return sum;
      },
      [](Sum one, const Sum& two) { return one += two; });
}
