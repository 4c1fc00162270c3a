/*
 * Times union, decimation, clipping and alpha wrapping with CGAL, on meshes that are converted
 * before the clock starts. Apart from clipping, which adds up single runs, the times are medians.
 * These medians are kept in static variables together with a key of the input, so a repeated
 * request costs no new runs. The wrap also keeps its resulting mesh.
 */
#include "common/Yardstick.h"

#include <CGAL/Exact_predicates_inexact_constructions_kernel.h>
#include <CGAL/Polygon_mesh_processing/clip.h>
#include <CGAL/Polygon_mesh_processing/corefinement.h>
#include <CGAL/Surface_mesh.h>
#include <CGAL/Surface_mesh_simplification/Policies/Edge_collapse/Count_stop_predicate.h>
#include <CGAL/Surface_mesh_simplification/Policies/Edge_collapse/GarlandHeckbert_plane_policies.h>
#include <CGAL/Surface_mesh_simplification/edge_collapse.h>
#include <CGAL/alpha_wrap_3.h>

#include <stdexcept>

#include "common/Timing.h"

namespace bench {

namespace {

using Kernel = CGAL::Exact_predicates_inexact_constructions_kernel;
using Point = Kernel::Point_3;
using Mesh = CGAL::Surface_mesh<Point>;

// The corners refer to points by their position from 0, which equals the index that add_vertex
// hands out. So the points have to come first.
Mesh MakeMesh(const support::Triangles& triangles) {
  Mesh mesh;
  for (const ZEOMathPoint& p : triangles.points) mesh.add_vertex(Point(p.GetX(), p.GetY(), p.GetZ()));
  using Vertex = Mesh::Vertex_index;
  for (const auto& [a, b, c] : triangles.corners) mesh.add_face(Vertex(a), Vertex(b), Vertex(c));
  return mesh;
}

// Corefinement alters both operands, hence the copies by value, which are made before Measure
// starts.
double TimeUnion(Mesh first, Mesh second) {
  Mesh result;
  return Measure([&] {
    if (!CGAL::Polygon_mesh_processing::corefine_and_compute_union(first, second, result))
      throw std::runtime_error("CGAL has no result");
  });
}

}  // namespace

double GetCgalTime(const Operands& operands) {
  static Operands last;
  static double lastTime = 0;
  if (operands.first.points != last.first.points || operands.second.points != last.second.points) {
    const Mesh first = MakeMesh(operands.first), second = MakeMesh(operands.second);
    lastTime = GetMedian([&] { return TimeUnion(first, second); });
    // Remembered only after the runs have succeeded, so an exception leaves the previous pair of
    // operands and time intact.
    last = operands;
  }
  return lastTime;
}

double GetCgalDecimationTime(const support::Triangles& triangles, int nbTriangles) {
  namespace Collapse = CGAL::Surface_mesh_simplification;
  static int lastCount = 0, lastLeft = 0;
  static double lastTime = 0;
  if (lastCount == static_cast<int>(triangles.corners.size()) && lastLeft == nbTriangles) return lastTime;
  const Mesh mesh = MakeMesh(triangles);
  lastTime = GetMedian([&] {
    // Each run needs a fresh mesh, since the collapse works in place.
    Mesh thinned = mesh;
    return Measure([&] {
      const Collapse::GarlandHeckbert_plane_policies<Mesh, Kernel> policies(thinned);
      // A closed mesh has 1.5 edges for each triangle.
      const Collapse::Count_stop_predicate<Mesh> stop(3 * nbTriangles / 2);
      Collapse::edge_collapse(thinned, stop,
                              CGAL::parameters::get_cost(policies.get_cost()).get_placement(policies.get_placement()));
    });
  });
  lastCount = static_cast<int>(triangles.corners.size());
  lastLeft = nbTriangles;
  return lastTime;
}

double GetCgalClipTime(const support::Triangles& triangles, const std::vector<support::Triangles>& planes) {
  using CGAL::Polygon_mesh_processing::clip;
  const auto solid = CGAL::parameters::clip_volume(true);
  Mesh rest = MakeMesh(triangles);
  double time = 0;
  for (const support::Triangles& plane : planes) {
    const Mesh cutter = MakeMesh(plane);
    const auto point = [&](int k) { return cutter.point(Mesh::Vertex_index(plane.corners[0][k])); };
    const Kernel::Plane_3 front(point(0), point(1), point(2));
    time += Measure([&] {
      // Copying belongs to the split, so it is measured. `piece` and `rest` keep opposite sides of
      // the plane, and the next plane cuts only `rest`.
      Mesh piece = rest;
      if (!clip(piece, front, solid) || !clip(rest, front.opposite(), solid)) throw std::runtime_error("CGAL fails");
    });
  }
  return time;
}

// Returns a reference to a static object. The next call with another key overwrites it, so a
// caller who needs both results has to copy the first.
const Wrap& GetCgalWrap(const support::Triangles& triangles, double alpha, double distance) {
  static Wrap wrap;
  static std::size_t lastCount = 0;
  static double lastAlpha = 0;
  if (triangles.corners.size() == lastCount && alpha == lastAlpha) return wrap;
  const Mesh mesh = MakeMesh(triangles);
  Mesh result;
  wrap.time = GetMedian([&] {
    // Empties the previous run's output outside the measured part, so every run starts alike.
    result.clear();
    return Measure([&] { CGAL::alpha_wrap_3(mesh, alpha, distance, result); });
  });
  // The static mesh still holds the last wrap and has to be emptied before points are added. The
  // points go in by index order, because the triangles refer to them by vertex index.
  wrap.mesh = {};
  for (const Point& p : result.points()) wrap.mesh.AddPoint({p.x(), p.y(), p.z()});
  for (const auto face : result.faces()) {
    // Two successive halfedges give the three corners in the order of the face: the source of the
    // first, the source of the second, which is the first's target, and the target of the second.
    const auto first = result.halfedge(face), second = result.next(first);
    wrap.mesh.AddTriangle(result.source(first), result.source(second), result.target(second), 1);
  }
  lastCount = triangles.corners.size();
  lastAlpha = alpha;
  return wrap;
}

}  // namespace bench
