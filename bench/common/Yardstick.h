#pragma once

#include "common/Booleans.h"

namespace bench {

// The median of the seconds that CGAL's corefinement takes for the union, on copies of the meshes made before. It runs
// on one thread, so the same operands as in the call before are not timed again.
double GetCgalTime(const Operands& operands);

// The same for its edge collapse by quadrics, down to so many triangles.
double GetCgalDecimationTime(const support::Triangles& mesh, int nbTriangles);

// Of one run of its clip: the mesh loses the piece in front of each plane, one after the other, and each piece becomes
// a closed mesh of its own. The first triangle of a plane tells where it lies.
double GetCgalClipTime(const support::Triangles& mesh, const std::vector<support::Triangles>& planes);

// What its alpha wrap makes around a mesh, with triangles of about the size alpha.
struct Wrap {
  double time = 0;
  support::Triangles mesh;
};
const Wrap& GetCgalWrap(const support::Triangles& mesh, double alpha, double distance);

}  // namespace bench
