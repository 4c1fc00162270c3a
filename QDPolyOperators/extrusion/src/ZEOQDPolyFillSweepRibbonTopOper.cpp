#include "public/ZEOQDPolyFillSweepRibbonTopOper.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <deque>
#include <memory>
#include <numbers>
#include <optional>
#include <tuple>
#include <type_traits>
#include <unordered_map>
#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyCellPoint.h"
#include "QDPolyBodyServices/ZEOQDPolyCellsUVPartition.h"
#include "QDPolyBodyServices/ZEOQDPolyCutterSide.h"
#include "QDPolyBodyServices/ZEOQDPolyWireLayout.h"
#include "WQ2CLAMP/ZEOMsgCatalog.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"
#include "ZEOQDModelInterfaces/ZEOKVXDiagnosis.h"
#include "ZEOQDModelInterfaces/ZEOTopOpInError.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyAdaptiveExtrusionStripEngine.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolyRecord.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "framework/ZEOQDPolyWorkingObjects.h"
#include "public/ZEOQDPolyAdaptiveExtrusionTopOper.h"
#include "public/ZEOQDPolyBodyJoinTopOper.h"
#include "public/ZEOQDPolyBoundaryTopOper.h"
#include "public/ZEOQDPolyFillWireTopOper.h"
#include "sweep/ZEOQDPolyDraftStripEngine.h"
#include "sweep/ZEOQDPolySweepLengthComputer.h"

class ZEOQDPolyFillSweepRibbonTopExt : public ZEOQDPolyOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyFillSweepRibbonTopExt, "PolyFillSweepRibbon")

  // A shell to join, or a profile to which the fills beside it reach.
  struct Sweep {
    ZEOBody* body;
    ZEOListPtrZEOCell onGuide, opposite, removed;
    bool isProfile, isValid;
    int previousTransition = 0, nextTransition = 0;
  };
  struct Transition {
    int previous, next;  // Sweeps.
    ZEOBody *previousBody = nullptr, *nextBody = nullptr;
    ZEOListPtrZEOVertex previousVertices = {}, nextVertices = {};
    std::optional<ZEOMathDirection> direction = {};
    ZEOBody* shape = nullptr;

    bool HasCouples() const { return previousVertices.Size() > 0 && previousVertices.Size() == nextVertices.Size(); }
  };

  // A piece of the result. Its border runs along the guide, up at the end, back on the opposite side, and down.
  struct Patch {
    int sweep = 0;                               // 0 for a fill.
    int transition = 0, previous = 0, next = 0;  // Of a fill; the sweeps beside it.
    ZEODomain* shell = nullptr;
    bool isTurned = false;  // The shell lies on the right of the guide.
    ZEOQDPolyEdgeChain guide = {}, end = {}, opposite = {}, start = {};
    int wire = 0;
    double from = 0, to = 0;  // On the guide; the end may lie in the next turn.

    ZEOBody* body = nullptr;
    ZEOListPtrZEOCell faces = {};  // Of the result, and its edges on both sides.
    ZEOQDPolyEdgeChain onGuide = {}, onOpposite = {};
  };

  ZEOQDPolyFillSweepRibbonTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& guide)
      : ZEOQDPolyOperTopExt(factory, topData), _Guide(guide) {}

  int RunOperator() override;
  void Clear() override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  short GetRecordVersion() const override { return 5; }
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void DumpExt(ZEOKVXOutput& out) override;

  int AddSweep(const Sweep& sweep);
  int AddTransition(const Transition& transition);
  const std::vector<Patch>& GetPatches() const { return _Patches; }
  bool IsOnPatch(const ZEOCell& guideCell, const Patch& patch) const;

  std::vector<Sweep> sweeps;
  std::vector<Transition> transitions;
  std::optional<ZEOMathDirection> direction;
  ZEOBody* target = nullptr;
  ZEOListPtrZEOIKVXObject recordedBodies, recordedObjects, recordedTargets;  // Of a record.

 private:
  using Chain = ZEOQDPolyEdgeChain;
  // What a run makes on its way.
  struct Work {
    ZEOQDPolyWorkingObjects made;
    std::unique_ptr<ZEOQDPolyCellsUVPartition> contacts;
    ZEOListPtrZEOKVXDiagnosis diagnoses;
    std::vector<ZEORef<ZEOKVXDiagnosis>> owned;
  };

  HRESULT CutSweep(int number, Work& work);
  HRESULT CutBorder(const ZEOWire& border, const Sweep& sweep, Patch& patch) const;
  HRESULT Locate(Patch& patch, Work& work);
  bool LocateVertex(const ZEOVertex& vertex, Work& work, int& wire, double& place) const;
  static void Turn(Patch& patch);

  HRESULT FindGaps(int wire, std::vector<Patch>& fills) const;
  bool RunTogether(const Chain& first, const Chain& second) const;
  HRESULT FillGap(Patch& fill, Work& work);
  ZEOBody* CopyGuide(const Patch& fill, Work& work);
  HRESULT FillByExtrusion(Patch& fill, ZEOBody& guide, const Transition* transition, Work& work);
  HRESULT FillByPlane(Patch& fill, ZEOBody* guide, const Transition* transition, Work& work);
  HRESULT FillByRibbon(Patch& fill, ZEOBody& guide, const ZEOMathDirection& along, Work& work);
  bool IsOnPlane(const Chain& border, ZEOBody& planarBody) const;
  ZEOBody* FillBorder(const Chain& border, ZEOBody* plane, Work& work);
  ZEOBody* MakeWire(const Chain& chain, Work& work);
  ZEOBody* JoinPatches(Work& work);
  void FindOutputCells(const ZEOKVXJournalList* joining);
  ZEOBody* ExtendToTarget(ZEOBody& result, Work& work);
  bool FollowStraight(const Chain& from, Chain& moved) const;
  int GetSense(const Patch& fill) const;
  bool IsAlongDirection(const ZEOEdge& edge) const;

  ZEOBody& _Guide;
  std::deque<ZEOQDPolyWireLayout> _Layouts;  // Of its wires.
  std::vector<const ZEOWire*> _Wires;
  std::vector<Patch> _Patches, _Profiles;
};

using Ext = ZEOQDPolyFillSweepRibbonTopExt;
using Chain = ZEOQDPolyEdgeChain;

// ---------------------------------------------------------------------------------------------------------------------
// The run

int Ext::RunOperator() {
  Clear();
  if (!_Guide.IsHomogeneous(1) || SetProgressionValue(5) < 0) return 1;
  for (ZEODomain* domain : _Guide.GetDomains(1)) {
    _Wires.push_back(static_cast<ZEOWire*>(domain));
    _Layouts.emplace_back(*_Wires.back());
  }
  Work work;
  for (int number = 1; number <= std::ssize(sweeps); ++number) {
    if (sweeps[number - 1].isValid && CutSweep(number, work) < 0) return 1;
  }
  std::vector<Patch> fills;
  for (int wire = 0; wire < std::ssize(_Wires); ++wire) {
    if (FindGaps(wire, fills) < 0) return 1;
  }
  bool isFilled = true;
  for (Patch& fill : fills) {
    if (SetProgressionValue(10 + 60 * static_cast<double>(&fill - fills.data()) / static_cast<double>(fills.size())) <
        0)
      return 1;
    isFilled = FillGap(fill, work) >= 0 && isFilled;
    if (HasBeenInterrupted()) return 1;
  }
  if (work.diagnoses.Size() > 0) {
    auto* error = new ZEOTopOpInError("QDPolyInPolyOperatorCurrentRestriction_ERR_9210", "QDPolyOperators");
    error->SetNLSRequestParams(
        ZEOMsgCatalog::BuildMessage("QDPolyOperators", "QDPolyInPolyFillSweepRibbonOpe_ERR_9239"));
    error->SetDiagnosisList(work.diagnoses);
    SetPendingError(error);
  }
  if (!isFilled) return 1;
  _Patches.insert(_Patches.end(), fills.begin(), fills.end());
  ZEOBody* result = JoinPatches(work);
  if (result && target && direction) result = ExtendToTarget(*result, work);
  if (!result || !IsResultZEOBodyReady(*result)) return 1;
  SetResult(work.made.Release(result));
  return 0;
}

