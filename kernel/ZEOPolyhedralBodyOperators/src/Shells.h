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

// By face and edge, a number from 1 for the faces that hang together by edges: that of the first of them.
ZEOMapOfPtrToInt NumberShells(const ZEOPolyBody& body);

// Tells which edges of bodies may come near which of their shells.
class NearEdgeFinder {
 public:
  struct Edge {
    int shell;  // 0 without faces
    std::vector<ZEOMathPoint> points;
    const ZEOPolyEdge* cell;
  };
  explicit NearEdgeFinder(std::span<const ZEOPolyBody* const> bodies);

  // Their faces, by number.
  const std::map<int, std::vector<ZEOPolyFace*>>& GetShells() const { return _shells; }
  const std::vector<Edge>& GetEdges() const { return _edges; }
  // Edges of others with a box that is no farther from the shell's than the distance, in the order of the bodies.
  std::vector<const Edge*> FindNear(int shell, double distance) const;

 private:
  std::map<int, std::vector<ZEOPolyFace*>> _shells;
  std::vector<Edge> _edges;
  std::vector<ZEOMathBox> _boxes;  // of the edges
  ZEOBoxTree _tree;
  std::vector<int> _edgeAt;  // by place in the tree
};

}  // namespace Arrangement
