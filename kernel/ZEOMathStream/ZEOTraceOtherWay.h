#pragma once

#include "ZEOSysTS/ZEOExport.h"

// Writes to the trace output which method gave the result, after the first one gave none.
ZEO_KERNEL_API void ZEOTraceOtherWay(const char* way);
