/*
 * Groups the edges of a closed wire into runs, walks along them in either sense, and measures
 * positions along the edges that border faces to keep. All searches for runs end in the one that
 * takes a list of marks. The reference wire turns the `Keep` runs into straight legs with running
 * lengths and puts their boxes into a tree, which then serves the projections. Lengths from two
 * projections are what its measure of distance compares.
 */
#include "WireDatasForStopMinim.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOMathematics/ZEOMathPlane.h"

using Wire = WireDatasForStopMinim;

std::vector<Wire::Run> Wire::FindRuns(Kind kind) const {
  std::vector<bool> isMarked;
  for (const Edge& edge : edges) isMarked.push_back(edge.kind == kind);
  return FindRuns(isMarked);
}

// Steps back from edge 0 over marked edges first, so that a run across the start isn't split. With
// 5 edges and 0, 1 and 4 marked, the start becomes -1 and the result is the single run {4, 3}.
std::vector<Wire::Run> Wire::FindRuns(const std::vector<bool>& isMarked) const {
  const int size = GetSize();
  int start = 0;
  while (start > -size && isMarked[start + size - 1]) --start;
  if (start == -size) return {{0, size}};

  std::vector<Run> runs;
  for (int k = start; k < start + size; ++k) {
    const int edge = (k + size) % size;
    if (!isMarked[edge]) continue;
    if (runs.empty() || runs.back().GetEnd() % size != edge) runs.push_back({edge, 0});
    ++runs.back().count;
  }
  return runs;
}

// Marks the edges of short gaps too and searches again, which joins the runs around them. Gaps are
// measured along the wire, not straight across. If the only run has a short gap, the whole ring
// becomes one run.
std::vector<Wire::Run> Wire::MergeNearbyPartsOfBoundaryFromRef(double length) const {
  const std::vector<Run> runs = FindRuns(Kind::Keep);
  std::vector<bool> isMarked;
  for (const Edge& edge : edges) isMarked.push_back(edge.kind == Kind::Keep);
  for (int run = 0; run < std::ssize(runs); ++run) {
    const Run gap = GetGapBehind(runs, run);
    const std::vector<ZEOMathPoint> points = GetPolyline(gap.first, gap.count, 1);
    double lengthOfGap = 0;
    for (std::size_t k = 1; k < points.size(); ++k) lengthOfGap += points[k - 1].DistanceTo(points[k]);
    if (lengthOfGap > length) continue;
    for (int k = gap.first; k < gap.GetEnd(); ++k) isMarked[k % GetSize()] = true;
  }
  return FindRuns(isMarked);
}

// A single run is its own successor: with 6 edges, {4, 3} ends at vertex 1 and the gap is {1, 3}.
// For a run around the whole wire the gap has no edges.
Wire::Run Wire::GetGapBehind(const std::vector<Run>& runs, int run) const {
  const int size = GetSize(), from = runs[run].GetEnd() % size;
  const int to = runs[(run + 1) % runs.size()].first;
  return {from, (to - from + size) % size};
}

std::vector<Wire::Station> Wire::GetPath(int vertex, int nbEdges, int sense) const {
  std::vector<Station> path;
  for (int k = 0; k < nbEdges; ++k) {
    // Backwards from vertex 2, the path takes edge 1 and then edge 0, each with its points in
    // reverse.
    const Edge& edge = GetEdge(sense > 0 ? vertex + k : vertex - 1 - k);
    const int last = static_cast<int>(edge.points.size()) - 1;
    for (int rank = 0; rank <= last; ++rank) {
      path.push_back({&edge, sense > 0 ? rank : last - rank, rank == 0, rank == last});
    }
  }
  return path;
}

std::vector<ZEOMathPoint> Wire::GetPolyline(int vertex, int nbEdges, int sense) const {
  std::vector<ZEOMathPoint> points;
  for (const Station& station : GetPath(vertex, nbEdges, sense)) {
    // Later edges start at the vertex where the one before ended, so edges of 3 and 2 points give
    // 4 points.
    if (points.empty() || !station.isFirst) points.push_back(station.GetPoint());
  }
  return points;
}

ReferenceWire::ReferenceWire(const Wire& wire, double bridgedLength) {
  const std::vector<Wire::Run> runs = wire.FindRuns(Wire::Kind::Keep);
  _IsClosed = wire.IsWhole(runs);
  for (const Wire::Run& run : runs) {
    const std::vector<ZEOMathPoint> points = wire.GetPolyline(run.first, run.count, 1);
    // A wider gap gets no leg and adds nothing to the length, so the next run continues at the
    // length where this one ended.
    if (!_Legs.empty() && _Legs.back().to.DistanceTo(points[0]) < bridgedLength) AddLeg(_Legs.back().to, points[0]);
    for (std::size_t k = 1; k < points.size(); ++k) AddLeg(points[k - 1], points[k]);
  }
  std::vector<ZEOMathBox> boxes;
  for (const Leg& leg : _Legs) boxes.emplace_back(leg.from, leg.to);
  _LegAt = _Tree.Build(boxes);
}

void ReferenceWire::AddLeg(const ZEOMathPoint& from, const ZEOMathPoint& to) {
  _Legs.push_back({from, to, _Length});
  _Length += from.DistanceTo(to);
}

// Without any leg, the result keeps its defaults, including a distance of 0.
ReferenceWire::Projection ReferenceWire::ProjectPointOnRefWire(const ZEOMathPoint& point) const {
  Projection nearest;
  double best = std::numeric_limits<double>::max();
  _Tree.FindSmallest(
      best, [&](const ZEOMathBox& box) { return box.SquareDistanceTo(point); },
      [&](int place) {
        const Leg& leg = _Legs[_LegAt[place]];
        const ZEOMathVector way = leg.to - leg.from;
        // Keeps the foot between the ends of the leg rather than on its extension.
        const double t = std::clamp(ZEOMathLine(leg.from, way).Project(point), 0.0, 1.0);
        const ZEOMathPoint foot = leg.from + t * way;
        const double square = foot.SquareDistanceTo(point);
        if (square >= best) return;
        best = square;
        nearest = {point, foot, std::sqrt(square), leg.length + t * way.Norm()};
      });
  return nearest;
}

double ReferenceWire::GetWay(double from, double to) const {
  // The result is signed and at most half the wire long. On a closed wire of length 10, the way
  // from 9 to 1 is 2; on an open one it is -8.
  return _IsClosed ? std::remainder(to - from, _Length) : to - from;
}
