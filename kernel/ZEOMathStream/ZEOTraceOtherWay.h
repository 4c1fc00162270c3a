#pragma once

#include "ZEOSysTS/ZEOExport.h"

// For those who look at a run: says in the trace output which way gave the result, where the first one gave none.
ZEO_KERNEL_API void ZEOTraceOtherWay(const char* way);
