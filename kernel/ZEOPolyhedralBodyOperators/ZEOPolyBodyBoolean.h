#pragma once

#include <set>

#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyOverlayOperator.h"

class ZEOPolyCell;

// Unites or intersects two polyhedral bodies, or removes one from the other. If operand 1 is a surface, its pieces
// inside operand 2 are kept, or those outside. If operand 2 is an open surface, it stands for the half space behind it.
// What it doesn't divide isn't kept: on which side that lies has to be found by its position.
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
  // If operand 2 is a surface, returns the volumes or faces of operand 1 in the parts that it divides.
  const std::set<const ZEOPolyCell*>& GetDividedCells() const { return _dividedCells; }
  // Returns whether operand 2 is a surface that divides nothing, but enters operand 1 and ends there.
  bool EndsInside() const { return _endsInside; }

 private:
  unsigned char _keepsOnlyWalls = 0;
  std::set<const ZEOPolyCell*> _dividedCells;
  bool _endsInside = false;
};
