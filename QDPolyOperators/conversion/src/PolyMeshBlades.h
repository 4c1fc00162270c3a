#pragma once

#include <map>
#include <set>
#include <vector>

#include "WQ2CLAMP/ZEOKVXUnknown.h"

class ZEOFace;
class ZEOIPolyMesh;
class ZEOIPolySurfaceVertexFacetNeighborhood;

// Finds blades: folds without thickness along an edge, where triangles of several faces have the same three corners,
// all of them on the edge.
class PolyMeshBlades {
 public:
  // The course of an edge on the mesh of a face that it bounds.
  struct Line {
    const ZEOFace* face;
    const ZEOIPolyMesh* mesh;
    std::vector<int> vertices;  // equally many on each face
  };

  // Returns which points of an edge belong only to blades. Its ends never do.
  std::vector<bool> FindPoints(const std::vector<Line>& lines);
  // Returns whether a face has more than one triangle at a bar of an edge that was examined.
  bool HasFoundBranch() const { return _HasFoundBranch; }

 private:
  using Triangles = std::vector<int>;
  // By line: the triangles at a stretch between two points of the edge.
  using Stretch = std::vector<Triangles>;

  Stretch GetStretch(const std::vector<Line>& lines, int from, int to);
  const ZEOIPolySurfaceVertexFacetNeighborhood& GetNeighborhood(const ZEOIPolyMesh& mesh);

  std::map<const ZEOFace*, std::set<int>> _Excluded;  // triangles of blades
  std::map<const ZEOIPolyMesh*, ZEORef<ZEOIPolySurfaceVertexFacetNeighborhood>> _Neighborhoods;
  bool _HasFoundBranch = false;
};
