#include "ZEOQDPolyOffsetWireEngine.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeoPolyCurve.h"
#include "ZEOMathematics/ZEOMathArea.h"
#include "ZEOMathematics/ZEOMathConstants.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolygonalTools/ZEOPolyArrangement2D.h"
#include "ZEOPolygonalTools/ZEOPolyBooleanOper2D.h"
#include "ZEOPolygonalTools/ZEOPolyIterators2D.h"
#include "ZEOPolygonalTools/ZEOPolyOffsetOper2D.h"
#include "ZEOQDPolyOffsetWireSources.h"

using Source = ZEOQDPolyOffsetWireSource;

ZEOQDPolyOffsetWireEngine::ZEOQDPolyOffsetWireEngine(ZEOSoftwareConfiguration* configuration,
                                                     ZEOGeoPolyFactory& factory, ZEOBody& wireBody,
                                                     const ZEOListPtrZEOWire& wires, const ZEOMathPlane& plane,
                                                     const ZEOQDPolyOffsetWireOptions& options)
    : ZEOQDPolyBodyBasicEngine(factory, wireBody, configuration), _Wires(wires), _Plane(plane), _Options(options) {}

ZEOQDPolyOffsetWirePoint ZEOQDPolyOffsetWireEngine::EvalPoint(double, const ZEOMathPoint& point) const {
  return {Project(point), _OffsetValue, 0};
}

ZEOMathPoint ZEOQDPolyOffsetWireEngine::Raise(const ZEOMathPoint2D& place, double height) const {
  ZEOMathPoint point;
  _Plane.EvalPoint(place.GetX(), place.GetY(), point);
  return point + height * _Plane.GetNormal();
}

ZEOQDPolyOffsetWireEngine::~ZEOQDPolyOffsetWireEngine() {
  for (ZEOWire* wire : _OffsetWires) _PolyFactory.Remove(wire);
}

HRESULT ZEOQDPolyOffsetWireEngine::Run() {
  const auto hasEdges = [](const ZEOWire* wire) { return wire->GetNbEdges() > 0; };
  if (!std::ranges::all_of(_Wires, hasEdges) || PrepareLocalOffsetValues() < 0) return E_FAIL;
  ZEOListPtrZEOWire closed, open;
  for (ZEOWire* wire : _Wires) (wire->IsClosed() ? closed : open).Append(wire);
  for (const ZEOWire* wire : _Wires) FindSharpVertices(*wire);
  HRESULT result = MoveWires(closed, open);
  if (result == S_OK && PassOverFilledBays()) result = MoveWires(closed, open);  // straight over their mouths
  const bool isOpenAlone = _OpenWire && open.Size() == 1 && !_HasVertexOffsets && !_Options.hasSmoothBisectors;
  const auto isOblique = [](const Source& bar) { return bar.angle != 0; };
  if (result >= 0 && isOpenAlone && !HasWholeParallel() && std::ranges::none_of(_Sources, isOblique)) {
    result = MoveOneSide(open);
  }
  if (result != S_OK) return result;
  if (_Options.removesInnerLoops) RemoveInnerLoops();
  result = RemoveSmallPieces();
  if (result != S_OK) return result;
  for (Chain& chain : _Chains) {
    HalveSinglePiece(chain);
    if (!chain.isClosed && ChangeExtremities(chain) < 0) return E_FAIL;
    if (!std::ranges::all_of(chain.joints, [this](const Joint& joint) { return IsInModel(joint.point); }))
      return E_FAIL;
  }
  BuildWires();
  return S_OK;
}

