// Strips that meet themselves or each other. If a closed wire is narrower than two strips, its offset is split into
// parts, and the offsets of near wires are merged. Faces from each bar to its own offset would overlap there. Instead,
// one face fills a flat strip, and a roof covers any other. An open wire may have closed offsets, too, in spaces behind
// a passage that is narrower than two strips. There a roof also covers flat strips, as these have ends.

#include <algorithm>
#include <cmath>
#include <numbers>
#include <unordered_set>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOTraceOtherWay.h"
#include "ZEOMathematics/ZEOMathArea.h"
#include "ZEOPolygonalTools/ZEOPolyWindingNumbers2D.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"
#include "ZEOQDPolyTouchingWires.h"
#include "extrusion/ZEOQDPolyStepOptions.h"
#include "framework/ZEOQDPolyErrorLocations.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOQDPolyDraftOffsetWireTopOper.h"
#include "public/ZEOQDPolyPlanarParallelTopOper.h"
#include "public/ZEOQDPolyPlanarPartitionTopOper.h"
#include "roof/ZEOQDPolyRoofBuilder.h"
#include "sweep/ZEOQDPolyDraftStripEngine.h"

using Engine = ZEOQDPolyDraftStripEngine;

bool Engine::IsAlongClosedWires() const {
  const auto isClosed = [](const ZEODomain* domain) {
    const auto* wire = ZEOKVXCast<ZEOWire>(domain);
    return wire && wire->IsClosed();
  };
  return std::ranges::all_of(GetInputBody().GetDomains(), isClosed) && IsEven();
}

// Returns whether all wires lie at one height, and the strip has the same width everywhere.
bool Engine::IsEven() const {
  if (!options.draftAngle || !options.offsetValue || options.offsetByPlane || options.localVertices.Size() > 0 ||
      options.targetBody || strip.skeletonMode ||
      std::fabs(*options.offsetValue * std::sin(*options.draftAngle)) <= _Tolerance.ResolutionForLengthTest()) {
    return false;
  }
  double low = HUGE_VAL, high = -HUGE_VAL;
  for (const ZEOCell* edge : GetInputBody().GetCells(1)) {
    for (const ZEOMathPoint& point : static_cast<const ZEOEdge*>(edge)->GetPolyPoints()) {
      low = std::min(low, _Plane.GetSignedDistance(point));
      high = std::max(high, _Plane.GetSignedDistance(point));
    }
  }
  return high - low <= _Tolerance.ResolutionForLengthTest();
}

// Returns whether exactly one wire is open, and the strip is even.
bool Engine::IsAlongOpenWire() const {
  const auto isOpen = [](const ZEOWire* wire) { return !wire->IsClosed(); };
  return std::ranges::count_if(ZEOQDPolyFacingWires::GetWires(GetInputBody()), isOpen) == 1 &&
         !options.smoothBisectorMode && options.deviations.empty() && IsEven();
}

// Returns whether the offset of an open wire ends where no strip could. If the strip along the wire meets itself, the
// offset ends early. It still bounds a strip if it ends beside the end of the wire.
bool Engine::EndsElsewhere() {
  if (!IsEven() || options.smoothBisectorMode || !options.deviations.empty()) return false;
  const double width = std::fabs(*options.offsetValue * std::sin(*options.draftAngle));
  const auto endsElsewhere = [&](const ZEOBody& wire, const ZEOBody& offset) {
    return ZEOQDPolyRoofBuilder(_PolyFactory, _ToolKit, _Plane).EndsElsewhere(wire, offset, width);
  };
  const std::vector<std::array<ZEOBody*, 2>> pairs = FindPairsWithOpenWires();
  return pairs.empty()
             ? endsElsewhere(GetInputBody(), *_OffsetWire)
             : std::ranges::any_of(pairs, [&](const auto& pair) { return endsElsewhere(*pair[0], *pair[1]); });
}

bool Engine::IsFlat() const {
  return options.draftAngle && std::fabs(*options.draftAngle - std::numbers::pi / 2) <= _Tolerance.EpsgForAngleTest();
}

bool Engine::IsUpright() const {
  return options.draftAngle && options.localDraftAngles.empty() &&
         std::fabs(std::sin(*options.draftAngle)) <= _Tolerance.EpsgForAngleTest();
}

bool Engine::IsLoneFlatStrip() const { return IsFlat() && !options.isOfVolume && !_HasGivenOffsetWire; }

