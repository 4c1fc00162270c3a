#pragma once

#include <array>
#include <map>
#include <span>
#include <vector>

#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOPolyhedralMathematics/ZEOPointGrid.h"
#include "ZEOQDPolyAdaptiveExtrusionProfile.h"

// Whether any bars of two lines have the same direction, or opposite ones. A bar without length has every direction.
bool ZEOQDPolyHasParallelBars(std::span<const ZEOMathPoint> line, std::span<const ZEOMathPoint> other,
                              double tolerance);

// The lines of a wire whose ends move along two ways, step by step, and all between as its share of both tells: copies
// of the wire between the steps, and the ways of its vertices. Where a leg of the wire runs along a step, it is moved
// as a whole, and all four lines around it lie on each other. There they share edges, and no face lies between them.
class ZEOQDPolyMovedWire {
 public:
  // The points of the wire, with the ranks of its vertices, the first and the last one too, and those of both ways, of
  // which there are as many.
  struct Lines {
    std::vector<ZEOMathPoint> points;
    std::vector<int> vertices;
    std::array<std::vector<ZEOMathPoint>, 2> ways;

    // Both ends move alike.
    bool AreWaysAlike(double tolerance) const;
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

  // Of each bar of the wire the steps along which it runs, and the other way round, both by ranks of points.
  std::vector<std::vector<int>> _StepsAlongBar, _BarsAlongStep;
  std::vector<double> _Shares;     // Of each point, how much it moves as the end does.
  std::vector<int> _Legs, _Steps;  // The points at which they begin, and the last one.
  ZEOPointGrid<ZEOMathPoint, ZEOVertex*> _Vertices;
  std::map<std::pair<const ZEOVertex*, const ZEOVertex*>, ZEOEdge*> _StraightEdges;
  std::map<Line, ZEOQDPolyEdgeChain> _Chains;
};
