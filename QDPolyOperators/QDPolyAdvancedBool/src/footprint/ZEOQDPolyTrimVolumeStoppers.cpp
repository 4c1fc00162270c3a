// Creates planes where the border of the faces to minimise passes a stopper. What lies behind it, seen from the faces
// to keep, is removed.

#include <algorithm>
#include <cmath>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOQDPolyTrimVolumeCutters.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOQDPolyBodyJoinTopOper.h"

using Cutters = ZEOQDPolyTrimVolumeCutters;

namespace {

// The direction of an edge along a stopper, seen from the faces to keep.
enum Typing { Untyped = 0, Forward = -2, Backward = 2, Away = 1, Toward = -1 };

}  // namespace

void Cutters::CreatePlanarBodiesStoppingShellBoundary2(const std::vector<Wire>& wires) {
  const auto isAlongFacesToKeep = [](const Wire& wire) { return !wire.FindRuns(Wire::Kind::Keep).empty(); };
  const auto last = std::find_if(wires.rbegin(), wires.rend(), isAlongFacesToKeep);
  if (last == wires.rend()) return;
  const ReferenceWire reference(*last, _Options.minLength);
  CaptureEdges(*last, "Wire_ReferenceEdges", 15, 15, 13,
               [&](int k) { return last->GetEdge(k).kind == Wire::Kind::Keep; });
  for (const Wire& wire : wires) {
    const std::vector<int> typing = TypeStopperEdges(wire, reference);
    const auto isOf = [&](Typing type) { return [&typing, type](int k) { return typing[k] == type; }; };
    CaptureEdges(wire, "Wire EdgeType 2", 15, 0, 0, isOf(Backward));
    CaptureEdges(wire, "Wire EdgeType 1", 15, 12, 0, isOf(Away));
    CaptureEdges(wire, "Wire EdgeType -2", 15, 8, 15, isOf(Forward));
    CaptureEdges(wire, "Wire EdgeType -1", 15, 15, 0, isOf(Toward));
    for (const Run& run : wire.FindRuns(Wire::Kind::Stopper)) StopBehind(wire, run, typing, reference);
  }
}

// Returns the type of each edge of the wire.
std::vector<int> Cutters::TypeStopperEdges(const Wire& wire, const ReferenceWire& reference) const {
  std::vector<int> typing(wire.GetSize(), Untyped);
  for (const Run& run : wire.FindRuns(Wire::Kind::Stopper)) {
    ReferenceWire::Projection ends[2] = {{}, reference.ProjectPointOnRefWire(wire.GetVertex(run.first))};
    for (int k = run.first; k < run.GetEnd(); ++k) {
      ends[0] = ends[1];
      ends[1] = reference.ProjectPointOnRefWire(wire.GetVertex(k + 1));
      typing[k % wire.GetSize()] = TypeStopperEdge(ends[0], ends[1], reference.GetWay(ends[0].length, ends[1].length));
    }
  }
  return typing;
}

// `along` is the distance along the reference wire.
int Cutters::TypeStopperEdge(const ReferenceWire::Projection& start, const ReferenceWire::Projection& end,
                             double along) const {
  const double margin = GetMargin(), away = end.distance - start.distance;
  const int lengthwise = along > 0 ? Forward : Backward, crosswise = away < -margin ? Toward : Away;
  if (std::abs(along) <= margin) {
    if (std::abs(away) <= margin) ZEOKVXOutput::GetOut() << "\n       SHORT EDGE ?!? \n\n";
    return crosswise;
  }
  if (std::abs(along) > 100 * margin || std::abs(away) <= margin) return lengthwise;
  // The edge does both. It counts as lengthwise unless it runs straight away from the reference wire or towards it.
  const ReferenceWire::Projection& nearer = away > 0 ? start : end;
  const ZEOMathDirection across((nearer.foot - nearer.point) ^ _Options.draftDirection);
  const double sine = ZEOMathDirection(end.point - start.point) * across;
  return std::abs(sine) >= _Tolerance.LargeEpsgForAngleTest() ? lengthwise : crosswise;
}

// The stopper hides what lies behind the forward edges of a run. Planes are created at the vertex where forward edges
// follow backward ones, and at the vertex where they end before backward ones.
void Cutters::StopBehind(const Wire& wire, const Run& run, const std::vector<int>& typing,
                         const ReferenceWire& reference) {
  int start = run.first, end = run.GetEnd();
  if (run.count == wire.GetSize()) {  // all around the stopper: from a backward edge to the same one
    start = static_cast<int>(std::ranges::find(typing, Backward) - typing.begin());
    end = start + wire.GetSize() + 1;
    if (start == wire.GetSize()) return;
  }
  int side = Untyped, endOfForward = 0;
  for (int k = start; k < end; ++k) {
    const int type = typing[k % wire.GetSize()];
    if (type == Forward && side == Backward) CreatePlanarBody(wire, k, 1, reference);
    if (type == Backward && side == Forward) CreatePlanarBody(wire, endOfForward, -1, reference);
    if (type == Forward) endOfForward = k + 1;
    if (type == Forward || type == Backward) side = type;
  }
}

