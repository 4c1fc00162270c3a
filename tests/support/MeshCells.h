#pragma once

#include <utility>
#include <vector>

#include "support/Bars.h"

namespace support {

// The faces, edges and shells that a mesh with groups describes. All numbers count from 0.
//
// A face is a set of triangles of one group that are connected by regular bars. The other bars lie on edges: those at
// free borders, between faces, and where more than two triangles meet. An edge ends where the number of such bars at a
// point isn't two, or where the faces around it change.
class MeshCells {
 public:
  explicit MeshCells(const Triangles& mesh);

  // Joins open shells of the same solid. If solids touch along a whole loop, regular bars alone divide their shells
  // into open pieces. The triangles have to face out of the matter; otherwise, solids that touch are joined, too.
  void JoinOpenShells(const Triangles& mesh);

  struct Use {
    int edge;
    bool along;  // whether the border runs from the edge's start to its end
  };
  using Loop = std::vector<Use>;  // in the order of the border, with the face on the left

  int nbFaces = 0;
  std::vector<int> faceOf;                 // by triangle
  std::vector<std::vector<int>> edges;     // mesh points from start to end; a border without corners has two edges
  std::vector<std::vector<Loop>> loopsOf;  // by face
  int nbShells = 0;
  std::vector<int> shellOf;  // by face; shells are connected by regular bars

 private:
  void FindFaces(const Triangles& mesh);
  void CollectBarsOnEdges(int nbPoints);
  void FindVertices(int nbPoints);
  void FindEdges();
  void AddEdgesFrom(int vertex);
  void FindLoops();
  struct Side;
  std::vector<Side> GetOpenSides(int bar, const Triangles& mesh, ZEODisjointSets& shells) const;

  bool IsOnEdge(int bar) const;
  std::pair<int, int> GetEnds(int bar) const;
  // Follows the bars from one end of a bar, up to the next vertex or back to the start.
  template <class Visit>
  void Walk(int bar, int start, Visit visit) const;
  std::vector<int> GetFacesAround(int bar) const;

  Bars _bars;
  std::vector<int> _onEdge;            // all bars that lie on edges
  std::vector<int> _firstAt, _barsAt;  // the bars around point p start at _firstAt[p] in _barsAt
  std::vector<int> _edgeOf;            // by bar; -1 if it lies on no edge
  std::vector<int> _startOf;           // by bar on an edge: the end that the edge passes first
  std::vector<bool> _isVertex;         // by mesh point: whether an edge ends there
};

}  // namespace support