// Returns 1 if the offset leaves nothing.
HRESULT ZEOQDPolyOffsetWireEngine::MoveWires(const ZEOListPtrZEOWire& closed, const ZEOListPtrZEOWire& open) {
  _Chains.clear();
  _Polygons.clear();
  _Sources.clear();
  _Regions.clear();
  _OpenWires = nullptr;
  _OpenWire.reset();
  const bool isAlone = _Wires.Size() == 1;
  const HRESULT drawn = closed.Size() > 0 ? DrawClosedWires(closed) : S_OK;
  if (drawn < 0) return E_FAIL;
  const bool isInStretches = drawn == S_FALSE;
  const ZEOListPtrZEOWire thereAndBack = isInStretches ? ZEOListPtrZEOWire() : FindWiresThereAndBack(closed);
  if (thereAndBack.Size() == closed.Size()) _Polygons.clear();
  ZEOListPtrZEOWire lines = open;
  lines.Append(thereAndBack);
  if (lines.Size() > 0) {
    for (ZEOPolyPolygon2D& polygon : _Polygons)
      _Regions.emplace_back(Region{polygon, ZEOPolyWindingNumbers2D(polygon)});
  }
  for (ZEOWire* wire : lines) {
    for (ZEOPolyPolygon2D* polygon : FindPolygons(*wire)) DrawOpenWire(*wire, *polygon);
  }
  const bool isOpen = isAlone && (open.Size() == 1 || isInStretches);
  for (ZEOPolyPolygon2D& polygon : _Polygons) {
    if (isOpen) _OpenWire.emplace(polygon, _Sources, _Options.hasSmoothBisectors != 0);
    if (OffsetPolygon(polygon) < 0) return E_FAIL;
  }
  if (isOpen && (isInStretches || _Polygons.size() > 1)) JoinStretches();
  return _Chains.empty() ? S_FALSE : S_OK;
}

// Returns false also if a coordinate is NaN.
bool ZEOQDPolyOffsetWireEngine::IsInModel(const ZEOMathPoint& point) const {
  const double size = _Tolerance.ModelSize();
  return std::abs(point.GetX()) <= size && std::abs(point.GetY()) <= size && std::abs(point.GetZ()) <= size;
}

// ---------------------------------------------------------------------------------------------------------------------
// From the wires to polygons

// Finds the corners of a wire. A corner in space only counts if the wire also turns in the plane.
void ZEOQDPolyOffsetWireEngine::FindSharpVertices(const ZEOWire& wire) {
  const int count = wire.GetNbEdges();
  for (int rank = wire.IsClosed() ? 0 : 1; rank < count; ++rank) {
    const ZEOVertex* vertex = wire.GetVertex(rank);
    short arriving, leaving;
    const ZEOEdge& before = *wire.GetEdge(rank > 0 ? rank : count, &arriving);
    const ZEOEdge& behind = *wire.GetEdge(rank + 1, &leaving);
    if (vertex->GetContinuity(before, behind, ZEOMathSharpAngle) != ZEOSharp) continue;
    const double angle = GetDirectionAtVertex(wire, rank, -1).GetAngleTo(GetDirectionAtVertex(wire, rank, 1));
    if (std::abs(angle) >= _Tolerance.EpsgForAngleTest()) _SharpVertices.Insert(vertex);
  }
}

// Returns the direction of the wire in the plane where it leaves the vertex with that rank, or with `step` -1 where it
// reaches it. Parts parallel to the normal are skipped.
ZEOMathVector2D ZEOQDPolyOffsetWireEngine::GetDirectionAtVertex(const ZEOWire& wire, int rank, int step) const {
  const int count = wire.GetNbEdges();
  const auto getEdge = [&](int number, short& orientation) -> const ZEOEdge& {
    const int edge = step == 1 ? rank + number : rank + 1 - number;
    return *wire.GetEdge((edge - 1 + count) % count + 1, &orientation);
  };
  short orientation = 1;
  const ZEOEdge& next = getEdge(1, orientation);
  ZEOMathDirection tangent;
  if (ZEOTopMathEvalToolKit(_Tolerance, _Configuration.Get())
          .EvalTangentOnEdge(next, static_cast<short>(step * orientation), tangent) == S_OK) {
    const ZEOMathVector2D way(tangent * _Plane.GetFirstDirection(), tangent * _Plane.GetSecondDirection());
    if (way.Norm() > 0.1) return orientation * way;
  }
  ZEOMathPoint vertex;
  wire.GetVertex(rank)->GetPoint(vertex);
  const int nbReached = wire.IsClosed() ? count : step == 1 ? count - rank : rank;
  for (int number = 1; number <= nbReached; ++number) {
    ZEOListValZEOMathPoint points = getEdge(number, orientation).GetPolyPoints(orientation);
    if (step == -1) points.Reverse();
    for (const ZEOMathPoint& point : points) {
      const ZEOMathVector2D way = Project(point) - Project(vertex);
      if (way.Norm() > _Tolerance.ResolutionForLengthTest()) return step * way;
    }
  }
  return {};
}