void Ext::Clear() {
  ZEOQDPolyOperTopExt::Clear();
  _Wires.clear();
  _Layouts.clear();
  _Patches.clear();
  _Profiles.clear();
}

// ---------------------------------------------------------------------------------------------------------------------
// Patches of the shells

HRESULT Ext::CutSweep(int number, Work& work) {
  const Sweep& sweep = sweeps[number - 1];
  if (sweep.isProfile) {
    const auto& wire = static_cast<const ZEOWire&>(*sweep.body->GetDomains()[1]);
    Patch profile;
    profile.sweep = number;
    profile.end = Chain::FromWire(wire, wire.GetVertex(0) == sweep.onGuide[1] ? 1 : -1);
    profile.start = profile.end.GetReversed();
    if (!LocateVertex(*profile.end.GetVertex(0), work, profile.wire, profile.from)) return E_FAIL;
    profile.to = profile.from;
    _Profiles.push_back(profile);
    return S_OK;
  }
  ZEOBody* body = sweep.body;
  if (sweep.removed.Size() > 0) {
    ZEOSetOfPtr removed;
    for (const ZEOCell* face : sweep.removed) removed.Insert(face);
    ZEOListPtrZEOCell kept;
    for (ZEOCell* face : sweep.body->GetCells(2)) {
      if (!removed.Contains(face)) kept.Append(face);
    }
    if (ZEOKVXJournalList* journal = GetWorkingJournal()) journal->ReportDeletion(ZEOListPtrZEOGeometry(sweep.removed));
    if (kept.Size() == 0) return S_OK;
    body = work.made.Add(CreateBodyFromListOfBodyCells(*sweep.body, kept));
    if (!body) return E_FAIL;
  }
  for (ZEODomain* shell : body->GetDomains(2)) {
    ZEOQDPolySubOperator boundary(ZEOTopData(GetSoftwareConfiguration()), [&](ZEOTopData* topData) {
      return ZEOCreatePolyBoundaryTopOper(&_PolyFactory, topData, body, shell, nullptr, ZEOHybPropagateMode{});
    });
    if (!boundary || RunSubOperator(boundary, 5, 10) != S_OK) return E_FAIL;
    const ZEOBody* border = work.made.Add(boundary.TakeResult());
    Patch patch;
    patch.sweep = number;
    patch.shell = shell;
    for (const ZEODomain* domain : border->GetDomains(1)) {
      if (CutBorder(static_cast<const ZEOWire&>(*domain), sweep, patch) < 0) return E_FAIL;
    }
    const bool isBand = patch.start.GetNbEdges() == 0 && patch.end.GetNbEdges() == 0;
    if (patch.guide.GetNbEdges() == 0 || patch.opposite.GetNbEdges() == 0 ||
        (!isBand && (patch.start.GetNbEdges() == 0 || patch.end.GetNbEdges() == 0)) || Locate(patch, work) < 0) {
      return E_FAIL;
    }
    _Patches.push_back(patch);
  }
  return S_OK;
}

// One run of edges on each side, the guide's first. The border of a closed band has a whole wire on either side.
HRESULT Ext::CutBorder(const ZEOWire& border, const Sweep& sweep, Patch& patch) const {
  const Chain edges = Chain::FromWire(border, 1);
  const int count = edges.GetNbEdges();
  ZEOSetOfPtr onGuide, opposite;
  for (const ZEOCell* cell : sweep.onGuide) onGuide.Insert(cell);
  for (const ZEOCell* cell : sweep.opposite) opposite.Insert(cell);
  const auto getClass = [&](int position) {
    const ZEOCell* edge = edges.edges[(position - 1) % count + 1];
    return onGuide.Contains(edge) ? 1 : opposite.Contains(edge) ? 2 : 0;
  };
  int first = 1;
  while (first <= count && (getClass(first) != 1 || getClass(first + count - 1) == 1)) ++first;
  if (first > count) {
    if (getClass(1) != 0) (getClass(1) == 1 ? patch.guide : patch.opposite).Append(edges);
    return S_OK;
  }
  Chain* const sides[] = {&patch.guide, &patch.end, &patch.opposite, &patch.start};
  const int classes[] = {1, 0, 2, 0};
  int side = 0;
  for (int position = first; position < first + count; ++position) {
    if (getClass(position) != classes[side]) ++side;
    if (side > 3 || getClass(position) != classes[side]) return E_FAIL;
    const int rank = (position - 1) % count + 1;
    sides[side]->Append(edges.GetPart(rank - 1, rank));
  }
  return side == 3 ? S_OK : E_FAIL;
}

bool Ext::LocateVertex(const ZEOVertex& vertex, Work& work, int& wire, double& place) const {
  const auto locate = [&](const ZEOQDPolyCellPoint& point) {
    for (wire = 0; wire < std::ssize(_Layouts); ++wire) {
      if (_Layouts[wire].Locate(point, place)) return true;
    }
    return false;
  };
  const ZEORef own(new ZEOQDPolyVertexPoint(const_cast<ZEOVertex&>(vertex)));
  if (locate(*own)) return true;
  if (!work.contacts) {
    work.contacts = std::make_unique<ZEOQDPolyCellsUVPartition>(_Guide, GetSoftwareConfiguration());
    work.contacts->SetTolValue(_Tolerance.LargeResolutionForLengthTest(), 1);
    work.contacts->Compute();
  }
  ZEOQDPolyCellPoint* touched = nullptr;
  if (!work.contacts->RetrieveAContactWith(vertex, &touched)) return false;
  const ZEORef contact(touched);
  return locate(*contact);
}

// Patches run along the guide. On a closed one the middle of the patch tells which way that is.
HRESULT Ext::Locate(Patch& patch, Work& work) {
  const int count = patch.guide.GetNbEdges();
  int wires[2];
  double places[2];
  for (const int end : {0, 1}) {
    if (!LocateVertex(*patch.guide.GetVertex(end * count), work, wires[end], places[end])) return E_FAIL;
  }
  if (wires[0] != wires[1]) return E_FAIL;
  patch.wire = wires[0];
  const ZEOQDPolyWireLayout& layout = _Layouts[patch.wire];
  if (!layout.IsClosed()) {
    if (places[0] > places[1]) Turn(patch);
    std::tie(patch.from, patch.to) = std::minmax(places[0], places[1]);
    return S_OK;
  }
  const double turn = layout.GetLength();
  const auto getWay = [&](double from, double to) { return to > from ? to - from : to - from + turn; };
  double inner[2];
  for (const int k : {0, 1}) {
    const int rank = k == 0 ? 1 : count;
    const auto& edge = static_cast<const ZEOEdge&>(*patch.guide.edges[rank]);
    ZEOMathPoint point;
    const double ratio = (k == 0) == (patch.guide.orientations[rank] > 0) ? 0.25 : 0.75;
    if (_EvalToolKit.EvalPointOnEdge(edge, ratio, point) < 0) return E_FAIL;
    ZEOVertex* probe = work.made.Add(_ToolKit.BuildPolyVertexInSpace(point));
    int wire = 0;
    if (!LocateVertex(*probe, work, wire, inner[k]) || wire != patch.wire) return E_FAIL;
  }
  if (getWay(places[0], inner[0]) > getWay(places[0], inner[1])) {
    Turn(patch);
    std::swap(places[0], places[1]);
  }
  patch.from = places[0];
  patch.to = places[0] + getWay(places[0], places[1]);
  return S_OK;
}

