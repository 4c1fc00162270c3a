#pragma once

#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyOverlayOptions.h"

class ZEO_KERNEL_API ZEOPolyBodyJoinOptions : public ZEOPolyBodyOverlayOptions {
 public:
  // Edges between faces are joined too, not only borders.
  void SetJoinInternalEdges(unsigned char on) { _joinInternalEdges = on; }
  unsigned char GetJoinInternalEdges() const { return _joinInternalEdges; }

 private:
  unsigned char _joinInternalEdges = 0;
};
