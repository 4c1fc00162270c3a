// Makes wires of the loops of a polygon, for the offset engine.

#include <algorithm>
#include <cassert>
#include <cmath>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeoPolyCurve.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOGeometricObjects/ZEOSurface.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOMathPointMap.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolygonalTools/ZEOPolyIterators2D.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOQDPolyOffsetWireEngine.h"
#include "ZEOQDPolyOffsetWireSources.h"

using Source = ZEOQDPolyOffsetWireSource;

namespace {

// Returns whether a new piece begins between two bars: they come from different cells, or the wire comes to the same
// edge again. Points may be slightly out of order where bends were cut off.
bool BeginsPiece(const Source* before, const Source* behind) {
  if (!before || !behind) return before != behind;
  if (before->cell != behind->cell) return true;
  const int back = (before->to - behind->from) * behind->orientation;
  return back > 0 && 2 * back > static_cast<const ZEOEdge*>(behind->cell)->GetPolyCurve()->GetNbPoints();
}

// Returns whether wires touch at a vertex. They then get a common vertex there.
bool DoWiresTouchAt(const ZEOPolyVertex2D& vertex) {
  const ZEOPolyHalfBar2D* half = vertex.first;
  return half && half->after->after != half;
}

bool AreNeighbours(const Source* before, const Source* behind) {
  return before && behind && before->end.place == behind->start.place;
}

// Returns the point where the lines of the last and the next bar meet, so that straight sides stay in place. If they
// don't meet near the gap between the bars, returns its middle.
ZEOMathPoint FindMeeting(const ZEOListValZEOMathPoint& before, const ZEOListValZEOMathPoint& behind) {
  const ZEOMathPoint &end = before[before.Size()], &start = behind[1];
  const ZEOMathVector along = end - before[before.Size() - 1], next = behind[2] - start, gap = start - end;
  const ZEOMathVector normal = along ^ next;
  const ZEOMathPoint middle = end + 0.5 * gap, meeting = end + (gap ^ next) * normal / normal.SquareNorm() * along;
  return meeting.DistanceTo(middle) <= gap.Norm() ? meeting : middle;  // false for parallel lines, which give NaN
}

}  // namespace

double ZEOQDPolyOffsetWireEngine::Piece::GetLength() const {
  double length = 0;
  for (int k = 2; k <= points.Size(); ++k) length += (points[k] - points[k - 1]).Norm();
  return length;
}

double ZEOQDPolyOffsetWireEngine::Chain::GetLength() const {
  double length = 0;
  for (const Piece& piece : pieces) length += piece.GetLength();
  return length;
}

// ---------------------------------------------------------------------------------------------------------------------
// From loops to chains

void ZEOQDPolyOffsetWireEngine::ReadLoops(const ZEOPolyPolygon2D& polygon, bool outerOnly) {
  ZEOPolyFaceIter2D faces(polygon, 1);
  while (const ZEOPolyFace2D* face = faces.Next()) {
    ZEOPolyFaceLoopIter2D loops(face);
    while (const ZEOPolyLoop2D* loop = loops.Next()) {
      std::vector<Step> steps;
      ZEOPolyLoopBarIter2D bars(loop);
      ZEOPolyVertex2D* start;
      while (const ZEOPolyBar2D* bar = bars.Next(start)) {
        steps.push_back({bar, start, ZEOQDPolyGetOffsetWireSource(bar)});
      }
      if (_Narrowing > 0) Widen(steps);
      AddChains(std::move(steps), face->first != face->last);
      if (outerOnly) break;
    }
  }
}

