/*
 * Times CGAL mesh operations on the project's triangle lists. The functions first turn the lists
 * into CGAL meshes, outside the measured part, and then pass the work to Measure. Repeatable
 * operations go through GetMedian, while removal and clipping change one mesh step by step and
 * therefore add up single runs. The union and the decimation keep their last input key and time in
 * static variables, so these two aren't meant for concurrent calls. A result that CGAL refuses
 * ends in an exception. Without HAS_CGAL, the same signatures return NaN, so callers link either
 * way.
 */
#include <cmath>

#include "common/Yardstick.h"

#ifdef HAS_CGAL

#include <CGAL/AABB_face_graph_triangle_primitive.h>
#include <CGAL/AABB_halfedge_graph_segment_primitive.h>
#include <CGAL/AABB_traits.h>
#include <CGAL/AABB_tree.h>
#include <CGAL/Exact_predicates_inexact_constructions_kernel.h>
#include <CGAL/Polygon_mesh_processing/clip.h>
#include <CGAL/Polygon_mesh_processing/corefinement.h>
#include <CGAL/Polygon_mesh_processing/distance.h>
#include <CGAL/Polygon_mesh_processing/intersection.h>
#include <CGAL/Polygon_mesh_slicer.h>
#include <CGAL/Surface_mesh.h>
#include <CGAL/Surface_mesh_simplification/Policies/Edge_collapse/Count_stop_predicate.h>
#include <CGAL/Surface_mesh_simplification/Policies/Edge_collapse/GarlandHeckbert_plane_policies.h>
#include <CGAL/Surface_mesh_simplification/edge_collapse.h>

#include <algorithm>
#include <stdexcept>

#include "common/Timing.h"

