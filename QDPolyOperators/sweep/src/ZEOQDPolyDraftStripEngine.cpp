/*
 * Builds one strip of faces between an input wire and its drafted offset. ComputeStrip drives the
 * run: it computes the offset wire unless one is already set, pairs the ends of open wires,
 * extends the strip to a target body if there is one, builds the faces as a ribbon, a fill or a
 * roof, and merges the extension into them. The offset wire, the couples and the filiation are
 * members that the earlier steps fill and the later ones read, so the order matters. ReadRibbon
 * may still replace the offset wire, because neighbouring strips must share their edges.
 */
#include "sweep/ZEOQDPolyDraftStripEngine.h"

#include <algorithm>
#include <deque>
#include <tuple>

#include "QDPolyBodyServices/ZEOQDPolyPointOnWire.h"
#include "QDPolyBodyServices/ZEOQDPolySetOfEdgePoints.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"
#include "extrusion/ZEOQDPolyStepOptions.h"
#include "framework/ZEOQDPolyErrorLocations.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOQDPolyDraftOffsetWireTopOper.h"
#include "public/ZEOQDPolyRibbonWireWireTopOper.h"
#include "roof/ZEOQDPolyRoofBuilder.h"
#include "sweep/ZEOQDPolySweepProfileMaster.h"
#include "sweep/ZEOQDPolySweepWireCoupling.h"

using Engine = ZEOQDPolyDraftStripEngine;

Engine::ZEOQDPolyDraftStripEngine(ZEOGeoPolyFactory& factory, ZEOBody& wire, const ZEOMathPlane& profilePlane,
                                  ZEOSoftwareConfiguration* configuration)
    : ZEOQDPolyWireStripEngine(factory, wire, configuration), _Plane(profilePlane) {}

Engine::~ZEOQDPolyDraftStripEngine() = default;

// Side 2 means that no side is chosen yet: the first draft with another side settles it, and a
// later draft may repeat that side or leave it at 2. After side 0, for example, a draft of side 2
// is accepted and one of side 1 is refused, before any value has changed. Without vertices, the
// angle and length become the common values; otherwise they are stored once per vertex, so that
// the three local lists stay equally long.
bool ZEOQDPolyDraftStripOptions::AddDraft(const ZEOQDPolySweepDraft& draft, const ZEOListPtrZEOVertex& vertices) {
  if (draftSide == 2) draftSide = draft.side;
  if (draft.side != 2 && draft.side != draftSide) return false;
  if (vertices.Size() == 0) {
    draftAngle = draft.angle;
    offsetValue = draft.length;
  }
  for (ZEOVertex* vertex : vertices) {
    localVertices.Append(vertex);
    localDraftAngles.push_back(draft.angle);
    localOffsetValues.push_back(draft.length);
  }
  return true;
}

// The three lists run in parallel, entry k of each describing the same edge, so they have to grow
// together.
void ZEOQDPolySideEdges::Append(const ZEOQDPolySideEdges& others) {
  edges.Append(others.edges);
  orientations.Append(others.orientations);
  sides.Append(others.sides);
}

// ---------------------------------------------------------------------------------------------------------------------
// The run

HRESULT Engine::ComputeStrip(ZEOKVXJournalList* journal, ZEOQDPolySideEdges* sideEdges) {
  if (sideEdges) *sideEdges = {};
  // The run collects its reports in a journal of its own, which is copied to the caller's at the
  // end. A run that fails before that adds nothing to the caller's journal.
  _Journal.Reset(journal ? new ZEOKVXJournalList(_Configuration.Get()) : nullptr);
  // Progress runs to 99 before the final 100. Without a target, the offset takes 0 to 66 and the
  // faces the rest; with one, the offset ends at 22, the extension at 88 and the faces at 99. A
  // given offset wire costs just 1.
  const double endOfOffset = options.offsetOnly ? 99 : _OffsetWire ? 1 : options.targetBody ? 22 : 66;
  const double startOfRibbon = options.targetBody ? 88 : endOfOffset;
  // This has to be noted before ComputeOffsetWire fills the same member: ComputeRibbon keeps the
  // vertices of a wire that was given, but not those of a computed one.
  _HasGivenOffsetWire = _OffsetWire;
  if (!_OffsetWire && ComputeOffsetWire(1, endOfOffset) < 0) return E_FAIL;
  // The extension looks up the ends of both wires to continue moved ends, so they are paired
  // first.
  PairExtremities();
  if (!options.offsetOnly) {
    // A failed extension isn't an error here: the strip is then built without it, and
    // MergeExtension has nothing to do.
    if (options.targetBody) ExtendToTarget(endOfOffset, startOfRibbon, sideEdges);
    if (HasBeenInterrupted() || BuildStrip(startOfRibbon, 99, sideEdges) < 0 || MergeExtension() < 0) return E_FAIL;
  }
  if (journal) journal->InsertCopy(*_Journal);
  return SetProgressValue(100) < 0 ? E_FAIL : S_OK;
}

