// Moves an open wire on one side only, where its parallel comes close to its other side, or to its ends.

#include <algorithm>
#include <cmath>

#include "ZEOMathStream/ZEOTraceOtherWay.h"
#include "ZEOMathematics/ZEOMathArea.h"
#include "ZEOPolygonalTools/ZEOPolyArrangement2D.h"
#include "ZEOQDPolyOffsetWireEngine.h"
#include "ZEOQDPolyOffsetWireSources.h"

namespace {

double GetDistance(const ZEOMathPoint2D& place, const ZEOMathPoint2D& from, const ZEOMathPoint2D& to) {
  const ZEOMathVector2D way = to - from;
  const double square = way.SquareNorm(), share = square > 0 ? (place - from) * way / square : 0;
  return place.DistanceTo(from + std::clamp(share, 0.0, 1.0) * way);
}

}  // namespace

// What lies on one side of an open wire may be close to its other side, as in a spiral. The outline around both sides
// ends there, but a parallel on one side continues, unless it meets the wire itself. Where it only touches the wire, or
// itself, the outline may end, too. The outline of a slightly narrower strip doesn't.
HRESULT ZEOQDPolyOffsetWireEngine::MoveOneSide(const ZEOListPtrZEOWire& open) {
  _MovesBothSides = false;
  for (const double narrowing : {0.0, 4 * _Tolerance.ResolutionForLengthTest()}) {
    _Narrowing = narrowing;
    if (MoveWires({}, open) != S_OK || !FindOneSidedParallel()) continue;
    ZEOTraceOtherWay(narrowing > 0 ? "the parallel on one side, narrower by a hair" : "the parallel on one side");
    return S_OK;
  }
  _Narrowing = 0;
  _MovesBothSides = true;
  return MoveWires({}, open);
}

// Keeps the parallel as the only open chain, or returns false if there is none. It is the longest open chain, unless
// that only runs there and back. The others come from strips that reach through the wire.
bool ZEOQDPolyOffsetWireEngine::FindOneSidedParallel() {
  const auto getLength = [](const Chain& chain) { return chain.isClosed ? 0 : chain.GetLength(); };
  const auto longest = std::ranges::max_element(_Chains, {}, getLength);
  const double gap = longest->joints.front().point.DistanceTo(longest->joints.back().point);
  if (longest->isClosed || (gap <= _Tolerance.GetResolution() && IsWithoutSpace(*longest))) return false;
  for (const bool isLast : {false, true}) {
    if (!EndsBesideWire(*longest, isLast) && !CutAtEndOfWire(*longest, isLast)) return false;
  }
  if (CrossesWire(*longest)) return false;
  const Chain parallel = *longest;
  std::erase_if(_Chains, [this](const Chain& chain) { return !chain.isClosed || IsWithoutSpace(chain); });
  _Chains.insert(_Chains.begin(), parallel);
  return true;
}

// Returns whether a chain encloses no space. Where the wire passes itself at twice the distance, both parallels
// coincide, and there is none between them.
bool ZEOQDPolyOffsetWireEngine::IsWithoutSpace(const Chain& room) const {
  std::vector<ZEOMathPoint2D> places;
  for (const Piece& piece : room.pieces) {
    for (const ZEOMathPoint& point : piece.points) places.push_back(Project(point));
  }
  return std::abs(2 * ZEOMathGetArea(places)) <= _Narrowing * room.GetLength();
}

