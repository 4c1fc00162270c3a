/*
 * Builds the vertices and edges that arise when a wire is moved step by step along two paths, one
 * for each of its ends. The constructor compares the bars of the wire with those of the paths,
 * divides both into legs and steps, and gives every point a share that says how far it follows
 * either end. Edges are then made on demand by GetLine and stored, so that neighbouring faces
 * receive the same chain. Where a leg runs along a step, the lines around it coincide and are put
 * together from shared straight edges. Vertices to be reused must be registered with Use before
 * the first line is requested.
 */
#include "ZEOQDPolyMovedWire.h"

#include <algorithm>
#include <cmath>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

using Moved = ZEOQDPolyMovedWire;
using Chain = ZEOQDPolyEdgeChain;

namespace {

// Returns the points at which a new part begins: the given ones, and those where other bars become parallel.
std::vector<int> FindParts(const std::vector<std::vector<int>>& along, const std::vector<int>& vertices) {
  std::vector<int> parts;
  for (int bar = 0; bar < std::ssize(along); ++bar) {
    // The ranks must be sorted and contain 0, since that keeps the first bar from being compared
    // with one before it. Bars along {}, {}, {3}, {3} with vertices 0 and 4 give the parts 0, 2
    // and 4.
    if (std::ranges::binary_search(vertices, bar) || along[bar] != along[bar - 1]) parts.push_back(bar);
  }
  parts.push_back(static_cast<int>(along.size()));
  return parts;
}

// The bars of a line, sorted by a measure of their directions that is almost the same for parallel bars.
class BarFinder {
 public:
  BarFinder(std::span<const ZEOMathPoint> line, double tolerance) : _Tolerance(tolerance) {
    for (std::size_t k = 0; k + 1 < line.size(); ++k) _Bars.push_back(GetBar(line, k));
    // The order lets FindParallel look at a narrow range of bars instead of comparing each with
    // each.
    std::ranges::sort(_Bars, {}, &Bar::slant);
  }

  // Calls `visit` with the ranks of bars that are parallel to a bar of another line, until a call returns true. Returns
  // whether one did.
  bool FindParallel(std::span<const ZEOMathPoint> other, std::size_t rank, const auto& visit) const {
    const Bar bar = GetBar(other, rank);
    // A bar this short has no usable direction, so every bar of the sorted line is offered to the
    // visitor.
    if (bar.vector.Norm() < _Tolerance) {
      return std::ranges::any_of(_Bars, [&](const Bar& each) { return visit(each.rank); });
    }
    constexpr double reach = 1e-4;
    for (auto found = std::ranges::lower_bound(_Bars, bar.slant - reach, {}, &Bar::slant);
         found != _Bars.end() && found->slant < bar.slant + reach; ++found) {
      const double length = std::max(bar.vector.Norm(), found->vector.Norm());
      // The cross product divided by the longer length is the distance by which the shorter bar
      // drifts sideways. It must stay below both the tolerance and 1e-4 of the longer length. This
      // test is needed because bars with equal slants may still point in different directions.
      const bool isParallel = (bar.vector ^ found->vector).Norm() < std::min(_Tolerance, reach * length) * length;
      if (isParallel && visit(found->rank)) return true;
    }
    return false;
  }

 private:
  struct Bar {
    double slant;
    ZEOMathVector vector;
    int rank;
  };

  Bar GetBar(std::span<const ZEOMathPoint> points, std::size_t rank) const {
    const ZEOMathVector vector = points[rank + 1] - points[rank];
    const double length = std::max(vector.Norm(), _Tolerance);  // there may be double points
    // The fixed vector has length 1, so for bars above the tolerance this is the cosine of an
    // angle without its sign. Bars (1, 0, 0) and (-2, 0, 0) both get 0.36, so opposite directions
    // are found, too.
    return {std::fabs(ZEOMathVector(0.36, 0.48, 0.8) * vector) / length, vector, static_cast<int>(rank)};
  }

  const double _Tolerance;
  std::vector<Bar> _Bars;
};

// Returns the parallel bars of another line for each bar of a line.
std::vector<std::vector<int>> FindParallelBars(std::span<const ZEOMathPoint> line, std::span<const ZEOMathPoint> other,
                                               double tolerance) {
  const BarFinder finder(other, tolerance);
  // There is one bar less than points, so the line must have at least one point.
  std::vector<std::vector<int>> parallel(line.size() - 1);
  for (std::size_t k = 0; k < parallel.size(); ++k) {
    // Returning false keeps the search going until all parallel bars are collected.
    finder.FindParallel(line, k, [&](int rank) {
      parallel[k].push_back(rank);
      return false;
    });
    // They arrive by slant. Sorting them by rank allows the binary searches in these lists, and
    // makes lists with the same bars equal for FindParts.
    std::ranges::sort(parallel[k]);
  }
  return parallel;
}

}  // namespace