// README.md explains this choice.
Engine::Kind Engine::ChooseKind() {
  if (IsLoneFlatStrip()) {
    // A lone flat strip that meets itself along open wires matches neither case and goes on to the
    // roof test below.
    if (!DoStripsMeet()) return Kind::Ribbon;
    if (IsAlongClosedWires()) return Kind::Fill;
  }
  return !_Roofs.empty() || IsRoof() ? Kind::Roof : Kind::Ribbon;
}

HRESULT Engine::BuildStrip(double start, double end, ZEOQDPolySideEdges* sideEdges) {
  const Kind kind = ChooseKind();
  QDPOLYTRA("A strip is a %s\n", kind == Kind::Fill ? "fill" : kind == Kind::Roof ? "roof" : "ribbon");
  if (kind == Kind::Fill) return FillFlatStrip(start, end);
  if (kind == Kind::Roof) return BuildRoof(sideEdges);
  // A failed ribbon is final, except for a lone flat strip along closed wires, which can still be
  // filled between its wires.
  if (ComputeRibbon(start, end, sideEdges) >= 0) return S_OK;
  // The part of the offset that faces an edge may lie beyond another part of the wire.
  if (!IsLoneFlatStrip() || !IsAlongClosedWires() || HasBeenInterrupted()) return E_FAIL;
  QDPOLYTRA("No ribbon can be built: it is a fill\n");
  // For a flat ribbon, ComputeOffsetWire may have left offsets that touch themselves as they were.
  // A fill needs them joined first. The ribbon has used up the progress range, so the fill gets an
  // empty one.
  JoinTouchingOffsets();
  return FillFlatStrip(end, end);
}

// Each operator gets a fresh journal, and none if the run keeps none. Its reports are copied to
// the run's journal after its result has been accepted, so rejected attempts leave no trace there.
ZEOTopData Engine::MakeTopData() const {
  const ZEORef<ZEOKVXJournalList> journal(_Journal ? new ZEOKVXJournalList(_Configuration.Get()) : nullptr);
  return ZEOTopData(_Configuration.Get(), journal.Get());
}

// ---------------------------------------------------------------------------------------------------------------------
// The offset wire

HRESULT Engine::FailAsCrossing() {
  _Error.Reset(ZEOQDPolyCreateError({.id = "QDPolyInPolyRibbonWireWireIntersectionInRes_ERR_9242"}, {}));
  return E_FAIL;
}

