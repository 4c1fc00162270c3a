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
  // How an edge runs on the mesh of a face that it borders.
  struct Line {
    const ZEOFace* face;
    const ZEOIPolyMesh* mesh;
    std::vector<int> vertices;  // as many on each face
  };

  // Which points of an edge belong to blades alone. Its ends never do.
  std::vector<bool> FindPoints(const std::vector<Line>& lines);
  // A face has more than one triangle at a bar of an edge that was asked for.
  bool HasFoundBranch() const { return _HasFoundBranch; }

 private:
  using Triangles = std::vector<int>;
  // At a stretch between two points of the edge, line by line.
  using Stretch = std::vector<Triangles>;

  Stretch GetStretch(const std::vector<Line>& lines, int from, int to);
  const ZEOIPolySurfaceVertexFacetNeighborhood& GetNeighborhood(const ZEOIPolyMesh& mesh);

  std::map<const ZEOFace*, std::set<int>> _Excluded;  // triangles of blades
  std::map<const ZEOIPolyMesh*, ZEORef<ZEOIPolySurfaceVertexFacetNeighborhood>> _Neighborhoods;
  bool _HasFoundBranch = false;
};
