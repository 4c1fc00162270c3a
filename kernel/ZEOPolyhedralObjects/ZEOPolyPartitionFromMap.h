#pragma once

#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOPolyhedralObjects/ZEOPolyTrianglePartitionDefiner.h"

// Reads the values from a map of the caller, which must exist as long as this object; 0 for a triangle without an
// entry.
class ZEO_KERNEL_API ZEOPolyPartitionFromMap : public ZEOPolyTrianglePartitionDefiner {
 public:
  explicit ZEOPolyPartitionFromMap(const ZEOMapOfIntToInt& valueOf) : _valueOf(valueOf) {}
  int GetValue(int triangle) const override;

 private:
  const ZEOMapOfIntToInt& _valueOf;
};