// May call itself again: with longer values if the offset hasn't passed `bodyToPass`, and with
// `keepsLongestOnly` if an open wire doesn't give exactly one open offset. The second case can't
// recur, as the flag is then set. These calls pass `end` twice because the progress range is
// already spent.
HRESULT Engine::ComputeOffsetWire(double start, double end, bool keepsLongestOnly) {
  ZEOQDPolySubOperator offset(MakeTopData(),
                              [&](ZEOTopData* topData) { return CreateOffsetOperator(topData, keepsLongestOnly); });
  const HRESULT code = TrySubOperator(offset, start, end);
  _Error.Reset(offset.TakeError());
  // Where the strip fills the space, a failed offset is an expected outcome: a newly created body
  // takes the place of the offset wire, and the operator's error is dropped.
  if (code != S_OK && FillsSpace()) {
    _Error.Reset();
    _OffsetWire = _Working.Add(_PolyFactory.CreateBody());
    return S_OK;
  }
  if (code != S_OK) return E_FAIL;
  const ZEOBody& wires = *offset.GetResult();
  // Unless inner loops may be removed, the offset must have as many domains as the input: two
  // wires that give three offsets, or one, are a failure.
  if (!options.innerLoopsRemoval && wires.GetDomains().Size() != GetInputBody().GetDomains().Size()) return E_FAIL;
  if (options.bodyToPass && Lengthen(wires)) return ComputeOffsetWire(end, end, keepsLongestOnly);
  const auto count = [](const ZEOBody& body, bool isClosed) {
    return std::ranges::count_if(ZEOQDPolyFacingWires::GetWires(body),
                                 [=](const ZEOWire* wire) { return (wire->IsClosed() != 0) == isClosed; });
  };
  // If the strip along an open wire meets itself between both ends, a closed offset takes the place of the open one.
  if (count(wires, false) < count(GetInputBody(), false) && count(wires, true) > count(GetInputBody(), true)) {
    // For example, one open input wire whose offset is a single closed wire gives 0 < 1 open and 1
    // > 0 closed wires.
    return FailAsCrossing();
  }
  // An open wire may also have closed offsets, in spaces behind a narrow passage.
  const bool isOpen = IsAlongOpenWire(), isClosed = IsAlongClosedWires();
  // The first attempt along an open wire keeps the inner loops, so several open pieces may come
  // out, or none. The second attempt lets the operator remove them.
  if (isOpen && !keepsLongestOnly && count(wires, false) != 1) return ComputeOffsetWire(end, end, true);
  // The couples have to be read before the wire coupling is recorded below, which takes them as
  // input.
  ReadOffset(*offset.operator->());
  const ZEOBody* const ownOffset = _OffsetWire = _Working.Add(offset.TakeResult());
  if (!isClosed && EndsElsewhere()) return FailAsCrossing();
  if (isClosed && JoinOffsets(end) < 0) return E_FAIL;
  // JoinOffsets may have put another wire in place of the operator's result. The operator's
  // reports are then left out, since they concern the replaced wire.
  if (_Journal && _OffsetWire == ownOffset) _Journal->InsertCopy(*offset.GetJournal());
  // Only a flat ribbon may pass a point where its offset touches itself.
  if (isOpen || (isClosed && (DoStripsMeet() || options.isOfVolume || !IsFlat()))) JoinTouchingOffsets();
  if (_WireCoupling && !DoStripsMeet()) {
    _CouplingRank = _WireCoupling->RecordCoupling(GetInputBody(), *_OffsetWire, _Couples);
  }
  // A roof for which no coupling was recorded, because its strips meet or because the rank is
  // still 0, is recorded as a loose step instead.
  if (_WireCoupling && _CouplingRank == 0 && IsRoof()) {
    _CouplingRank = _WireCoupling->RecordLooseStep(GetInputBody(), *_OffsetWire);
  }
  return S_OK;
}

// Lengthens the offset if it hasn't passed `bodyToPass`: where the input wire rises and falls, corners may end lower
// than their lengths suggest. Returns false if the offset has passed the body, and if it never will.
bool Engine::Lengthen(const ZEOBody& offsetWire) {
  constexpr int MaxNbTimes = 4;
  // The limit bounds the recursion of ComputeOffsetWire. Offsets up to a plane and offsets with
  // moved ends keep their values.
  if (_NbLengthenings == MaxNbTimes || options.offsetByPlane || !options.deviations.empty()) return false;
  ZEOQDPolySweepLengthComputer::Options missing;
  // With `bodyToPass`, both the common angle and the common length must be set, as they are read
  // here without a test. PrepareExtension sets them together.
  missing.draftAngle = *options.draftAngle;
  missing.side = options.draftSide;
  missing.perVertexMode = !options.localOffsetValues.empty();
  ZEOQDPolySweepLengthComputer computer(offsetWire, *options.bodyToPass, _Plane);
  // A missing length greater than the whole offset counts as out of reach. With an offset of 10, a
  // missing 3 leads to a new attempt with 13, while a missing 12 ends the search.
  if (computer.Run(missing) != S_OK || computer.GetGlobalLength() > *options.offsetValue) return false;
  ++_NbLengthenings;
  *options.offsetValue += computer.GetGlobalLength();
  // Local lengths grow by the same amount, so the differences between vertices remain.
  for (double& value : options.localOffsetValues) value += computer.GetGlobalLength();
  return true;
}

