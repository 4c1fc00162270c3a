#pragma once

#include <span>

#include "Parallel.h"
#include "ZEOMathematics/ZEOMathPoint.h"

class ZEOPolyMeshBars;

namespace Checks {

// A chart is a set of triangles that lie side by side when seen along one axis, so that none of them can pass through
// another. Most of a fine, smooth mesh lies in a few charts. Returns the chart of each triangle, from 0, or -1.
Arrangement::RawVector<int> FindCharts(const ZEOPolyMeshBars& bars, std::span<const ZEOMathPoint> position);

}  // namespace Checks