// The areas that a wire encloses counter-clockwise and clockwise are moved separately. Both occur where wires cross.
// Without a side, the larger one grows, and the other one shrinks. Returns 1 for a single wire that passes over itself:
// it is drawn in stretches.
HRESULT
ZEOQDPolyOffsetWireEngine::DrawClosedWires(const ZEOListPtrZEOWire& wires) {
  int orientation = 0, unused;
  for (const int turn : {1, -1}) {
    ZEOPolyPolygon2D& polygon = _Polygons.emplace_back();
    for (ZEOWire* wire : wires) {
      const std::vector<ZEOPolyBar2D*> bars = DrawBars(*wire, polygon, false);
      if (turn == 1 && _Wires.Size() == 1 && !bars.empty() && !FindCuts(bars).empty() && DrawClosedStretches(*wire)) {
        return S_FALSE;
      }
    }
    ZEOQDPolyOffsetWireEngineObserver2D observer(_Sources);
    ZEOPolyBooleanOper2D boolean{ZEOPolyPolygonOverlayOptions2D()};
    boolean.Set(polygon, 0, &observer);
    if (turn == 1) boolean.Preprocess(orientation, unused);
    if (_Side != 1 && _Side != -1) _Side = static_cast<short>(-orientation);
    boolean.SetOrientation(0, turn * orientation);
    if (boolean.Run(3) < 0) return E_FAIL;
    if (observer.HasChanges()) continue;
    if (HasJumps() || IsPartedAtTouch(polygon, wires)) DrawWhole(wires);
    break;
  }
  if (_Polygons.size() > 1) RemoveFilledLoops(_Polygons.front(), _Polygons.back());
  return S_OK;
}

bool ZEOQDPolyOffsetWireEngine::HasJumps() const {
  const auto isJump = [this](const Source* riser) { return !HasOneOffset(*riser); };
  return std::ranges::any_of(_Risers, [&](const auto& ofWire) { return std::ranges::any_of(ofWire.second, isJump); });
}

bool ZEOQDPolyOffsetWireEngine::HasOneOffset(const Source& bar) const {
  return std::abs(bar.end.offset - bar.start.offset) < _Tolerance.ResolutionForLengthTest();
}

// Returns whether points only move along the normal, not sideways.
bool ZEOQDPolyOffsetWireEngine::OnlyRises() const {
  const auto movesAside = [least = _Tolerance.ResolutionForLengthTest()](const Source& source) {
    return std::abs(source.start.offset) > least || std::abs(source.end.offset) > least;
  };
  return std::ranges::none_of(_Sources, movesAside);
}

// Where a wire touches itself in a point, the cleaned polygon has a loop on each side. That is right only for
// parallels.
bool ZEOQDPolyOffsetWireEngine::IsPartedAtTouch(ZEOPolyPolygon2D& polygon, const ZEOListPtrZEOWire& wires) const {
  int nbLoops = 0;
  for (const ZEOPolyLoop2D& loop : polygon.GetLoops()) nbLoops += loop.removed ? 0 : 1;
  return nbLoops > wires.Size() && OnlyRises();
}

// Draws the last polygon again, with each wire in one loop, and with all risers on which the offset changes, since the
// parallel jumps there. Cleaning a polygon removes such risers.
void ZEOQDPolyOffsetWireEngine::DrawWhole(const ZEOListPtrZEOWire& wires) {
  const int mark = _Polygons.back().GetOrientationMark();
  _Polygons.pop_back();
  ZEOPolyPolygon2D& polygon = _Polygons.emplace_back();
  polygon.SetOrientationMark(mark);
  for (ZEOWire* wire : wires) AddLoop(DrawBars(*wire, polygon, true), polygon);
}

void ZEOQDPolyOffsetWireEngine::AddLoop(const std::vector<ZEOPolyBar2D*>& bars, ZEOPolyPolygon2D& polygon) {
  if (bars.empty()) return;
  ZEOPolyLoop2D* loop;
  polygon.AddLoop(bars.front()->GetStart(), bars.front(), loop);
  for (std::size_t k = 0; k < bars.size(); ++k) {
    polygon.GrowLoop(loop, bars[k], bars[k]->GetEnd(), bars[(k + 1) % bars.size()]);
  }
  ZEOPolyFace2D* face;
  polygon.AddFace(loop, face);
}