void Ext::Turn(Patch& patch) {
  patch.isTurned = true;
  patch.guide = patch.guide.GetReversed();
  patch.opposite = patch.opposite.GetReversed();
  std::swap(patch.start, patch.end);
  patch.start = patch.start.GetReversed();
  patch.end = patch.end.GetReversed();
}

// ---------------------------------------------------------------------------------------------------------------------
// The gaps

// Between each patch or profile and the next one along the guide.
HRESULT Ext::FindGaps(int wire, std::vector<Patch>& fills) const {
  std::vector<const Patch*> items;
  for (const auto* patches : {&_Patches, &_Profiles}) {
    for (const Patch& patch : *patches) {
      if (patch.wire == wire) items.push_back(&patch);
    }
  }
  std::ranges::stable_sort(items, {}, [](const Patch* patch) { return std::pair(patch->from, patch->to); });
  const ZEOQDPolyWireLayout& layout = _Layouts[wire];
  if (items.empty()) return S_OK;
  if (!layout.IsClosed() && items[0]->from > layout.GetResolution()) return E_FAIL;
  const std::size_t nbGaps = items.size() - (layout.IsClosed() ? 0 : 1);
  for (std::size_t k = 0; k < nbGaps; ++k) {
    const Patch &before = *items[k], &behind = *items[(k + 1) % items.size()];
    if (before.end.GetNbEdges() == 0) continue;  // A closed band.
    const double to = behind.from + (k + 1 == items.size() ? layout.GetLength() : 0);
    if (to < before.to - layout.GetResolution()) return E_FAIL;
    Patch fill;
    fill.wire = wire;
    fill.from = before.to;
    fill.to = to;
    fill.previous = before.sweep;
    fill.next = behind.sweep;
    fill.start = before.end.GetReversed();
    fill.end = behind.start.GetReversed();
    const int transition = sweeps[fill.previous - 1].nextTransition;
    if (transition == sweeps[fill.next - 1].previousTransition) fill.transition = transition;
    if (to - before.to <= layout.GetResolution()) {
      if (RunTogether(before.end, fill.end)) continue;
      fill.to = fill.from;
    }
    fills.push_back(fill);
  }
  return S_OK;
}

// Both begin at one place, and lie on each other as far as the shorter one reaches.
bool Ext::RunTogether(const Chain& first, const Chain& second) const {
  const double tolerance = _Tolerance.LargeResolutionForLengthTest();
  const ZEOListValZEOMathPoint lines[] = {ZEOQDPolyGetPointsAlong(first.edges, first.orientations),
                                          ZEOQDPolyGetPointsAlong(second.edges, second.orientations)};
  std::vector<double> places[2];
  for (const int side : {0, 1}) {
    places[side] = {0, 0};  // Points are counted from 1.
    for (int k = 2; k <= lines[side].Size(); ++k) {
      places[side].push_back(places[side].back() + lines[side][k - 1].DistanceTo(lines[side][k]));
    }
  }
  for (const int side : {0, 1}) {
    const ZEOListValZEOMathPoint& other = lines[1 - side];
    int bar = 2;  // Of the other one, at the same length.
    for (int k = 1; k <= lines[side].Size() && places[side][k] <= places[1 - side].back() + tolerance; ++k) {
      while (bar < other.Size() && places[1 - side][bar] < places[side][k]) ++bar;
      if (ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointSegment(lines[side][k], other[bar - 1], other[bar], 0) >
          tolerance * tolerance) {
        return false;
      }
    }
  }
  return true;
}

// Its steps may fail, and others are tried then. They run without progress bar: what that throws must end the run.
HRESULT Ext::FillGap(Patch& fill, Work& work) {
  const Transition* transition = fill.transition > 0 ? &transitions[fill.transition - 1] : nullptr;
  ZEOBody* guide = CopyGuide(fill, work);
  if (!guide) return E_FAIL;
  const bool isContact = fill.from == fill.to;
  if (transition && transition->shape) return FillByPlane(fill, isContact ? nullptr : guide, transition, work);
  if (!transition && direction && !isContact && FillByRibbon(fill, *guide, *direction, work) >= 0) return S_OK;
  if (FillByExtrusion(fill, *guide, transition, work) >= 0) return S_OK;
  return FillByPlane(fill, isContact ? nullptr : guide, transition, work);
}

// New edges along the guide between both sides of the gap; a lone vertex where sweeps are in contact.
ZEOBody* Ext::CopyGuide(const Patch& fill, Work& work) {
  ZEOVertex* const ends[] = {fill.start.GetVertex(fill.start.GetNbEdges()), fill.end.GetVertex(0)};
  if (fill.from == fill.to) return work.made.Add(CreateBodyFromListOfCells({ends[0]}));
  const ZEOQDPolyWireLayout& layout = _Layouts[fill.wire];
  ZEOBody* body = work.made.Add(_PolyFactory.CreateBody());
  ZEOWire* wire = _PolyFactory.CreateWire();
  const std::vector<double>& places = layout.GetVertexPlaces();
  ZEOVertex* before = ends[0];
  for (double place = fill.from; place < fill.to;) {
    const double next = std::min(*std::ranges::upper_bound(places, place + layout.GetResolution()), fill.to);
    const auto stretch = layout.GetStretch(place, next);
    ZEOVertex* const behind = next == fill.to ? ends[1] : layout.GetVertexAt(next);
    const bool isForward = stretch.orientation > 0;
    ZEOVertex* const vertices[] = {isForward ? before : behind, isForward ? behind : before};
    const ZEOCrvParam params[] = {isForward ? stretch.from : stretch.to, isForward ? stretch.to : stretch.from};
    ZEOEdge* edge = work.made.Add(_ToolKit.CreateEdgeOfPiece(*stretch.edge, vertices, params));
    if (!edge) return nullptr;
    if (ZEOKVXJournalList* journal = GetWorkingJournal()) journal->ReportCreation({stretch.edge}, edge);
    wire->AddCell(*edge, stretch.orientation);
    before = behind;
    place = next;
  }
  body->AddDomain(*wire);
  return body;
}

ZEOBody* Ext::MakeWire(const Chain& chain, Work& work) {
  return work.made.Add(CreateBodyFromListOfCells(chain.edges, &chain.orientations));
}

