#pragma once

#include <set>
#include <utility>
#include <vector>

#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"
#include "ZEOQDPolyRoofOutline.h"

// The planes over the bars of an outline. Each one covers the area that its bar sweeps when it is moved to its left.
// The height is the distance by which the bar has been moved. The roof is the lowest plane everywhere.
class ZEOQDPolyRoofSlopes {
 public:
  using Polygon = std::vector<ZEOMathPoint2D>;  // convex, counter-clockwise
  using Outline = ZEOQDPolyRoofOutline;

  struct Slope {
    Polygon area;
    ZEOMathPoint2D foot;
    ZEOMathVector2D rise;
    // The number of the point where the bar begins, counted through all wires. Slopes of round corners follow with
    // higher numbers, in the order of the corners' points.
    int number;
    int curve;      // common to the slopes of an edge between its corners
    int stretch;    // common to the slopes of a curve as long as it turns little
    bool isCurved;  // the curve has several slopes, or the slope belongs to an arc

    double GetHeight(const ZEOMathPoint2D& place) const { return (place - foot) * rise; }
  };

  explicit ZEOQDPolyRoofSlopes(const Outline& outline);

  // Returns null if no slope covers the point.
  const Slope* FindLowest(const ZEOMathPoint2D& place) const;

  // Lines that include all ridges. They end a little behind the parallel.
  struct Line {
    ZEOMathPoint2D from, to;
  };
  std::vector<Line> FindLines() const;

  // Returns whether there is no ridge between two slopes: they belong to one stretch of a curve, or lie in one plane.
  // But bars that follow each other in a line have separate slopes if the parallel has two bars there, too.
  bool AreOne(const Slope& first, const Slope& second) const;

 private:
  struct Bend;
  class Remainder;
  std::vector<Bend> FindBends(const Outline& outline, const Outline::Line& line) const;
  void AddLine(const Outline& outline, const Outline::Line& line, int firstNumber);
  void AddEnds(const Outline& outline, const Outline::Line& line);
  void AddCorner(const ZEOMathPoint2D& place, const ZEOMathVector2D& normal, double turn, int number, int curve);
  int GetNewStretch() const { return static_cast<int>(_Slopes.size()); }
  void FindNeighboursInLine(const Outline& outline);
  const Slope* FindLowest(const ZEOMathPoint2D& place, double margin) const;
  double GetDepth(const Slope& slope, const Slope& other, const ZEOMathPoint2D& place) const;
  void FindLowerPart(const Slope& slope, const Slope& other, Polygon& part, Polygon& clipped) const;
  void RemoveShortSides(Polygon& polygon) const;
  void AddSides(const Slope& slope, const std::vector<Polygon>& pieces, std::vector<Line>& lines) const;

  const double _Width, _Margin, _Resolution;
  const double _Reach;  // more than the width, so that the slopes don't end at the parallel
  std::vector<Slope> _Slopes;
  std::set<std::pair<int, int>> _NeighboursInLine;
  ZEOBoxTree _Boxes;
  std::vector<int> _Order;  // by position in the tree: the slope
};
