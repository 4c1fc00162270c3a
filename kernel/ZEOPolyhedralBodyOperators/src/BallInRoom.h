#pragma once

#include <array>
#include <vector>

#include "ZEOMathematics/ZEOMathPoint.h"

// Returns whether a ball fits into a room. `border` are the triangles around the room, with normals that point into it.
//
// The ball is tried where it would rest on the border: at the middle of each triangle, and on large triangles at points
// about a diameter apart.
bool HoldsBall(const std::vector<std::array<ZEOMathPoint, 3>>& border, double diameter);

// Returns, by point, whether it lies in the room.
std::vector<char> AreInRoom(const std::vector<std::array<ZEOMathPoint, 3>>& border,
                            const std::vector<ZEOMathPoint>& points);
