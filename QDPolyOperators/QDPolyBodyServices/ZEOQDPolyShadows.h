#pragma once

#include <array>
#include <functional>
#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"

class ZEOEdge;

// What polyhedral faces cover on a plane, seen along its normal: tells which of them lie before or behind each other,
// or on each other.
class ZEO_OPERATORS_API ZEOQDPolyShadows {
 public:
  using IsWanted = std::function<bool(const ZEOEdge&)>;

  // Faces only touch where their shadows overlap by no more than the resolution. Those seen edgewise have none. With
  // `isWanted` a shadow is only what the face has along the edges that are wanted.
  ZEOQDPolyShadows(const ZEOListPtrZEOCell& faces, const ZEOMathPlane& plane, double resolution,
                   const IsWanted& isWanted = nullptr);

  // Calls visit(face, other) with their positions in the lists, once for each pair.
  void ForEachOverlap(const ZEOListPtrZEOCell& others, const std::function<void(int, int)>& visit) const;
  bool IsOverlapping(const ZEOQDPolyShadows& other) const;

 private:
  // On the plane, counter-clockwise.
  using Corners = std::array<ZEOMathPoint, 3>;
  struct Triangle {
    Corners corners;
    int face;
  };
  // Calls visit(corners) for all triangles of the face that are not seen edgewise.
  template <class Visit>
  void ForEachTriangle(const ZEOCell& cell, const IsWanted& isWanted, Visit&& visit) const;
  bool AreBeside(const Corners& one, const Corners& two) const;

  ZEOMathPlane _Plane;
  double _Resolution;
  int _NbFaces;
  std::vector<Triangle> _Triangles;  // in the order of the tree
  ZEOBoxTree _Tree;
};
