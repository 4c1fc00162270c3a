#pragma once

#include <array>
#include <functional>
#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOMathematics/ZEOMathPoint2D.h"

class ZEOEdge;
class ZEOFace;

// The areas that polyhedral faces cover on a plane, seen along its normal. Finds which faces lie before, behind or on
// each other.
class ZEO_OPERATORS_API ZEOQDPolyShadows {
 public:
  using IsWanted = std::function<bool(const ZEOEdge&)>;

  // Faces whose shadows overlap by no more than `resolution` only touch. Faces that are seen edgewise have no shadow.
  // With `isWanted`, shadows may lack parts of the faces that are away from the wanted edges.
  ZEOQDPolyShadows(const ZEOListPtrZEOCell& faces, const ZEOMathPlane& plane, double resolution,
                   const IsWanted& isWanted = nullptr);

  // Calls `visit(face, faceOfOther)` once for each pair of overlapping faces, with their positions in the lists.
  void ForEachOverlap(const ZEOQDPolyShadows& other, const std::function<void(int, int)>& visit) const;
  bool IsOverlapping(const ZEOQDPolyShadows& other) const;

 private:
  // Corners on the plane, counter-clockwise.
  using Corners = std::array<ZEOMathPoint2D, 3>;
  struct Triangle {
    Corners corners;
    int face;
  };
  void AddFace(const ZEOFace& face, int number, const ZEOMathPlane& plane, const IsWanted& isWanted);
  bool AreBeside(const Corners& one, const Corners& two) const;
  // Visits the overlaps like `ForEachOverlap`, until `visit` returns false. Faster if this object has fewer triangles
  // than `other`.
  template <class Visit>
  void VisitOverlaps(const ZEOQDPolyShadows& other, Visit&& visit) const;

  double _Resolution;
  int _NbFaces;
  std::vector<Triangle> _Triangles;  // face by face
  ZEOMathBox _Box;
};