// Returns null if a value is missing.
ZEOQDPolyDraftOffsetWireTopOper* Engine::CreateOffsetOperator(ZEOTopData* topData, bool keepsLongestOnly) {
  const auto& [vertices, angles, lengths] =
      std::tie(options.localVertices, options.localDraftAngles, options.localOffsetValues);
  // A local list needs one value per local vertex; an empty one needs the common value instead.
  // Three vertices with two angles give no operator.
  const auto isGiven = [&](const std::vector<double>& local, const std::optional<double>& everywhere) {
    return local.empty() ? everywhere.has_value() : std::ssize(local) == vertices.Size();
  };
  if (!isGiven(angles, options.draftAngle) || !isGiven(lengths, options.offsetValue)) return nullptr;

  ZEOQDPolyDraftOffsetWireTopOper* offset = nullptr;
  if (options.offsetByPlane) {
    ZEOMathPlane target = _Plane;
    // In this mode the length moves the target plane along its normal, and neither common nor
    // local lengths are passed to the operator. If there are just local ones, the target is the
    // profile plane itself.
    target.SetOrigin(_Plane.GetOrigin() + options.offsetValue.value_or(0) * _Plane.GetNormal());
    offset = ZEOCreatePolyDraftOffsetWireTopOper(&_PolyFactory, topData, &GetInputBody(), target);
  } else {
    offset = ZEOCreatePolyDraftOffsetWireTopOper(&_PolyFactory, topData, &GetInputBody(), _Plane.GetNormal());
  }
  if (!offset) return nullptr;
  if (options.draftAngle) offset->SetDraftAngle(*options.draftAngle);
  if (options.offsetValue && !options.offsetByPlane) offset->SetOffsetValue(*options.offsetValue);
  // The lists of this library count from 1 and the vectors from 0, hence k - 1.
  for (int k = 1; k <= vertices.Size(); ++k) {
    if (!angles.empty()) offset->AppendLocalDraftAngle(*vertices[k], angles[k - 1]);
    if (!lengths.empty() && !options.offsetByPlane) offset->AppendLocalOffsetValue(*vertices[k], lengths[k - 1]);
  }
  // If an end is moved elsewhere, its edge is still moved as a whole: the next corner must keep its position.
  ZEOSetOfPtr goesElsewhere;
  for (const auto& deviation : options.deviations) goesElsewhere.Insert(deviation.vertex);
  // Planar directions are stored as for the left side and reversed for the right one.
  // ComputeOffsetVertexDirections applies the same factor when it measures a direction, so both
  // must change together.
  const double sense = options.draftSide == ZEOSideRight ? -1 : 1;
  for (int k = 1; k <= options.directedVertices.Size(); ++k) {
    ZEOVertex* vertex = options.directedVertices[k];
    ZEOMathDirection direction;
    // A vector too short to give a direction is skipped, and its vertex moves as if none had been
    // set.
    if (!goesElsewhere.Contains(vertex) &&
        ComputeDirectionFromPlaneVector(_Plane, sense * options.planarDirections[k - 1], direction)) {
      offset->AppendLocalPlanarDirection(*vertex, direction);
    }
  }
  for (const auto& [vertex, target, type] : options.deviations) offset->AppendLocalDeviation(*vertex, target, type);

  offset->SetDraftSide(options.draftSide);
  offset->SetRoundedMode(options.roundedMode);
  if (options.smoothBisectorMode) offset->EnableSmoothBisectorMode();
  if (options.coneEnvelope) offset->EnableConeEnvelopeBehavior();
  // Along closed wires the loops stay, because JoinOffsets deals with the offsets afterwards.
  // Along an open wire they stay until ComputeOffsetWire asks for the longest piece.
  const bool keepsLoops = IsAlongClosedWires() || (IsAlongOpenWire() && !keepsLongestOnly);
  if (options.innerLoopsRemoval && !keepsLoops) offset->EnableInnerLoopsRemoval();
  // This must be requested before the operator runs, under the same condition by which ReadOffset
  // fetches the result.
  if (NeedsFiliation()) offset->EnableOffsetVerticesFiliation();
  if (IsUpright()) ZEOQDPolyKeepAllPoints(*offset);
  return offset;
}