bool ZEOQDPolyHasParallelBars(std::span<const ZEOMathPoint> line, std::span<const ZEOMathPoint> other,
                              double tolerance) {
  const BarFinder finder(other, tolerance);
  for (std::size_t k = 0; k + 1 < line.size(); ++k) {
    if (finder.FindParallel(line, k, [](int) { return true; })) return true;
  }
  return false;
}

bool Moved::Lines::AreWaysAlike(double tolerance) const {
  // Both ends move alike if the second path is the first one shifted by a constant vector. Paths
  // with different numbers of points aren't alike.
  const ZEOMathVector between = ways[1][0] - ways[0][0];
  return std::ranges::equal(ways[0], ways[1], [&](const ZEOMathPoint& start, const ZEOMathPoint& end) {
    return ((end - start) - between).Norm() < tolerance;
  });
}

Moved::ZEOQDPolyMovedWire(Lines lines, const ZEOQDPolyExpertToolKit& kit, ZEOGeoPolyFactory& factory,
                          ZEOQDPolyWorkingObjects& made)
    : _Lines(std::move(lines)),
      _ToolKit(kit),
      _Factory(factory),
      _Made(made),
      _Tolerance(factory.GetTolerance().ResolutionForLengthTest()),
      _Vertices(_Tolerance) {
  // Fills the two tables from which the legs and steps are derived next.
  FindLegsAlongWays();
  _Legs = FindParts(_StepsAlongBar, _Lines.vertices);
  _Steps = FindParts(_BarsAlongStep, {0});
}

// The shares only increase along the other legs.
void Moved::FindLegsAlongWays() {
  const std::vector<ZEOMathPoint>& points = _Lines.points;
  const std::size_t nbBars = points.size() - 1;
  _StepsAlongBar = FindParallelBars(points, _Lines.ways[0], _Tolerance);
  const auto alongOther = FindParallelBars(points, _Lines.ways[1], _Tolerance);
  _BarsAlongStep.resize(_Lines.ways[0].size() - 1);
  _Shares = {0};
  for (std::size_t bar = 0; bar < nbBars; ++bar) {
    std::vector<int>& steps = _StepsAlongBar[bar];
    // A step only counts if the bar is parallel to it on both paths, as otherwise the ends would
    // pull the bar out of that direction.
    std::erase_if(steps, [&](int step) { return !std::ranges::binary_search(alongOther[bar], step); });
    for (const int step : steps) _BarsAlongStep[step].push_back(static_cast<int>(bar));
    // Bars along a step add nothing, so both of their points get the same share and the bar is
    // shifted without being turned or stretched. Lengths of 2, 3 and 2 with the middle bar along a
    // step give 0, 2, 2 and 4, which become 0, 0.5, 0.5 and 1.
    _Shares.push_back(_Shares.back() + (steps.empty() ? points[bar].DistanceTo(points[bar + 1]) : 0));
  }
  const double length = _Shares.back();
  // If all bars run along steps, there is no length to divide by, and the whole wire follows the
  // first path.
  for (double& share : _Shares) share = length > _Tolerance ? share / length : 0;
}

ZEOMathPoint Moved::GetMovedPoint(int point, int step) const {
  const auto& [first, last] = _Lines.ways;
  const double share = _Shares[point];
  // Adds the weighted moves of both ends since their first points. With a share of 0.5 and moves
  // of 2 and 4 in the same direction, the point moves by 3. At step 0, it stays where it is.
  return _Lines.points[point] + (1 - share) * (first[step] - first[0]) + share * (last[step] - last[0]);
}

bool Moved::HasLegsAlongWay() const {
  return std::ranges::any_of(_StepsAlongBar, [](const std::vector<int>& steps) { return !steps.empty(); });
}

int Moved::GetEdge(int leg) const {
  // With vertices 0, 3 and 5, a leg that begins at point 3 belongs to edge 2, and so does one that
  // begins at 4.
  return static_cast<int>(std::ranges::upper_bound(_Lines.vertices, _Legs[leg]) - _Lines.vertices.begin());
}

bool Moved::HasFace(int leg, int step) const {
  // The first bar and the first step can speak for the whole leg and step, because a new part
  // begins wherever these lists change.
  return !std::ranges::binary_search(_StepsAlongBar[_Legs[leg]], _Steps[step]);
}

std::vector<std::vector<ZEOMathPoint>> Moved::GetPathsOfBends(int leg, int step) const {
  std::vector<std::vector<ZEOMathPoint>> paths;
  const bool isStraight = !_StepsAlongBar[_Legs[leg]].empty() || !_BarsAlongStep[_Steps[step]].empty();
  // A step of a single bar has no points between its ends, so there is nothing to return either.
  if (isStraight || _Steps[step] + 1 == _Steps[step + 1]) return paths;
  for (int point = _Legs[leg] + 1; point < _Legs[leg + 1]; ++point) {
    std::vector<ZEOMathPoint>& path = paths.emplace_back();
    for (int k = _Steps[step] + 1; k < _Steps[step + 1]; ++k) path.push_back(GetMovedPoint(point, k));
  }
  return paths;
}

