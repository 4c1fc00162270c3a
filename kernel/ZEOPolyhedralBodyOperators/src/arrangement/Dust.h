#pragma once

#include <functional>
#include <vector>

#include "ArrangementCore.h"

namespace Arrangement {

// Finds flakes of matter and flat voids that nearly equal operands leave, where snapping missed them. Returns their
// sheets: closed skins that the operands didn't have, around something thinner than tolerance and resolution. `sense`
// is 0 for patches that bound no volume, and orients the others so that neighbours agree.
std::vector<int> FindDust(const ZEOPolyArrangement::Core& core, const std::vector<int>& sense);

// The volumes in front of a sheet and behind it.
using VolumesAtSheet = std::function<std::array<int, 2>(int sheet)>;
// Finds volumes that are thin in the same way, also where they touch others. Returns, by volume, the one that it
// becomes part of: the neighbour with the largest common area, which may be the void, 0, or itself if it isn't thin.
// Returns an empty list if there are none.
std::vector<int> FindVolumesToMergeInto(const ZEOPolyArrangement::Core& core, const VolumesAtSheet& volumesAt,
                                        int count);

}  // namespace Arrangement
