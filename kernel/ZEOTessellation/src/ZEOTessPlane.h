#pragma once

#include <vector>

#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"
#include "ZEOTessChords.h"

class ZEOFace;
class ZEOPlane;
struct ZEOTessPatch;

// Triangulates a planar face without inner points. Returns false if its loops intersect or don't enclose it.
bool ZEOTessFillPlane(const ZEOPlane& plane, ZEOTessPatch& patch);

// The edges and vertices of a planar face, which the chords of its arcs must not touch.
//
// If nothing of the exact outline lies between any chord and its arc, no two polylines intersect, however fine the
// others are. So the chords of each arc can be determined separately, and may always be halved.
class ZEOTessOutline {
 public:
  explicit ZEOTessOutline(const ZEOFace& face);

  // Returns whether one of `nbChords` equal chords of the arc cuts off or touches something else in the outline.
  bool IsInTheWay(const ZEOTessStretch& arc, int nbChords) const;

 private:
  const double _Tolerance;
  // The objects in the tree: first the edges, then the vertices inside the face.
  std::vector<ZEOTessStretch> _Edges;
  std::vector<ZEOMathPoint> _Vertices;
  ZEOBoxTree _Tree;
  std::vector<int> _ThingAtPlace;
};
