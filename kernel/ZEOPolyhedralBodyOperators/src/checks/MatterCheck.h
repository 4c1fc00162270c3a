#pragma once

#include "SkinCheck.h"

namespace Checks {

// Whether the closed skins of a solid are turned the right way: around matter the triangles face outwards, and there is
// no other matter; around a void they face inwards, and directly around it is the matter of the same volume.
bool IsMatterOnRightSide(const ZEOPolyBody& body, const std::vector<BorderUse>& uses, double resolution);

}  // namespace Checks
