#pragma once

#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyOverlayOperator.h"

// Union, intersection and removal of two polyhedral bodies. Of a surface as operand 1 the pieces inside operand 2 stay,
// or those outside. An open surface as operand 2 stands for the half space behind it.
//
// Where faces of both lie on each other one face stays, and comes from both: see NumberFaces in
// src/arrangement/Layout.cpp.
class ZEO_KERNEL_API ZEOPolyBodyBoolean : public ZEOPolyBodyOverlayOperator {
 public:
  explicit ZEOPolyBodyBoolean(double tolerance) : ZEOPolyBodyOverlayOperator(tolerance) {}

  // Of the faces that divide a divided union only those stay that already divide an operand.
  void SetKeepOnlyWallsOfOperands(unsigned char on) { _keepsOnlyWalls = on; }

  // 1 union, 2 intersection, 3 removal of operand 2 from 1. Gives 1 and null when nothing is left.
  [[nodiscard]] HRESULT Run(int operation, ZEOPolyBody*& result, ZEOPolyBodyNaryObserver* observer);

 private:
  unsigned char _keepsOnlyWalls = 0;
};