// Cuts off what leads past an end of the wire. The parallel passes an end that lies within the strip. It then begins or
// ends where it has its distance from the wire's last bar again.
bool ZEOQDPolyOffsetWireEngine::CutAtEndOfWire(Chain& chain, bool isLast) const {
  const ZEOWire& wire = *_Wires[1];
  const Point end = GetEndOfWire(isLast);
  short orientation = 1;
  const ZEOEdge* edge = wire.GetEdge(isLast ? wire.GetNbEdges() : 1, &orientation);
  const ZEOListValZEOMathPoint ofEdge = edge->GetPolyPoints(orientation);
  const ZEOMathPoint2D inner = Project(isLast ? ofEdge[ofEdge.Size() - 1] : ofEdge[2]);
  const auto isWithin = [&](const ZEOMathPoint& point) {
    return GetDistance(Project(point), end.place, inner) < end.offset - _Tolerance.EpsgForLengthTest();
  };

  std::vector<Bar> bars;  // away from the end
  for (std::size_t piece = 0; piece < chain.pieces.size(); ++piece) {
    for (int k = 1; k < chain.pieces[piece].points.Size(); ++k) bars.push_back({piece, k});
  }
  if (isLast) std::ranges::reverse(bars);
  const auto getPoint = [&](const Bar& bar, bool isFar) {
    return chain.pieces[bar.piece].points[bar.number + (isFar != isLast ? 1 : 0)];
  };
  const auto nearest = std::ranges::min_element(bars, {}, [&](const Bar& bar) {
    return GetDistance(end.place, Project(getPoint(bar, false)), Project(getPoint(bar, true)));
  });
  const auto cut = std::find_if(nearest, bars.end(), [&](const Bar& bar) { return !isWithin(getPoint(bar, true)); });
  if (cut == bars.end() || !isWithin(getPoint(*cut, false))) return false;
  ZEOMathPoint point = getPoint(*cut, true);
  for (ZEOMathVector way = getPoint(*cut, false) - point; way.Norm() > _Tolerance.EpsgForLengthTest();) {
    way = 0.5 * way;
    if (!isWithin(point + way)) point = point + way;
  }
  (isLast ? CutBehind(chain, *cut, point) : CutBefore(chain, *cut, point));
  return true;
}

void ZEOQDPolyOffsetWireEngine::CutBefore(Chain& chain, const Bar& bar, const ZEOMathPoint& point) const {
  const auto nbPieces = static_cast<std::ptrdiff_t>(bar.piece);
  chain.pieces.erase(chain.pieces.begin(), chain.pieces.begin() + nbPieces);
  chain.joints.erase(chain.joints.begin(), chain.joints.begin() + nbPieces);
  Piece& piece = chain.pieces.front();
  piece.bars.erase(piece.bars.begin(), piece.bars.begin() + bar.number - 1);
  piece.points.Reverse();
  piece.points.SetSize(piece.points.Size() + 1 - bar.number);
  piece.points.Reverse();
  piece.points[1] = point;
  chain.joints.front() = {point, {piece.bars.front()->GetVertexBefore()}};
  FindOrigin(nullptr, piece.bars.front(), nullptr, Project(point), chain.joints.front());
}

void ZEOQDPolyOffsetWireEngine::CutBehind(Chain& chain, const Bar& bar, const ZEOMathPoint& point) const {
  chain.pieces.resize(bar.piece + 1);
  chain.joints.resize(bar.piece + 2);
  Piece& piece = chain.pieces.back();
  piece.bars.resize(bar.number);
  piece.points.SetSize(bar.number + 1);
  piece.points.Last() = point;
  chain.joints.back() = {point, {piece.bars.back()->GetVertexBehind()}};
  FindOrigin(piece.bars.back(), nullptr, nullptr, Project(point), chain.joints.back());
}

// Widens a strip again by the amount by which it was made narrower, along one loop.
void ZEOQDPolyOffsetWireEngine::Widen(const std::vector<Step>& steps) const {
  struct Corner {
    ZEOPolyVertex2D* vertex;
    ZEOMathVector2D normal;  // of the bar after it, to the side to which the wire moves
    double distance;         // by which that bar moves
    bool isOnArc;
  };
  // Both bars move by their distances. An arc begins where the bar beside it ends.
  const auto getMove = [](const Corner& before, const Corner& behind) {
    const double turn = before.normal ^ behind.normal;
    if (std::abs(turn) < 0.5 && before.isOnArc != behind.isOnArc) {
      const Corner& line = before.isOnArc ? behind : before;
      return line.distance * line.normal;
    }
    if (std::abs(turn) < 1e-3) return behind.distance * behind.normal;
    return (behind.distance * before.normal.GetLeftNormal() - before.distance * behind.normal.GetLeftNormal()) / turn;
  };
  std::vector<Corner> corners;
  for (std::size_t k = 0; k < steps.size(); ++k) {
    const auto& [bar, start, source, riser] = steps[k];
    const ZEOMathVector2D way = ZEOMathDirection2D(steps[(k + 1) % steps.size()].start->position - start->position);
    corners.push_back(
        {start, _Side * way.GetLeftNormal(), source ? _Narrowing : 0, source && source->from == source->to});
  }
  const Corner* before = &corners.back();
  for (const Corner& corner : corners) {
    corner.vertex->position = corner.vertex->position + getMove(*before, corner);
    before = &corner;
  }
}

