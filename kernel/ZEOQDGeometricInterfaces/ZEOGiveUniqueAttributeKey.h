#pragma once

#include "ZEOSysTS/ZEOExport.h"

// A new key for attributes of geometry at each call, never 0. May be called from any thread.
ZEO_KERNEL_API unsigned int ZEOGiveUniqueAttributeKey();
