#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOTopology;

// Finds points on a body, domain or cell that reach as far out as the object does in any direction; arcs are
// approximated by chords. Returns E_FAIL for an infinite object.
ZEO_KERNEL_API HRESULT ZEOGetOuterPoints(const ZEOTopology& topology, ZEOListValZEOMathPoint& points);