bool Engine::DoStripsMeet() const {
  const int nbWires = GetInputBody().GetDomains().Size();
  return !_HasGivenOffsetWire && (IsAlongClosedWires() || IsAlongOpenWire()) &&
         (_OffsetWire->GetDomains().Size() != nbWires || CountWiresWithOffset() != nbWires);
}

// Returns whether a bar comes this near to a bar of another wire.
static bool AreNear(const ZEOBody& wires, double distance) {
  struct Bar {
    ZEOMathPoint from, to;
    int wire;
  };
  std::vector<Bar> bars;
  int wire = 0;
  for (const ZEODomain* domain : wires.GetDomains()) {
    ++wire;
    for (const ZEOCell* edge : domain->GetCells(1)) {
      const ZEOListValZEOMathPoint points = static_cast<const ZEOEdge*>(edge)->GetPolyPoints();
      for (int k = 2; k <= points.Size(); ++k) bars.push_back({points[k - 1], points[k], wire});
    }
  }
  ZEOBoxTree tree;
  tree.BuildAndSort(bars, [](const Bar& bar) { return ZEOMathBox(bar.from, bar.to); });
  bool areNear = false;
  tree.ForEachOwnPair(
      [&](const ZEOMathBox& box, const ZEOMathBox& other) { return !areNear && box.IsIntersecting(other, distance); },
      [&](int place, int placeOfOther) {
        const Bar &bar = bars[place], &other = bars[placeOfOther];
        areNear = areNear ||
                  (bar.wire != other.wire && ZEOPolyMathGeoDistanceUtil::SqDistanceMin_SegmentSegment(
                                                 bar.from, bar.to, other.from, other.to, 0) <= distance * distance);
      });
  return areNear;
}

static double GetLength(const ZEOBody& wires) {
  double length = 0;
  for (const ZEOCell* edge : wires.GetCells(1)) length += static_cast<const ZEOEdge*>(edge)->GetLength();
  return length;
}

// Replaces the offsets of several wires by a common one where they meet: the strips between them are one.
HRESULT Engine::JoinOffsets(double end) {
  if (GetInputBody().GetDomains().Size() == 1) return S_OK;
  // Farther apart than this, only the strips at sharp corners can meet.
  const double width = std::fabs(*options.offsetValue * std::sin(*options.draftAngle)),
               gap = _Tolerance.LargeResolutionForLengthTest();
  if (!DoStripsMeet() && !AreNear(GetInputBody(), 2 * width + gap) && !AreNear(*_OffsetWire, gap)) return S_OK;
  const ZEORef journal(new ZEOKVXJournalList(_Configuration.Get()));
  ZEOQDPolySubOperator parallel(ZEOTopData(_Configuration.Get(), journal.Get()), [&](ZEOTopData* topData) {
    return ZEOCreatePolyPlanarParallelTopOper(&_PolyFactory, topData, &GetInputBody(), GetStripPlane());
  });
  if (!parallel) return E_FAIL;
  parallel->SetOffsetValue(width);
  parallel->SetParallelSide(*options.offsetValue > 0 ? ZEOSideLeft : ZEOSideRight);
  parallel->SetRoundedMode(options.roundedMode);
  const HRESULT code = TrySubOperator(parallel, end, end);
  _Error.Reset(parallel.TakeError());
  if (HasBeenInterrupted()) return E_FAIL;
  const double length = GetLength(*_OffsetWire);
  const auto isOwnOffset = [&] { return std::fabs(GetLength(*parallel.GetResult()) - length) <= 1e-6 * length; };
  if (code == S_OK && isOwnOffset()) return S_OK;
  if (code == S_OK && !options.roundedMode) RemoveRoundParallels(*parallel.GetResult(), *journal);
  if (code != S_OK || parallel.GetResult()->GetNbDomains() == 0) {
    if (!_Error) _Error.Reset(ZEOQDPolyCreateError({.id = "QDPolyInOffsetWithoutResult"}, {}));
    if (DoStripsMeet() || !DoStripsMeetEverywhere()) return E_FAIL;
    _Error.Reset();
    return S_OK;
  }
  if (isOwnOffset()) return S_OK;
  ZEOTraceOtherWay("one parallel of all wires, as their own ones meet");
  if (_Journal) _Journal->InsertCopy(*journal);
  _OffsetWire = _Working.Add(parallel.TakeResult());
  return IsFlat() ? S_OK : RaiseJoinedOffsets(end);
}