// The guide goes from one side of the gap to the other one. With a transition, past the vertices that belong together.
HRESULT Ext::FillByExtrusion(Patch& fill, ZEOBody& guide, const Transition* transition, Work& work) {
  ZEOBody *start = MakeWire(fill.start.GetReversed(), work), *end = MakeWire(fill.end, work);
  if (!start || !end) return E_FAIL;
  ZEOMathPoint corners[4];
  fill.start.GetVertex(fill.start.GetNbEdges())->GetPoint(corners[0]);
  fill.end.GetVertex(0)->GetPoint(corners[1]);
  fill.end.GetVertex(fill.end.GetNbEdges())->GetPoint(corners[2]);
  fill.start.GetVertex(0)->GetPoint(corners[3]);
  ZEOMathDirection up((corners[3] - corners[0]) + (corners[2] - corners[1]));
  if (direction) up = *direction;
  if (transition && transition->direction) up = *transition->direction;

  ZEOQDPolySubOperator extrusion(MakeChildTopData(), [&](ZEOTopData* topData) {
    const auto getOrientation = [](const ZEOBody& wire, const ZEOVertex* first) {
      return static_cast<const ZEOWire&>(*wire.GetDomains()[1]).GetVertex(0) == first ? short{1} : short{-1};
    };
    return ZEOCreatePolyAdaptiveExtrusionTopOper(&_PolyFactory, topData, &guide, up, start, end,
                                                 getOrientation(*start, fill.start.GetVertex(fill.start.GetNbEdges())),
                                                 getOrientation(*end, fill.end.GetVertex(0)));
  });
  if (!extrusion) return E_FAIL;
  if (transition && transition->HasCouples()) {
    extrusion->EnableExplicitCouplingMode(transition->previousBody ? transition->previousBody : start,
                                          transition->nextBody ? transition->nextBody : end,
                                          transition->previousVertices, transition->nextVertices);
    extrusion->SetAddInfoMode(2);
  }
  if (transition) {
    const bool extends = !transition->direction;
    extrusion->EnableImplicitCouplingMode(extends && !sweeps[fill.previous - 1].isProfile,
                                          extends && !sweeps[fill.next - 1].isProfile);
  }
  if (extrusion.Run() != S_OK) return E_FAIL;
  InsertJournalOf(extrusion);
  extrusion->GetOutputBoundaryEdgesFromInputWireBody(fill.guide.edges, &fill.guide.orientations);
  Chain opposite;
  extrusion->GetOutputBoundaryEdgesFromOffsetWireBody(opposite.edges, &opposite.orientations);
  fill.opposite = opposite.GetReversed();
  fill.body = work.made.Add(extrusion.TakeResult());
  return S_OK;
}

// One planar face, with a straight edge opposite to the guide.
HRESULT Ext::FillByPlane(Patch& fill, ZEOBody* guide, const Transition* transition, Work& work) {
  Chain border;
  if (guide) border = Chain::FromWire(static_cast<const ZEOWire&>(*guide->GetDomains()[1]), 1);
  fill.guide = border;
  border.Append(fill.end);
  ZEOVertex* const ends[] = {fill.end.GetVertex(fill.end.GetNbEdges()), fill.start.GetVertex(0)};
  fill.opposite = {};
  if (ends[0] != ends[1]) {
    ZEOEdge* edge = work.made.Add(_ToolKit.BuildLinearEdgeBetweenPolyVertices(ends));
    if (!edge) return E_FAIL;
    fill.opposite = {{edge}, {1}};
  }
  border.Append(fill.opposite);
  border.Append(fill.start);
  ZEOBody* const plane = transition ? transition->shape : nullptr;
  if (!plane || IsOnPlane(border, *plane)) fill.body = FillBorder(border, plane, work);
  if (fill.body && (!plane || fill.body->GetCells(2).Size() == 1)) {
    for (ZEOCell* face : fill.body->GetCells(2)) {
      if (ZEOKVXJournalList* journal = GetWorkingJournal()) {
        journal->ReportCreation(ZEOListPtrZEOGeometry(fill.guide.edges), face);
      }
    }
    return S_OK;
  }
  if (plane) {
    const ZEORef diagnosis(new ZEOKVXDiagnosis("QDPolyInFillRibbonBadPlanarTransition_ERR_9246", "QDPolyOperators"));
    diagnosis->SetLocation({}, {plane});
    work.diagnoses.Append(diagnosis.Get());
    work.owned.push_back(diagnosis);
  }
  return E_FAIL;
}

bool Ext::IsOnPlane(const Chain& border, ZEOBody& planarBody) const {
  ZEOMathPlane plane;
  if (!ZEOQDPolyBasicToolKit::IsInfinitePlanarSurface(&planarBody, &plane)) return false;
  const double tolerance = _Tolerance.LargeResolutionForLengthTest();
  return std::ranges::all_of(
      ZEOQDPolyGetPointsAlong(border.edges, border.orientations),
      [&](const ZEOMathPoint& point) { return std::fabs(plane.GetSignedDistance(point)) <= tolerance; });
}

ZEOBody* Ext::FillBorder(const Chain& border, ZEOBody* plane, Work& work) {
  ZEOBody* wire = MakeWire(border, work);
  if (!wire) return nullptr;
  ZEOQDPolySubOperator fill(ZEOTopData(GetSoftwareConfiguration()), [&](ZEOTopData* topData) {
    return ZEOCreatePolyFillWireTopOper(&_PolyFactory, topData, wire);
  });
  if (!fill) return nullptr;
  fill->EnableKeepEdges();
  if (plane) fill->SetInfinitePlanarBodySupport(plane);
  return fill.Run() == S_OK ? work.made.Add(fill.TakeResult()) : nullptr;
}

// The guide moves along the direction, as far as the higher one of both sides reaches. Where a side leans away, a
// planar face lies between it and the straight way.
HRESULT Ext::FillByRibbon(Patch& fill, ZEOBody& guide, const ZEOMathDirection& along, Work& work) {
  const Chain sides[] = {fill.start.GetReversed(), fill.end};
  ZEOVertex *feet[2], *tops[2], *targets[2];
  ZEOMathPoint bottoms[2];
  double height = 0;
  bool areStraight[2];
  for (const int k : {0, 1}) {
    feet[k] = sides[k].GetVertex(0);
    tops[k] = sides[k].GetVertex(sides[k].GetNbEdges());
    ZEOMathPoint top;
    feet[k]->GetPoint(bottoms[k]);
    tops[k]->GetPoint(top);
    const double own = (top - bottoms[k]) * along;
    areStraight[k] = (top - (bottoms[k] + own * along)).Norm() <= _Tolerance.LargeResolutionForLengthTest();
    if (std::fabs(own) > std::fabs(height)) height = own;
  }
  if (std::fabs(height) <= _Tolerance.LargeResolutionForLengthTest()) return E_FAIL;
  std::array<Chain, 2> ways;
  for (const int k : {0, 1}) {
    targets[k] = areStraight[k] ? tops[k] : work.made.Add(_ToolKit.BuildPolyVertexInSpace(bottoms[k] + height * along));
    ZEOVertex* const ends[] = {feet[k], targets[k]};
    ZEOEdge* edge = work.made.Add(_ToolKit.BuildLinearEdgeBetweenPolyVertices(ends));
    if (!edge) return E_FAIL;
    ways[k] = {{edge}, {1}};
  }
  ZEOQDPolyAdaptiveExtrusionStripEngine engine(_PolyFactory, guide, ways, along, GetSoftwareConfiguration());
  if (engine.Run(GetWorkingJournal()) < 0) return E_FAIL;
  const ZEOBody* strip = work.made.Add(engine.TakeStrip());
  work.made.Add(engine.TakeOffsetWire());
  Chain opposite;
  engine.GetBoundaryEdgesFromInputWire(fill.guide.edges, &fill.guide.orientations);
  engine.GetBoundaryEdgesFromOffsetWire(opposite.edges, &opposite.orientations);
  ZEOListPtrZEOCell faces = strip->GetCells(2);
  for (const int k : {0, 1}) {
    if (areStraight[k]) continue;
    ZEOVertex* const ends[] = {targets[k], tops[k]};
    ZEOEdge* edge = work.made.Add(_ToolKit.BuildLinearEdgeBetweenPolyVertices(ends));
    if (!edge) return E_FAIL;
    Chain border = engine.GetLateralEdges(k);
    const Chain joining{{edge}, {1}};
    border.Append(joining);
    border.Append(sides[k].GetReversed());
    const ZEOBody* corner = FillBorder(border, nullptr, work);
    if (!corner) return E_FAIL;
    faces.Append(corner->GetCells(2));
    if (k == 0) {
      Chain whole = joining.GetReversed();
      whole.Append(opposite);
      opposite = whole;
    } else {
      opposite.Append(joining);
    }
  }
  fill.opposite = opposite.GetReversed();
  fill.body = work.made.Add(CreateBodyFromListOfCells(faces));
  return fill.body && _ToolKit.IsZEOBodyReady(*fill.body) ? S_OK : E_FAIL;
}