// Where a wire crosses itself, even slightly, it encloses a small area with the opposite orientation. That has no
// parallel if the offset fills it: if the strips along its bars have a larger area.
void ZEOQDPolyOffsetWireEngine::RemoveFilledLoops(ZEOPolyPolygon2D& first, ZEOPolyPolygon2D& second) const {
  constexpr double Little = 0.1;  // as a fraction of `rest`
  ZEOSetOfPtr wires;
  for (const ZEOPolyBar2D& bar : first.GetBars()) wires.Insert(GetSource(bar).wire);
  double rest = 0;
  for (const ZEOPolyFace2D& face : first.GetFaces()) rest += std::abs(ZEOPolyPolygonTools2D::GetArea(&face));
  for (ZEOPolyFace2D& face : second.GetFaces()) {
    double excess = 0;
    bool isPart = true;
    ZEOPolyLoopBarIter2D bars(face.first);
    ZEOPolyVertex2D* start;
    while (const ZEOPolyBar2D* bar = bars.Next(start)) {
      const Source& source = GetSource(*bar);
      const double width = std::abs(source.start.offset + source.end.offset) / 2 - _Tolerance.ResolutionForLengthTest();
      excess += width * bar->GetStart()->position.DistanceTo(bar->GetEnd()->position);
      isPart = isPart && wires.Contains(source.wire);
    }
    const double area = std::abs(ZEOPolyPolygonTools2D::GetArea(&face));
    if (isPart && area < Little * rest && excess > 2 * area) second.DropFace(face);
  }
}

// Returns the closed wires that enclose nothing, because they run back on their own line, as the core of a slot does. A
// wire that stands upright on the plane isn't one of them, although its projection is. None are returned if the wires
// only move along the normal: the walls on such a line would coincide.
ZEOListPtrZEOWire ZEOQDPolyOffsetWireEngine::FindWiresThereAndBack(const ZEOListPtrZEOWire& closed) {
  if (OnlyRises()) return {};
  ZEOSetOfPtr enclosing;
  for (ZEOPolyPolygon2D& polygon : _Polygons) {
    for (const ZEOPolyBar2D& bar : polygon.GetBars()) enclosing.Insert(GetSource(bar).wire);
  }
  ZEOListPtrZEOWire found;
  for (ZEOWire* wire : closed) {
    if (enclosing.Contains(wire)) continue;
    std::vector<ZEOMathPoint> points;
    double length = 0;
    for (const auto& [edge, orientation] : wire->GetOrientedCells<ZEOEdge>()) {
      for (const ZEOMathPoint& point : edge->GetPolyPoints(orientation)) points.push_back(point);
      length += edge->GetLength();
    }
    if (ZEOMathGetArea(points).Norm() <= _Tolerance.ResolutionForLengthTest() * length) found.Append(wire);
  }
  return found;
}

// Replaces the polygon that was drawn before.
bool ZEOQDPolyOffsetWireEngine::DrawClosedStretches(ZEOWire& wire) {
  if (_Side != 1 && _Side != -1) return false;
  ZEOPolyPolygon2D withJumps;
  if (!DrawStretches(DrawBars(wire, withJumps, true))) return false;
  _Polygons.pop_front();
  return true;
}

void ZEOQDPolyOffsetWireEngine::DrawOpenWire(ZEOWire& wire, ZEOPolyPolygon2D& polygon) {
  const std::vector<ZEOPolyBar2D*> bars = DrawBars(wire, polygon, true);
  if (bars.empty()) return;
  if (wire.IsClosed()) {
    AddLoop(bars, polygon);
  } else if (_Wires.Size() > 1 || !DrawStretches(bars)) {
    AddWayBack(bars, polygon);
  } else {
    _Polygons.pop_front();
  }
}

// Leads an open wire back to its start, so that it becomes an outline. The bars back are moved like those of the wire,
// but come from no cell.
void ZEOQDPolyOffsetWireEngine::AddWayBack(std::vector<ZEOPolyBar2D*> bars, ZEOPolyPolygon2D& polygon) {
  ZEOPolyVertex2D* const first = bars.front()->GetStart();
  ZEOPolyVertex2D* last = bars.back()->GetEnd();
  for (int k = 0; k < std::ssize(bars); ++k) {
    GetSource(*bars[k]).place = 2 * k + 1;
    static_cast<Source*>(Poly::GetAttribute(bars[k]->GetEnd()))->place = 2 * k + 2;
  }
  const auto add = [&](ZEOPolyVertex2D* next) {
    polygon.AddBar(last, next, bars.emplace_back());
    auto* back = static_cast<Source*>(Poly::GetAttribute(last));
    if (back->cell) back = &_Sources.emplace_back(Source{.start = back->start, .place = back->place});
    back->end = static_cast<const Source*>(Poly::GetAttribute(next))->start;
    Poly::SetAttribute(bars.back(), back);
    last = next;
  };
  const auto addBack = [&](Point point, int place) {
    if (_Options.hasSmoothBisectors || !_MovesBothSides) point.offset = 0;
    add(AddVertex(polygon, {.place = place}, point));
  };
  // If only one side of a wire is used, a bar without length at each end moves straight from one side to the other.
  const auto turnLastBar = [&](double angle) { GetSource(*bars.back()).angle = angle; };
  const int count = static_cast<int>(bars.size());
  if (!_MovesBothSides) {
    addBack(GetSource(*bars.back()).end, 2 * count);
    turnLastBar(ZEOPI);
  }
  for (int k = count - 1; k > 0; --k) addBack(GetSource(*bars[k]).start, 2 * k);
  if (!_MovesBothSides) addBack(GetSource(*bars.front()).start, 0);
  add(first);
  if (!_MovesBothSides) turnLastBar(-ZEOPI);

  AddLoop(bars, polygon);
}

