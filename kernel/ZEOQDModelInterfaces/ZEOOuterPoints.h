#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOTopology;

// Points on a body, domain or cell as far out as it reaches anywhere; an arc counts as many chords. E_FAIL for an
// infinite object.
ZEO_KERNEL_API HRESULT ZEOGetOuterPoints(const ZEOTopology& topology, ZEOListValZEOMathPoint& points);