// The operator's lists of points belong to the caller.
void Engine::ReadOffset(ZEOQDPolyDraftOffsetWireTopOper& offset) {
  _Couples.clear();
  ZEOListPtrZEOVertex input, image;
  offset.GetCouplingVertices(input, image);
  for (int k = 1; k <= input.Size(); ++k) {
    _Couples.push_back({ZEORef<ZEOQDPolyPointDataOnCell>(new ZEOQDPolyVertexPoint(*input[k])),
                        ZEORef<ZEOQDPolyPointDataOnCell>(new ZEOQDPolyVertexPoint(*image[k]))});
  }
  ZEORawCollPV onInput, onOffset;
  offset.GetCouplingPointsOnEdges(onInput, onOffset);
  // Each raw pointer goes straight into a reference that takes over its release, so it must be
  // wrapped just once.
  const auto getPoints = [](void* points) {
    return ZEORef<ZEOQDPolyPointDataOnCell>(static_cast<ZEOQDPolySetOfEdgePtPositions*>(points));
  };
  for (int k = 1; k <= onInput.Size(); ++k) _Couples.push_back({getPoints(onInput[k]), getPoints(onOffset[k])});

  _Filiation.clear();
  if (!NeedsFiliation()) return;
  ZEOListPtrZEOVertex vertices;
  ZEORawCollPV first, second;
  offset.GetOffsetVerticesFiliation(vertices, first, second);
  const auto getPoint = [](void* point) { return ZEORef(static_cast<ZEOQDPolyPointOnWire*>(point)); };
  for (int k = 1; k <= vertices.Size(); ++k) {
    _Filiation.push_back({vertices[k], {getPoint(first[k]), getPoint(second[k])}});
  }
}

// Entry k of one list faces entry k of the other. Both lists stay empty if the input wires are
// closed or no facing wires are found.
void Engine::PairExtremities() {
  _InputExtremities.RemoveAll();
  _OffsetExtremities.RemoveAll();
  const auto isClosed = [](const ZEOWire* wire) { return wire->IsClosed(); };
  if (std::ranges::all_of(ZEOQDPolyFacingWires::GetWires(GetInputBody()), isClosed)) return;
  std::deque<ZEOQDPolyFacingWires> facing;
  if (ZEOQDPolyFacingWires::Find(GetInputBody(), *_OffsetWire, _Couples, {}, facing) < 0) return;
  for (const ZEOQDPolyFacingWires& pair : facing) {
    ZEOVertex* ends[2][2];
    for (const int side : {0, 1}) {
      // A wire without two ends adds nothing on its side. An open wire that faces a closed one
      // thus leaves lists of different sizes, which is why readers compare the sizes before they
      // pair entries.
      if (pair.GetWire(side).GetExtremities(ends[side][0], ends[side][1]) != 2) continue;
      (side == 0 ? _InputExtremities : _OffsetExtremities).Append(ZEOListPtrZEOVertex{ends[side][0], ends[side][1]});
    }
  }
}

void Engine::GetExtremityVertexPairs(ZEOListPtrZEOVertex& input, ZEOListPtrZEOVertex& offset) const {
  input = _InputExtremities;
  offset = _OffsetExtremities;
}

// ---------------------------------------------------------------------------------------------------------------------
// The faces

HRESULT Engine::ComputeRibbon(double start, double end, ZEOQDPolySideEdges* sideEdges) {
  ZEOQDPolySubOperator ribbon(MakeTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyRibbonWireWireTopOper(&_PolyFactory, topData, &GetInputBody(), _OffsetWire, 1);
  });
  if (!ribbon) return E_FAIL;
  for (const auto& [reference, target] : _Couples) ribbon->SetCouplingPoints(reference.Get(), target.Get());
  if (strip.skeletonMode) {
    ribbon->EnableSkeletonMode();
  } else if (!options.keepFinalAutoCheck) {
    ribbon->DisableFinalAutoCheck();
  }
  if (options.isOfVolume) ribbon->CutAlongCommonDiagonals(options.isCutFromStart);
  // The input wire of the first strip is an outer boundary and gets its own journal information.
  // Later strips begin at edges that the strip before them already uses, so these must be kept.
  if (strip.isFirst) {
    ribbon->AddInformationToBoundariesFromRef(1);
  } else {
    ribbon->KeepToRefVertices();
    ribbon->DoKeepUntouchedRefBoundaries();
  }
  if (_HasGivenOffsetWire) ribbon->KeepToTargetVertices();
  if (options.mayHaveGaps) ZEOQDPolyAllowGaps(*ribbon.operator->());
  // The offset wire is an outer boundary only if nothing follows. With an extension or a next
  // strip, its edges are shared and stay untouched where possible.
  if (strip.isLast && !_Extension) {
    ribbon->AddInformationToBoundariesFromTarget(2);
  } else {
    ribbon->DoKeepUntouchedTargetBoundaries();
  }
  ribbon->AddInformationToRibbonFaces(strip.faceJournalInfo);
  ribbon->AddInformationToSideBoundaries(strip.sideJournalInfo);

  const HRESULT code = TrySubOperator(ribbon, start, end);
  _Error.Reset(ribbon.TakeError());
  if (code != S_OK) return E_FAIL;
  // The operator can succeed with a strip that is folded over itself; this is rejected before
  // anything is recorded.
  if (IsFolded(*ribbon.GetResult())) return FailAsCrossing();
  if (_Journal) _Journal->InsertCopy(*ribbon.GetJournal());
  _Strip = _Working.Add(ribbon.TakeResult());
  return ReadRibbon(*ribbon.operator->(), sideEdges);
}

