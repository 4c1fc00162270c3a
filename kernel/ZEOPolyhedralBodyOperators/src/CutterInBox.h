#pragma once

#include "Stages.h"
#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"

class ZEOMathBox;
class ZEOPolyBodyOverlayOptions;

namespace Arrangement {

ZEOMathBox GetBox(const ZEOPolyBody& body);
ZEOMathBox GetBox(const ZEOPolyVolume& volume);

// What a surface has in the box, which may be nothing. The stage learns from which cells it comes. Null when that
// fails.
ZEORef<ZEOPolyBody> GetPartInBox(ZEOPolyBody& surface, const ZEOMathBox& box, const ZEOPolyBodyOverlayOptions& options,
                                 FirstStage& stage);

}  // namespace Arrangement