void Moved::Use(ZEOVertex& vertex) {
  ZEOMathPoint point;
  vertex.GetPoint(point);
  // The first vertex at a position wins; later ones within the tolerance are ignored.
  if (!_Vertices.FindNearest(point)) _Vertices.Add(point, &vertex);
}

ZEOVertex* Moved::GetVertex(const ZEOMathPoint& point) {
  if (ZEOVertex* const* vertex = _Vertices.FindNearest(point)) return *vertex;
  ZEOVertex* const vertex = _Made.Add(_ToolKit.BuildPolyVertexInSpace(point));
  // Registering the new vertex makes all lines that meet here end at the same one.
  _Vertices.Add(point, vertex);
  return vertex;
}

// Returns all ends of lines that lie on this one, or nothing if no other line runs along it.
std::vector<ZEOMathPoint> Moved::GetPointsInLine(const Line& line) const {
  const auto isAlong = [this](int leg, int step) {
    return leg >= 0 && leg < GetNbLegs() && step >= 0 && step < GetNbSteps() && !HasFace(leg, step);
  };
  auto [isWay, leg, step] = line;
  // A line has an area on either side. If the one behind it has a face, the one before is tried:
  // the previous leg for a way, the previous step for a copy.
  if (!isAlong(leg, step)) --(isWay ? leg : step);
  if (!isAlong(leg, step)) return {};
  // Neighbouring legs along the same step lie on the same straight line, so their corners can fall
  // on this line, too.
  int first = leg, last = leg;
  while (isAlong(first - 1, step)) --first;
  while (isAlong(last + 1, step)) ++last;
  const ZEOMathPoint start = GetPoint(line.leg, line.step),
                     end = isWay ? GetPoint(line.leg, line.step + 1) : GetPoint(line.leg + 1, line.step);
  const ZEOMathDirection way(end - start);
  const double length = start.DistanceTo(end);
  std::vector<std::pair<double, ZEOMathPoint>> inside = {{0, start}, {length, end}};
  for (int k = first; k <= last + 1; ++k) {
    for (const int copy : {step, step + 1}) {
      const ZEOMathPoint point = GetPoint(k, copy);
      const double place = (point - start) * way;
      // Only points strictly between the ends are added, since the ends are already in the list.
      // On a line of length 5, corners at 0, 2 and 7 add only the one at 2.
      if (place > _Tolerance && place < length - _Tolerance) inside.emplace_back(place, point);
    }
  }
  std::ranges::sort(inside, {}, [](const auto& entry) { return entry.first; });
  std::vector<ZEOMathPoint> points;
  for (const auto& [place, point] : inside) points.push_back(point);
  return points;
}

const Chain& Moved::GetLine(const Line& line) {
  const auto [found, isNew] = _Chains.try_emplace(line);
  Chain& chain = found->second;
  // The chain is built once. Later calls get the same edges, and references to it stay valid while
  // other lines are added to the map.
  if (!isNew) return chain;
  const std::vector<ZEOMathPoint> inLine = GetPointsInLine(line);
  for (std::size_t k = 1; k < inLine.size(); ++k) {
    ZEOVertex *start = GetVertex(inLine[k - 1]), *end = GetVertex(inLine[k]);
    // Points within the tolerance of each other share a vertex, and no edge is made between them.
    if (start == end) continue;
    ZEOEdge* edge = GetStraightEdge(*start, *end);
    // A shared edge may have been made by a line that runs the other way, so its orientation is
    // found from its start vertex.
    chain.Append(*edge, edge->GetStartVertex() == start ? 1 : -1);
  }
  // A line with points from GetPointsInLine is complete here. Others become one edge with a
  // polyline through all points of the leg or step, bends included.
  if (!inLine.empty()) return chain;
  ZEOListValZEOMathPoint points;
  if (line.isWay) {
    for (int k = _Steps[line.step]; k <= _Steps[line.step + 1]; ++k) {
      points.Append(GetMovedPoint(_Legs[line.leg], k));
    }
  } else {
    for (int k = _Legs[line.leg]; k <= _Legs[line.leg + 1]; ++k) {
      points.Append(GetMovedPoint(k, _Steps[line.step]));
    }
  }
  ZEOVertex *start = GetVertex(points[1]), *end = GetVertex(points[points.Size()]);
  const ZEORef polyline(ZEOPolyCreatePolyLine(points));
  chain.Append(*_Made.Add(_ToolKit.CreateEdge(*start, *end, *_Factory.CreateCurve(*polyline), 1)), 1);
  return chain;
}

ZEOEdge* Moved::GetStraightEdge(ZEOVertex& start, ZEOVertex& end) {
  // The pair is ordered by address, so both directions lead to the same entry. The reference lets
  // the new edge be stored there.
  ZEOEdge*& edge = _StraightEdges[std::minmax<const ZEOVertex*>(&start, &end)];
  if (!edge) {
    ZEOVertex* const ends[] = {&start, &end};
    edge = _Made.Add(_ToolKit.BuildLinearEdgeBetweenPolyVertices(ends));
  }
  return edge;
}
