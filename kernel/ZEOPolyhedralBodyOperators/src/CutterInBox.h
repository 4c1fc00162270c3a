#pragma once

#include "Stages.h"
#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"

class ZEOMathBox;
class ZEOPolyBodyOverlayOptions;

namespace Arrangement {

ZEOMathBox GetBox(const ZEOPolyBody& body);
ZEOMathBox GetBox(const ZEOPolyVolume& volume);

// Returns the part of a surface that lies in the box; it may be empty. `stage` gets the sources of its cells. Returns
// null on failure.
ZEORef<ZEOPolyBody> GetPartInBox(ZEOPolyBody& surface, const ZEOMathBox& box, const ZEOPolyBodyOverlayOptions& options,
                                 FirstStage& stage);

}  // namespace Arrangement
