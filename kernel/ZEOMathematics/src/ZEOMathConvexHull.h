#pragma once

#include <array>
#include <vector>

#include "ZEOMathematics/ZEOMathPoint.h"

// A triangle of a convex hull. Its corners run counter-clockwise seen from outside.
struct ZEOMathHullTriangle {
  std::array<int, 3> corner;     // positions among the points, from 0
  std::array<int, 3> neighbour;  // the triangle across the edge from corner k to corner k + 1
};

// Computes the convex hull of points in the cube from -1 to 1. They have to fill a fair part of it along x, y and z.
// `start` contains four points that don't lie in one plane.
std::vector<ZEOMathHullTriangle> ZEOMathComputeConvexHull(const std::vector<ZEOMathPoint>& points,
                                                          std::array<int, 4> start);
