#pragma once

#include <array>
#include <span>
#include <vector>

#include "ZEOMathematics/ZEOMathPoint.h"

// What fills the holes and pockets of flat surfaces, flush with them, and faces as they do. A surface is flat as far as
// its triangles hang together over bars.
using MouthTriangles = std::vector<std::array<ZEOMathPoint, 3>>;
std::vector<MouthTriangles> FindMouths(std::span<const std::array<ZEOMathPoint, 3>> surfaces, double resolution);