// Returns whether the only open chain leads from exactly beside the start of the single wire to exactly beside its end.
// Closed chains are what the offset leaves of spaces along the wire.
bool ZEOQDPolyOffsetWireEngine::HasWholeParallel() const {
  const auto isOpen = [](const Chain& chain) { return !chain.isClosed; };
  const auto open = std::ranges::find_if(_Chains, isOpen);
  return std::ranges::count_if(_Chains, isOpen) == 1 && EndsBesideWire(*open, false) && EndsBesideWire(*open, true);
}

ZEOQDPolyOffsetWirePoint ZEOQDPolyOffsetWireEngine::GetEndOfWire(bool isLast) const {
  const ZEOWire& wire = *_Wires[1];
  const int rank = isLast ? wire.GetNbEdges() : 0;
  ZEOMathPoint end;
  wire.GetVertex(rank)->GetPoint(end);
  return EvalPoint(rank, end);
}

bool ZEOQDPolyOffsetWireEngine::EndsBesideWire(const Chain& parallel, bool isLast) const {
  const ZEOWire& wire = *_Wires[1];
  const Point end = GetEndOfWire(isLast);
  const ZEOMathVector2D along =
      ZEOMathDirection2D(GetDirectionAtVertex(wire, isLast ? wire.GetNbEdges() : 0, isLast ? -1 : 1));
  const ZEOMathPoint2D beside = end.place + _Side * end.offset * along.GetLeftNormal();
  const Joint& joint = isLast ? parallel.joints.back() : parallel.joints.front();
  return Project(joint.point).DistanceTo(beside) < _Tolerance.LargeResolutionForLengthTest();
}

// Returns whether the strip between the parallel and the wire would overlap itself.
bool ZEOQDPolyOffsetWireEngine::CrossesWire(const Chain& parallel) {
  ZEOPolyPolygon2D outline;
  ZEOPolyVertex2D *first = nullptr, *last = nullptr;
  ZEOPolyBar2D* bar;
  const auto add = [&](const ZEOMathPoint2D& place) {
    if (last && last->position.DistanceTo(place) < _Tolerance.ResolutionForLengthTest()) return;
    ZEOPolyVertex2D* next;
    outline.AddVertex(place, next);
    if (last) outline.AddBar(last, next, bar);
    if (!first) first = next;
    last = next;
  };
  for (const Piece& piece : parallel.pieces) {
    for (const ZEOMathPoint& point : piece.points) add(Project(point));
  }
  for (int rank = _Wires[1]->GetNbEdges(); rank > 0; --rank) {
    short orientation = 1;
    const ZEOEdge* edge = _Wires[1]->GetEdge(rank, &orientation);
    for (const ZEOMathPoint& point : edge->GetPolyPoints(static_cast<short>(-orientation))) add(Project(point));
  }
  outline.AddBar(last, first, bar);
  const ZEOPolyArrangement2D arrangement({});
  if (arrangement.Run(outline) < 0 || arrangement.BuildFaces(outline) != S_OK) return true;
  int least = 0, most = 0;
  for (const ZEOPolyFace2D& face : outline.GetFaces()) {
    least = std::min(least, face.windingNumber);
    most = std::max(most, face.windingNumber);
  }
  return most - least > 1;
}