// The parallel of an open wire ends where it meets those of closed wires: inside one that shrinks, or around those that
// grow. Where it crosses these wires, it continues behind them as far as it keeps its distance from them there, too.
std::vector<ZEOPolyPolygon2D*> ZEOQDPolyOffsetWireEngine::FindPolygons(const ZEOWire& wire) {
  const auto isShrinking = [this](const Region& region) { return GetSign(region.polygon) * _OffsetValue < 0; };
  const auto growing = std::ranges::find_if_not(_Regions, isShrinking);
  const auto shrinking = std::ranges::find_if(_Regions, isShrinking);
  for (const auto region : {shrinking, growing}) {
    if (region == _Regions.end()) continue;
    const auto [inside, outside] = GetSides(wire, region->around);
    const bool isAcross = inside && outside;
    if (region == shrinking && !(inside && (!outside || region == _Regions.begin()))) continue;
    if (!isAcross) return {&region->polygon};
    if (!region->otherSide) region->otherSide = &DrawOtherSide(region->polygon);
    return {&region->polygon, region->otherSide};
  }
  if (!_OpenWires) _OpenWires = &_Polygons.emplace_back();
  return {_OpenWires};
}

ZEOPolyWindingNumbers2D::Sides ZEOQDPolyOffsetWireEngine::GetSides(const ZEOWire& wire,
                                                                   const ZEOPolyWindingNumbers2D& around) const {
  ZEOPolyWindingNumbers2D::Sides sides;
  for (const auto& [edge, orientation] : wire.GetOrientedCells<ZEOEdge>()) {
    const ZEOListValZEOMathPoint points = edge->GetPolyPoints(orientation);
    for (int k = 1; k < points.Size(); ++k) {
      const auto [inside, outside] = around.GetSides(Project(points[k]), Project(points[k + 1]));
      sides.inside = sides.inside || inside;
      sides.outside = sides.outside || outside;
    }
  }
  return sides;
}

// Copies closed wires as they are seen from their other side. No parallel comes from them there.
ZEOPolyPolygon2D& ZEOQDPolyOffsetWireEngine::DrawOtherSide(const ZEOPolyPolygon2D& polygon) {
  ZEOPolyPolygon2D& copy = _Polygons.emplace_back();
  copy.SetOrientationMark(polygon.GetOrientationMark() == 1 ? 2 : 1);
  ZEOPolyFaceIter2D faces(polygon, 1);
  while (const ZEOPolyFace2D* face = faces.Next()) {
    ZEOPolyFaceLoopIter2D loops(face);
    while (const ZEOPolyLoop2D* loop = loops.Next()) {
      std::vector<ZEOPolyVertex2D*> vertices;
      ZEOPolyLoopBarIter2D bars(loop);
      ZEOPolyVertex2D* start;
      while (bars.Next(start)) {
        const Point& point = static_cast<const Source*>(Poly::GetAttribute(start))->start;
        vertices.push_back(AddVertex(copy, {}, {start->position, point.offset, point.height, point.rise}));
      }
      std::vector<ZEOPolyBar2D*> turned;
      const std::size_t count = vertices.size();
      for (std::size_t k = count; k-- > 0;) {
        copy.AddBar(vertices[(k + 1) % count], vertices[k], turned.emplace_back());
        Source& source = _Sources.emplace_back();
        source.start = static_cast<const Source*>(Poly::GetAttribute(vertices[(k + 1) % count]))->start;
        source.end = static_cast<const Source*>(Poly::GetAttribute(vertices[k]))->start;
        Poly::SetAttribute(turned.back(), &source);
      }
      AddLoop(turned, copy);
    }
  }
  return copy;
}

