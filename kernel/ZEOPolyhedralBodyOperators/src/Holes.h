#pragma once

#include <array>
#include <vector>

#include "ZEOMathematics/ZEOMathPoint.h"

class ZEOPolyBody;

namespace Arrangement {

// Adds a face for each hole in the skin of a solid, or of what is to become one. The faces have no edges: their
// vertices lie on those around the hole.
void FillHoles(ZEOPolyBody& body);

// Cuts what a flat loop encloses into triangles of its corners, which turn as the loop does. No when it crosses itself.
bool TriangulateFlat(const std::vector<ZEOMathPoint>& corners, std::vector<std::array<int, 3>>& triangles);

}  // namespace Arrangement
