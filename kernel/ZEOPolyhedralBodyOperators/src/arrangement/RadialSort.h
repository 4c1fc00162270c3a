#pragma once

#include <vector>

#include "Regions.h"

namespace Arrangement {

// Sorts the triangles around a bar counter-clockwise, seen from its end. The order is exact: in the band by their
// planes before the cut, elsewhere by positions.
void SortAroundBar(const Mesh& mesh, std::vector<BarUse>& uses);

}  // namespace Arrangement