// ---------------------------------------------------------------------------------------------------------------------
// The result

// All shells with the guide's side on their left.
ZEOBody* Ext::JoinPatches(Work& work) {
  ZEOListPtrZEOBody bodies;
  for (Patch& patch : _Patches) {
    if (patch.shell) {
      patch.body = work.made.Add(_PolyFactory.CreateBody());
      auto* shell = static_cast<ZEOShell*>(patch.shell);
      patch.body->AddDomain(patch.isTurned ? *_ToolKit.CreateShellWithReverseOrientation(*shell) : *shell);
    }
    bodies.Append(patch.body);
  }
  if (bodies.Size() == 0) return nullptr;
  if (bodies.Size() == 1) {
    FindOutputCells(nullptr);
    return bodies[1];
  }
  ZEOQDPolySubOperator join(
      ZEOTopData(GetSoftwareConfiguration(), ZEORef(new ZEOKVXJournalList(GetSoftwareConfiguration())).Get()),
      [&](ZEOTopData* topData) { return ZEOCreatePolyBodyJoinTopOper(&_PolyFactory, topData, bodies); });
  if (!join) return nullptr;
  join->SetVolumeCreationMode(0, 0);
  if (RunSubOperator(join, 70, 95) != S_OK) return nullptr;
  FindOutputCells(join.GetJournal());
  if (ZEOKVXJournalList* journal = GetWorkingJournal()) journal->InsertCopy(*join.GetJournal());
  return work.made.Add(join.TakeResult());
}

void Ext::FindOutputCells(const ZEOKVXJournalList* joining) {
  const auto findImages = [&](ZEOCell* cell) {
    ZEOListPtrZEOGeometry lasts;
    if (joining) {
      joining->FindLasts(cell, lasts, 0);
    } else {
      lasts.Append(cell);
    }
    ZEOListPtrZEOCell images;
    for (ZEOGeometry* last : lasts) {
      auto* image = ZEOKVXCast<ZEOCell>(last);
      if (image && image->GetDimension() == cell->GetDimension()) images.AppendOnce(image);
    }
    return images;
  };
  const auto findChain = [&](const Chain& chain) {
    Chain images;
    for (int k = 1; k <= chain.GetNbEdges(); ++k) {
      ZEOMathVector way;
      const auto getWay = [](ZEOCell& cell) {
        ZEOMathPoint ends[2];
        static_cast<ZEOEdge&>(cell).GetStartVertex()->GetPoint(ends[0]);
        static_cast<ZEOEdge&>(cell).GetEndVertex()->GetPoint(ends[1]);
        return ends[1] - ends[0];
      };
      for (ZEOCell* image : findImages(chain.edges[k])) {
        images.edges.Append(image);
        images.orientations.Append(getWay(*image) * getWay(*chain.edges[k]) < 0 ? -chain.orientations[k]
                                                                                : chain.orientations[k]);
      }
    }
    return images;
  };
  for (Patch& patch : _Patches) {
    for (ZEOCell* face : patch.body->GetCells(2)) patch.faces.Append(findImages(face));
    patch.onGuide = findChain(patch.guide);
    patch.onOpposite = findChain(patch.opposite);
  }
}

