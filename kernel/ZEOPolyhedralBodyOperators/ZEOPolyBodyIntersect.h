#pragma once

#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyOverlayOperator.h"

// Where two polyhedral bodies meet: edges along which their skins cross or touch and around the areas that they have in
// common, vertices where they touch in a point. An edge runs along the cross product of the normals of operands 1 and
// 2, and with the common area on its left on operand 1's triangles. It ends where it passes to another cell.
class ZEO_KERNEL_API ZEOPolyBodyIntersect : public ZEOPolyBodyOverlayOperator {
 public:
  explicit ZEOPolyBodyIntersect(double tolerance);
  ~ZEOPolyBodyIntersect();

  HRESULT Run(int = 0);
  // 1 and null when they don't meet.
  HRESULT GetResult(ZEOPolyBody*& result, ZEOPolyBodyNaryObserver* observer);

 private:
  std::unique_ptr<ZEOPolyArrangement> _arrangement;
};
