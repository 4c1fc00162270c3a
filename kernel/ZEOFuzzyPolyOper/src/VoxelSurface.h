#pragma once

#include <array>
#include <vector>

#include "VoxelTree.h"

// Points and triangles, counted from 0.
struct VoxelSurface {
  std::vector<ZEOMathPoint> points;
  std::vector<int> nearest;  // by point: the nearest triangle of the mesh, or one near it
  std::vector<std::array<int, 3>> corners;

  // Removes triangles whose first corner is negative, and points without triangles. Returns the former numbers of the
  // triangles that stay.
  std::vector<int> Compact();
};

// Finds the surface at the offset distance from the mesh. Its triangles face away from the mesh. It is closed and
// doesn't intersect itself, since each triangle stays in one tetrahedron of the tree. With `isJoined`, it has fewer and
// rounder triangles.
VoxelSurface FindVoxelSurface(const VoxelTree& tree, const DistanceField& field, double offset, bool isJoined);