void ZEOQDPolyOffsetWireEngine::AddChains(std::vector<Step> steps, bool hasHoles) {
  if (_OpenWire) _OpenWire->Choose(steps, hasHoles);
  const auto beginsPiece = [&](const Step& a, const Step& b) {
    return BeginsPiece(a.source, b.source) || (!_Options.couplings && a.source && DoWiresTouchAt(*b.start));
  };
  const auto endsGap = [](const Step& a, const Step& b) { return !a.source && b.source; };
  // Starts after a gap, so that an open chain stays whole, otherwise where an edge begins.
  auto begin = std::ranges::adjacent_find(steps, endsGap);
  if (begin == steps.end() && steps.back().source) begin = std::ranges::adjacent_find(steps, beginsPiece);
  if (begin != steps.end()) std::rotate(steps.begin(), begin + 1, steps.end());
  if (!steps.front().source) return;

  const bool isClosed = steps.back().source;
  if (std::ranges::any_of(_Risers, [](const auto& ofWire) { return !ofWire.second.empty(); })) steps = AddRisers(steps);
  const std::size_t firstChain = _Chains.size();
  Chain* chain = nullptr;
  for (std::size_t k = 0; k < steps.size(); ++k) {
    const Step &before = k > 0 ? steps[k - 1] : steps.back(), &step = steps[k];
    if (k == 0 || beginsPiece(before, step)) {
      if (!chain) chain = &_Chains.emplace_back();
      chain->joints.push_back(MakeJoint(before, step));
      if (step.source) chain->pieces.push_back({step.source->cell, {}, {}});
    }
    if (!step.source) chain = nullptr;
    if (!chain) continue;
    chain->pieces.back().points.Append(ComputeOffsetPoint(before, step));
    chain->pieces.back().bars.push_back(step.source);
  }
  for (std::size_t k = firstChain; k < _Chains.size(); ++k) {
    _Chains[k].isClosed = isClosed;
    for (std::size_t piece = 0; piece < _Chains[k].pieces.size(); ++piece) {
      _Chains[k].pieces[piece].points.Append(_Chains[k].GetJointBehind(piece).point);
    }
  }
}

std::vector<ZEOQDPolyOffsetWireEngine::Step> ZEOQDPolyOffsetWireEngine::AddRisers(const std::vector<Step>& steps) {
  std::vector<Step> all;
  for (std::size_t k = 0; k < steps.size(); ++k) {
    if (k > 0 || !steps.back().source) AddRisersBetween(k > 0 ? steps[k - 1] : steps.back(), steps[k], all);
    all.push_back(steps[k]);
  }
  if (steps.back().source) AddRisersBetween(steps.back(), steps.front(), all);
  return all;
}

// Adds the risers that the wire has between the sources of both steps, as far as they lead from one level to the other.
// At the ends of the wire, only one of the steps has a source.
void ZEOQDPolyOffsetWireEngine::AddRisersBetween(const Step& before, const Step& behind, std::vector<Step>& steps) {
  if (!before.source && !behind.source) return;
  const Source& known = before.source ? *before.source : *behind.source;
  const std::vector<const Source*>& risers = _Risers[known.wire];
  const int count = static_cast<int>(risers.size());
  int first = before.source ? before.source->nbRisers : 0, end = behind.source ? behind.source->nbRisers : count;
  if (!before.source || !behind.source) {
    const Source* vertex = ZEOQDPolyGetOffsetWireSource(behind.start);
    if (!vertex || !vertex->isEnd || (vertex->rank == 0) != !before.source) return;
  } else if (before.source->wire != behind.source->wire) {
    return;
  } else if (known.wire->IsClosed()) {
    // The wire continues over its start. More than half of the risers would be a step back.
    if (end < first) end += count;
    if (2 * (end - first) > count + 1) return;
  }
  if (end <= first) return;

  const ZEOMathPoint2D& place = behind.start->position;
  const auto get = [&](int k) { return risers[k % count]; };
  const Point from = before.source ? before.source->GetPoint(place) : get(first)->start;
  const Point to = behind.source ? behind.source->GetPoint(place) : get(end - 1)->end;
  const double sense = to.height < from.height ? -1 : 1, least = _Tolerance.ResolutionForLengthTest();
  const double offset = before.source ? from.offset : to.offset;
  const bool isEnd = !before.source || !behind.source;
  const auto raise = [&](const Point& point, double height) {
    // At the ends of a wire the offset may change on the way.
    const double ratio = isEnd && std::abs(offset) > least ? point.offset / offset : 1;
    return Raise(point.place + ratio * (place - point.place), height);
  };
  ZEOMathPoint last = before.source ? Raise(place, from.height) : raise(from, from.height);
  double height = from.height;
  for (int k = first; k < end; ++k) {
    const Point& next = get(k)->end;
    const double level = k + 1 == end ? to.height : sense * std::min(sense * next.height, sense * to.height);
    const ZEOMathPoint point = behind.source && k + 1 == end ? Raise(place, level) : raise(next, level);
    if (sense * (level - height) < 0 || point.DistanceTo(last) < least) continue;
    steps.push_back({nullptr, behind.start, get(k), std::pair(last, point)});
    last = point;
    height = level;
  }
}