// Joins the offset where it touches itself. Its strips then share a vertex, and the walls of a volume an edge.
void Engine::JoinTouchingOffsets() {
  const ZEOQDPolyTouch touch = DoStripsMeet() ? ZEOQDPolyTouch::Others : ZEOQDPolyTouch::Itself;
  _OffsetWire = ZEOQDPolyJoinTouchingWires(*_OffsetWire, touch, _ToolKit, _Journal.Get(), _Working, true);
}

// Returns the number of input wires that have an offset, or 0 once the offsets are joined, since the couples still lead
// to the former ones.
int Engine::CountWiresWithOffset() const {
  std::unordered_set<const ZEOCell*> coupled;
  for (const ZEOQDPolyCouple& couple : _Couples) {
    if (!_OffsetWire->IsHolding(couple[1]->GetCell())) return 0;
    coupled.insert(&couple[0]->GetCell());
  }
  const auto isCoupled = [&](const ZEOCell* cell) { return coupled.contains(cell); };
  const ZEOListPtrZEODomain wires = GetInputBody().GetDomains();
  return static_cast<int>(std::ranges::count_if(
      wires, [&](const ZEODomain* wire) { return std::ranges::any_of(wire->GetCells(), isCoupled); }));
}

std::vector<std::vector<ZEOMathPoint2D>> Engine::DrawLoops(const ZEOBody& wires) const {
  const ZEOMathPlane plane = GetStripPlane();
  std::vector<std::vector<ZEOMathPoint2D>> loops;
  for (const ZEODomain* wire : wires.GetDomains()) {
    std::vector<ZEOMathPoint2D>& loop = loops.emplace_back();
    for (const auto& [edge, orientation] : wire->GetOrientedCells<ZEOEdge>()) {
      const ZEOListValZEOMathPoint points = edge->GetPolyPoints(orientation);
      for (int k = 1; k < points.Size(); ++k) loop.push_back(plane.Project(points[k]));
    }
  }
  return loops;
}

// Returns the area inside the wires, without their holes.
double Engine::GetAreaWithin(const ZEOBody& wires) const {
  double area = 0;
  for (const auto& loop : DrawLoops(wires)) area += ZEOMathGetArea(loop);
  return area;
}

bool Engine::DoStripsMeetEverywhere() const {
  return _OffsetWire->GetDomains().Size() > 1 &&
         std::fabs(GetAreaWithin(*_OffsetWire)) <= _Tolerance.ResolutionForLengthTest() * GetLength(*_OffsetWire);
}

// Returns the area between the input wires and the offset in the plane.
double Engine::GetAreaOfStrip() const {
  const ZEOMathPlane plane = GetStripPlane();
  const auto getCross = [&](const ZEOMathPoint& from, const ZEOMathPoint& to) {
    return ZEOMathVector2D(plane.Project(from)) ^ ZEOMathVector2D(plane.Project(to));
  };
  double twice = 0;
  for (const auto& [wires, sense] : {std::pair(&std::as_const(GetInputBody()), 1), {_OffsetWire, -1}}) {
    for (const ZEOWire* wire : ZEOQDPolyFacingWires::GetWires(*wires)) {
      for (const auto& [edge, orientation] : wire->GetOrientedCells<ZEOEdge>()) {
        const ZEOListValZEOMathPoint points = edge->GetPolyPoints(orientation);
        for (int k = 1; k < points.Size(); ++k) twice += sense * getCross(points[k], points[k + 1]);
      }
    }
  }
  for (int k = 1; k <= std::min(_InputExtremities.Size(), _OffsetExtremities.Size()); ++k) {
    const bool isStart = k % 2 == 1;
    ZEOMathPoint end, ofOffset;
    _InputExtremities[k]->GetPoint(end);
    _OffsetExtremities[k]->GetPoint(ofOffset);
    twice += isStart ? getCross(ofOffset, end) : getCross(end, ofOffset);
  }
  return twice / 2;
}