// `sense` is 1 where forward edges begin, and -1 where they end.
void Cutters::CreatePlanarBody(const Wire& wire, int vertex, int sense, const ReferenceWire& reference) {
  const ZEOMathPoint& point = wire.GetVertex(vertex);
  const ZEOMathVector fromReference = GetLevelPart(point - reference.ProjectPointOnRefWire(point).foot);
  if (fromReference.Norm() <= _Tolerance.ResolutionForLengthTest()) return;  // no way to know what is behind
  const ZEOMathDirection behind(fromReference);
  ZEOMathPlane plane = MakeDraftPlane(point, behind, sense, 0);

  const double anchoringLength = wire.GetEdge(sense > 0 ? vertex : vertex - 1).anchoringLength;
  if (anchoringLength > _Tolerance.ResolutionForLengthTest()) {
    if (const auto anchor = CreateTranslatePtOnWire(wire, vertex, sense, plane, anchoringLength)) {
      plane.SetOrigin(*anchor);
      AddCuttingBody(CreateWall(plane, -10 * GetMargin(), GetLengthBehindStoppers()));
      return;
    }
  }

  // An additional wing inside the stopper prevents the plane from ending exactly in its corner.
  const ZEOMathVector back = wire.GetVertex(vertex - 1) - point, forth = wire.GetVertex(vertex + 1) - point;
  const ZEOMathVector middle = GetLevelPart(ZEOMathDirection(back) + ZEOMathDirection(forth));
  const double width = std::max(1.2 * GetMargin(), std::abs((sense > 0 ? back : forth) * behind));
  ZEOBody* wall = CreateWall(plane, 0, GetLengthBehindStoppers());
  ZEOBody* wing = CreateWall(MakeDraftPlane(point, ZEOMathDirection(middle), -sense, 0), 0, width);
  if (!wall || !wing) return;
  ZEOQDPolySubOperator join(ZEOTopData(_Configuration.Get()), [&](ZEOTopData* topData) {
    return ZEOCreatePolyBodyJoinTopOper(&_PolyFactory, topData, {wall, wing});
  });
  TrySubOperator(join, 0.0, 100.0);
  AddCuttingBody(join.GetResult() ? _CreatedBodies.Add(join.TakeResult()) : wall);
}

// Returns the first point along the stopper that lies `anchoringLength` behind the plane.
std::optional<ZEOMathPoint> Cutters::CreateTranslatePtOnWire(const Wire& wire, int vertex, int sense,
                                                             const ZEOMathPlane& plane, double anchoringLength) const {
  const std::vector<ZEOMathPoint> points = wire.GetPolyline(vertex, wire.GetSize(), sense);
  for (std::size_t k = 1; k < points.size(); ++k) {
    const double before = plane.GetSignedDistance(points[k - 1]) + anchoringLength;
    const double there = plane.GetSignedDistance(points[k]) + anchoringLength;
    if (there > _Tolerance.ResolutionForLengthTest()) continue;
    const double t = std::min(1.0, before / (before - there));
    return (1 - t) * points[k - 1] + t * points[k];
  }
  return std::nullopt;
}

// The older method: creates planes where the edges along stoppers turn back, as for overhangs.
void Cutters::CreatePlanarBodiesStoppingShellBoundary(const std::vector<Wire>& wires) {
  for (const Wire& wire : wires) {
    for (const Run& run : wire.FindRuns(Wire::Kind::Stopper)) {
      const bool isRing = run.count == wire.GetSize();  // it may turn at its first vertex, too
      const std::vector<Station> path = wire.GetPath(run.first, run.count + isRing, 1);
      OverhangWalk walk(1, 1);
      for (std::size_t i = 1; i + 1 < path.size(); ++i) {
        if (!MovePlane(walk, path[i]) || path[i].isLast) continue;
        const int turn = GetTurn(*walk.plane, path, i);
        if (turn == 0) continue;
        const ZEOMathPlane plane = MakeDraftPlane(path[i].GetPoint(), walk.plane->GetFirstDirection(), turn, 0);
        AddCuttingBody(CreateWall(plane, -10 * GetMargin(), GetLengthBehindStoppers()));
        walk.plane.reset();
      }
    }
  }
}
