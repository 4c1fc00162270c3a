#pragma once

#include <set>
#include <vector>

#include "ZEOMathematics/ZEOMathPoint2D.h"

// Wires and their parallel, seen along the normal of their planes. What rises from each bar of the wires to its
// parallel meets what rises from others, as the sides of a roof do.
struct ZEOQDPolyRoofOutline {
  // Places one after the other.
  struct Line : std::vector<int> {
    bool isClosed = true;
  };
  static int CountBars(const Line& line) { return static_cast<int>(line.size()) - (line.isClosed ? 0 : 1); }
  static int GetNext(const Line& line, int k) { return line[(k + 1) % line.size()]; }

  // Bars of the wires and of the parallel run side by side, all in the same order, and on one of both there are arcs at
  // most between them. Such a strip is no roof, and most are like that: it is seen without a search.
  bool IsBarBesideBar() const;
  // Sets the width: how near the parallel comes to the wires, of open ones at their ends. No when they touch.
  bool FindWidth();
  // No where an open parallel ends elsewhere than beside the first and the last bar of the wire.
  bool EndsBesideWire() const;
  // No where each bar leads to its own parallel, or to a point of it, so that nothing meets before.
  bool IsRoof() const;

  // Moves places that are so near that they would become one, but by so little that the roof stays the same: the ends
  // of short bars, and where the wires or the parallel touch themselves in a point. There the roof ends from two sides,
  // and both draw back.
  void PartNearPlaces();

  // All bars around the roof, which lies to their left: those of an open wire and its parallel, and between their ends.
  struct Bar {
    int from, to;
  };
  std::vector<Bar> GetBorder() const;
  // Whether the roof lies there, and only the first ones are open.
  bool IsSound() const;

  std::vector<ZEOMathPoint2D> places;
  std::vector<char> isVertex;  // for each place: edges end there
  // The roof lies to the left of the wires. All are closed, but for the first ones of both: these may be open.
  std::vector<Line> wires, parallel;
  double width = 0;
  bool isRounded = false;  // around corners
  double resolution = 0;

  // Arcs run inside the true ones, and curves may have lost points.
  double GetMargin() const { return 20 * resolution; }

 private:
  // Places that are this far from others don't become one with them, also when only one side draws back.
  double GetLeastGap() const { return 2.5 * resolution; }
  double GetDistanceAtEnd(bool isLast) const;
  bool HasShortArcs() const { return width < 10 * GetMargin(); }  // Their bars are short, too.
  void PartTouchingPlaces(const std::vector<Line>& lines, int side);
  std::set<int> FindPlacesBesideBars(const std::vector<Line>& lines) const;
  bool IsBarBesideBar(const Line& line, const Line& other, int side) const;
  bool DoAllBarsArrive(const std::vector<Line>& from, const std::vector<Line>& to, int side) const;
};