// Returns whether faces of the ribbon lie over each other. They then have more area in the plane than there is between
// both wires.
bool Engine::IsFolded(const ZEOBody& ribbon) const {
  if (_HasGivenOffsetWire || !IsEven()) return false;
  double area = 0, length = 0;
  for (const ZEOCell* face : ribbon.GetCells(2)) {
    const ZEOPolyMeshView mesh = static_cast<const ZEOFace*>(face)->GetPolySurface()->GetMesh()->GetView();
    for (int k = 0; k < mesh.count; ++k) {
      const auto [a, b, c] = mesh.GetVertices(mesh.GetTriangleId(k));
      const ZEOMathVector twice = (mesh.position[b] - mesh.position[a]) ^ (mesh.position[c] - mesh.position[a]);
      area += std::fabs(twice * _Plane.GetNormal()) / 2;
    }
  }
  for (const ZEOCell* edge : ribbon.GetCells(1)) length += static_cast<const ZEOEdge*>(edge)->GetLength();
  return area - std::fabs(GetAreaOfStrip()) > _Tolerance.ResolutionForLengthTest() * length;
}

// Removes round parallels that lie inside the strips. Strips with sharp corners may cover all the space that is left,
// although a round parallel still exists there. Winding numbers decide: inside the strips, the wires run around a point
// more or less often than their own offsets.
void Engine::RemoveRoundParallels(ZEOBody& parallels, ZEOKVXJournalList& journal) const {
  std::vector<ZEOMathPoint2D> strips;  // one loop, which comes back to its start after each wire
  const auto add = [&](const std::vector<ZEOMathPoint2D>& loop) {
    strips.insert(strips.end(), loop.begin(), loop.end());
    strips.push_back(loop.front());
    strips.push_back(strips.front());
  };
  for (const auto& loop : DrawLoops(*_OffsetWire)) add(loop);
  for (auto& loop : DrawLoops(GetInputBody())) {
    std::ranges::reverse(loop);
    add(loop);
  }
  const ZEOPolyWindingNumbers2D around(strips);
  const double step = (*options.offsetValue > 0 ? 10 : -10) * _Tolerance.ResolutionForLengthTest();
  const std::vector<std::vector<ZEOMathPoint2D>> loops = DrawLoops(parallels);
  const ZEOListPtrZEODomain wires = parallels.GetDomains();
  for (int number = 1; number <= wires.Size(); ++number) {
    const std::vector<ZEOMathPoint2D>& loop = loops[number - 1];
    double left = 0;  // length of the bars that have no strip to their left, minus that of the others
    for (std::size_t k = 0; k < loop.size(); ++k) {
      const ZEOMathVector2D bar = loop[(k + 1) % loop.size()] - loop[k];
      const double length = bar.Norm();
      if (length == 0) continue;
      const ZEOMathPoint2D behind = loop[k] + bar / 2 + step / length * bar.GetLeftNormal();
      left += around.Get(behind) == 0 ? length : -length;
    }
    if (left >= 0) continue;
    journal.ReportDeletion(ZEOListPtrZEOGeometry(wires[number]->GetCells(1)));
    parallels.RemoveDomain(*wires[number]);
  }
}

// Moves the joined offset from the plane of the input wires to the end of the strip.
HRESULT Engine::RaiseJoinedOffsets(double end) {
  ZEOQDPolySubOperator raised(MakeTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyDraftOffsetWireTopOper(&_PolyFactory, topData, _OffsetWire,
                                               ZEOMathDirection(_Plane.GetNormal()));
  });
  if (!raised) return E_FAIL;
  raised->SetDraftAngle(std::numbers::pi);
  ZEOQDPolyKeepAllPoints(*raised.operator->());
  raised->SetOffsetValue(-*options.offsetValue * std::cos(*options.draftAngle));
  const HRESULT code = TrySubOperator(raised, end, end);
  _Error.Reset(raised.TakeError());
  if (code != S_OK) return E_FAIL;
  if (_Journal) {
    _Journal->InsertCopy(*raised.GetJournal());
    ZEOQDPolyBasicToolKit::DeleteReportingWireCellsFromJournal(*_OffsetWire, *_Journal, 1, 0);
  }
  _OffsetWire = _Working.Add(raised.TakeResult());
  return S_OK;
}

// Returns the plane of the input wires, with the normal of the strip.
ZEOMathPlane Engine::GetStripPlane() const {
  ZEOMathPoint origin;
  static_cast<const ZEOVertex*>(GetInputBody().GetCells(0)[1])->GetPoint(origin);
  return {origin, options.draftSide == ZEOSideRight ? -_Plane.GetNormal() : ZEOMathVector(_Plane.GetNormal())};
}

