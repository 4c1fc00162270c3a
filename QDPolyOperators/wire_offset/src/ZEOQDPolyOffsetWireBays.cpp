// Lets the offset engine pass over bays of wires that the offset fills.

#include <algorithm>
#include <cmath>
#include <iterator>

#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOQDPolyOffsetWireEngine.h"

using Source = ZEOQDPolyOffsetWireSource;

// If the offset fills a bay, only the ends of the parallels beside it are left, which lead to sharp corners. Where the
// offset changes along the wire, these parallels differ slightly and form teeth. So the wire is then drawn straight
// over such bays. Returns false if there are none.
bool ZEOQDPolyOffsetWireEngine::PassOverFilledBays() {
  if (_Options.isRounded || !_HasVertexOffsets || _FilledEdges.Size() > 0) return false;
  Traces traces;
  for (const Chain& chain : _Chains) {
    for (const Piece& piece : chain.pieces) {
      for (int k = 1; k < piece.points.Size(); ++k) {
        traces[piece.source].push_back({piece.bars[k - 1], Project(piece.points[k]), Project(piece.points[k + 1])});
      }
    }
  }
  const auto isBeside = [this](const Trace& trace) { return IsBesideSource(trace); };
  for (const ZEOWire* wire : _Wires) {
    const int count = wire->GetNbEdges();
    std::vector<int> left;  // ranks of edges of which more is left
    for (int rank = 1; rank <= count; ++rank) {
      if (std::ranges::any_of(traces[wire->GetEdge(rank)], isBeside)) left.push_back(rank);
    }
    if (left.size() < 2) continue;
    if (wire->IsClosed()) left.push_back(left.front() + count);
    for (std::size_t k = 1; k < left.size(); ++k) {
      ZEOListPtrZEOEdge edges;
      for (int rank = left[k - 1]; rank <= left[k]; ++rank) edges.Append(wire->GetEdge((rank - 1) % count + 1));
      if (edges.Size() == 2 || !IsInLine(*wire, left[k - 1], (left[k] - 1) % count + 1)) continue;
      if (!LeavesOnlyLines(edges, traces)) continue;
      for (int position = 2; position < edges.Size(); ++position) _FilledEdges.Insert(edges[position]);
    }
  }
  return _FilledEdges.Size() > 0;
}

// Returns whether the trace lies beside its source, not only where the source's line continues.
bool ZEOQDPolyOffsetWireEngine::IsBesideSource(const Trace& trace) const {
  const ZEOMathPoint2D& start = trace.source->start.place;
  const ZEOMathVector2D along = trace.source->end.place - start;
  const double from = (trace.from - start) * along, to = (trace.to - start) * along,
               margin = _Tolerance.ResolutionForLengthTest() * along.Norm();
  return std::max(from, to) > margin && std::min(from, to) < along.SquareNorm() - margin;
}

// Returns whether what is left of the edges in between lies on the continued lines of the edges at both ends.
bool ZEOQDPolyOffsetWireEngine::LeavesOnlyLines(const ZEOListPtrZEOEdge& edges, Traces& traces) const {
  std::vector<Trace> lines;
  std::ranges::copy_if(traces[edges[1]], std::back_inserter(lines), [](auto& t) { return t.source->EndsEdge(); });
  std::ranges::copy_if(traces[edges[edges.Size()]], std::back_inserter(lines),
                       [](auto& t) { return t.source->StartsEdge(); });
  const auto isOnLine = [&, margin = _Tolerance.LargeResolutionForLengthTest()](const ZEOMathPoint2D& place) {
    return std::ranges::any_of(lines, [&](const Trace& line) {
      const ZEOMathVector2D along = line.to - line.from;
      return std::abs(along ^ (place - line.from)) <= margin * along.Norm();
    });
  };
  for (int position = 2; position < edges.Size(); ++position) {
    for (const Trace& trace : traces[edges[position]]) {
      if (!isOnLine(trace.from) || !isOnLine(trace.to)) return false;
    }
  }
  return true;
}

// Returns whether the line from the end of one edge to the start of the other one continues both.
bool ZEOQDPolyOffsetWireEngine::IsInLine(const ZEOWire& wire, int before, int behind) const {
  constexpr double MostTurn = 0.1;
  ZEOTopMathEvalToolKit evaluate(_Tolerance, _Configuration.Get());
  ZEOMathPoint from, to;
  wire.GetVertex(before)->GetPoint(from);
  wire.GetVertex(behind - 1)->GetPoint(to);
  const ZEOMathVector2D mouth = Project(to) - Project(from);
  const auto isAlong = [&](int rank, short end) {
    short inWire = 1;
    const ZEOEdge& edge = *wire.GetEdge(rank, &inWire);
    ZEOMathDirection tangent;
    if (evaluate.EvalTangentOnEdge(edge, static_cast<short>(end * inWire), tangent) != S_OK) return false;
    const ZEOMathVector2D inPlane(tangent * _Plane.GetFirstDirection(), tangent * _Plane.GetSecondDirection());
    return std::abs((inWire * inPlane).GetAngleTo(mouth)) < MostTurn;
  };
  return mouth.Norm() > _Tolerance.ResolutionForLengthTest() && isAlong(before, -1) && isAlong(behind, 1);
}

// ---------------------------------------------------------------------------------------------------------------------
// The wire that passes over bays

// Returns the rank of the edge with which the drawn wire begins. For a closed wire, this is an edge after a filled bay.
int ZEOQDPolyOffsetWireEngine::FindFirstRank(const ZEOWire& wire) const {
  const int count = _FilledEdges.Size() > 0 && wire.IsClosed() ? wire.GetNbEdges() : 0;
  for (int rank = 1; rank <= count; ++rank) {
    const ZEOEdge* before = wire.GetEdge(rank > 1 ? rank - 1 : count);
    if (_FilledEdges.Contains(before) && !_FilledEdges.Contains(wire.GetEdge(rank))) return rank;
  }
  return 1;
}

// Returns the sources of the line over a bay, which comes from the edges beside it, one half from each, and then the
// source of the point between both halves.
std::array<Source*, 3> ZEOQDPolyOffsetWireEngine::MakeMouth(const Source& last, ZEOWire& wire, int nextRank,
                                                            const Point& end) {
  const Point& start = last.end;
  const Point middle{start.place + 0.5 * (end.place - start.place), (start.offset + end.offset) / 2,
                     (start.height + end.height) / 2, (start.rise + end.rise) / 2};
  Source* before = &_Sources.emplace_back(last);
  before->from = before->to;
  before->start = start;
  before->end = middle;
  short inWire = 1, onCurve = 1;
  ZEOEdge* next = wire.GetEdge(nextRank, &inWire);
  next->GetPolyCurve(&onCurve);
  const short along = inWire == onCurve ? 1 : -1;
  Source* behind = &_Sources.emplace_back(Source{next, &wire, nextRank, along});
  behind->from = behind->to = behind->GetEndOfCurve(-along);
  behind->start = middle;
  behind->end = end;
  Source* common = &_Sources.emplace_back(*behind);
  common->end = middle;
  common->isSharp = 1;
  return {before, behind, common};
}