// If the part between two edges is gone, and their parallels overlap, returns the middle of the overlap, which faces
// that part best.
std::optional<ZEOMathPoint2D> ZEOQDPolyOffsetWireEngine::FindCommonPlace(const Step& before, const Step& behind) {
  if (!before.source || !behind.source || before.source->cell == behind.source->cell) return {};
  if (before.riser || behind.riser) return {};
  const auto getWay = [](const Source& bar) { return ZEOMathDirection2D(bar.end.place - bar.start.place); };
  const ZEOMathVector2D way = getWay(*before.source), next = getWay(*behind.source);
  if (way * next < 0 || std::abs(way ^ next) > 0.1) return {};
  for (const auto& [step, other] : {std::pair(&behind, before.source), {&before, behind.source}}) {
    if (step->source->second != other->cell) continue;
    return step->bar->GetStart()->position + 0.5 * (step->bar->GetEnd()->position - step->bar->GetStart()->position);
  }
  return {};
}

// The point has the height of the vertex from which it was moved away, even if the bars beside that vertex cross. At a
// sharp corner, and where parallels meet, it has the height to which both bars continue. But a corner rises as far as
// its own vertex does, however the movement changes along the bars.
ZEOMathPoint ZEOQDPolyOffsetWireEngine::ComputeOffsetPoint(const Step& before, const Step& behind) const {
  if (before.riser || behind.riser) return behind.riser ? behind.riser->first : before.riser->second;
  const std::optional<ZEOMathPoint2D> common = FindCommonPlace(before, behind);
  const ZEOMathPoint2D place = common.value_or(behind.start->position);
  const Source* vertexSource = common ? nullptr : ZEOQDPolyGetOffsetWireSource(behind.start);
  if (!vertexSource && _Options.isRounded && AreNeighbours(before.source, behind.source)) vertexSource = behind.source;
  if (vertexSource && (_Options.isRounded || !vertexSource->isSharp)) return Raise(place, vertexSource->start.height);
  double height = 0;
  int nbSources = 0;
  for (const Source* source : {before.source, behind.source}) {
    if (!source) continue;
    const Point point = source->GetPoint(place);
    height += vertexSource ? point.height - point.rise + vertexSource->start.rise : point.height;
    ++nbSources;
  }
  return Raise(place, nbSources > 0 ? height / nbSources : 0);
}

ZEOQDPolyOffsetWireEngine::Joint ZEOQDPolyOffsetWireEngine::MakeJoint(const Step& before, const Step& behind) const {
  Joint joint{ComputeOffsetPoint(before, behind), {}};
  const std::optional<ZEOMathPoint2D> common = FindCommonPlace(before, behind);
  const bool isAtRiser = before.riser || behind.riser;
  const Source* source = common || isAtRiser ? nullptr : ZEOQDPolyGetOffsetWireSource(behind.start);
  auto* vertex = source ? ZEOKVXCast<ZEOVertex>(source->cell) : nullptr;
  if (vertex) joint.vertices.Append(vertex);
  if (BeginsPiece(before.source, behind.source)) {
    if (before.source) joint.vertices.AppendOnce(before.source->GetVertexBehind());
    if (behind.source) joint.vertices.AppendOnce(behind.source->GetVertexBefore());
  }
  FindOrigin(before.source, behind.source, vertex ? source : nullptr, common.value_or(behind.start->position), joint);
  if (!vertex) return joint;

  // An arc continues the edges beside it.
  const bool isOnArc = source->isSharp && _Options.isRounded;
  joint.tangentBefore = ComputeTangent(before.source, *vertex, -1, isOnArc);
  joint.tangentBehind = ComputeTangent(behind.source, *vertex, 1, isOnArc);
  if (isOnArc && !joint.tangentBefore) joint.tangentBefore = joint.tangentBehind;
  if (isOnArc && !joint.tangentBehind) joint.tangentBehind = joint.tangentBefore;
  return joint;
}