// Returns whether a strip without an offset fills the space inside its wires.
bool Engine::FillsSpace() const {
  if (!options.allWires || !_Error || _Error->GetMsgId() != "QDPolyInOffsetWithoutResult" || !IsLoneFlatStrip() ||
      !IsAlongClosedWires() || GetAreaWithin(GetInputBody()) <= 0) {
    return false;
  }
  const ZEOMathPlane plane = GetStripPlane();
  return std::ranges::none_of(DrawLoops(GetInputBody()), [&](const std::vector<ZEOMathPoint2D>& loop) {
    const ZEOPolyWindingNumbers2D around(loop);
    return std::ranges::any_of(options.allWires->GetCells(0), [&](const ZEOCell* vertex) {
      ZEOMathPoint point;
      static_cast<const ZEOVertex*>(vertex)->GetPoint(point);
      return !options.ownWires->IsHolding(*vertex) && around.Get(plane.Project(point)) != 0;
    });
  });
}

// Builds one face for each wire, with its offsets as holes. At the ends of the chain, the strip gets new edges.
HRESULT Engine::FillFlatStrip(double start, double end) {
  ZEOBody* const input = strip.isFirst ? DuplicateWires(GetInputBody(), 1) : &GetInputBody();
  const bool hasOffset = _OffsetWire->GetNbDomains() > 0;
  ZEOBody* const offset = strip.isLast && hasOffset ? DuplicateWires(*_OffsetWire, 2) : _OffsetWire;
  if (!input || !offset) return E_FAIL;
  ZEOBody* const border = _Working.Add(_PolyFactory.CreateBody());
  for (const ZEOBody* wires : {input, offset}) {
    for (ZEODomain* wire : wires->GetDomains()) border->AddDomain(*wire);
  }
  ZEOQDPolySubOperator fill(MakeTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyPlanarPartitionTopOper(&_PolyFactory, topData, border, GetStripPlane());
  });
  if (!fill) return E_FAIL;
  fill->EnableKeepEdges();
  fill->SetPartitionOrientation(1);
  fill->SetFaceSelectionMode(2);  // faces and holes alternate
  const HRESULT code = TrySubOperator(fill, start, end);
  _Error.Reset(fill.TakeError());
  if (code != S_OK) return E_FAIL;
  _Strip = _Working.Add(fill.TakeResult());
  const short side = options.draftSide == ZEOSideRight ? short{-1} : short{1};
  _OnInput = ReadBoundary(*input, side);
  _OnOffset = ReadBoundary(*offset, static_cast<short>(-side));
  if (!_Journal) return S_OK;
  ZEOListPtrZEOGeometry sources(GetInputBody().GetCells(1));
  sources.Append(ZEOListPtrZEOGeometry(_OffsetWire->GetCells(1)));
  for (ZEOCell* face : _Strip->GetCells(2)) {
    _Journal->ReportCreation(sources, face,
                             strip.faceJournalInfo ? new ZEOKVXJournalInfo(strip.faceJournalInfo) : nullptr);
  }
  return S_OK;
}

// Draws one roof for all wires or, if there are several and some are open, one for each.
bool Engine::IsRoof() {
  _Roofs.clear();
  if (strip.skeletonMode || options.targetBody) return false;
  const auto draw = [this](const ZEOBody& from, const ZEOBody& to, bool alwaysDraws) {
    ZEOQDPolyRoofBuilder roof(_PolyFactory, _ToolKit, _Plane);
    const bool isDrawn = roof.Draw(from, to, options.leadsBack, options.roundedMode, alwaysDraws);
    if (isDrawn) _Roofs.push_back(std::move(roof));
    return isDrawn;
  };
  const bool doStripsMeet = DoStripsMeet();
  if (draw(GetInputBody(), *_OffsetWire, doStripsMeet || _Couples.empty())) return true;
  if (doStripsMeet) return false;
  const std::vector<std::array<ZEOBody*, 2>> pairs = FindPairsWithOpenWires();
  const auto isRoof = [&](const auto& pair) { return draw(*pair[0], *pair[1], false); };
  const auto first = std::ranges::find_if(pairs, isRoof);
  if (first == pairs.end()) return false;
  ZEOQDPolyRoofBuilder drawn = std::move(_Roofs.back());
  _Roofs.clear();
  for (const auto& pair : pairs) {
    if (&pair == &*first) {
      _Roofs.push_back(std::move(drawn));
    } else if (!draw(*pair[0], *pair[1], true)) {
      _Roofs.clear();
      return false;
    }
  }
  return true;
}

