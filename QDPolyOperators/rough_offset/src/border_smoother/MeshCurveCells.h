#pragma once

#include <array>
#include <map>
#include <utility>
#include <vector>

#include "MeshCurves.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshBars.h"

// The cells into which mesh curves cut a piece of the offset mesh, and how often the curves run around each of them.
//
// A triangle that holds bars is cut by itself, as a planar arrangement; all others that hang together are one cell.
// Cells meet in the bars and along the sides of cut triangles. Their winding numbers follow from any one of them: from
// the right of a bar to its left they grow by one.
//
// Bars meet in nodes. These are the points of the mesh curves by their numbers, then corners of triangles and
// crossings. What lies nearer than the resolution is common.
class MeshCurveCells {
 public:
  MeshCurveCells(const MeshCurves& curves, const OffsetSubMesh& piece);

  // Cuts the triangles along these curves. E_FAIL when a bar lies in no triangle.
  HRESULT Cut(const std::vector<int>& curves);

  // Gives all cells along the free border the number 0, and the others what follows from that. Or gives most of the
  // places the number 1. E_FAIL when this leads to a contradiction: a curve ends inside, or one is missing.
  HRESULT NumberFromBorder();
  HRESULT NumberFromPlaces(const std::vector<MCPoint>& places);

  // A part of a bar between two nodes.
  struct Section {
    MCBar bar;
    int from, to;
    double along;  // Length on the bar up to this part.
  };
  // The border of all cells with a number above 0, which lie on its left. In the order of the curves.
  std::vector<Section> GetOutline() const;

  // Of a point of the curves, or of any node.
  int GetNode(int point) const { return _Joined[point]; }
  const MCPoint& GetPoint(int node) const { return node < _NbPoints ? _Curves.points[node] : _Added[node - _NbPoints]; }

 private:
  class Cutter;

  // Inside a cut triangle or along its side, which it follows in the sense of the triangle. Beyond a side there is no
  // cell: -1.
  struct Line {
    int triangle;
    int half = -1;  // The side; -1 inside.
    int from, to;
    int left, right;               // Cells.
    int weight;                    // The number grows by this from the right to the left.
    MCBar bar = {-1, -1, -1, -1};  // No curve runs there.
  };
  // What lies along a side, between two lengths on it.
  struct Stretch {
    double from, to;
    int cell;
    int growth;  // From beyond the side to the cell.
  };
  // Where two cells meet.
  struct Passage {
    int from, to;
    int growth;
    double width;
  };

  // Triangles count from 0 in here, as in _Bars. -1 when the piece doesn't have it.
  int FindTriangle(int triangleId) const;
  HRESULT CollectBars(const std::vector<int>& curves, std::vector<std::pair<int, MCBar>>& bars);
  int AddCrossing(int triangle, const ZEOMathPoint& position);
  int GetNodeOfVertex(int vertex);
  const ZEOMathPoint& GetPosition(int node) const { return GetPoint(node).position; }
  bool IsCut(int half) const { return _CellOfTriangle[ZEOPolyMeshBars::TriangleOf(half)] < 0; }
  void JoinWholeTriangles();
  void JoinNodes();
  void FindPassages();
  std::vector<Stretch> GetStretches(int half, int axis) const;
  int FindCell(int triangle, const ZEOMathPoint& position) const;
  HRESULT Number(const std::vector<int>& cells);

  const MeshCurves& _Curves;
  const double _Resolution;
  const int _NbPoints;
  const ZEOPolyMeshBars _Bars;

  std::vector<MCPoint> _Added;
  std::vector<std::array<int, 3>> _PointsOnBars;  // The ends of a mesh bar, the lower one first, and a point on it.
  std::map<int, int> _NodeOfVertex;
  std::vector<std::pair<int, int>> _Joins;  // Nodes that are one,
  std::vector<int> _Joined;                 // and, by node, the lowest of them.

  int _NbCells = 0;
  std::vector<int> _CellOfTriangle;  // -1 for one that is cut.
  std::vector<Line> _Lines;
  std::vector<std::pair<int, int>> _Sides;  // Half-bars of cut triangles and their lines, in order.
  std::vector<Passage> _Passages;
  std::vector<int> _Number;  // By cell.
};