// Returns the tangent in the direction of the wire, where the edge reaches the vertex (`end` -1) or leaves it (`end`
// 1). Unless `any` is set, returns it only if the curve was given one.
std::optional<ZEOMathVector> ZEOQDPolyOffsetWireEngine::ComputeTangent(const Source* source, const ZEOVertex& vertex,
                                                                       short end, bool any) const {
  const auto* edge = source ? ZEOKVXCast<ZEOEdge>(source->cell) : nullptr;
  if (!edge || (end == 1 ? source->GetVertexBefore() : source->GetVertexBehind()) != &vertex) return {};
  const ZEOGeoPolyCurve& curve = *edge->GetPolyCurve();
  ZEOCrvParam start, stop;
  ZEOMathDirection tangent;
  int computed = 1;
  if (curve.GetEndParams(start, stop) < 0) return {};
  if (curve.EvalTangent(end == source->orientation ? start : stop, tangent, &computed) < 0) return {};
  if (computed && !any) return {};
  return MoveTangent(source->orientation * tangent, vertex);
}

// Returns the tangent as it is seen in the plane.
std::optional<ZEOMathVector> ZEOQDPolyOffsetWireEngine::MoveTangent(const ZEOMathVector& tangent,
                                                                    const ZEOVertex&) const {
  const ZEOMathVector inPlane = tangent - (tangent * _Plane.GetNormal()) * _Plane.GetNormal();
  if (inPlane.Norm() <= _Tolerance.LargeEpsgForRelativeTest()) return {};
  return ZEOMathDirection(inPlane);
}

// The origin is the vertex, unless the bars on both sides were moved off it. Then it is the points on these bars.
void ZEOQDPolyOffsetWireEngine::FindOrigin(const Source* before, const Source* behind, const Source* vertex,
                                           const ZEOMathPoint2D& place, Joint& joint) const {
  if (!_Options.couplings || !_Options.couplings->hasFiliation) return;
  if (vertex) {
    joint.firstPoint = FindPointOnWire(*vertex, place);
  } else if (AreNeighbours(before, behind)) {
    Source common = *behind;
    common.to = common.from;
    common.end = common.start;
    joint.firstPoint = FindPointOnWire(common, place);
  } else {
    if (before) joint.firstPoint = FindPointOnWire(*before, place);
    if (behind) joint.secondPoint = FindPointOnWire(*behind, place);
  }
}

ZEORef<ZEOQDPolyPointOnWire> ZEOQDPolyOffsetWireEngine::FindPointOnWire(const Source& source,
                                                                        const ZEOMathPoint2D& place) const {
  ZEOWire& wire = *source.wire;
  if (auto* vertex = ZEOKVXCast<ZEOVertex>(source.cell)) {
    return ZEORef(ZEOQDPolyPointOnWire::CreatePointOnWireVertex(wire, *vertex, source.rank));
  }
  auto& edge = static_cast<ZEOEdge&>(*source.cell);
  const ZEOMathVector2D along = source.end.place - source.start.place;
  const double square = along.SquareNorm();
  const double share = square > 0 ? std::clamp((place - source.start.place) * along / square, 0.0, 1.0) : 0;
  ZEOCrvParam from, to, param;
  edge.GetPolyCurve()->GetPointParam(source.from, from);
  edge.GetPolyCurve()->GetPointParam(source.to, to);
  param.SetParam(share, from, to);
  short inWire = 1;
  wire.GetEdge(source.rank, &inWire);
  return ZEORef(ZEOQDPolyPointOnWire::CreatePointOnWireEdge(wire, edge, param, source.rank, inWire));
}

