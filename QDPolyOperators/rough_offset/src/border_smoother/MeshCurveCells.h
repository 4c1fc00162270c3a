#pragma once

#include <array>
#include <map>
#include <utility>
#include <vector>

#include "MeshCurves.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshBars.h"

// The cells into which mesh curves cut a piece of the offset mesh, with the winding number of the curves around each.
//
// A triangle that contains bars of curves is cut as a planar arrangement. Connected triangles without such bars form
// one cell. Cells meet in the bars, and along the sides of cut triangles. If the winding number of one cell is known,
// the others follow: it increases by one from the right of a bar to its left.
//
// Bars meet in nodes. The first nodes are the points of the mesh curves, with the same numbers; then follow corners of
// triangles, and crossings. Nodes that are nearer to each other than the resolution are merged.
class MeshCurveCells {
 public:
  MeshCurveCells(const MeshCurves& curves, const OffsetSubMesh& piece);

  // Cuts the triangles along these curves. Returns E_FAIL if a bar lies in no triangle.
  HRESULT Cut(const std::vector<int>& curves);

  // These determine the winding numbers: so that all cells along the free border have 0, or so that most of the places
  // have 1. Return E_FAIL if the numbers contradict each other. Then a curve ends inside the piece, or one is missing.
  HRESULT NumberFromBorder();
  HRESULT NumberFromPlaces(const std::vector<MCPoint>& places);

  // The part of a bar between two nodes.
  struct Section {
    MCBar bar;
    int from, to;
    double along;  // length on the bar up to this part
  };
  // Returns the border of all cells with a winding number above 0, which lie on its left. Ordered along the curves.
  std::vector<Section> GetOutline() const;

  // Returns the node of a point of the curves, or the node into which another one was merged.
  int GetNode(int point) const { return _Joined[point]; }
  const MCPoint& GetPoint(int node) const { return node < _NbPoints ? _Curves.points[node] : _Added[node - _NbPoints]; }

 private:
  class Cutter;

  // A line inside a cut triangle, or along its side. On a side, it has the direction of the triangle, and there is no
  // cell on the right (-1).
  struct Line {
    int triangle;
    int half = -1;  // the half-bar of the side; -1 inside the triangle
    int from, to;
    int left, right;               // cells
    int weight;                    // increase of the winding number from the right to the left
    MCBar bar = {-1, -1, -1, -1};  // unset if no curve runs there
  };
  // The cell along a side of a triangle, between two lengths on the side.
  struct Stretch {
    double from, to;
    int cell;
    int growth;  // change of the winding number from beyond the side to the cell
  };
  // A common border of two cells.
  struct Passage {
    int from, to;
    int growth;
    double width;
  };

  // Returns the index of a triangle in `_Bars`, counted from 0, or -1 if the piece doesn't contain it. All private
  // functions use this index.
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
  std::vector<std::array<int, 3>> _PointsOnBars;  // both ends of a mesh bar, the lower one first, and a point on it
  std::map<int, int> _NodeOfVertex;
  std::vector<std::pair<int, int>> _Joins;  // pairs of nodes that are merged
  std::vector<int> _Joined;                 // by node: the lowest node of those merged with it

  int _NbCells = 0;
  std::vector<int> _CellOfTriangle;  // -1 for a cut triangle
  std::vector<Line> _Lines;
  std::vector<std::pair<int, int>> _Sides;  // half-bars of cut triangles with their lines, sorted
  std::vector<Passage> _Passages;
  std::vector<int> _Number;  // by cell
};