// A positive distance moves the outlines of faces away from the faces.
int ZEOQDPolyOffsetWireEngine::GetSign(const ZEOPolyPolygon2D& polygon) const {
  return (polygon.GetOrientationMark() == 1 ? 1 : -1) == _Side ? -1 : 1;
}

// Draws the bars of a wire one after the other.
struct ZEOQDPolyOffsetWireEngine::Pen {
  ZEOWire& wire;
  ZEOPolyPolygon2D& polygon;
  const bool drawsJumps;
  ZEOPolyVertex2D* start;  // start of the next bar
  ZEOMathPoint place;      // on the wire, where drawing continues
  Point point;             // the same position in the plane
  std::vector<const Source*>& risers;
  std::vector<ZEOPolyBar2D*> bars = {};

  void Draw(ZEOPolyVertex2D* end, Source& source) {
    polygon.AddBar(start, end, bars.emplace_back());
    Poly::SetAttribute(bars.back(), &source);
    start = end;
    point = source.end;
  }
};

std::vector<ZEOPolyBar2D*> ZEOQDPolyOffsetWireEngine::DrawBars(ZEOWire& wire, ZEOPolyPolygon2D& polygon,
                                                               bool drawsJumps) {
  const int nbEdges = wire.GetNbEdges(), firstRank = FindFirstRank(wire);
  ZEOMathPoint place;
  wire.GetVertex(firstRank - 1)->GetPoint(place);
  const Point point = EvalPoint(firstRank - 1, place);
  ZEOPolyVertex2D* const first = AddVertex(polygon, MakeVertexSource(wire, firstRank - 1), point);
  _Risers[&wire].clear();
  Pen pen{wire, polygon, drawsJumps, first, place, point, _Risers[&wire]};
  for (int number = 1; number <= nbEdges; ++number) {
    const int rank = (firstRank + number - 2) % nbEdges + 1, next = rank % nbEdges + 1;
    ZEOPolyVertex2D* end = number == nbEdges && wire.IsClosed() ? first : nullptr;
    if (!_FilledEdges.Contains(wire.GetEdge(rank))) {
      DrawEdge(rank, end, pen);
    } else if (!_FilledEdges.Contains(wire.GetEdge(next))) {
      DrawMouth(rank, next, end, pen);
    }
  }
  FinishRisers(first, pen);
  // If a single bar is left of a closed wire, it ends where it begins.
  std::erase_if(pen.bars, [](const ZEOPolyBar2D* bar) { return bar->GetStart() == bar->GetEnd(); });
  if (!_Options.isRounded || _Options.hasSmoothBisectors) MarkSharpPoints(pen.bars);
  SetBarAngles(pen.bars);
  return std::move(pen.bars);
}

// Marks the corners inside edges. A closed wire is followed twice, for corners around its start.
void ZEOQDPolyOffsetWireEngine::MarkSharpPoints(const std::vector<ZEOPolyBar2D*>& bars) const {
  const std::size_t count = bars.size();
  const bool isClosed = count > 0 && bars.back()->GetEnd() == bars.front()->GetStart();
  ZEOMathVector2D before;
  std::size_t next = 0;
  for (std::size_t k = 0; k < (isClosed ? 2 * count : count); ++k) {
    const ZEOPolyBar2D& bar = *bars[k % count];
    const ZEOMathVector2D way = bar.GetEnd()->position - bar.GetStart()->position;
    if (way.Norm() <= _Tolerance.EpsgForLengthTest()) continue;  // a riser
    const bool isSharp = std::abs(before.GetAngleTo(way)) > ZEOMathSharpAngleInEdge;
    for (; next <= k; ++next) {
      auto& source = *static_cast<Source*>(Poly::GetAttribute(bars[next % count]->GetStart()));
      if (source.cell->GetDimension() == 1) source.isSharp = isSharp;
    }
    before = way;
  }
}

// Draws a line instead of the filled edges up to that rank. If `end` is null, a new end is created.
void ZEOQDPolyOffsetWireEngine::DrawMouth(int rank, int nextRank, ZEOPolyVertex2D* end, Pen& pen) {
  pen.wire.GetVertex(rank)->GetPoint(pen.place);
  const auto [before, behind, middle] =
      MakeMouth(GetSource(*pen.bars.back()), pen.wire, nextRank, EvalPoint(rank, pen.place));
  pen.Draw(AddVertex(pen.polygon, *middle, middle->start), *before);
  pen.Draw(end ? end : AddVertex(pen.polygon, MakeVertexSource(pen.wire, rank), behind->end), *behind);
}