// Fills go on straight along the direction, until they are past the target. Where no strip leads there, they stay as
// they are.
ZEOBody* Ext::ExtendToTarget(ZEOBody& result, Work& work) {
  int sense = 0;
  Chain border;
  for (const Patch& patch : _Patches) {
    if (patch.sweep > 0) continue;
    if (sense == 0) sense = GetSense(patch);
    const Chain opposite = patch.onOpposite.GetReversed();
    for (int k = 1; k <= opposite.GetNbEdges(); ++k) {
      if (!IsAlongDirection(static_cast<const ZEOEdge&>(*opposite.edges[k]))) border.Append(opposite.GetPart(k - 1, k));
    }
  }
  if (sense == 0 || border.GetNbEdges() == 0) return &result;
  ZEOBody* wires = MakeWire(border, work);
  if (!wires) return &result;
  ZEOMathPoint origin;
  border.GetVertex(0)->GetPoint(origin);
  const ZEOMathPlane plane(origin, *direction);
  ZEOQDPolySweepLengthComputer computer(*wires, *target, plane);
  ZEOQDPolySweepLengthComputer::Options wanted;
  wanted.draftAngle = sense > 0 ? std::numbers::pi : 0;
  wanted.stopLength = 10 * _Tolerance.CoarseResolutionForLengthTest();
  wanted.perVertexMode = true;
  if (computer.Run(wanted) != S_OK) return &result;
  std::unordered_map<const ZEOVertex*, double> lengths;
  for (const auto& [vertex, length, angle] : computer.GetResults()) lengths[vertex] = length;
  std::unordered_map<const ZEOCell*, int> ways;
  for (int k = 1; k <= border.GetNbEdges(); ++k) ways[border.edges[k]] = border.orientations[k];

  ZEOListPtrZEOCell cells;
  ZEORawCollint orientations;
  std::unordered_map<const ZEOCell*, Chain> replacements;
  for (const ZEODomain* domain : wires->GetDomains(1)) {
    const Chain edges = Chain::FromWire(static_cast<const ZEOWire&>(*domain), 1);
    ZEOBody* wire = MakeWire(edges, work);
    if (!wire) continue;
    ZEOQDPolyDraftStripEngine engine(_PolyFactory, *wire, plane, GetSoftwareConfiguration());
    engine.options.draftAngle = wanted.draftAngle;
    engine.options.offsetValue = wanted.stopLength;
    engine.options.smoothBisectorMode = true;
    bool isNeeded = false;
    for (int k = 0; k <= edges.GetNbEdges(); ++k) {
      ZEOVertex* vertex = edges.GetVertex(k);
      const auto found = lengths.find(vertex);
      if (found == lengths.end() || (k > 0 && vertex == edges.GetVertex(0))) continue;
      engine.options.localVertices.Append(vertex);
      engine.options.localOffsetValues.push_back(found->second);
      isNeeded = isNeeded || found->second > wanted.stopLength;
    }
    ZEOQDPolySideEdges sides;
    const ZEORef journal(new ZEOKVXJournalList(GetSoftwareConfiguration()));
    if (!isNeeded || engine.ComputeStrip(journal.Get(), &sides) < 0) continue;
    Chain inner = Chain::FromWire(static_cast<const ZEOWire&>(*wire->GetDomains(1)[1]), 1), outer, ends[2];
    short side = 0;
    engine.GetBoundaryEdgesFromInputWire(outer.edges, nullptr, &side);
    engine.GetBoundaryEdgesFromOffsetWire(outer.edges);
    if (!FollowStraight(inner, outer)) continue;
    const int count = inner.GetNbEdges(), way = inner.orientations[1] == ways[inner.edges[1]] ? 1 : -1;
    if (way < 0) {
      inner = inner.GetReversed();
      outer = outer.GetReversed();
    }
    for (int k = 1; k <= sides.edges.Size(); ++k) {
      const int end = sides.sides[k] * way < 0 ? 0 : 1;
      const int nbBefore = ends[end].GetNbEdges();
      const ZEOVertex* from = nbBefore > 0 ? ends[end].GetVertex(nbBefore) : inner.GetVertex(end * count);
      ends[end].Append({{sides.edges[k]}, {sides.edges[k]->GetStartVertex() == from ? 1 : -1}});
    }
    for (int k = 1; k <= count; ++k) {
      Chain& replacement = replacements[inner.edges[k]];
      if (k == 1) replacement.Append(ends[0]);
      replacement.Append(outer.GetPart(k - 1, k));
      if (k == count) replacement.Append(ends[1].GetReversed());
    }
    if (GetWorkingJournal()) GetWorkingJournal()->InsertCopy(*journal);
    const ZEOBody* strip = work.made.Add(engine.TakeStrip());
    for (const ZEODomain* shell : strip->GetDomains(2)) {
      for (int k = 1; k <= shell->GetNbCells(); ++k) {
        short orientation = 0;
        cells.Append(shell->GetCell(k, &orientation));
        orientations.Append(orientation * side * way);
      }
    }
  }
  if (cells.Size() == 0) return &result;
  for (const ZEODomain* domain : result.GetDomains()) {
    for (int k = 1; k <= domain->GetNbCells(); ++k) {
      short orientation = 0;
      cells.Append(domain->GetCell(k, &orientation));
      orientations.Append(orientation);
    }
  }
  ZEOBody* extended = work.made.Add(_ToolKit.CreateBodyFromListOfCells(cells, &orientations));
  if (!extended) return &result;
  for (Patch& patch : _Patches) {
    const Chain opposite = patch.onOpposite.GetReversed();
    Chain replaced;
    for (int k = 1; k <= opposite.GetNbEdges(); ++k) {
      const auto found = replacements.find(opposite.edges[k]);
      replaced.Append(found != replacements.end() ? found->second : opposite.GetPart(k - 1, k));
    }
    patch.onOpposite = replaced.GetReversed();
  }
  return extended;
}

// Orients edges that were moved along the direction like those from which they come. No when they are others.
bool Ext::FollowStraight(const Chain& from, Chain& moved) const {
  if (moved.edges.Size() != from.edges.Size()) return false;
  const double tolerance = _Tolerance.LargeResolutionForLengthTest();
  const auto areInLine = [&](const ZEOVertex* first, const ZEOVertex* second) {
    ZEOMathPoint points[2];
    first->GetPoint(points[0]);
    second->GetPoint(points[1]);
    return ((points[1] - points[0]) ^ *direction).Norm() <= tolerance;
  };
  moved.orientations.RemoveAll();
  for (int k = 1; k <= from.edges.Size(); ++k) {
    const auto &source = static_cast<const ZEOEdge&>(*from.edges[k]),
               &edge = static_cast<const ZEOEdge&>(*moved.edges[k]);
    const bool isAlike = areInLine(source.GetStartVertex(), edge.GetStartVertex()) &&
                         areInLine(source.GetEndVertex(), edge.GetEndVertex());
    if (!isAlike && !(areInLine(source.GetStartVertex(), edge.GetEndVertex()) &&
                      areInLine(source.GetEndVertex(), edge.GetStartVertex()))) {
      return false;
    }
    moved.orientations.Append(isAlike ? from.orientations[k] : -from.orientations[k]);
  }
  return true;
}

// 1 when the fill lies on the side to which the direction points, -1 on the other one, 0 where its ends disagree.
int Ext::GetSense(const Patch& fill) const {
  int senses[2];
  const Chain sides[] = {fill.start.GetReversed(), fill.end};
  for (const int k : {0, 1}) {
    ZEOMathPoint ends[2];
    sides[k].GetVertex(0)->GetPoint(ends[0]);
    sides[k].GetVertex(sides[k].GetNbEdges())->GetPoint(ends[1]);
    senses[k] = (ends[1] - ends[0]) * *direction < 0 ? -1 : 1;
  }
  return senses[0] == senses[1] ? senses[0] : 0;
}

bool Ext::IsAlongDirection(const ZEOEdge& edge) const {
  ZEOMathPoint ends[2];
  edge.GetStartVertex()->GetPoint(ends[0]);
  edge.GetEndVertex()->GetPoint(ends[1]);
  const ZEOMathVector way = ends[1] - ends[0];
  return edge.GetLength() <= way.Norm() + _Tolerance.ResolutionForLengthTest() &&
         (way ^ *direction).Norm() <= _Tolerance.LargeEpsgForAngleTest() * way.Norm();
}

bool Ext::IsOnPatch(const ZEOCell& guideCell, const Patch& patch) const {
  const ZEOWire& wire = *_Wires[patch.wire];
  const ZEOQDPolyWireLayout& layout = _Layouts[patch.wire];
  double places[2];
  if (const auto* edge = ZEOKVXCast<ZEOEdge>(&guideCell)) {
    if (!layout.GetEdgePlaces(*edge, places)) return false;
    const auto covers = [&](double shift) { return places[0] + shift < patch.to && places[1] + shift > patch.from; };
    return covers(0) || (layout.IsClosed() && covers(layout.GetLength()));
  }
  const int rank = wire.LocateVertex(static_cast<const ZEOVertex&>(guideCell));
  return rank >= 0 && patch.sweep == 0 && patch.from == patch.to && layout.GetVertexPlaces()[rank] == patch.from;
}

// ---------------------------------------------------------------------------------------------------------------------
// Inputs

int Ext::AddSweep(const Sweep& sweep) {
  sweeps.push_back(sweep);
  return sweep.isValid ? static_cast<int>(sweeps.size()) : 0;
}

int Ext::AddTransition(const Transition& transition) {
  const int count = static_cast<int>(sweeps.size());
  if (transition.previous < 1 || transition.previous > count || transition.next < 1 || transition.next > count)
    return 0;
  transitions.push_back(transition);
  const int number = static_cast<int>(transitions.size());
  sweeps[transition.previous - 1].nextTransition = sweeps[transition.next - 1].previousTransition = number;
  return number;
}