// Returns each wire and its own offset as bodies. The list is empty for a single wire, and if all wires are closed.
std::vector<std::array<ZEOBody*, 2>> Engine::FindPairsWithOpenWires() {
  const ZEOListPtrZEOWire wires = ZEOQDPolyFacingWires::GetWires(GetInputBody());
  const auto isClosed = [](const ZEOWire* wire) { return wire->IsClosed(); };
  std::deque<ZEOQDPolyFacingWires> facing;
  if (wires.Size() < 2 || std::ranges::all_of(wires, isClosed) ||
      ZEOQDPolyFacingWires::Find(GetInputBody(), *_OffsetWire, _Couples, {}, facing) < 0) {
    return {};
  }
  std::vector<std::array<ZEOBody*, 2>> pairs;
  for (const ZEOQDPolyFacingWires& pair : facing) {
    std::array<ZEOBody*, 2>& bodies = pairs.emplace_back();
    for (const int side : {0, 1}) {
      bodies[side] = _Working.Add(_PolyFactory.CreateBody());
      bodies[side]->AddDomain(const_cast<ZEOWire&>(pair.GetWire(side)));
    }
  }
  return pairs;
}

HRESULT Engine::BuildRoof(ZEOQDPolySideEdges* sideEdges) {
  std::vector<ZEOQDPolyRoofBuilder> roofs = std::move(_Roofs);
  Copies copies;
  ZEOBody* const input = strip.isFirst ? DuplicateWires(GetInputBody(), 1, &copies) : &GetInputBody();
  ZEOBody* const offset = strip.isLast ? DuplicateWires(*_OffsetWire, 2, &copies) : _OffsetWire;
  if (!input || !offset) return E_FAIL;
  ZEOListPtrZEOCell faces;
  for (ZEOQDPolyRoofBuilder& roof : roofs) {
    for (const auto& [face, origins] : roof.Build(copies, _Working)) {
      faces.Append(face);
      if (!_Journal) continue;
      _Journal->ReportCreation(ZEOListPtrZEOGeometry(origins), face,
                               strip.faceJournalInfo ? new ZEOKVXJournalInfo(strip.faceJournalInfo) : nullptr);
    }
  }
  _Strip = _Working.Add(_ToolKit.CreateBodyFromListOfCells(faces));
  if (!_Strip) return E_FAIL;
  const short side = options.draftSide == ZEOSideRight ? short{-1} : short{1};
  _OnInput = ReadBoundary(*input, side);
  _OnOffset = ReadBoundary(*offset, static_cast<short>(-side));
  for (const ZEOQDPolyRoofBuilder& roof : roofs) {
    for (const int end : {0, 1}) {
      const auto& [edge, orientation] = roof.GetSideEdge(end);
      if (!edge) continue;
      if (sideEdges) sideEdges->Append({{edge}, {orientation}, {end == 0 ? -1 : 1}});
      if (!_Journal) continue;
      _Journal->ReportCreation({edge->GetStartVertex(), edge->GetEndVertex()}, edge,
                               strip.sideJournalInfo ? new ZEOKVXJournalInfo(strip.sideJournalInfo) : nullptr);
    }
  }
  return S_OK;
}

// Creates new edges on the same vertices and curves.
ZEOBody* Engine::DuplicateWires(const ZEOBody& wires, int journalInfo, Copies* copies) {
  ZEOQDPolyOrientedCells edges;
  for (const ZEODomain* wire : wires.GetDomains(1)) {
    for (const auto& [cell, orientation] : wire->GetOrientedCells()) {
      const auto& edge = static_cast<const ZEOEdge&>(*cell);
      short onCurve = 1;
      ZEOGeoPolyCurve* curve = edge.GetPolyCurve(&onCurve);
      ZEOEdge* copy = _Working.Add(_ToolKit.CreateEdge(*edge.GetStartVertex(), *edge.GetEndVertex(), *curve, onCurve));
      edges.Append(*copy, orientation);
      if (copies) (*copies)[cell] = copy;
      if (_Journal) _Journal->ReportCreation({cell}, copy, new ZEOKVXJournalInfo(journalInfo));
    }
  }
  return _Working.Add(_ToolKit.CreateBodyFromListOfCells(edges));
}

Engine::Boundary Engine::ReadBoundary(const ZEOBody& wires, short side) const {
  Boundary boundary;
  for (const ZEODomain* wire : wires.GetDomains(1)) boundary.Append(*wire);
  boundary.side = side;
  return boundary;
}
