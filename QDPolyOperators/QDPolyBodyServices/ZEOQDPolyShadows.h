#pragma once

#include <array>
#include <functional>
#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"

// What polyhedral faces cover on a plane, seen along its normal: tells which of them lie before or behind each other,
// or on each other.
class ZEO_OPERATORS_API ZEOQDPolyShadows {
 public:
  // Faces only touch where their shadows overlap by no more than the resolution. Those seen edgewise have none.
  ZEOQDPolyShadows(const ZEOListPtrZEOCell& faces, const ZEOMathPlane& plane, double resolution);

  // Calls visit(face, faceOfOther) with their positions in the lists, once for each pair.
  void ForEachOverlap(const ZEOQDPolyShadows& other, const std::function<void(int, int)>& visit) const;
  bool IsOverlapping(const ZEOQDPolyShadows& other) const;

 private:
  // On the plane, counter-clockwise.
  struct Triangle {
    std::array<ZEOMathPoint, 3> corners;
    int face;
  };
  bool AreBeside(const Triangle& one, const Triangle& two) const;

  double _Resolution;
  std::vector<Triangle> _Triangles;  // in the order of the tree
  ZEOBoxTree _Tree;
};
