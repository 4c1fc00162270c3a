#pragma once

#include "ZEOSysTS/ZEOExport.h"

// Gives each triangle of a mesh a value; connected triangles of one value make a face. Any int is an ordinary value.
class ZEO_KERNEL_API ZEOPolyTrianglePartitionDefiner {
 public:
  virtual ~ZEOPolyTrianglePartitionDefiner();
  virtual int GetValue(int triangle) const = 0;
};

// One value for all: only connection counts.
class ZEO_KERNEL_API ZEOPolyTriangleConnection : public ZEOPolyTrianglePartitionDefiner {
 public:
  int GetValue(int triangle) const override;
};