// Strips share the edges between them. On a wire in between, these must be the wire's own edges.
HRESULT Engine::ReadRibbon(const ZEOQDPolyRibbonWireWireTopOper& ribbon, ZEOQDPolySideEdges* sideEdges) {
  if (sideEdges) {
    for (const bool isEnd : {false, true}) {
      ZEOListPtrZEOEdge edges;
      ZEORawCollint orientations;
      short side = 2;
      if (isEnd) {
        ribbon.GetRibbonBoundaryEdgesFromEndRefWireVtx(edges, &orientations, &side);
      } else {
        ribbon.GetRibbonBoundaryEdgesFromStartRefWireVtx(edges, &orientations, &side);
      }
      // On closed wires, the edge lies inside the strip. `side` is that of the first wire.
      for (int k = 1; k <= edges.Size(); ++k) {
        // With side 0, an edge of orientation 1 is left out and one of orientation -1 is kept;
        // with another side it is the other way round. Kept edges are marked -1 at the start and 1
        // at the end.
        const bool isClosed = (side == 0) == (orientations[k] > 0);
        if (!isClosed) sideEdges->Append({{edges[k]}, {1}, {isEnd ? 1 : -1}});
      }
    }
  }
  // The preceding strip already holds the edges of this wire, so a ribbon that changed them would
  // no longer fit it.
  if (!strip.isFirst && ribbon.GetTouchedStatusForRefWireBody()) return E_FAIL;
  ribbon.GetRibbonBoundaryEdgesFromRefWireBody(_OnInput.cells, &_OnInput.orientations, &_OnInput.side);
  // The extension was built on the offset wire as it was, so a change there is a failure.
  // `_OnOffset` already holds the far boundary of the extension and must not be overwritten with
  // the edges in between.
  if (_Extension) return ribbon.GetTouchedStatusForTargetWireBody() ? E_FAIL : S_OK;
  ribbon.GetRibbonBoundaryEdgesFromTargetWireBody(_OnOffset.cells, &_OnOffset.orientations, &_OnOffset.side);
  if (strip.isLast || !ribbon.GetTouchedStatusForTargetWireBody()) return S_OK;

  // The offset wire was changed: the next strip begins at its new edges.
  if (_Journal) ZEOQDPolyBasicToolKit::DeleteReportingWireCellsFromJournal(*_OffsetWire, *_Journal, 1, 0);
  // The reports on the old wire have to be deleted before this assignment, while the member still
  // refers to it.
  _OffsetWire = _Working.Add(_ToolKit.CreateBodyFromListOfCells(_OnOffset.cells));
  if (!_OffsetWire) return E_FAIL;
  if (_Journal) ReportNewEnds();
  return S_OK;
}

