#pragma once

#include "ZEOPolyhedralMathematics/ZEOBVHTree.h"

class ZEOCell;

// Names the cell of a body on which a measure or clash on its tessellation was found.
class ZEO_KERNEL_API ZEOExactCellId : public ZEOCellId {
 public:
  explicit ZEOExactCellId(ZEOCell* cell) : _Cell(cell) {}
  ZEOCell* GetCell() const { return _Cell; }

 protected:
  ~ZEOExactCellId() override;

 private:
  ZEOCell* _Cell;
};
