#pragma once

#include <array>
#include <vector>

#include "ZEOMathematics/ZEOMathPoint.h"

// Whether a ball fits into a room. The normals of the triangles around the room point into it.
//
// The ball is tried where it would rest on the border, at the middle of each triangle and, on large ones, at places
// about a diameter apart.
bool HoldsBall(const std::vector<std::array<ZEOMathPoint, 3>>& border, double diameter);