// ---------------------------------------------------------------------------------------------------------------------
// Removing small pieces

void ZEOQDPolyOffsetWireEngine::RemoveInnerLoops() {
  std::vector<double> lengths;
  for (const Chain& chain : _Chains) lengths.push_back(chain.GetLength());
  const auto longest = std::ranges::max_element(lengths);
  const double least = *longest - _Tolerance.ResolutionForLengthTest();
  if (std::ranges::count_if(lengths, [least](double length) { return length >= least; }) > 1) return;
  _Chains = {std::move(_Chains[longest - lengths.begin()])};
}

HRESULT ZEOQDPolyOffsetWireEngine::RemoveSmallPieces() {
  int nbRemoved = 0;
  for (Chain& chain : _Chains) nbRemoved += RemoveSmallPieces(chain);
  if (nbRemoved == 0) return S_OK;
  ZEOKVXOutput::GetOut() << "\nWARNING in ZEOQDPolyOffsetWireEngine::CleanOffsetWires  :" << kvxsetw(1) << nbRemoved
                         << " small offset edges to remove\n";
  std::erase_if(_Chains, [](const Chain& chain) { return chain.pieces.empty(); });
  return _Chains.empty() ? S_FALSE : S_OK;
}

// The ends of consecutive small pieces are merged into one point: the free end of the chain, or the point between them
// where the pieces beside them meet.
int ZEOQDPolyOffsetWireEngine::RemoveSmallPieces(Chain& chain) const {
  const auto isSmall = [this](const Piece& piece) {
    const bool isCorner = piece.source->GetDimension() == 0;
    return piece.GetLength() <
           (isCorner ? _Tolerance.LargeResolutionForLengthTest() : _Tolerance.ResolutionForLengthTest());
  };
  const auto nbSmall = std::ranges::count_if(chain.pieces, isSmall);
  if (nbSmall == 0) return 0;
  if (chain.isClosed) {
    const auto first = std::ranges::find_if_not(chain.pieces, isSmall) - chain.pieces.begin();
    std::ranges::rotate(chain.pieces, chain.pieces.begin() + first % std::ssize(chain.pieces));
    std::ranges::rotate(chain.joints, chain.joints.begin() + first % std::ssize(chain.joints));
    chain.joints.push_back(chain.joints.front());
  }

  Chain kept;
  std::size_t from = 0;  // joint after the last piece that was kept
  for (std::size_t k = 0; k <= chain.pieces.size(); ++k) {
    const bool isEnd = k == chain.pieces.size();
    if (!isEnd && isSmall(chain.pieces[k])) continue;
    Joint joint = chain.joints[k];
    joint.tangentBefore = chain.joints[from].tangentBefore;
    if (from < k && chain.joints[from].firstPoint) {
      joint.secondPoint = joint.secondPoint ? joint.secondPoint : joint.firstPoint;
      joint.firstPoint = chain.joints[from].firstPoint;
    }
    for (std::size_t other = from; other < k; ++other) {
      for (ZEOVertex* vertex : chain.joints[other].vertices) joint.vertices.AppendOnce(vertex);
    }
    if (!chain.isClosed && from == 0)
      joint.point = chain.joints.front().point;
    else if (0 < from && from < k && (chain.isClosed || !isEnd))
      joint.point = FindMeeting(chain.pieces[from - 1].points, chain.pieces[k % chain.pieces.size()].points);
    kept.joints.push_back(joint);
    if (!isEnd) kept.pieces.push_back(chain.pieces[k]);
    from = k + 1;
  }
  if (chain.isClosed) {
    kept.joints.front() = kept.joints.back();
    kept.joints.pop_back();
  }
  kept.isClosed = chain.isClosed;
  for (std::size_t k = 0; k < kept.pieces.size(); ++k) {
    kept.pieces[k].points[1] = kept.joints[k].point;
    kept.pieces[k].points.Last() = kept.GetJointBehind(k).point;
  }
  const bool isSingleBar = kept.pieces.size() == 1 && kept.pieces.front().points.Size() == 2;
  if (kept.isClosed && isSingleBar) kept.pieces.clear();  // it would end where it begins
  chain = std::move(kept);
  return static_cast<int>(nbSmall);
}

