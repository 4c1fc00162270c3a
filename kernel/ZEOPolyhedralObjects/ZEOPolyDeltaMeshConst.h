#pragma once

#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"

class ZEOPolyDeltaMeshRemove;

// The constant result of an edited mesh, with the same numbers.
class ZEO_KERNEL_API ZEOPolyDeltaMeshConst : public ZEOIPolyMesh {
 public:
  static ZEOPolyDeltaMeshConst* New(ZEOPolyDeltaMeshRemove& edited);

 private:
  explicit ZEOPolyDeltaMeshConst(const ZEOPolyDeltaMeshRemove& edited);
};
