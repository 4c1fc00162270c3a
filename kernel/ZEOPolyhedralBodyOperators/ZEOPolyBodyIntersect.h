#pragma once

#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyOverlayOperator.h"

// Finds where the first operand meets each of the others. The result has edges along which skins cross or touch, and
// around areas that they have in common, and vertices where they touch in a point. Inside common areas there are edges
// where a wall of either body stands on the area, but not for walls between two volumes of a solid.
//
// An edge runs along the cross product of the normals of operands 1 and 2. Where one of the surfaces ends at the border
// of a common area, the edge runs as the rest of that border does; if that gives no direction either, it has the area
// on its left, seen on operand 1's triangles. An edge ends where it passes to another cell.
class ZEO_KERNEL_API ZEOPolyBodyIntersect : public ZEOPolyBodyOverlayOperator {
 public:
  explicit ZEOPolyBodyIntersect(double tolerance);
  ~ZEOPolyBodyIntersect();

  // Only finds points: where wires of operand 1 meet the others, and where they begin or cease to run along faces; with
  // `alsoAlongWires` also where they begin or cease to run along other wires.
  void FindPoints(unsigned char alsoAlongWires) {
    _hasPointsAlone = true;
    _hasEndsAlongWires = alsoAlongWires != 0;
  }

  [[nodiscard]] HRESULT Run(int = 0);
  // Returns 1 and null if the operands don't meet.
  [[nodiscard]] HRESULT GetResult(ZEOPolyBody*& result, ZEOPolyBodyNaryObserver* observer);

 private:
  std::unique_ptr<ZEOPolyArrangement> _arrangement;
  bool _hasPointsAlone = false, _hasEndsAlongWires = false;
};
