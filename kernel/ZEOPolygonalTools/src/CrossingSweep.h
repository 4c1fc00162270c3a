#pragma once

#include <queue>
#include <vector>

#include "SweepLine.h"

namespace Planar {

// The sweep of Bentley and Ottmann: compares bars when they become neighbours on the sweep line, and exchanges those
// that cross where they do. As long as the order on the line is exact, nothing is missed, since two bars are neighbours
// before they cross. Rounding errors may exchange them slightly too early or too late. If the line reaches a vertex at
// just that moment, this may hide something.
class CrossingSweep {
 public:
  virtual ~CrossingSweep() = default;
  void Run();
  // Returns whether the sweep can't have missed anything.
  bool IsComplete() const { return _isComplete; }

  static ZEOMathPoint2D GetCrossing(const ZEOPolyBar2D& a, const ZEOPolyBar2D& b);
  // Returns whether the vertex is closer to the bar than the tolerance, and also than its foot point is to the bar's
  // ends. Bars with the same ends give the same result if all half-bars are passed in the direction of the sweep.
  static bool IsNear(const ZEOPolyHalfBar2D& bar, const ZEOPolyVertex2D& vertex, double tolerance);

 protected:
  CrossingSweep(ZEOPolyPolygon2D& polygon, SweepWay way);

  // Called when the bars that end at the vertex have been replaced by those that start there, before neighbours are
  // compared.
  virtual void Pass(ZEOPolyVertex2D& vertex, const SweepLine::Gap& gap) = 0;
  // Called for neighbours with the same ends, or with a crossing between their ends. Pairs may be repeated.
  virtual void FindEqual(ZEOPolyHalfBar2D& /*lower*/, ZEOPolyHalfBar2D& /*upper*/) {}
  virtual void FindCrossing(ZEOPolyHalfBar2D& /*lower*/, ZEOPolyHalfBar2D& /*upper*/) {}
  // Called after the bars in these slots were exchanged.
  virtual void Exchange(int /*lower*/, int /*upper*/, const ZEOMathPoint2D& /*place*/) {}

  const SweepWay _way;
  SweepLine _line;

 private:
  // Two neighbours that will be exchanged, the lower one first.
  struct Turn {
    ZEOMathPoint2D place;
    ZEOPolyBar2D *lower, *upper;
  };
  struct IsLater {
    SweepWay way;
    bool operator()(const Turn& a, const Turn& b) const { return way.IsBefore(b.place, a.place); }
  };

  void CompareWithBarAbove(int slot);
  void TakeTurn();

  bool _isComplete = true;
  double _rounding = 0;   // rounding error of the positions of crossings
  ZEOMathPoint2D _place;  // of the last vertex
  std::priority_queue<Turn, std::vector<Turn>, IsLater> _turns{IsLater{_way}};
};

}  // namespace Planar
