#pragma once

#include <array>
#include <vector>

#include "VoxelTree.h"

// Points and triangles, which count from 0.
struct VoxelSurface {
  std::vector<ZEOMathPoint> points;
  std::vector<int> nearest;  // Of each point: the nearest triangle of the mesh, or one near it.
  std::vector<std::array<int, 3>> corners;

  // Leaves out triangles whose first corner is negative, and points without triangle. Answers which triangles stay.
  std::vector<int> Compact();
};

// Where the distance from the mesh has the value of the offset. The triangles face away from the mesh; the surface is
// closed and doesn't pass through itself, since each triangle stays in a tetrahedron of the tree. Joined, it has fewer
// and rounder triangles.
VoxelSurface FindVoxelSurface(const VoxelTree& tree, const DistanceField& field, double offset, bool isJoined);
