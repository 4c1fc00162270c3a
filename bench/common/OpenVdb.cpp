/*
 * Times the way from a mesh through a distance grid to the offset surface, and returns the surface
 * along with the median. Converting the lists on either side isn't counted. Without HAS_OPENVDB,
 * the time is NaN and the mesh empty.
 */
#include <cmath>

#include "common/Timing.h"
#include "common/Yardstick.h"

#ifdef HAS_OPENVDB

#include <openvdb/tools/MeshToVolume.h>
#include <openvdb/tools/VolumeToMesh.h>

bench::Offset bench::GetOpenVdbOffset(const support::Triangles& mesh, double voxelSize, double distance,
                                      double adaptivity) {
  openvdb::initialize();
  std::vector<openvdb::Vec3s> points;
  std::vector<openvdb::Vec3I> triangles;
  for (const ZEOMathPoint& p : mesh.points) points.emplace_back(p.GetX(), p.GetY(), p.GetZ());
  for (const auto& [a, b, c] : mesh.corners) triangles.emplace_back(a, b, c);
  const auto transform = openvdb::math::Transform::createLinearTransform(voxelSize);
  // meshToVolume expects the points in voxel units: with a voxel size of 0.5, the coordinate 3
  // becomes 6.
  for (openvdb::Vec3s& point : points) point = transform->worldToIndex(point);

  std::vector<openvdb::Vec3s> corners;
  std::vector<openvdb::Vec3I> found;
  std::vector<openvdb::Vec4I> quads;
  Offset offset;
  offset.time = GetMedian([&] {
    return Measure([&] {
      const openvdb::tools::QuadAndTriangleDataAdapter<openvdb::Vec3s, openvdb::Vec3I> source(points, triangles);
      // The outer band is counted in voxels and has to reach beyond the wanted surface. Distance 1
      // and voxel size 0.25 give 4 + 2 = 6 voxels.
      const auto outside = static_cast<float>(distance / voxelSize + 2);
      const auto grid = openvdb::tools::meshToVolume<openvdb::FloatGrid>(source, *transform, outside, 1.0f);
      openvdb::tools::volumeToMesh(*grid, corners, found, quads, distance, adaptivity);
    });
  });
  for (const openvdb::Vec3s& p : corners) offset.mesh.AddPoint({p.x(), p.y(), p.z()});
  // Taking the corners backwards, here and for the quads, reverses the orientation of the faces.
  for (const openvdb::Vec3I& t : found) offset.mesh.AddTriangle(t[2], t[1], t[0], 0);
  for (const openvdb::Vec4I& q : quads) offset.mesh.AddQuad(q[3], q[2], q[1], q[0], 0);
  return offset;
}

#else

bench::Offset bench::GetOpenVdbOffset(const support::Triangles&, double, double, double) { return {NAN, {}}; }

#endif
