#pragma once

#include <vector>

#include "ZEOMathematics/ZEOMathPoint2D.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOPolyPolygon2D;

// Computes winding numbers of many positions: how often the loops of a polygon's faces run counter-clockwise around
// them. Bars that are passed in both directions cancel out. The polygon may change afterwards, since its bars are
// copied.
class ZEO_KERNEL_API ZEOPolyWindingNumbers2D {
 public:
  explicit ZEOPolyWindingNumbers2D(const ZEOPolyPolygon2D& polygon);
  // For a single loop, whose last point is connected to its first one.
  explicit ZEOPolyWindingNumbers2D(const std::vector<ZEOMathPoint2D>& loop);

  int Get(const ZEOMathPoint2D& place) const;

  // Whether the segment between both points leads through positions with a winding number other than 0, and whether it
  // leads through others.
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
