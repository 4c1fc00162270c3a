#pragma once

#include <array>
#include <map>
#include <span>
#include <vector>

#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOPolyhedralMathematics/ZEOPointGrid.h"
#include "ZEOQDPolyAdaptiveExtrusionProfile.h"

// Returns whether two bars of these lines are parallel. A bar without length is parallel to all others.
bool ZEOQDPolyHasParallelBars(std::span<const ZEOMathPoint> line, std::span<const ZEOMathPoint> other,
                              double tolerance);

// A wire whose ends are moved along two paths, step by step. The points between them follow both ends in proportion.
// This results in copies of the wire between the steps, and in the paths of its vertices (ways). If a leg of the wire
// runs along a step, it is moved as a whole, and all four lines around it lie on each other. They share edges there,
// and no face lies between them.
class ZEOQDPolyMovedWire {
 public:
  // The points of the wire, the ranks of its vertices, including the first and the last one, and the points of both
  // paths, which have the same number of them.
  struct Lines {
    std::vector<ZEOMathPoint> points;
    std::vector<int> vertices;
    std::array<std::vector<ZEOMathPoint>, 2> ways;

    // Returns whether both ends make the same moves.
    bool AreWaysAlike(double tolerance) const;
  };

  ZEOQDPolyMovedWire(Lines lines, const ZEOQDPolyExpertToolKit& kit, ZEOGeoPolyFactory& factory,
                     ZEOQDPolyWorkingObjects& made);

  // Returns whether a leg runs along the path. Otherwise, there is a face for each edge of the wire.
  bool HasLegsAlongWay() const;

  // Legs are the parts of the wire between two neighbouring paths of points. Steps are the parts of a path between
  // copies.
  int GetNbLegs() const { return static_cast<int>(_Legs.size()) - 1; }
  int GetNbSteps() const { return static_cast<int>(_Steps.size()) - 1; }
  // Returns the edge of the wire, from 1, to which a leg belongs.
  int GetEdge(int leg) const;
  bool HasFace(int leg, int step) const;
  // Returns, for each bend within a leg, the points that it passes within a step, without both ends. Returns nothing if
  // the leg or the step is straight.
  std::vector<std::vector<ZEOMathPoint>> GetPathsOfBends(int leg, int step) const;

  // Uses this vertex instead of a new one at the same position.
  void Use(ZEOVertex& vertex);
  // Returns a leg of the copy before a step, or after the last one.
  const ZEOQDPolyEdgeChain& GetCopy(int leg, int step) { return GetLine({false, leg, step}); }
  // Returns a step of the path of the point before a leg, or after the last one.
  const ZEOQDPolyEdgeChain& GetWay(int leg, int step) { return GetLine({true, leg, step}); }

 private:
  struct Line {
    bool isWay;
    int leg, step;
    auto operator<=>(const Line&) const = default;
  };

  void FindLegsAlongWays();
  ZEOMathPoint GetMovedPoint(int point, int step) const;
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

  // For each bar of the wire, the steps along which it runs, and vice versa. Both are ranks of points.
  std::vector<std::vector<int>> _StepsAlongBar, _BarsAlongStep;
  std::vector<double> _Shares;     // by point: 0 if it moves like the start, 1 if it moves like the end
  std::vector<int> _Legs, _Steps;  // the points at which they begin, and the last one
  ZEOPointGrid<ZEOMathPoint, ZEOVertex*> _Vertices;
  std::map<std::pair<const ZEOVertex*, const ZEOVertex*>, ZEOEdge*> _StraightEdges;
  std::map<Line, ZEOQDPolyEdgeChain> _Chains;
};
