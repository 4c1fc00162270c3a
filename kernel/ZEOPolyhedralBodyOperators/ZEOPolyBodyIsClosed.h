#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOPolyBody;

class ZEO_KERNEL_API ZEOPolyBodyIsClosed {
 public:
  // Returns 0 if the one-sided faces enclose something: they end only at edges, and around each edge their triangles
  // come in opposite pairs. Returns 1 if the body is open.
  static HRESULT IsBodyClosed(ZEOPolyBody* body, void* = nullptr);
};
