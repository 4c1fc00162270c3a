#pragma once

#include "ZEOSysTS/ZEOExport.h"

class ZEOError;

// Some errors show their place by bodies that were made for it. When nobody gets to see the error, they go with it.
ZEO_OPERATORS_API void ZEOQDPolyRemoveLocations(const ZEOError* dropped);
