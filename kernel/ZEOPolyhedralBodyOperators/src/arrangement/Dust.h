#pragma once

#include <vector>

#include "ArrangementCore.h"

namespace Arrangement {

// Nearly equal operands leave flakes of matter and flat voids that snapping missed. This finds their sheets: closed
// skins that the operands didn't have, around something thinner than tolerance and resolution. `sense` is 0 for the
// patches that bound no volume; the others are turned by it so that neighbours agree.
std::vector<int> FindDust(const ZEOPolyArrangement::Core& core, const std::vector<int>& sense);

}  // namespace Arrangement
