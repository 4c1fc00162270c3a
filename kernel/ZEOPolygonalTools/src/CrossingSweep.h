#pragma once

#include <queue>
#include <vector>

#include "SweepLine.h"

namespace Planar {

// Sweeps over a polygon and looks at bars that become neighbours: those that cross are exchanged where they do. As long
// as the order in the line is exact, nothing is missed: of bars that cross, two would be neighbours before. Where bars
// cross, rounding may exchange them a little too soon or too late. When the line comes to a vertex just then, that may
// hide something.
class CrossingSweep {
 public:
  virtual ~CrossingSweep() = default;
  void Run();
  // Nothing can have been hidden.
  bool IsComplete() const { return _isComplete; }

  static ZEOMathPoint2D GetCrossing(const ZEOPolyBar2D& a, const ZEOPolyBar2D& b);
  // Nearer than the tolerance, and than the ends of the bar are to that place. Bars with the same ends answer alike,
  // whichever way they run, when all go along the sweep.
  static bool IsNear(const ZEOPolyHalfBar2D& bar, const ZEOPolyVertex2D& vertex, double tolerance);

 protected:
  CrossingSweep(ZEOPolyPolygon2D& polygon, SweepWay way);

  // Bars that end at the vertex have made room for those that start there. Neighbours are looked at next.
  virtual void Pass(ZEOPolyVertex2D& vertex, const SweepLine::Gap& gap) = 0;
  // What neighbours have in common: all, or a place between their ends. Pairs may come twice.
  virtual void FindEqual(ZEOPolyHalfBar2D& /*lower*/, ZEOPolyHalfBar2D& /*upper*/) {}
  virtual void FindCrossing(ZEOPolyHalfBar2D& /*lower*/, ZEOPolyHalfBar2D& /*upper*/) {}
  // The bars in these slots were exchanged.
  virtual void Exchange(int /*lower*/, int /*upper*/, const ZEOMathPoint2D& /*place*/) {}

  const SweepWay _way;
  SweepLine _line;

 private:
  // Two neighbours are to be exchanged, the lower one first.
  struct Turn {
    ZEOMathPoint2D place;
    ZEOPolyBar2D *lower, *upper;
  };
  struct IsLater {
    SweepWay way;
    bool operator()(const Turn& a, const Turn& b) const { return way.IsBefore(b.place, a.place); }
  };

  void LookAtNeighbours(int slot);
  void TakeTurn();

  bool _isComplete = true;
  double _rounding = 0;   // of the places of crossings
  ZEOMathPoint2D _place;  // of the last vertex
  std::priority_queue<Turn, std::vector<Turn>, IsLater> _turns{IsLater{_way}};
};

}  // namespace Planar