// A closed wire needs at least two edges.
void ZEOQDPolyOffsetWireEngine::HalveSinglePiece(Chain& chain) const {
  if (!chain.isClosed || chain.pieces.size() != 1) return;
  Piece& piece = chain.pieces.front();
  const int half = static_cast<int>(piece.bars.size()) / 2;
  Joint joint{piece.points[half + 1], {}};
  FindOrigin(piece.bars[half - 1], piece.bars[half], nullptr, Project(joint.point), joint);
  Piece rest{piece.source, {}, {piece.bars.begin() + half, piece.bars.end()}};
  for (int k = half + 1; k <= piece.points.Size(); ++k) rest.points.Append(piece.points[k]);
  piece.points.SetSize(half + 1);
  piece.bars.resize(half);
  chain.joints.push_back(joint);
  chain.pieces.push_back(rest);
}

// ---------------------------------------------------------------------------------------------------------------------
// From chains to wires

bool ZEOQDPolyOffsetWireEngine::Chain::IsWhole() const {
  if (joints.size() != pieces.size() + (isClosed ? 0 : 1)) return false;
  for (std::size_t k = 0; k < pieces.size(); ++k) {
    const auto& [source, points, bars] = pieces[k];
    if (!bars.empty() && points.Size() != std::ssize(bars) + 1) return false;
    if (points[1] != joints[k].point || points[points.Size()] != GetJointBehind(k).point) return false;
  }
  return true;
}

void ZEOQDPolyOffsetWireEngine::BuildWires() {
  const bool keepsCommonVertices = _Options.couplings && OnlyRises();
  ZEOMathPointMap<ZEOVertex*> vertexAt;  // common where wires touch each other or themselves
  for (const Chain& chain : _Chains) {
    assert(chain.IsWhole());
    std::vector<ZEOVertex*> vertices;
    for (const Joint& joint : chain.joints) {
      const ZEOMathPoint& point = joint.point;
      ZEOVertex* unshared = nullptr;
      ZEOVertex*& vertex = !_Options.couplings ? vertexAt[joint.point]
                           : keepsCommonVertices && joint.vertices.Size() == 1
                               ? _Options.couplings->raisedVertices[joint.vertices[1]]
                               : unshared;
      if (!vertex) vertex = _ToolKit.BuildPolyVertexInSpace(point);
      vertices.push_back(vertex);
    }
    ZEOWire* wire = _PolyFactory.CreateWire();
    for (std::size_t k = 0; k < chain.pieces.size(); ++k) {
      wire->AddCell(BuildEdge(chain, k, *vertices[k], *vertices[(k + 1) % vertices.size()]), 1);
    }
    _OffsetWires.Append(wire);
    for (std::size_t k = 0; k < vertices.size(); ++k) CoupleVertex(chain.joints[k], *vertices[k]);
    if (chain.isClosed) continue;
    Report(ZEOListPtrZEOCell(chain.joints.front().vertices), *vertices.front());
    Report(ZEOListPtrZEOCell(chain.joints.back().vertices), *vertices.back());
  }
}

