#pragma once

#include <array>
#include <vector>

#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"

class ZEOIPolyMesh;

// The free border of a skin with vertex normals, and where its offset ends.
//
// Whoever smooths the offset's border rises from the border of the skin, along the normals there, and has to meet the
// offset on his way. So the offset reaches beyond the border, seen along each of these normals.
class SkinBorder {
 public:
  // On the side to which the skin faces, or on the other one. The reach counts from the border.
  SkinBorder(const ZEOIPolyMesh& skin, bool isInFront, double reach);

  bool IsEmpty() const { return _bars.empty(); }
  bool IsNear(const ZEOMathPoint& point, double distance) const;
  // For a point at this distance from the skin: is there no other place as near as the border?
  bool IsNearest(const ZEOMathPoint& point, double distance) const;
  // Seen from the nearest place of the border, may the offset pass here? With slack also as far from where it may; with
  // slack below 0 only where it may all around.
  bool IsWithin(const ZEOMathPoint& point, double slack = 0) const;

 private:
  struct Bar {
    ZEOMathPoint start, end;
    ZEOMathVector outwards, normal;  // Of its triangle.
    ZEOMathVector startNormal, endNormal;
  };
  double GetSquareDistance(const ZEOMathPoint& point) const;

  bool _isInFront;
  double _reach;
  std::vector<Bar> _bars;
  ZEOBoxTree _tree;
};
