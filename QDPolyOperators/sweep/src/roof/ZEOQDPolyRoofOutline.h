#pragma once

#include <set>
#include <vector>

#include "ZEOMathematics/ZEOMathPoint2D.h"

// Wires and their parallel, seen along the normal of their planes. What rises from the bars of the wires to the
// parallel meets like the sides of a roof.
struct ZEOQDPolyRoofOutline {
  // The numbers of consecutive points.
  struct Line : std::vector<int> {
    bool isClosed = true;
  };
  static int CountBars(const Line& line) { return static_cast<int>(line.size()) - (line.isClosed ? 0 : 1); }
  static int GetNext(const Line& line, int k) { return line[(k + 1) % line.size()]; }

  // Returns whether bars of the wires and of the parallel run side by side, all in the same order, with at most arcs
  // between them on one of the two. Such a strip is no roof. Most strips are like that, and this test needs no search.
  bool IsBarBesideBar() const;
  // Sets the width: the distance between the wires and the parallel, for open ones at their ends. Returns false if they
  // touch.
  bool FindWidth();
  // Returns false if an open parallel doesn't end beside the first and the last bar of the wire.
  bool EndsBesideWire() const;
  // Returns false if each bar leads to its own parallel, or to a point of it, so that no slopes meet before.
  bool IsRoof() const;

  // Moves points apart that are so near that they would be merged, but by so little that the roof stays the same: the
  // ends of short bars, and points in which the wires or the parallel touch themselves. There the roof ends from two
  // sides, and both are moved back.
  void PartNearPlaces();

  // The bars around the roof, which lies to their left: those of the wires and of the parallel, and those between the
  // ends of open ones.
  struct Bar {
    int from, to;
  };
  std::vector<Bar> GetBorder() const;
  // Returns whether the roof lies to the left of its border, and only the first lines are open.
  bool IsSound() const;

  std::vector<ZEOMathPoint2D> places;
  std::vector<char> isVertex;  // by point: whether edges end there
  // The roof lies to the left of the wires. All lines are closed, except the first one of each list, which may be open.
  std::vector<Line> wires, parallel;
  double width = 0;
  bool isRounded = false;  // around corners
  double resolution = 0;

  // Returns by how much a parallel may differ from the exact one: arcs run inside the true ones, and curves may have
  // lost points.
  double GetMargin() const { return 20 * resolution; }

 private:
  // Points at this distance aren't merged, even if only one of them was moved.
  double GetLeastGap() const { return 2.5 * resolution; }
  double GetDistanceAtEnd(bool isLast) const;
  bool HasShortArcs() const { return width < 10 * GetMargin(); }  // their bars are short, too
  void PartTouchingPlaces(const std::vector<Line>& lines, int side);
  std::set<int> FindPlacesBesideBars(const std::vector<Line>& lines) const;
  bool IsBarBesideBar(const Line& line, const Line& other, int side) const;
  bool HaveAllBarsCounterparts(const std::vector<Line>& from, const std::vector<Line>& to, int side) const;
};
