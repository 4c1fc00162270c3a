#pragma once

#include "ZEOMathematics/ZEOMathPoint2D.h"
#include "common/Booleans.h"

class ZEOKVXOrmModel;

// What other libraries take for the same work, in seconds, each on its quickest way. They run on one thread, unless
// their function says more. Where a library was not installed, its times are NaN.
namespace bench {

// CGAL. The median for the union by corefinement, on copies of the meshes made before. The same operands as in the call
// before are not timed again.
double GetCgalTime(const Operands& operands);
// Of one run that takes the tools away, one after the other.
double GetCgalRemovalTime(const support::Triangles& mesh, const std::vector<support::Triangles>& tools);
// The median for its edge collapse by quadrics, down to so many triangles.
double GetCgalDecimationTime(const support::Triangles& mesh, int nbTriangles);

// Of one run of its clip: the mesh loses the piece in front of each plane, one after the other, and each piece becomes
// a closed mesh of its own. The first triangle of a plane tells where it lies.
double GetCgalClipTime(const support::Triangles& mesh, const std::vector<support::Triangles>& planes);
// The median for its slicer at these heights. Its tree was made before.
double GetCgalSectionTime(const support::Triangles& mesh, const std::vector<double>& heights);

// The medians for the distances between two meshes, whose trees were made before. The least one is asked of the corners
// of each mesh alone: nothing tells it of whole triangles. The largest one may err by so much.
double GetCgalLeastDistanceTime(const support::Triangles& first, const support::Triangles& second);
double GetCgalLargestDistanceTime(const support::Triangles& first, const support::Triangles& second, double error);

// GEOS: the union of two outlines in a plane that don't cross themselves.
double GetGeosTime(const std::vector<ZEOMathPoint2D>& first, const std::vector<ZEOMathPoint2D>& second);

// Clipper 6: the union of loops in a plane. Where they run around a place more often to one side than to the other, it
// is covered. Its successor, for which Debian 12 has no package, is five to eight times as fast.
using Loops = std::vector<std::vector<ZEOMathPoint2D>>;
double GetClipperTime(const Loops& loops);

// OpenVDB, on as many threads as it is allowed: the surface at the distance from a mesh. It is to err by no more than
// the share of a voxel that it may have when it is thinned.
struct Offset {
  double time = 0;
  support::Triangles mesh;
};
Offset GetOpenVdbOffset(const support::Triangles& mesh, double voxelSize, double distance, double adaptivity);

// VTK: the part of a tetrahedral model that lies above a density, and its skin.
double GetVtkTime(const ZEOKVXOrmModel& model, double density);

}  // namespace bench
