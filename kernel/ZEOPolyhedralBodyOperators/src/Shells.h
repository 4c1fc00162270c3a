#pragma once

#include <map>
#include <span>
#include <vector>

#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"

class ZEOPolyBody;
class ZEOPolyEdge;
class ZEOPolyFace;

namespace Arrangement {

// Returns, for each face and edge, the number of its shell. A shell consists of faces that are connected by edges. Its
// number is that of its first face, counted from 1. (The lumps in `arrangement/` are smaller: where volumes only touch,
// an edge doesn't connect them.)
ZEOMapOfPtrToInt NumberShells(const ZEOPolyBody& body);

// Finds edges of bodies that may come near other shells.
class NearEdgeFinder {
 public:
  struct Edge {
    int shell;  // 0 if the edge is on no face
    std::vector<ZEOMathPoint> points;
    const ZEOPolyEdge* cell;
  };
  explicit NearEdgeFinder(std::span<const ZEOPolyBody* const> bodies);

  // Returns the faces of each shell, by its number.
  const std::map<int, std::vector<ZEOPolyFace*>>& GetShells() const { return _shells; }
  const std::vector<Edge>& GetEdges() const { return _edges; }
  // Returns the edges of other shells whose bounding box is no farther from that of the shell than `distance`, in the
  // order of the bodies.
  std::vector<const Edge*> FindNear(int shell, double distance) const;

 private:
  std::map<int, std::vector<ZEOPolyFace*>> _shells;
  std::vector<Edge> _edges;
  std::vector<ZEOMathBox> _boxes;  // of the edges
  ZEOBoxTree _tree;
  std::vector<int> _edgeAt;  // by position in the tree
};

}  // namespace Arrangement
