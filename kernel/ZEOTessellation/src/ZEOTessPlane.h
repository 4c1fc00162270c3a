#pragma once

#include <vector>

#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"
#include "ZEOTessChords.h"

class ZEOFace;
class ZEOPlane;
struct ZEOTessPatch;

// Cuts a planar face into triangles, without inner points. No when its loops cross or do not enclose it.
bool ZEOTessFillPlane(const ZEOPlane& plane, ZEOTessPatch& patch);

// The edges and vertices of a planar face, which the chords of its arcs must leave alone.
//
// When nothing of the exact outline lies between any chord and its arc, no two polylines cross, however fine the others
// are. So each arc finds its chords alone, and halving them does no harm.
class ZEOTessOutline {
 public:
  explicit ZEOTessOutline(const ZEOFace& face);

  // Does one of so many chords of the arc cut off or touch something of the outline?
  bool IsInTheWay(const ZEOTessStretch& arc, int nbChords) const;

 private:
  const double _Tolerance;
  // The things of the tree: first the edges, then the vertices inside the face.
  std::vector<ZEOTessStretch> _Edges;
  std::vector<ZEOMathPoint> _Vertices;
  ZEOBoxTree _Tree;
  std::vector<int> _ThingAtPlace;
};
