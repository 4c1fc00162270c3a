#pragma once

#include "ZEOPolyhedralMathematics/ZEOBVHTree.h"

class ZEOCell;

// Identifies the cell of a body on whose tessellation a distance or clash was found.
class ZEO_KERNEL_API ZEOExactCellId : public ZEOCellId {
 public:
  explicit ZEOExactCellId(ZEOCell* cell) : _Cell(cell) {}
  ZEOCell* GetCell() const { return _Cell; }

 protected:
  ~ZEOExactCellId() override;

 private:
  ZEOCell* _Cell;
};
