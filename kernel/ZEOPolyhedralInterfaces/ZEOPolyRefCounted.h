#pragma once

#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOSysTS/ZEOExport.h"

// Base class of the polyhedral objects and of small shared objects. Unlike other counted objects they can be copied: a
// copy starts with one reference, and assignment doesn't change the counts.
class ZEO_KERNEL_API ZEOPolyRefCounted : public ZEOKVXUnknown {
 protected:
  ZEOPolyRefCounted() = default;
  ZEOPolyRefCounted(const ZEOPolyRefCounted&) : ZEOKVXUnknown() {}
  ZEOPolyRefCounted& operator=(const ZEOPolyRefCounted&) { return *this; }
  ~ZEOPolyRefCounted() override;
};
