#pragma once

#include "ZEOSysTS/ZEOExport.h"

class ZEOBody;
class ZEOCell;

// Whether more than two face sides of the body meet at an edge, or more than two of its wires' edges at a vertex.
// `ZEOBody::GetHighestDimension` lists all such cells.
ZEO_KERNEL_API bool ZEOIsNonManifold(const ZEOCell& cell, const ZEOBody& body);