void Ext::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(&_Guide, ZEOReadInput);
  ZEOListPtrZEOIKVXObject cells, ofTransitions;
  for (const Sweep& sweep : sweeps) {
    AddInputBody(sweep.body, ZEOChangedInput);
    for (const ZEOListPtrZEOCell& list : {sweep.onGuide, sweep.opposite, sweep.removed}) {
      for (ZEOCell* cell : list) cells.Append(cell);
    }
  }
  for (const Transition& transition : transitions) {
    for (ZEOBody* body : {transition.previousBody, transition.nextBody, transition.shape}) ofTransitions.Append(body);
    for (const ZEOListPtrZEOVertex& list : {transition.previousVertices, transition.nextVertices}) {
      for (ZEOVertex* vertex : list) ofTransitions.Append(vertex);
    }
  }
  if (cells.Size() > 0) AddInputObjects(cells, ZEOReadInput);
  if (ofTransitions.Size() > 0) AddInputObjects(ofTransitions, ZEOReadInput);
  if (target) AddInputBody(target, ZEOFurtherInput);
}

// The cells of all sweeps and then those of all transitions follow each other in the recorded inputs.
void Ext::DescribeRecord(ZEOQDPolyRecord& record) {
  const bool isReading = record.IsReading();
  int next = 1;  // Of the recorded objects; the guide was the first one.
  const auto take = [&]() -> ZEOIKVXObject* { return recordedObjects.Get(++next); };
  const auto takeAll = [&](int count, auto& list) {
    record.Require(count >= 0 && count <= recordedObjects.Size() - next);
    for (int k = 0; k < count && record.IsSound(); ++k) {
      auto* cell =
          ZEOKVXCast<std::remove_pointer_t<typename std::remove_reference_t<decltype(list)>::value_type>>(take());
      record.Require(cell);
      list.Append(cell);
    }
  };
  int count = static_cast<int>(sweeps.size());
  record.Count("", count);
  if (isReading) record.Require(count == recordedBodies.Size());
  for (int k = 0; k < count && record.IsSound(); ++k) {
    int sizes[3] = {};
    if (!isReading) {
      const Sweep& sweep = sweeps[k];
      std::tie(sizes[0], sizes[1], sizes[2]) =
          std::tuple(sweep.onGuide.Size(), sweep.opposite.Size(), sweep.removed.Size());
    }
    for (int& size : sizes) record.Long("", size);
    if (!isReading) continue;
    Sweep sweep{ZEOKVXCast<ZEOBody>(recordedBodies[k + 1]), {}, {}, {}, false, false};
    record.Require(sweep.body);
    takeAll(sizes[0], sweep.onGuide);
    takeAll(sizes[1], sweep.opposite);
    takeAll(sizes[2], sweep.removed);
    if (!record.IsSound()) return;
    sweep.isProfile = sweep.body->IsHomogeneous(1);
    sweep.isValid = sweep.onGuide.Size() > 0 && sweep.opposite.Size() > 0;
    AddSweep(sweep);
  }
  int nbTransitions = static_cast<int>(transitions.size());
  record.Count("", nbTransitions, ZEOQDPolyRecord::FieldsLeft, 4);
  for (int k = 0; k < nbTransitions && record.IsSound(); ++k) {
    Transition transition = isReading ? Transition{0, 0} : transitions[k];
    record.Long("", transition.previous, 4);
    record.Long("", transition.next, 4);
    for (ZEOBody** body : {&transition.previousBody, &transition.nextBody, &transition.shape}) {
      bool isGiven = *body;
      record.Boolean("", isGiven, 4);
      ZEOIKVXObject* object = isReading ? take() : nullptr;
      if (isReading) *body = isGiven ? ZEOKVXCast<ZEOBody>(object) : nullptr;
    }
    for (ZEOListPtrZEOVertex* list : {&transition.previousVertices, &transition.nextVertices}) {
      int size = list->Size();
      record.Long("", size, 4);
      if (isReading) takeAll(size, *list);
    }
    if (record.Optional("", transition.direction, 5)) record.Direction("curLocalSpecDir", *transition.direction, 5);
    if (isReading && record.IsSound()) record.Require(AddTransition(transition) > 0);
  }
  if (record.Optional("_RefDirHasBeenSet", direction, 2)) record.Direction("_RefDraftDirection", *direction, 2);
  if (isReading) target = ZEOKVXCast<ZEOBody>(recordedTargets.Get(1));
}

void Ext::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpExt(out);
  ZEOQDPolyDumpHeading(out, 34, "#       ZEOQDPolyFillSweepRibbon         ", GetSoftwareConfiguration());
  out << "  * Guide Wire Body  = " << ZEOQDPolyNameAndTag{&_Guide} << "\n";
  if (direction) out << " Reference Draft Direction has been specified as input : " << *direction << "\n";
  if (target) out << " *** Extrapolation has been demanded *** Target Body  = " << ZEOQDPolyNameAndTag{target} << "\n";
  out << "  This PolyFillSweepRibbon operation defines " << kvxsetw(2) << static_cast<int>(sweeps.size())
      << " Sweep bodies to join by Fill \n";
  const auto dumpCells = [&](const char* title, const ZEOListPtrZEOCell& cells) {
    out << "   - " << cells.Size() << title << ", Tags = { ";
    for (int k = 1; k <= cells.Size(); ++k) out << (k > 1 ? ", " : "") << cells[k]->GetTag();
    out << " }\n";
  };
  int rank = 0;
  for (const Sweep& sweep : sweeps) {
    out << (sweep.isProfile ? "  Profile" : "  Sweep") << " Body [" << ++rank << "], "
        << ZEOQDPolyNameAndTag{sweep.body} << "\n";
    dumpCells(" free cells on guide", sweep.onGuide);
    dumpCells(" opposite cells from guide", sweep.opposite);
    if (sweep.removed.Size() > 0) dumpCells(" faces to remove", sweep.removed);
  }
  out << "  This PolyFillSweepRibbon operation defines " << kvxsetw(2) << static_cast<int>(transitions.size())
      << " specified transitions to connect successive sweep bodies\n";
  rank = 0;
  for (const Transition& transition : transitions) {
    out << (transition.shape ? "  Planar Transition [ " : "  Sweep Transition [ ") << ++rank
        << "], between Sweep Bodies ID = { " << transition.previous << ", " << transition.next << " }\n";
    if (transition.direction) out << " with a local spec direction = " << *transition.direction << "\n";
    if (transition.shape)
      out << " Spec body defining the local shape : " << ZEOQDPolyNameAndTag{transition.shape} << "\n";
    if (transition.HasCouples()) {
      out << " with explicit coupling between " << transition.previousVertices.Size()
          << " couples of previous/next vertices\n";
    }
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyFillSweepRibbonTopOper)

using Oper = ZEOQDPolyFillSweepRibbonTopOper;

