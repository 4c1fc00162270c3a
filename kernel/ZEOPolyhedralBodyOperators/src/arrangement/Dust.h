#pragma once

#include <vector>

#include "ArrangementCore.h"

namespace Arrangement {

// Nearly equal operands leave flakes of matter and flat voids that snapping missed. This finds their sheets: closed
// skins that the operands didn't have, around something thinner than tolerance and resolution. `sense` is 0 for the
// patches that bound no volume; the others are turned by it so that neighbours agree.
std::vector<int> FindDust(const ZEOPolyArrangement::Core& core, const std::vector<int>& sense);

// The same for volumes thinner than that, also where they touch others: each goes to the neighbour with which it has
// the most area in common, which may be the void, 0. `volumeAt` has the numbers in front of each patch and behind it.
// Empty when all stay as they are.
std::vector<int> FindHeirs(const ZEOPolyArrangement::Core& core, std::span<const std::array<int, 2>> volumeAt,
                           int count);

}  // namespace Arrangement