// Skips points that are closer than the resolution, except for some of a tiny edge.
void ZEOQDPolyOffsetWireEngine::DrawEdge(int rank, ZEOPolyVertex2D* end, Pen& pen) {
  short inWire = 1, onCurve = 1;
  ZEOEdge* edge = pen.wire.GetEdge(rank, &inWire);
  const ZEOGeoPolyCurve* curve = edge->GetPolyCurve(&onCurve);
  if (!curve) return;
  ZEOListValZEOMathPoint points;
  curve->GetPoints(&points);
  const short along = inWire == onCurve ? 1 : -1;
  const int count = points.Size();
  const double least = std::min(_Tolerance.ResolutionForLengthTest(), curve->GetLength() / 8);
  double length = 0;
  int from = along == 1 ? 1 : count;
  for (int k = 1; k < count; ++k) {
    const int to = along == 1 ? k + 1 : count - k;
    const bool isVertex = k + 1 == count;
    const ZEOMathVector way = points[to] - pen.place;
    if (!isVertex && way.Norm() < least) continue;
    const auto getPlace = [&](double share) { return rank - 1 + (length + share * way.Norm()) / curve->GetLength(); };
    Source* bar = &_Sources.emplace_back(Source{edge, &pen.wire, rank, along, from, to});
    bar->nbRisers = static_cast<int>(pen.risers.size());
    bar->start = pen.point;
    bar->end = EvalPoint(isVertex ? rank : getPlace(1), points[to]);
    if (IsRiser(*bar, way.Norm(), pen)) {
      pen.risers.push_back(bar);
      pen.point = bar->end;
      auto* start = static_cast<Source*>(Poly::GetAttribute(pen.start));
      if (pen.bars.empty() && !pen.wire.IsClosed()) {
        start->start = start->end = pen.point;
      } else if (pen.point.height < start->start.height) {
        *start = isVertex ? MakeVertexSource(pen.wire, rank) : Source{edge, &pen.wire, rank, along, to, to};
        start->start = start->end = pen.point;
        start->nbRisers = static_cast<int>(pen.risers.size());
      }
      length += way.Norm();
      pen.place = points[to];
      from = to;
      continue;
    }
    if (const double share = FindBend(pen.place, points[to]); share > 0) {
      Source* rest = &_Sources.emplace_back(*bar);
      bar->couplesEnd = rest->couplesStart = 0;
      Source bend = *bar;
      bend.couplesStart = 0;
      pen.Draw(AddVertex(pen.polygon, bend, EvalPoint(getPlace(share), pen.place + share * way)), *bar);
      bar = rest;
    }
    Source source = isVertex ? MakeVertexSource(pen.wire, rank) : Source{edge, &pen.wire, rank, along, to, to};
    source.nbRisers = bar->nbRisers;
    pen.Draw(isVertex && end ? end : AddVertex(pen.polygon, source, bar->end), *bar);
    length += way.Norm();
    pen.place = points[to];
    from = to;
  }
}

// Returns whether the bar is a riser that isn't drawn: it ends above or below the end of the last bar, and is at least
// ten times as high as it leans. With `drawsJumps`, risers on which the offset changes are drawn, except at the start
// of an open wire.
bool ZEOQDPolyOffsetWireEngine::IsRiser(const Source& bar, double length, const Pen& pen) const {
  const double aside = bar.end.place.DistanceTo(pen.start->position);
  if (aside >= std::min(_Tolerance.ResolutionForLengthTest(), length / 10)) return false;
  return !pen.drawsJumps || HasOneOffset(bar) || (pen.bars.empty() && !pen.wire.IsClosed());
}

