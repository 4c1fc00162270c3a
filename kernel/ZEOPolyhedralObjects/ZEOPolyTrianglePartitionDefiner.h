#pragma once

#include "ZEOSysTS/ZEOExport.h"

// Assigns a value to each triangle of a mesh; connected triangles with the same value form a face. No int has a special
// meaning.
class ZEO_KERNEL_API ZEOPolyTrianglePartitionDefiner {
 public:
  virtual ~ZEOPolyTrianglePartitionDefiner();
  virtual int GetValue(int triangle) const = 0;
};

// Assigns the same value to all triangles, so that only their connections count.
class ZEO_KERNEL_API ZEOPolyTriangleConnection : public ZEOPolyTrianglePartitionDefiner {
 public:
  int GetValue(int triangle) const override;
};
