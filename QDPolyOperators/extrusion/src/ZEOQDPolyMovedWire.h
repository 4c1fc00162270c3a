#pragma once

#include <map>
#include <span>
#include <vector>

#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOPolyhedralMathematics/ZEOPointGrid.h"
#include "ZEOQDPolyAdaptiveExtrusionProfile.h"

// Of each bar of a line, the bars of another one with the same direction, or the opposite one. Both count from 0.
std::vector<std::vector<int>> ZEOQDPolyFindParallelBars(std::span<const ZEOMathPoint> line,
                                                        std::span<const ZEOMathPoint> other, double tolerance);

// The lines of a wire that moves along a way without turning: its copies between the steps of the way, and the ways of
// its vertices. Where a leg of the wire runs along a step, all four lines around it lie on each other. There they share
// edges, and no face lies between them.
class ZEOQDPolyMovedWire {
 public:
  // The points of the wire, with the ranks of its vertices, the first and the last one too, and those of the way, on
  // which the wire's first point moves.
  struct Lines {
    std::vector<ZEOMathPoint> points;
    std::vector<int> vertices;
    std::vector<ZEOMathPoint> way;
  };

  ZEOQDPolyMovedWire(Lines lines, const ZEOQDPolyExpertToolKit& kit, ZEOGeoPolyFactory& factory,
                     ZEOQDPolyWorkingObjects& made);

  // Whether any leg runs along the way. If none does, there is a face for each edge of the wire.
  bool HasLegsAlongWay() const;

  // Legs are the parts of the wire between two neighbouring ways of points, steps those of the way between copies.
  int GetNbLegs() const { return static_cast<int>(_Legs.size()) - 1; }
  int GetNbSteps() const { return static_cast<int>(_Steps.size()) - 1; }
  // The edge of the wire, from 1, to which a leg belongs.
  int GetEdge(int leg) const;
  bool HasFace(int leg, int step) const;

  // These take the place of new vertices where they are.
  void Use(ZEOVertex& vertex);
  // A leg of the copy before a step, or behind the last one.
  const ZEOQDPolyEdgeChain& GetCopy(int leg, int step) { return GetLine({false, leg, step}); }
  // A step of the point before a leg, or behind the last one.
  const ZEOQDPolyEdgeChain& GetWay(int leg, int step) { return GetLine({true, leg, step}); }

 private:
  struct Line {
    bool isWay;
    int leg, step;
    auto operator<=>(const Line&) const = default;
  };

  ZEOMathPoint GetMovedPoint(int point, int step) const {
    return _Lines.points[point] + (_Lines.way[step] - _Lines.way[0]);
  }
  ZEOMathPoint GetPoint(int leg, int step) const { return GetMovedPoint(_Legs[leg], _Steps[step]); }
  ZEOVertex* GetVertex(const ZEOMathPoint& point);
  std::vector<ZEOMathPoint> GetPointsInLine(const Line& line) const;
  const ZEOQDPolyEdgeChain& GetLine(const Line& line);
  ZEOEdge* GetStraightEdge(ZEOVertex& start, ZEOVertex& end);

  const Lines _Lines;
  const ZEOQDPolyExpertToolKit& _ToolKit;
  ZEOGeoPolyFactory& _Factory;
  ZEOQDPolyWorkingObjects& _Made;
  const double _Tolerance;

  // Of each bar of the wire the steps along which it runs, and the other way round, both by ranks of points.
  const std::vector<std::vector<int>> _StepsAlongBar, _BarsAlongStep;
  const std::vector<int> _Legs, _Steps;  // The points at which they begin, and the last one.
  ZEOPointGrid<ZEOMathPoint, ZEOVertex*> _Vertices;
  std::map<std::pair<const ZEOVertex*, const ZEOVertex*>, ZEOEdge*> _StraightEdges;
  std::map<Line, ZEOQDPolyEdgeChain> _Chains;
};
