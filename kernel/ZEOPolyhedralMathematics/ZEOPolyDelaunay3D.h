#pragma once

#include <array>
#include <vector>

#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOMathBox;

// Incremental Delaunay triangulation in space (Bowyer-Watson). The same points in the same order give the same cells.
//
// Points are rounded to a grid, and all decisions are exact. If more than four points lie on a sphere, a symbolic
// perturbation decides: the points are lifted by infinitesimal amounts, the latest one the most. So no cell is
// degenerate.
class ZEO_KERNEL_API ZEOPolyDelaunay3D {
 public:
  // All points must lie in `room`. Vertices 1 to 4 lie far outside.
  explicit ZEOPolyDelaunay3D(const ZEOMathBox& room);

  // Returns the vertex of the point, which may exist already. Fast for points near the previous one.
  int AddPoint(const ZEOMathPoint& point);
  // Adds many points in an order that keeps searches short and changes small. Returns the vertex of each.
  std::vector<int> AddPoints(const std::vector<ZEOMathPoint>& points);

  struct Cell {
    std::array<int, 4> vertex{};     // all 0 if this is no longer a cell
    std::array<int, 4> neighbour{};  // neighbour opposite each vertex, or 0
    int birth = 0;                   // the vertex whose insertion created it
  };
  // By number, from 1; numbers are reused.
  const std::vector<Cell>& GetCells() const { return _cells; }
  // Returns the position on the grid.
  ZEOMathPoint GetPosition(int vertex) const;
  // Returns the point as it was added. The first four vertices have none.
  const ZEOMathPoint& GetPoint(int vertex) const { return _points[vertex]; }
  // Returns the cell that contains a point of the room. Fast for points near the previous one.
  int FindCell(const ZEOMathPoint& point) { return _last = Locate(GetPlace(point)); }

 private:
  using Place = std::array<double, 3>;  // whole numbers
  struct Side {
    int cell, vertex;
  };

  Place GetPlace(const ZEOMathPoint& point) const;
  static int Orient(const Place& a, const Place& b, const Place& c, const Place& d);
  bool IsInSphere(const Cell& cell, const Place& place) const;
  int Locate(const Place& place) const;
  void CollectConflicts(int first, const Place& place);
  int MakeCells(int vertex);
  int FindNewCellAround(const Side& side, int across) const;
  int NewCell();

  std::array<double, 3> _centre;
  double _step;
  std::vector<Place> _places;         // by vertex
  std::vector<ZEOMathPoint> _points;  // by vertex
  std::vector<Cell> _cells;
  std::vector<int> _free;
  int _last = 1;  // where the next search begins

  // Data of the present insertion.
  std::vector<int> _conflicts;
  std::vector<Side> _border;  // sides of these cells beyond which a cell stays
  // By cell: the latest vertex tested against it, negative if it isn't in conflict with it.
  std::vector<int> _state;
  // By cell in conflict: the new cell at each of its border sides.
  std::vector<std::array<int, 4>> _behind;
};
