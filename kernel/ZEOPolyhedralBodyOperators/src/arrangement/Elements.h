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

// What can meet in a body, as flat arrays: the triangles of its faces, the bars of its free edges, its free vertices.
// Cells count from 0: first the faces, then the edges, then the vertices.
struct Elements {
  std::vector<int> first;  // element of each cell; one more entry for the end
  Arrangement::RawVector<std::array<int, 3>>
      vertex;  // by element, -1 behind its last corner. Cells that meet share vertices
  Arrangement::RawVector<ZEOMathPoint> position;  // by vertex

  int GetNbElements() const { return first.back(); }
  int GetCell(int element) const {
    return static_cast<int>(std::upper_bound(first.begin(), first.end(), element) - first.begin()) - 1;
  }
};

// Numbers the vertices of meshes and curves, joins those that are one vertex of the body, and lists the elements.
class ElementBuilder {
 public:
  // An edge on a face. All lines of one edge run through the same vertices, some of them against the edge.
  struct Line {
    int face = 0;
    const ZEOIPolySurfaceVertexLine* line = nullptr;
    bool isReversed = false;
  };

  ElementBuilder(std::vector<const ZEOIPolyMesh*> faces, std::vector<const ZEOIPolyCurve*> edges,
                 std::vector<ZEOMathPoint> vertices);

  // -1 for a vertex that no triangle uses.
  int GetFaceVertex(int face, int meshVertex) const {
    const Range& range = _faceVertices[face];
    return meshVertex < range.count ? range.first + meshVertex : -1;
  }
  int GetEdgeVertex(int edge, int rank) const { return _firstEdgeVertex[edge] + rank - 1; }
  // Tell what lies on which edge and vertex of the body. The caller numbers these cells in his own way.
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
  std::vector<Range> _faceVertices;  // the numbers of the mesh vertices 0, 1 …; meshes on the same arrays share them
  std::vector<int> _firstEdgeVertex;
  Arrangement::RawVector<ZEOMathPoint> _position;
  std::unique_ptr<Arrangement::UnionFind> _joined;
  std::vector<Line> _edgeLine;    // by edge cell: the first one
  std::vector<int> _vertexPlace;  // by vertex cell: one of its vertices, -1 before it has any
};

struct BodyElements : Elements {
  std::vector<ZEOPolyCell*> cell;
};
BodyElements GetElements(const ZEOPolyBody& body);

}  // namespace Checks