namespace bench {

namespace {

using Kernel = CGAL::Exact_predicates_inexact_constructions_kernel;
using Point = Kernel::Point_3;
using Mesh = CGAL::Surface_mesh<Point>;

// Surface_mesh numbers new vertices 0, 1, 2 and so on, so the corner numbers of the list serve
// directly as vertex indices. This needs all points to be added in order before the first face.
Mesh MakeMesh(const support::Triangles& triangles) {
  Mesh mesh;
  for (const ZEOMathPoint& p : triangles.points) mesh.add_vertex(Point(p.GetX(), p.GetY(), p.GetZ()));
  using Vertex = Mesh::Vertex_index;
  for (const auto& [a, b, c] : triangles.corners) mesh.add_face(Vertex(a), Vertex(b), Vertex(c));
  return mesh;
}

// Takes the meshes by value because corefinement cuts the intersection lines into both operands.
// Each run thus starts from unrefined copies, made before the clock starts.
double TimeUnion(Mesh first, Mesh second) {
  Mesh result;
  return Measure([&] {
    if (!CGAL::Polygon_mesh_processing::corefine_and_compute_union(first, second, result))
      throw std::runtime_error("CGAL has no result");
  });
}

// Adds the squared gaps per axis, where an axis on which the point lies within the box counts 0.
// For a box from 0 to 1 on each axis and the point (3, 0.5, -2), the gaps are 2, 0 and 2, which
// gives 8.
double GetSquareDistance(const Point& point, const CGAL::Bbox_3& box) {
  double square = 0;
  for (int axis = 0; axis < 3; ++axis) {
    const double gap = std::max({box.min(axis) - point[axis], point[axis] - box.max(axis), 0.0});
    square += gap * gap;
  }
  return square;
}

}  // namespace

double GetCgalTime(const Operands& operands) {
  static Operands last;
  static double lastTime = 0;
  if (operands.first.points != last.first.points || operands.second.points != last.second.points) {
    const Mesh first = MakeMesh(operands.first), second = MakeMesh(operands.second);
    lastTime = GetMedian([&] { return TimeUnion(first, second); });
    // The key is stored last. If a run throws, the old operands and the old time still belong
    // together.
    last = operands;
  }
  return lastTime;
}

double GetCgalRemovalTime(const support::Triangles& triangles, const std::vector<support::Triangles>& tools) {
  Mesh rest = MakeMesh(triangles);
  double time = 0;
  for (const support::Triangles& tool : tools) {
    Mesh taken = MakeMesh(tool);
    // The difference is written back into `rest`, so each tool meets what the tools before it have
    // left. Building the tool's mesh isn't counted.
    time += Measure([&] {
      if (!CGAL::Polygon_mesh_processing::corefine_and_compute_difference(rest, taken, rest))
        throw std::runtime_error("CGAL has no result");
    });
  }
  return time;
}

double GetCgalDecimationTime(const support::Triangles& triangles, int nbTriangles) {
  namespace Collapse = CGAL::Surface_mesh_simplification;
  static int lastCount = 0, lastLeft = 0;
  static double lastTime = 0;
  if (lastCount == static_cast<int>(triangles.corners.size()) && lastLeft == nbTriangles) return lastTime;
  const Mesh mesh = MakeMesh(triangles);
  lastTime = GetMedian([&] {
    // The collapse destroys its input, so every run thins its own copy, made outside the measured
    // part.
    Mesh thinned = mesh;
    return Measure([&] {
      // The policies are set up from the very copy that is collapsed, and their setup counts as
      // part of the time.
      const Collapse::GarlandHeckbert_plane_policies<Mesh, Kernel> policies(thinned);
      // A closed mesh has 1.5 edges for each triangle.
      const Collapse::Count_stop_predicate<Mesh> stop(3 * nbTriangles / 2);
      // The stop count is in edges, not triangles: 1000 wanted triangles give 3 * 1000 / 2 = 1500
      // edges.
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
  // With clip_volume, the cut is closed by new faces, so a closed mesh stays closed and can be
  // clipped by the next plane.
  const auto solid = CGAL::parameters::clip_volume(true);
  Mesh rest = MakeMesh(triangles);
  double time = 0;
  for (const support::Triangles& plane : planes) {
    const Mesh cutter = MakeMesh(plane);
    // Looks up the corners of the first triangle. Their order decides which way the plane faces,
    // and `planes` may not contain an empty list.
    const auto point = [&](int k) { return cutter.point(Mesh::Vertex_index(plane.corners[0][k])); };
    const Kernel::Plane_3 front(point(0), point(1), point(2));
    time += Measure([&] {
      // A split needs both sides, so the copy counts as part of the work. The two calls use
      // opposite planes and keep complementary parts; `rest` goes on to the next plane.
      Mesh piece = rest;
      if (!clip(piece, front, solid) || !clip(rest, front.opposite(), solid)) throw std::runtime_error("CGAL fails");
    });
  }
  return time;
}

double GetCgalSectionTime(const support::Triangles& triangles, const std::vector<double>& heights) {
  using Traits = CGAL::AABB_traits<Kernel, CGAL::AABB_halfedge_graph_segment_primitive<Mesh>>;
  const Mesh mesh = MakeMesh(triangles);
  // The tree refers to the edges of `mesh`, so the mesh has to outlive it. Building it here keeps
  // it out of the measured time.
  CGAL::AABB_tree<Traits> tree(edges(mesh).first, edges(mesh).second, mesh);
  tree.build();
  return GetMedian([&] {
    return Measure([&] {
      CGAL::Polygon_mesh_slicer<Mesh, Kernel> slicer(mesh, tree);
      std::vector<std::vector<Point>> lines;
      // The plane 0x + 0y + 1z - height = 0 is the level z = height. One level may yield several
      // polylines, so there may be more lines than heights, but fewer means that a section is
      // missing.
      for (const double height : heights) slicer(Kernel::Plane_3(0, 0, 1, -height), std::back_inserter(lines));
      if (lines.size() < heights.size()) throw std::runtime_error("CGAL finds no section");
    });
  });
}

double GetCgalLeastDistanceTime(const support::Triangles& first, const support::Triangles& second) {
  using Tree = CGAL::AABB_tree<CGAL::AABB_traits<Kernel, CGAL::AABB_face_graph_triangle_primitive<Mesh>>>;
  const Mesh meshes[] = {MakeMesh(first), MakeMesh(second)};
  Tree trees[2];
  for (const int k : {0, 1}) {
    trees[k].insert(faces(meshes[k]).first, faces(meshes[k]).second, meshes[k]);
    trees[k].build();
    // Prepares the search for near points now. Otherwise the first distance query could do it
    // within the measured time.
    trees[k].accelerate_distance_queries();
  }
  // Works with squared distances throughout. Meshes that intersect return 0 at once; otherwise the
  // corners of each mesh are measured against the tree of the other, `1 - k`. Both meshes need at
  // least one vertex, because the nearest one is dereferenced.
  const auto measure = [&] {
    if (CGAL::Polygon_mesh_processing::do_intersect(meshes[0], meshes[1])) return 0.0;
    // Kept across both passes, so the result of the first mesh already excludes corners of the
    // second.
    double least = HUGE_VAL;
    for (const int k : {0, 1}) {
      const CGAL::Bbox_3 box = trees[1 - k].bbox();
      const auto isNearer = [&](Mesh::Vertex_index a, Mesh::Vertex_index b) {
        return GetSquareDistance(meshes[k].point(a), box) < GetSquareDistance(meshes[k].point(b), box);
      };
      // Starting with the nearest corner excludes most others, because they are too far from the other mesh's box.
      const auto vertices = meshes[k].vertices();
      const auto nearest = std::min_element(vertices.begin(), vertices.end(), isNearer);
      least = std::min(least, trees[1 - k].squared_distance(meshes[k].point(*nearest)));
      for (const Mesh::Vertex_index vertex : vertices) {
        const Point& point = meshes[k].point(vertex);
        // The box encloses the other mesh, so the distance to it is a lower bound. With `least` at
        // 4, a corner whose squared distance to the box is 9 can't improve the result and skips
        // the costlier tree query.
        if (GetSquareDistance(point, box) < least) least = std::min(least, trees[1 - k].squared_distance(point));
      }
    }
    return least;
  };
  return GetMedian([&] { return Measure([&] { benchmark::DoNotOptimize(measure()); }); });
}

double GetCgalLargestDistanceTime(const support::Triangles& first, const support::Triangles& second, double error) {
  const Mesh one = MakeMesh(first), other = MakeMesh(second);
  return GetMedian([&] {
    return Measure([&] {
      // Only the meshes are prepared, so everything the call derives from them counts.
      // DoNotOptimize keeps the unused result from being optimised away.
      benchmark::DoNotOptimize(
          CGAL::Polygon_mesh_processing::bounded_error_symmetric_Hausdorff_distance<CGAL::Sequential_tag>(one, other,
                                                                                                          error));
    });
  });
}

}  // namespace bench

#else

namespace bench {

double GetCgalTime(const Operands&) { return NAN; }
double GetCgalRemovalTime(const support::Triangles&, const std::vector<support::Triangles>&) { return NAN; }
double GetCgalDecimationTime(const support::Triangles&, int) { return NAN; }
double GetCgalClipTime(const support::Triangles&, const std::vector<support::Triangles>&) { return NAN; }
double GetCgalSectionTime(const support::Triangles&, const std::vector<double>&) { return NAN; }
double GetCgalLeastDistanceTime(const support::Triangles&, const support::Triangles&) { return NAN; }
double GetCgalLargestDistanceTime(const support::Triangles&, const support::Triangles&, double) { return NAN; }

}  // namespace bench

#endif