int Oper::AddSweepBody(ZEOBody* body, const ZEOListPtrZEOCell& freeCellsOnGuide, const ZEOListPtrZEOCell& oppositeCells,
                       const ZEOListPtrZEOCell* facesToRemove) {
  if (!body) return 0;
  if (body->IsHomogeneous(1) && freeCellsOnGuide.Size() == 1) {
    if (auto* vertex = ZEOKVXCast<ZEOVertex>(freeCellsOnGuide[1])) return AddSweepProfileBody(body, vertex);
  }
  return GetExtension().AddSweep({body, freeCellsOnGuide, oppositeCells,
                                  facesToRemove ? *facesToRemove : ZEOListPtrZEOCell(), false,
                                  freeCellsOnGuide.Size() > 0 && oppositeCells.Size() > 0});
}
int Oper::AddSweepProfileBody(ZEOBody* wireBody, ZEOVertex* vertexOnGuide) {
  if (!wireBody) return 0;
  const auto* wire = wireBody->GetDomains().Size() == 1 ? ZEOKVXCast<ZEOWire>(wireBody->GetDomains()[1]) : nullptr;
  ZEOVertex* ends[2] = {};
  const bool isOpen = wire && wire->GetExtremities(ends[0], ends[1]) == 2;
  const bool isValid = isOpen && vertexOnGuide && (ends[0] == vertexOnGuide || ends[1] == vertexOnGuide);
  if (!isValid) return GetExtension().AddSweep({wireBody, {}, {}, {}, true, false});
  return GetExtension().AddSweep(
      {wireBody, {vertexOnGuide}, {ends[0] == vertexOnGuide ? ends[1] : ends[0]}, {}, true, true});
}
int Oper::AddSweepTransition(int previous, int next, ZEOBody* previousBody, ZEOBody* nextBody,
                             const ZEOListPtrZEOVertex* previousVertices, const ZEOListPtrZEOVertex* nextVertices) {
  Ext::Transition transition{previous, next, previousBody, nextBody};
  if (previousVertices) transition.previousVertices = *previousVertices;
  if (nextVertices) transition.nextVertices = *nextVertices;
  return GetExtension().AddTransition(transition);
}
int Oper::AddShapeTransition(int previous, int next, ZEOBody* shape, unsigned char) {
  // Other shapes than planes have no way to be filled in.
  if (!shape || !ZEOTopBodyTools::GetInfinitePlanarBodySurface(shape)) return 0;
  Ext::Transition transition{previous, next};
  transition.shape = shape;
  return GetExtension().AddTransition(transition);
}
int Oper::AddSweepTransition(int previous, int next, const ZEOMathDirection& direction) {
  Ext::Transition transition{previous, next};
  transition.direction = direction;
  return GetExtension().AddTransition(transition);
}
void Oper::SetRefDraftDirection(const ZEOMathDirection& direction) { GetExtension().direction = direction; }
void Oper::EnableExtrapolationBeyondTarget(ZEOBody* target) { GetExtension().target = target; }

void Oper::GetOutputBoundaryEdgesOnGuide(ZEOListPtrZEOCell& edges, ZEORawCollint& orientations, short* side) {
  ZEOQDPolyEdgeChain all;
  for (const Ext::Patch& patch : GetExtension().GetPatches()) all.Append(patch.onGuide);
  edges = all.edges;
  orientations = all.orientations;
  if (side) *side = edges.Size() > 0 ? 1 : 2;
}
void Oper::GetOutputOppositeBoundaryEdges(ZEOListPtrZEOCell& edges, ZEORawCollint& orientations, short* side) {
  ZEOQDPolyEdgeChain all;
  for (const Ext::Patch& patch : GetExtension().GetPatches()) all.Append(patch.onOpposite.GetReversed());
  edges = all.edges;
  orientations = all.orientations;
  if (side) *side = edges.Size() > 0 ? -1 : 2;
}
void Oper::GetAllOutputFillFaces(ZEOListPtrZEOCell& faces) {
  faces.RemoveAll();
  for (const Ext::Patch& patch : GetExtension().GetPatches()) {
    if (patch.sweep == 0) faces.Append(patch.faces);
  }
}
int Oper::GetNbInputSweepBodies() { return static_cast<int>(GetExtension().sweeps.size()); }
int Oper::GetNbOutputPatches() { return static_cast<int>(GetExtension().GetPatches().size()); }
int Oper::GetOutputSweepPatches(ZEORawCollint& patches, ZEORawCollint* bodies) {
  patches.RemoveAll();
  if (bodies) bodies->RemoveAll();
  int number = 0;
  for (const Ext::Patch& patch : GetExtension().GetPatches()) {
    ++number;
    if (patch.sweep == 0) continue;
    patches.Append(number);
    if (bodies) bodies->Append(patch.sweep);
  }
  return patches.Size();
}
int Oper::GetOutputFillPatches(ZEORawCollint& patches, ZEORawCollint* transitions, ZEORawCollint* previousBodies,
                               ZEORawCollint* nextBodies) {
  patches.RemoveAll();
  for (ZEORawCollint* list : {transitions, previousBodies, nextBodies}) {
    if (list) list->RemoveAll();
  }
  int number = 0;
  for (const Ext::Patch& patch : GetExtension().GetPatches()) {
    ++number;
    if (patch.sweep != 0) continue;
    patches.Append(number);
    if (transitions) transitions->Append(patch.transition);
    if (previousBodies) previousBodies->Append(patch.previous);
    if (nextBodies) nextBodies->Append(patch.next);
  }
  return patches.Size();
}
void Oper::GetOutputPatchCells(int patch, ZEOListPtrZEOCell& faces, ZEOListPtrZEOCell& edgesOnGuide,
                               ZEOListPtrZEOCell& oppositeEdges) {
  for (ZEOListPtrZEOCell* list : {&faces, &edgesOnGuide, &oppositeEdges}) list->RemoveAll();
  if (patch < 1 || patch > GetNbOutputPatches()) return;
  const Ext::Patch& found = GetExtension().GetPatches()[patch - 1];
  faces = found.faces;
  edgesOnGuide = found.onGuide.edges;
  oppositeEdges = found.onOpposite.edges;
}
int Oper::RetrieveInputBodyIDFromPatch(int patch) {
  return patch < 1 || patch > GetNbOutputPatches() ? 0 : GetExtension().GetPatches()[patch - 1].sweep;
}
int Oper::RetrievePatchesFromGuideCell(ZEOCell* guideCell, ZEORawCollint& patches, unsigned char fillOnly) {
  patches.RemoveAll();
  int number = 0;
  for (const Ext::Patch& patch : GetExtension().GetPatches()) {
    ++number;
    if (guideCell && (patch.sweep == 0 || !fillOnly) && GetExtension().IsOnPatch(*guideCell, patch))
      patches.Append(number);
  }
  return patches.Size();
}

ZEOQDPolyFillSweepRibbonTopOper* ZEOCreatePolyFillSweepRibbonTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                     ZEOBody* guide) {
  if (!ZEOQDPolyArePolyhedral(guide)) return nullptr;
  return ZEOQDPolyCreateTopOperator<ZEOQDPolyFillSweepRibbonTopOper>(factory, topData, *guide);
}

ZEOPolyhedralFillSweepRibbon* ZEOCreatePolyhedralFillSweepRibbon(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                 ZEOBody* guide) {
  return ZEOCreatePolyFillSweepRibbonTopOper(factory, topData, guide);
}

extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyFillSweepRibbon(ZEOKVXStream& stream, short level,
                                                                        short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  ZEOQDPolyFillSweepRibbonTopOper* loaded =
      ZEOCreatePolyFillSweepRibbonTopOper(loader.GetFactory(), &loader.GetTopData(), loader.GetReadInput<ZEOBody>(1));
  if (loaded) {
    auto& extension = static_cast<ZEOQDPolyFillSweepRibbonTopExt&>(loaded->GetPolyOperExtension());
    extension.recordedBodies = loader.GetChangedInputs();
    extension.recordedObjects = loader.GetReadInputs();
    extension.recordedTargets = loader.GetFurtherInputs();
  }
  return loader.Finish(loaded);
}
