#pragma once

#include "SkinCheck.h"

namespace Checks {

// Returns whether the closed skins of a solid are oriented correctly. Around matter, the triangles have to face
// outwards, and there must be no other matter around it. Around a void, they have to face inwards, and the void must
// lie directly in the matter of the same volume.
bool IsMatterOnRightSide(const ZEOPolyBody& body, const std::vector<BorderUse>& uses, double resolution);

}  // namespace Checks
