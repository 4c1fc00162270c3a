#pragma once

#include <array>
#include <span>
#include <vector>

#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOSysTS/ZEOExport.h"

// Triangulates the strip between two polylines that run side by side, with the smallest area, or a slightly larger one
// if that avoids folds. Corners are counted from 0, those of the second line after those of the first. Seen from the
// tip of a triangle's normal, the second line lies to the left of the first. Each line may be a single point. Returns
// no triangles if a coordinate isn't a number or lies far outside any model.
ZEO_KERNEL_API std::vector<std::array<int, 3>> ZEOPolyCutStrip(std::span<const ZEOMathPoint> first,
                                                               std::span<const ZEOMathPoint> second);
