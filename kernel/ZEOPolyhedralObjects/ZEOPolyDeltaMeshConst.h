#pragma once

#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"

class ZEOPolyDeltaMeshRemove;

// The outcome of an edited mesh, fixed, with the same numbers.
class ZEO_KERNEL_API ZEOPolyDeltaMeshConst : public ZEOIPolyMesh {
 public:
  static ZEOPolyDeltaMeshConst* New(ZEOPolyDeltaMeshRemove& edited);

 private:
  explicit ZEOPolyDeltaMeshConst(const ZEOPolyDeltaMeshRemove& edited);
};
