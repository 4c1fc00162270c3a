#pragma once

#include "ZEOMathematics/ZEOMathPoint2D.h"
#include "common/Booleans.h"

class ZEOKVXOrmModel;

// The time that other libraries take for the same work, in seconds, each with its fastest method. They run on one
// thread, unless the function says otherwise. If a library isn't installed, its times are NaN.
namespace bench {

// CGAL.
//
// Returns the median for the union by corefinement. The meshes are copied before the time is measured. If the operands
// are the same as in the previous call, its result is returned again.
double GetCgalTime(const Operands& operands);
// Returns the time of a single run that removes the tools one after the other.
double GetCgalRemovalTime(const support::Triangles& mesh, const std::vector<support::Triangles>& tools);
// Returns the median for the edge collapse by quadrics, down to `nbTriangles`.
double GetCgalDecimationTime(const support::Triangles& mesh, int nbTriangles);

// Returns the time of a single run of CGAL's clip. The mesh loses the piece in front of each plane, one after the
// other, and each piece becomes a separate closed mesh. The first triangle of each mesh in `planes` defines the plane.
double GetCgalClipTime(const support::Triangles& mesh, const std::vector<support::Triangles>& planes);
// Returns the median for the slicer at these heights. Its tree is made before.
double GetCgalSectionTime(const support::Triangles& mesh, const std::vector<double>& heights);

// Return the medians for distances between two meshes, whose trees are made before. The smallest distance is only
// measured from the corners of each mesh, because CGAL has no query for whole triangles. The largest distance may
// deviate by `error`.
double GetCgalLeastDistanceTime(const support::Triangles& first, const support::Triangles& second);
double GetCgalLargestDistanceTime(const support::Triangles& first, const support::Triangles& second, double error);

// GEOS: the union of two outlines in a plane that don't intersect themselves.
double GetGeosTime(const std::vector<ZEOMathPoint2D>& first, const std::vector<ZEOMathPoint2D>& second);

// Clipper 6: the union of loops in a plane. It covers all points with a winding number other than 0. The successor of
// this version, for which Debian 12 has no package, is five to eight times as fast.
using Loops = std::vector<std::vector<ZEOMathPoint2D>>;
double GetClipperTime(const Loops& loops);

// OpenVDB, on as many threads as allowed: the surface at a distance from a mesh. `adaptivity` is the error that the
// decimation may add, in voxels.
struct Offset {
  double time = 0;
  support::Triangles mesh;
};
Offset GetOpenVdbOffset(const support::Triangles& mesh, double voxelSize, double distance, double adaptivity);

// VTK: the part of a tetrahedral model above a density, and its skin.
double GetVtkTime(const ZEOKVXOrmModel& model, double density);

}  // namespace bench
