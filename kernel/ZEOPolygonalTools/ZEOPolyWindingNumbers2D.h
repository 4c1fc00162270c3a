#pragma once

#include <vector>

#include "ZEOMathematics/ZEOMathPoint2D.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOPolyPolygon2D;

// Tells of many places how often the loops of a polygon's faces run counter-clockwise around them. A way there and back
// doesn't count. The polygon may change afterwards: this keeps what it read.
class ZEO_KERNEL_API ZEOPolyWindingNumbers2D {
 public:
  explicit ZEOPolyWindingNumbers2D(const ZEOPolyPolygon2D& polygon);
  // Of one loop, whose last point leads to its first one.
  explicit ZEOPolyWindingNumbers2D(const std::vector<ZEOMathPoint2D>& loop);

  int Get(const ZEOMathPoint2D& place) const;

  // Whether the way between both places leads through what loops run around, and whether it leads through other places.
  struct Sides {
    bool inside = false, outside = false;
  };
  Sides GetSides(const ZEOMathPoint2D& from, const ZEOMathPoint2D& to) const;

 private:
  struct Bar {
    ZEOMathPoint2D from, to;
  };
  void BuildTree();

  ZEOBoxTree _boxes;
  std::vector<Bar> _bars;  // in the order of the tree
};
