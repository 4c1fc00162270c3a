#pragma once

#include <algorithm>
#include <array>
#include <memory>
#include <vector>

#include "UnionFind.h"
#include "ZEOMathematics/ZEOMathPoint.h"

class ZEOIPolyCurve;
class ZEOIPolyMesh;
class ZEOIPolySurfaceVertexLine;
class ZEOPolyBody;
class ZEOPolyCell;

namespace Checks {

// Everything in a body that can meet, as flat arrays: triangles of faces, bars of free edges, free vertices. Cells are
// numbered from 0: faces, then edges, then vertices.
struct Elements {
  std::vector<int> first;  // by cell: its first element; one more entry for the end
  // By element: its corners, -1 behind the last one. Cells that meet have vertices in common.
  Arrangement::RawVector<std::array<int, 3>> vertex;
  Arrangement::RawVector<ZEOMathPoint> position;  // by vertex

  int GetNbElements() const { return first.back(); }
  int GetCell(int element) const {
    return static_cast<int>(std::upper_bound(first.begin(), first.end(), element) - first.begin()) - 1;
  }
};

// Numbers the vertices of meshes and curves, merges those that are one vertex of the body, and lists the elements.
class ElementBuilder {
 public:
  // The line of an edge on a face. All lines of an edge run through the same vertices, some of them against the edge.
  struct Line {
    int face = 0;
    const ZEOIPolySurfaceVertexLine* line = nullptr;
    bool isReversed = false;
  };

  ElementBuilder(std::vector<const ZEOIPolyMesh*> faces, std::vector<const ZEOIPolyCurve*> edges,
                 std::vector<ZEOMathPoint> vertices);

  // Returns -1 for a vertex that no triangle uses.
  int GetFaceVertex(int face, int meshVertex) const {
    const Range& range = _faceVertices[face];
    return meshVertex < range.count ? range.first + meshVertex : -1;
  }
  int GetEdgeVertex(int edge, int rank) const { return _firstEdgeVertex[edge] + rank - 1; }
  // Add what lies on an edge or vertex of the body. `cell` is any number that the caller gives to that edge or vertex.
  void AddToEdge(int cell, const Line& line);
  void AddToVertex(int cell, int vertex);

  Elements Build();

 private:
  struct Range {
    int first = 0, count = 0;
  };
  void NumberVertices();
  int GetVertex(const Line& line, int rank) const;
  void Join(int vertex, int other) {
    if (vertex >= 0 && other >= 0) _joined->Join(vertex, other);
  }

  std::vector<const ZEOIPolyMesh*> _faces;
  std::vector<const ZEOIPolyCurve*> _edges;
  std::vector<ZEOMathPoint> _vertices;
  // By face: the numbers of its mesh vertices 0, 1 …; meshes on the same arrays share them.
  std::vector<Range> _faceVertices;
  std::vector<int> _firstEdgeVertex;
  Arrangement::RawVector<ZEOMathPoint> _position;
  std::unique_ptr<Arrangement::UnionFind> _joined;
  std::vector<Line> _edgeLine;    // by edge of the body: its first line
  std::vector<int> _vertexPlace;  // by vertex of the body: one of the vertices there, -1 before it has any
};

struct BodyElements : Elements {
  std::vector<ZEOPolyCell*> cell;
};
BodyElements GetElements(const ZEOPolyBody& body);

}  // namespace Checks
