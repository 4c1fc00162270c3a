#pragma once

#include "ZEOSysTS/ZEOExport.h"

class ZEOBody;
class ZEOCell;

// Returns whether more than two face sides of the body meet at this edge, or more than two of its wire edges at this
// vertex. `ZEOBody::GetHighestDimension` lists all such cells.
ZEO_KERNEL_API bool ZEOIsNonManifold(const ZEOCell& cell, const ZEOBody& body);
