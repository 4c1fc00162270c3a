#pragma once

#include <functional>
#include <vector>

#include "ArrangementCore.h"

namespace Arrangement {

// Nearly equal operands leave flakes of matter and flat voids that snapping missed. This finds their sheets: closed
// skins that the operands didn't have, around something thinner than tolerance and resolution. `sense` is 0 for the
// patches that bound no volume; the others are turned by it so that neighbours agree.
std::vector<int> FindDust(const ZEOPolyArrangement::Core& core, const std::vector<int>& sense);

// The volumes in front of a sheet and behind it.
using VolumesAtSheet = std::function<std::array<int, 2>(int sheet)>;
// The same for volumes thinner than that, also where they touch others: each goes to the neighbour with which it has
// the most area in common, which may be the void, 0. Empty when all stay as they are.
std::vector<int> FindHeirs(const ZEOPolyArrangement::Core& core, const VolumesAtSheet& volumesAt, int count);

}  // namespace Arrangement
