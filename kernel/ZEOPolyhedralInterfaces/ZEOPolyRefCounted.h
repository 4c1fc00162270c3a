#pragma once

#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOSysTS/ZEOExport.h"

// Root of the polyhedral objects and of the system's small shared ones. Unlike other counted objects they can be
// copied: a copy starts with one reference, and assignment leaves the counts alone.
class ZEO_KERNEL_API ZEOPolyRefCounted : public ZEOKVXUnknown {
 protected:
  ZEOPolyRefCounted() = default;
  ZEOPolyRefCounted(const ZEOPolyRefCounted&) : ZEOKVXUnknown() {}
  ZEOPolyRefCounted& operator=(const ZEOPolyRefCounted&) { return *this; }
  ~ZEOPolyRefCounted() override;
};
