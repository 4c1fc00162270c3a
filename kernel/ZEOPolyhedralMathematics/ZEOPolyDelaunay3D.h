#pragma once

#include <array>
#include <vector>

#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOMathBox;

// Delaunay triangulation of points that are added one by one, by walks and cavities. The same points in the same order
// give the same cells.
//
// Points are rounded to a grid, and all decisions are exact. Where more than four points lie on a sphere, the cells are
// those of points that are lifted by tiny amounts, the latest the most; so there is no flat cell.
class ZEO_KERNEL_API ZEOPolyDelaunay3D {
 public:
  // All points lie in the room; the vertices 1 to 4 lie far outside.
  explicit ZEOPolyDelaunay3D(const ZEOMathBox& room);

  // Answers its vertex, or the one that is there already. Points near the one before are found fast.
  int AddPoint(const ZEOMathPoint& point);
  // Many points at once, in an order that makes short walks and small changes. Answers the vertex of each.
  std::vector<int> AddPoints(const std::vector<ZEOMathPoint>& points);

  struct Cell {
    std::array<int, 4> vertex{};     // 0: no longer a cell
    std::array<int, 4> neighbour{};  // across that vertex; 0 none
    int birth = 0;                   // the vertex that made it
  };
  // By number, from 1; numbers are used again.
  const std::vector<Cell>& GetCells() const { return _cells; }
  // The place on the grid.
  ZEOMathPoint GetPosition(int vertex) const;
  // The cell in which a point of the room lies. Points near the one before are found fast.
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
  std::vector<Place> _places;  // by vertex
  std::vector<Cell> _cells;
  std::vector<int> _free;
  int _last = 1;  // where the next walk begins

  // Of the present insertion
  std::vector<int> _conflicts;
  std::vector<Side> _border;  // sides of them with a cell behind that stays
  std::vector<int> _state;    // by cell: the latest vertex that conflicts with it, or minus one that doesn't
  std::vector<std::array<int, 4>> _behind;  // by cell in conflict: the new cell at each border side
};
