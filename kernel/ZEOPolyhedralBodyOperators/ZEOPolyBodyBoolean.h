#pragma once

#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyOverlayOperator.h"

// Unites or intersects two polyhedral bodies, or removes one from the other. If operand 1 is a surface, its pieces
// inside operand 2 are kept, or those outside. If operand 2 is an open surface, it stands for the half space behind it.
//
// Where faces of both operands coincide, one face is kept, with both as its sources: see NumberFaces in
// src/arrangement/Layout.cpp.
class ZEO_KERNEL_API ZEOPolyBodyBoolean : public ZEOPolyBodyOverlayOperator {
 public:
  explicit ZEOPolyBodyBoolean(double tolerance) : ZEOPolyBodyOverlayOperator(tolerance) {}

  // For unions that keep dividing faces between volumes: only those are kept that already divide an operand.
  void SetKeepOnlyWallsOfOperands(unsigned char on) { _keepsOnlyWalls = on; }

  // `operation` is 1 for the union of two solids, 2 for intersection, 3 for the removal of operand 2 from operand 1.
  // Returns 1 and null if nothing is left.
  [[nodiscard]] HRESULT Run(int operation, ZEOPolyBody*& result, ZEOPolyBodyNaryObserver* observer);

 private:
  unsigned char _keepsOnlyWalls = 0;
};
