#pragma once

#include <array>
#include <span>
#include <vector>

#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOSysTS/ZEOExport.h"

// Cuts the strip between two polylines that run side by side into triangles, with the smallest area, or a little more
// where that avoids folds. Corners count from 0, those of the second line after those of the first. Seen from the tip
// of a triangle's normal, the second line lies left of the first. Each line may be a single point. No triangles when a
// point is no number or lies far outside of any model.
ZEO_KERNEL_API std::vector<std::array<int, 3>> ZEOPolyCutStrip(std::span<const ZEOMathPoint> first,
                                                               std::span<const ZEOMathPoint> second);
