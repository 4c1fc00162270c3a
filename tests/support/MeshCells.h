#pragma once

#include <utility>
#include <vector>

#include "support/Bars.h"

namespace support {

// Faces, edges and shells that a mesh with groups describes. All numbers count from 0.
//
// A face is a set of triangles of one group that hang together over regular bars. The other bars, at free borders,
// between faces and where more triangles meet, lie on edges; an edge ends where not exactly two such bars meet, or
// where the faces around it change.
class MeshCells {
 public:
  explicit MeshCells(const Triangles& mesh);

  // Where solids touch all along a loop, regular bars alone leave their shells in open pieces. Joins these.
  void JoinOpenShells();

  struct Use {
    int edge;
    bool along;  // Does the border run from the edge's start to its end?
  };
  using Loop = std::vector<Use>;  // In the order of the border, with the face on the left.

  int nbFaces = 0;
  std::vector<int> faceOf;                 // Of each triangle.
  std::vector<std::vector<int>> edges;     // Mesh points from start to end; a border without corners makes two edges.
  std::vector<std::vector<Loop>> loopsOf;  // Of each face.
  int nbShells = 0;
  std::vector<int> shellOf;  // Of each face: shells are joined over regular bars.

 private:
  void FindFaces(const Triangles& mesh);
  void CollectBarsOnEdges(int nbPoints);
  void FindVertices(int nbPoints);
  void FindEdges();
  void AddEdgesFrom(int vertex);
  void FindLoops();

  bool IsOnEdge(int bar) const;
  std::pair<int, int> GetEnds(int bar) const;
  // Goes over a bar from one of its ends, up to the next vertex or back to the start.
  template <class Visit>
  void Walk(int bar, int start, Visit visit) const;
  std::vector<int> GetFacesAround(int bar) const;

  Bars _bars;
  std::vector<int> _onEdge;            // All bars that lie on edges.
  std::vector<int> _firstAt, _barsAt;  // Those around point p stand in _barsAt from _firstAt[p] on.
  std::vector<int> _edgeOf;            // Of each bar, -1 for none.
  std::vector<int> _startOf;           // Of each bar on an edge: the end that the edge passes first.
  std::vector<bool> _isVertex;         // Does an edge end at this mesh point?
};

}  // namespace support