// Reports vertices at which the strip ends inside an edge as created from that edge.
void Engine::ReportNewEnds() {
  for (const ZEOWire* wire : ZEOQDPolyFacingWires::GetWires(*_OffsetWire)) {
    if (wire->IsClosed()) continue;
    const int count = wire->GetNbEdges();
    // Vertices of a wire count from 0 and its edges from 1: a wire of three edges ends at vertices
    // 0 and 3, beside edges 1 and 3.
    for (const auto& [vertex, edge] :
         {std::pair(wire->GetVertex(0), wire->GetEdge(1)), std::pair(wire->GetVertex(count), wire->GetEdge(count))}) {
      // A vertex that already has a source in the journal keeps it and isn't reported twice.
      if (_Journal->GetFirsts(*vertex).Size() == 0) _Journal->ReportCreation(_Journal->GetFirsts(*edge), vertex);
    }
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// Directions in the profile plane

bool Engine::ProjectVectorOnProfilePlane(const ZEOMathVector& vector, ZEOMathVector2D& inPlane) const {
  // The two products are the coordinates along the plane's axes. A projection of (3, 4) is
  // returned as (0.6, 0.8). A vector almost along the normal has hardly any projection: it is
  // returned without being normalised, and the result is false.
  const ZEOMathVector2D projected(vector * _Plane.GetFirstDirection(), vector * _Plane.GetSecondDirection());
  const bool isLong = projected.Norm() > _Tolerance.ResolutionForLengthTest();
  inPlane = isLong ? ZEOMathDirection2D(projected) : projected;
  return isLong;
}

bool Engine::ComputeDirectionFromPlaneVector(const ZEOMathPlane& plane, const ZEOMathVector2D& vector,
                                             ZEOMathDirection& direction) {
  // The direction is set before the length is tested, so callers may use it only if the result is
  // true.
  direction = ZEOMathDirection(vector.GetX() * plane.GetFirstDirection() + vector.GetY() * plane.GetSecondDirection());
  return vector.SquareNorm() > ZEOGetDefaultTolerance().SquareEpsgForLengthTest();
}

// An offset vertex keeps the direction of its source, if that has one. At the ends of arcs, and at ends that were moved
// elsewhere, the direction leads from the source to the vertex. Inner corners have none, as they move farther than the
// edges beside them.
void Engine::ComputeOffsetVertexDirections(ZEOListPtrZEOVertex& vertices,
                                           std::vector<ZEOMathVector2D>& directions) const {
  vertices.RemoveAll();
  directions.clear();
  if (options.directedVertices.Size() == 0 && !options.roundedMode) return;
  const double sense = options.draftSide == ZEOSideRight ? -1 : 1;
  // Ranks start at 1, so that 0 can stand for a vertex without a direction.
  ZEOMapOfPtrToInt directionOf;
  for (int k = 1; k <= options.directedVertices.Size(); ++k) directionOf.Set(options.directedVertices[k], k);
  const auto addWay = [&](const ZEOVertex& source, ZEOVertex& vertex) {
    ZEOMathPoint from, to;
    ZEOMathVector2D direction;
    source.GetPoint(from);
    vertex.GetPoint(to);
    if (!options.roundedMode || !ProjectVectorOnProfilePlane(sense * (to - from), direction)) return;
    vertices.Append(&vertex);
    directions.push_back(direction);
  };
  // The images of each source are counted in a first pass, because a single image can't tell
  // whether its source has others.
  std::vector<std::pair<const ZEOVertex*, ZEOVertex*>> moved;
  ZEOMapOfPtrToInt nbImages;
  for (const auto& [vertex, sources] : _Filiation) {
    // A vertex with two sources is an inner corner and one with none has no origin, so exactly one
    // source is required.
    if (!sources[0] == !sources[1]) continue;
    const ZEOVertex* source = (sources[0] ? sources[0] : sources[1])->GetCellPoint().GetEquivalentVertex();
    if (!source) continue;
    moved.emplace_back(source, vertex);
    nbImages.Set(source, nbImages.Get(source) + 1);
  }
  ZEOSetOfPtr known;
  for (const auto& [source, vertex] : moved) {
    const int nbKnown = vertices.Size();
    // A given direction takes precedence. Otherwise, a source with two images, for example, has
    // become an arc, and each image gets its own way from the source, provided that the mode is
    // rounded.
    if (const int rank = directionOf.Get(source)) {
      vertices.Append(vertex);
      directions.push_back(options.planarDirections[rank - 1]);
    } else if (nbImages.Get(source) > 1) {
      addWay(*source, *vertex);
    }
    if (vertices.Size() > nbKnown) known.Insert(vertex);
  }
  if (_InputExtremities.Size() != _OffsetExtremities.Size()) return;
  for (int k = 1; k <= _InputExtremities.Size(); ++k) {
    const auto isAtEnd = [&](const auto& deviation) { return deviation.vertex == _InputExtremities[k]; };
    // Insert does two jobs: it reports an end that already has a direction, which is skipped, and
    // marks a new one. It comes after the test for a deviation, so that other ends aren't marked.
    if (!std::ranges::any_of(options.deviations, isAtEnd) || known.Insert(_OffsetExtremities[k]) == S_FALSE) continue;
    addWay(*_InputExtremities[k], *_OffsetExtremities[k]);
  }
}