// A closed wire ends where it began, and an open one at its last vertex, even if a riser leads there.
void ZEOQDPolyOffsetWireEngine::FinishRisers(ZEOPolyVertex2D* first, Pen& pen) {
  if (pen.wire.IsClosed()) {
    if (pen.start == first) return;
    auto *source = static_cast<Source*>(Poly::GetAttribute(first)),
         *last = static_cast<Source*>(Poly::GetAttribute(pen.start));
    if (last->start.height < source->start.height) *source = *last;
    pen.polygon.MergeVertices(*first, *pen.start);
    return;
  }
  while (!pen.bars.empty()) {
    ZEOPolyBar2D& bar = *pen.bars.back();
    ZEOPolyVertex2D &start = *bar.GetStart(), &end = *bar.GetEnd();
    const Source& source = GetSource(bar);
    if (source.start.place.DistanceTo(source.end.place) > _Tolerance.EpsgForLengthTest()) break;
    pen.risers.insert(pen.risers.begin() + source.nbRisers, &source);
    pen.polygon.RemoveBar(bar);
    pen.polygon.RemoveVertex(end);
    pen.bars.pop_back();
    pen.start = &start;
  }
  if (pen.risers.empty() || pen.risers.back()->rank < pen.wire.GetNbEdges()) return;
  auto& last = *static_cast<Source*>(Poly::GetAttribute(pen.start));
  Source end = MakeVertexSource(pen.wire, pen.wire.GetNbEdges());
  end.start = last.start;
  end.end = last.end;
  end.nbRisers = last.nbRisers;
  last = end;
}

ZEOPolyVertex2D* ZEOQDPolyOffsetWireEngine::AddVertex(ZEOPolyPolygon2D& polygon, const Source& source,
                                                      const Point& point) {
  Source& added = _Sources.emplace_back(source);
  added.start = added.end = point;
  ZEOPolyVertex2D* vertex;
  polygon.AddVertex(point.place, vertex);
  Poly::SetAttribute(vertex, &added);
  return vertex;
}

Source ZEOQDPolyOffsetWireEngine::MakeVertexSource(ZEOWire& wire, int rank) const {
  Source source{wire.GetVertex(rank), &wire, rank};
  source.isSharp = _SharpVertices.Contains(source.cell);
  source.isEnd = (rank == 0 || rank == wire.GetNbEdges()) && !wire.IsClosed();
  if (!source.isSharp && !source.isEnd) {
    source.tangent = GetDirectionAtVertex(wire, rank, -1) + GetDirectionAtVertex(wire, rank, 1);
  }
  return source;
}

// ---------------------------------------------------------------------------------------------------------------------
// The offset

HRESULT ZEOQDPolyOffsetWireEngine::OffsetPolygon(ZEOPolyPolygon2D& polygon) {
  const double resolution = _Tolerance.ResolutionForLengthTest();
  double least = HUGE_VAL, most = -HUGE_VAL;
  bool isOpen = false;
  for (const ZEOPolyVertex2D& vertex : polygon.GetVertices()) {
    const auto* source = static_cast<const Source*>(Poly::GetAttribute(&vertex));
    isOpen = isOpen || (source && source->isEnd);
    if (!source || (!source->cell && !source->crossed)) continue;
    least = std::min(least, source->start.offset);
    most = std::max(most, source->start.offset);
  }
  const double value = std::abs(least) > std::abs(most) ? least : most;
  if (least > most || std::abs(value) <= resolution) {
    ReadLoops(polygon, false);
    return S_OK;
  }
  if (std::abs(value) > _Tolerance.ModelSize()) return E_FAIL;

  // Open wires have no orientation. What surrounds them grows.
  if (polygon.GetOrientationMark() == 0) polygon.SetOrientationMark((_Side == -1) == (value > 0) ? 1 : 2);
  const int orientation = polygon.GetOrientationMark() == 1 ? 1 : -1;
  const int sign = GetSign(polygon);
  ZEOQDPolyOffsetWireEngineObserver2D observer(_Sources);
  ZEOQDPolyOffsetWireEngineRule2D rule(sign * value, _Tolerance.LargeResolutionForLengthTest(), _Options.isRounded,
                                       _Options.hasSmoothBisectors);
  const bool isVaried = most - least > resolution;
  _HasVertexOffsets = _HasVertexOffsets || isVaried;
  if (isVaried || !_MovesBothSides) rule.EnableVertexOffsets(sign, isOpen ? resolution : 0);
  ConfigureOffsetRule(rule, sign, orientation);
  if (!_MovesBothSides) rule.EnableBarAngles(-sign * orientation);
  rule.MakeNarrower(_Narrowing);
  ZEOPolyOffsetOper2D oper(polygon, _Tolerance, _Configuration.Get());
  oper.RegisterObserver(&observer);
  ZEOPolyPolygon2D* offset = nullptr;
  const HRESULT result = oper.Run(sign * value, rule, offset);
  const std::unique_ptr<ZEOPolyPolygon2D> owner(offset);
  if (result < 0) return result;
  // Around an open wire whose ends are close to each other, the longest loop may be an inner one.
  ReadLoops(*offset, _Options.removesInnerLoops && !isOpen);
  return S_OK;
}
