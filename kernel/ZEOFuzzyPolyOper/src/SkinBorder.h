#pragma once

#include <array>
#include <vector>

#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"

class ZEOIPolyMesh;

// The free border of a skin with vertex normals. It determines where the offset of the skin ends.
//
// Code that smooths the border of the offset starts at the border of the skin, follows the normals there, and has to
// meet the offset. So the offset extends beyond the border, seen along each of these normals.
class SkinBorder {
 public:
  // `isInFront` selects the side that the skin faces, or else the other one. `reach` is measured from the border.
  SkinBorder(const ZEOIPolyMesh& skin, bool isInFront, double reach);

  bool IsEmpty() const { return _bars.empty(); }
  bool IsNear(const ZEOMathPoint& point, double distance) const;
  // For a point at this distance from the skin, returns whether no other place on the skin is as near as the border.
  bool IsNearest(const ZEOMathPoint& point, double distance) const;
  // Returns whether the offset may pass through the point, seen from the nearest place on the border. With positive
  // slack, this also accepts points that are this close to where it may pass; with negative slack, only points around
  // which it may pass everywhere within this distance.
  bool IsWithin(const ZEOMathPoint& point, double slack = 0) const;

 private:
  struct Bar {
    ZEOMathPoint start, end;
    ZEOMathVector outwards, normal;  // of its triangle
    ZEOMathVector startNormal, endNormal;
  };
  double GetSquareDistance(const ZEOMathPoint& point) const;

  bool _isInFront;
  double _reach;
  std::vector<Bar> _bars;
  ZEOBoxTree _tree;
};
