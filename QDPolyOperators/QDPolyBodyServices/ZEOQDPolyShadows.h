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

// What polyhedral faces cover on a plane, seen along its normal: tells which of them lie before or behind each other,
// or on each other.
class ZEO_OPERATORS_API ZEOQDPolyShadows {
 public:
  using IsWanted = std::function<bool(const ZEOEdge&)>;

  // Faces only touch where their shadows overlap by no more than the resolution. Those seen edgewise have none. With
  // `isWanted` shadows may lack what the faces have away from the edges that are wanted.
  ZEOQDPolyShadows(const ZEOListPtrZEOCell& faces, const ZEOMathPlane& plane, double resolution,
                   const IsWanted& isWanted = nullptr);

  // Calls visit(face, faceOfOther) with their positions in the lists, once for each pair.
  void ForEachOverlap(const ZEOQDPolyShadows& other, const std::function<void(int, int)>& visit) const;
  bool IsOverlapping(const ZEOQDPolyShadows& other) const;

 private:
  // On the plane, counter-clockwise.
  using Corners = std::array<ZEOMathPoint2D, 3>;
  struct Triangle {
    Corners corners;
    int face;
  };
  void AddFace(const ZEOFace& face, int number, const ZEOMathPlane& plane, const IsWanted& isWanted);
  bool AreBeside(const Corners& one, const Corners& two) const;
  // The same as ForEachOverlap, until visit answers no. Takes least when this one has fewer triangles.
  template <class Visit>
  void VisitOverlaps(const ZEOQDPolyShadows& other, Visit&& visit) const;

  double _Resolution;
  int _NbFaces;
  std::vector<Triangle> _Triangles;  // face by face
  ZEOMathBox _Box;
};
