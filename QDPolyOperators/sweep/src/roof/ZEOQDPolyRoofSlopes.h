#pragma once

#include <set>
#include <utility>
#include <vector>

#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"
#include "ZEOQDPolyRoofOutline.h"

// The planes over the bars of an outline. Each one covers what its bar passes over while it moves to its left, and its
// height is the way of the bar until then. The roof is the lowest one everywhere.
class ZEOQDPolyRoofSlopes {
 public:
  using Polygon = std::vector<ZEOMathPoint2D>;  // convex, counter-clockwise
  using Outline = ZEOQDPolyRoofOutline;

  struct Slope {
    Polygon area;
    ZEOMathPoint2D foot;
    ZEOMathVector2D rise;
    // Of the place where the bar begins, counted through all wires. What rises from a round corner is counted on behind
    // these, by the number of its place.
    int number;
    int curve;      // common to the slopes of an edge as far as it has no corners
    int stretch;    // common to those of a curve as far as it turns little
    bool isCurved;  // Others belong to this curve, or the slope to an arc.

    double GetHeight(const ZEOMathPoint2D& place) const { return (place - foot) * rise; }
  };

  explicit ZEOQDPolyRoofSlopes(const Outline& outline);

  // Null where there is none.
  const Slope* FindLowest(const ZEOMathPoint2D& place) const;

  // Lines that hold all ridges, and others. They end a little behind the parallel.
  struct Line {
    ZEOMathPoint2D from, to;
  };
  std::vector<Line> FindLines() const;

  // No ridge is between them: they belong to one stretch of a curve, or lie in one plane. But of bars that follow
  // each other in a line each has its own one, when the parallel has two bars there, too.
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
  const double _Reach;  // More than the width: so the parallel ends no slope.
  std::vector<Slope> _Slopes;
  std::set<std::pair<int, int>> _NeighboursInLine;
  ZEOBoxTree _Boxes;
  std::vector<int> _Order;  // the slopes at the places of the tree
};
