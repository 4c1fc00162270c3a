#pragma once

#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyOverlayOperator.h"

// Where a polyhedral body meets another one, or several, each by itself: edges along which their skins cross or touch
// and around the areas that they have in common, vertices where they touch in a point. Inside common areas there are
// edges where walls stand on them, but for those between the volumes of a solid.
//
// An edge runs along the cross product of the normals of operands 1 and 2. Around a common area where one of them ends
// it runs as the rest of the border; if that doesn't tell, with the area on its left on operand 1's triangles. It ends
// where it passes to another cell.
class ZEO_KERNEL_API ZEOPolyBodyIntersect : public ZEOPolyBodyOverlayOperator {
 public:
  explicit ZEOPolyBodyIntersect(double tolerance);
  ~ZEOPolyBodyIntersect();

  // Only finds the points in which wires of operand 1 meet the others, and those in which they begin or cease to run
  // along faces, or also along other wires.
  void FindPoints(unsigned char alsoAlongWires) {
    _hasPointsAlone = true;
    _hasEndsAlongWires = alsoAlongWires != 0;
  }

  [[nodiscard]] HRESULT Run(int = 0);
  // 1 and null when they don't meet.
  [[nodiscard]] HRESULT GetResult(ZEOPolyBody*& result, ZEOPolyBodyNaryObserver* observer);

 private:
  std::unique_ptr<ZEOPolyArrangement> _arrangement;
  bool _hasPointsAlone = false, _hasEndsAlongWires = false;
};