ZEOEdge& ZEOQDPolyOffsetWireEngine::BuildEdge(const Chain& chain, std::size_t number, ZEOVertex& start,
                                              ZEOVertex& end) const {
  const Piece& piece = chain.pieces[number];
  const ZEOListValZEOMathPoint& points = piece.points;
  const auto &atStart = chain.joints[number].tangentBehind, &atEnd = chain.GetJointBehind(number).tangentBefore;
  const ZEORef line(ZEOPolyCreatePolyLine(points));
  ZEOGeoPolyCurve* curve = nullptr;
  if (atStart || atEnd) {
    const ZEOMathVector first = ZEOMathDirection(points[2] - points[1]);
    const ZEOMathVector last = ZEOMathDirection(points[points.Size()] - points[points.Size() - 1]);
    curve = _PolyFactory.CreateCurve(*line, atStart.value_or(first), atEnd.value_or(last));
  } else {
    curve = _PolyFactory.CreateCurve(*line);
  }
  if (_Options.supportSurface) curve = _ToolKit.ProjectCurveOnPlane(*curve, *_Options.supportSurface, _Plane);
  ZEOEdge& edge = *_ToolKit.CreateEdge(start, end, *curve, 1);
  if (_Options.supportFace) {
    auto* surface = ZEOKVXCast<ZEOSurface>(_Options.supportFace->GetGeometry());
    if (surface != _Options.supportSurface) curve = _ToolKit.ProjectCurveOnPlane(*curve, *surface, _Plane);
    edge.SetLyingOn(*_Options.supportFace, curve);
  }
  Report({piece.source}, edge);
  CoupleEdge(piece, edge);
  return edge;
}

void ZEOQDPolyOffsetWireEngine::CoupleVertex(const Joint& joint, ZEOVertex& vertex) const {
  ZEOQDPolyOffsetWireCouplings* couplings = _Options.couplings;
  if (!couplings) return;
  for (ZEOVertex* source : joint.vertices) {
    couplings->inputVertices.Append(source);
    couplings->offsetVertices.Append(&vertex);
  }
  if (!couplings->hasFiliation || (!joint.firstPoint && !joint.secondPoint)) return;
  couplings->vertices.Append(&vertex);
  couplings->firstPoints.push_back(joint.firstPoint);
  couplings->secondPoints.push_back(joint.secondPoint);
}

// Records which points of the new edge correspond to points of its source. Between them, both edges are divided in the
// same ratios. Bars of one source count as one.
void ZEOQDPolyOffsetWireEngine::CoupleEdge(const Piece& piece, ZEOEdge& edge) const {
  auto* source = ZEOKVXCast<ZEOEdge>(piece.source);
  if (!source || !_Options.couplings) return;
  const std::vector<const Source*>& bars = piece.bars;
  ZEORawCollint positions, ranks;
  const auto couple = [&](int position, int rank) {
    const int size = positions.Size();
    if (size > 0 && (positions[size] - position) * bars[0]->orientation > 0) return;
    if (size > 0 && positions[size] == position && ranks[size] == rank) return;
    positions.Append(position);
    ranks.Append(rank);
  };
  for (std::size_t k = 0; k < bars.size(); ++k) {
    const bool isFirst = k == 0 || bars[k] != bars[k - 1], isLast = k + 1 == bars.size() || bars[k] != bars[k + 1];
    if (isFirst && bars[k]->couplesStart) couple(bars[k]->from, static_cast<int>(k) + 1);
    if (isLast && bars[k]->couplesEnd) couple(bars[k]->to, static_cast<int>(k) + 2);
  }
  if (positions.Size() == 0 || positions[1] == positions.Last()) return;
  _Options.couplings->inputEdges.emplace_back(new ZEOQDPolySetOfEdgePtPositions(*source, positions));
  _Options.couplings->offsetEdges.emplace_back(new ZEOQDPolySetOfEdgePtPositions(edge, ranks));
}

// A vertex is represented by its edges, unless it ends a wire.
void ZEOQDPolyOffsetWireEngine::Report(const ZEOListPtrZEOCell& sources, ZEOGeometry& created) const {
  if (!_Options.journal) return;
  ZEOListPtrZEOGeometry reported;
  for (ZEOCell* source : sources) {
    ZEOListPtrZEOCell edges;
    if (source->GetDimension() == 0) source->GetBoundedCells(GetInputBody(), edges, 1);
    if (edges.Size() < 2) edges = {source};
    for (ZEOCell* edge : edges) reported.AppendOnce(edge);
  }
  const int number = _Options.journalInfoNumber;
  _Options.journal->ReportCreation(reported, &created, number ? new ZEOKVXJournalInfo(number) : nullptr);
}
