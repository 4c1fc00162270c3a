#pragma once

#include "ZEOSysTS/ZEOExport.h"

// Returns a new key for attributes of geometry at each call, never 0. Can be called from any thread.
ZEO_KERNEL_API unsigned int ZEOGiveUniqueAttributeKey();
