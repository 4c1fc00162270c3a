// The run of the sculpting, and what it makes of its inputs first.

#include <algorithm>
#include <utility>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyInternalError.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTopoTools.h"
#include "ZEOQDPolySculptingMatterBodyEngine.h"
#include "ZEOQDPolySculptingTopExt.h"
#include "ZEOQDPolyUtilities/ZEOVolumePartitionBodyToolKit.h"
#include "ZEOTopologicalObjects/ZEOTopJournalTools.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "conversion/ZEOQDPolyOperUtil.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "framework/ZEOQDPolyVariables.h"

using Ext = ZEOQDPolySculptingTopExt;

void Ext::Clear() {
  ZEOQDPolyOperTopExt::Clear();
  _Held.RemoveAll();
  for (SideState& side : _Sides) side = SideState();
  _Skin = _BodyToSew = _Stopper = _PlaceOfCut = _PartitioningBody = _Scar = _SculptedBody = nullptr;
  _BodiesToSew.clear();
  _ScarOrientations = {};
  _MatterJournal.Reset();
  _ScarJournal.Reset();
  _SharingJournal.Reset();
  _Body = &_BodyToSculpt;
  _Stoppers.RemoveAll();
  _StopperPieces.RemoveAll();
  _SewnFaces.RemoveAll();
  _UsedCells.RemoveAll();
  _Progress = 2.0;
  _LiesOnSkin = _IsCombined = false;
  _Walls.RemoveAll();
  for (MatterBody& matter : options.matterBodies) matter.results = {};
}

int Ext::RunSteps() {
  if (CheckInputs() < 0) return E_FAIL;
  HRESULT code = Sculpt();
  if (code >= 0 && _SculptedBody) code = DivideMatterBodies();
  if (code < 0 || !_SculptedBody || HasBeenInterrupted()) {
    ForgetResults();
    return E_FAIL;
  }

  HandOverJournals();
  SetPendingError(nullptr);  // Steps may have failed without which there is a result all the same.
  for (const Side side : {Cut, Fill}) {
    ZEOBody*& volume = _Sides[side].volume;
    if (!options.sides[side].volume.isMade) volume = nullptr;
    _Held.Add(_Working.Release(volume));
  }
  _Held.Add(_Working.Release(_Scar));
  for (const MatterBody& matter : options.matterBodies) {
    for (ZEOBody* result : matter.results) _Held.Add(_Working.Release(result));
  }
  SetResult(_Working.Release(_SculptedBody));
  return S_OK;
}

// Null for another index than 1 to the number of matter bodies.
std::array<ZEOBody*, 2> Ext::TakeResultsOfMatterBody(int index) {
  if (index < 1 || index > std::ssize(options.matterBodies)) return {};
  const auto& [kept, removed] = options.matterBodies[index - 1].results;
  return {_Held.Release(kept), _Held.Release(removed)};
}

// They are removed with all that the run has made.
void Ext::ForgetResults() {
  for (SideState& side : _Sides) side.volume = nullptr;
  _Scar = nullptr;
  for (MatterBody& matter : options.matterBodies) matter.results = {};
}

void Ext::FinalizeOutputError() {
  const bool isExplained = GetPendingError() && !dynamic_cast<const ZEOQDPolyInternalError*>(GetPendingError());
  if (!isExplained && !HasBeenInterrupted()) {
    SetPendingError(
        ZEOQDPolyCreateError({.id = "QDPolyInPolyOperatorCurrentRestriction_ERR_9210", .operation = Operation}, {}));
  }
  ZEOQDPolyOperTopExt::FinalizeOutputError();
}

// Exact bodies may do when they are straight.
HRESULT Ext::CheckInputs() {
  ZEOListPtrZEOBody bodies;
  for (const MatterBody& matter : options.matterBodies) bodies.Append(matter.body);
  for (const SideOptions& side : options.sides) {
    for (const ImprintBody& imprint : side.imprints) bodies.Append(imprint.body);
  }
  for (const StopperBody& stopper : options.stoppers) bodies.Append(stopper.body);
  for (const ZEOBody* body : bodies) {
    if (ZEOTopTools::IsAKVXExactTopology(body) && !ZEOTopBodyTools::IsAStraightBody(GetSoftwareConfiguration(), body)) {
      return Fail("QDPolyInPolySculptingOpCXInput_ERR_9240");
    }
  }
  return S_OK;
}

HRESULT Ext::Sculpt() {
  _RunJournal.Reset(new ZEOKVXJournalList(GetSoftwareConfiguration()));
  for (SideState& side : _Sides) side.journal.Reset(new ZEOKVXJournalList(GetSoftwareConfiguration()));
  if (options.isSplitMode && !options.matterBodies.empty()) {
    _MatterJournal.Reset(new ZEOKVXJournalList(GetSoftwareConfiguration()));
  }
  if (options.scar.journal) _ScarJournal.Reset(new ZEOKVXJournalList(GetSoftwareConfiguration()));
  PrepareBodiesToSew();
  if (PrepareSkin() < 0 || PrepareImprints() < 0 || PrepareStopper() < 0) return E_FAIL;
  if (ComputeCutAndFillBodies() < 0 || ImprintBodies() < 0) return E_FAIL;
  for (const Side side : {Fill, Cut}) {
    if (BuildSideBody(side) < 0) return E_FAIL;
  }
  for (const Side side : {Fill, Cut}) {
    if (BuildScarBody(side) < 0) return E_FAIL;
  }
  if (JoinBodiesToSew() < 0 || BuildResultBody() < 0 || SetProgressionValue(95.0) < 0) return E_FAIL;
  ReportUnusedInputs();
  CompleteJournals();
  ReturnToGivenBody();
  return S_OK;
}

HRESULT Ext::RunStep(ZEOQDPolySubOperatorBase& step, double share) {
  const double start = std::exchange(_Progress, std::min(_Progress + share, 95.0));
  return RunSubOperator(step, start, _Progress);
}

HRESULT Ext::TryRunStep(ZEOQDPolySubOperatorBase& step, double share) {
  const double start = std::exchange(_Progress, std::min(_Progress + share, 95.0));
  return TryStep(step, start, _Progress);
}

// ---------------------------------------------------------------------------------------------------------------------
// The inputs

// The shells of volumes. Where volumes touch, both have their common face: a cut across it leaves only open pieces. So
// there, and when nothing is sewn, the skin has only the faces with matter on one side.
HRESULT Ext::PrepareSkin() {
  _IsVolumic = _Body->GetDimension() == 3;
  _Skin = _Body;
  if (!_IsVolumic) return S_OK;
  const bool doLumpsTouch = ZEOQDPolyTopoTools::DoBoxesMeet(_Body->GetDomains(3), _Tolerance.GetResolution());
  if (doLumpsTouch && ShareFacesOfLumps() < 0) return E_FAIL;
  const std::unique_ptr<ZEOVolumePartitionBodyToolKit> kit(
      ZEOCreateVolumePartitionBodyToolKit(_Body, GetSoftwareConfiguration()));
  if (!kit) return E_FAIL;
  kit->GetInternalFaces(_Walls);
  if (options.isSplitMode || HasWalls()) {
    _Skin = MakeOuterSkin(*kit);
    return _Skin ? S_OK : E_FAIL;
  }
  _Skin = _Working.Add(_PolyFactory.CreateBody());
  for (ZEODomain* shell : _Body->GetDomains(2)) _Skin->AddDomain(*shell);
  return S_OK;
}

// Lumps that touch get common faces as the volumes of one lump have them.
HRESULT Ext::ShareFacesOfLumps() {
  ZEOListPtrZEOBody lumps;
  for (ZEODomain* lump : _Body->GetDomains(3)) {
    lumps.Append(_Working.Add(_PolyFactory.CreateBody()));
    lumps.Last()->AddDomain(*lump);
  }
  const ZEORef<ZEOKVXJournalList> journal(new ZEOKVXJournalList(GetSoftwareConfiguration()));
  ZEOBody* shared = MakeBodiesCompatible(lumps, *journal, true);
  if (!shared) return E_FAIL;
  if (shared->GetNbDomains() == _Body->GetNbDomains()) return S_OK;  // They only come near to each other.
  _Body = shared;
  _SharingJournal = journal;
  return S_OK;
}

ZEOBody* Ext::MakeOuterSkin(const ZEOVolumePartitionBodyToolKit& volumes) {
  ZEOListPtrZEOFace faces;
  ZEORawCollint orientations;
  volumes.GetSkinFaces(faces, orientations);
  return _Working.Add(CreateBodyFromListOfCells(ZEOListPtrZEOCell(faces), &orientations));
}

// A tool of several shells becomes as many bodies.
void Ext::PrepareBodiesToSew() {
  _BodiesToSew = GetGivenBodiesToSew();
  if (_BodiesToSew.size() > options.bodiesToSew.size() && options.tool.body->GetNbDomains() > 1) {
    _BodiesToSew.pop_back();
    SplitTool();
  }
  for (const BodyToSew& sewn : _BodiesToSew) {
    if (!IsSewnAsWhole(sewn)) continue;
    for (const ZEOCell* face : sewn.body->GetCells(2)) _SewnFaces.Insert(face);
  }
}

// Else only what of it bounds the volumes belongs to the new skin. Imprints and stoppers may cut through it.
bool Ext::IsSewnAsWhole(const BodyToSew& sewn) const {
  return sewn.connecting[Cut] && sewn.connecting[Fill] && options.stoppers.empty() &&
         options.sides[Cut].imprints.empty() && options.sides[Fill].imprints.empty();
}

// Each with the connecting bodies whose boxes hold its border.
void Ext::SplitTool() {
  const auto split = [&](const ZEOBody* body) {
    ZEOListPtrZEOBody pieces;
    if (!body) return pieces;
    for (ZEODomain* domain : body->GetDomains()) {
      pieces.Append(_Working.Add(_PolyFactory.CreateBody()));
      pieces.Last()->AddDomain(*domain);
    }
    return pieces;
  };
  ZEOListPtrZEOBody connecting[] = {split(options.tool.connecting[Cut]), split(options.tool.connecting[Fill])};
  for (ZEOBody* piece : split(options.tool.body)) {
    const ZEOBody* border = _Working.Add(ComputeBoundary(*piece));
    if (!border) continue;
    BodyToSew sewn = {piece, options.tool.orientation, {}};
    for (const Side side : {Cut, Fill}) sewn.connecting[side] = TakePieceAround(*border, connecting[side]);
    _BodiesToSew.push_back(sewn);
  }
}

ZEOBody* Ext::TakePieceAround(const ZEOBody& border, ZEOListPtrZEOBody& pieces) const {
  ZEOMathBox inner;
  if (border.GetBoundingBox(inner) != S_OK) return nullptr;
  for (int rank = 1; rank <= pieces.Size(); ++rank) {
    ZEOMathBox outer;
    if (pieces[rank]->GetBoundingBox(outer) != S_OK) continue;
    if (!outer.IsContaining(inner, _Tolerance.GetResolution())) continue;
    ZEOBody* found = pieces[rank];
    pieces.RemoveAt(rank);
    return found;
  }
  return nullptr;
}

// Most steps take no exact bodies. The journals of both sides then begin with the given one.
HRESULT Ext::MakePolyhedral(ZEOBody*& body) {
  if (!ZEOTopTools::IsAKVXExactTopology(body)) return S_OK;
  ZEOTopData topData = MakeReportingTopData();
  body = _Working.Add(
      ZEOQDPolyOperUtil::ConvertExactBodyToPolyBody(&_PolyFactory, topData, body, ZEOKVXJournal::Modification));
  if (!body) return E_FAIL;
  for (const SideState& state : _Sides) state.journal->InsertCopy(*topData.GetJournal());
  return S_OK;
}

HRESULT Ext::PrepareImprints() {
  for (const Side side : {Cut, Fill}) {
    _Sides[side].imprints = options.sides[side].imprints;
    for (ImprintBody& imprint : _Sides[side].imprints) {
      if (MakePolyhedral(imprint.body) < 0) return E_FAIL;
    }
  }
  return S_OK;
}

// Several stoppers act as one.
HRESULT Ext::PrepareStopper() {
  _AnchoringLength = 0.0;
  for (const StopperBody& stopper : options.stoppers) {
    _Stoppers.Append(stopper.body);
    _AnchoringLength = std::max(_AnchoringLength, stopper.anchoringLength);
    if (MakePolyhedral(_Stoppers.Last()) < 0) return E_FAIL;
  }
  if (_Stoppers.Size() < 2) {
    _Stopper = _Stoppers.Get(1);
    return S_OK;
  }
  const ZEORef<ZEOKVXJournalList> journal(new ZEOKVXJournalList(GetSoftwareConfiguration()));
  _Stopper = MakeBodiesCompatible(_Stoppers, *journal);
  return _Stopper ? S_OK : E_FAIL;
}

// ---------------------------------------------------------------------------------------------------------------------
// After the sculpting

// From here on they begin with the body that was given.
void Ext::ReturnToGivenBody() {
  _Body = &_BodyToSculpt;
  if (!_SharingJournal) return;
  for (ZEORef<ZEOKVXJournalList>* journal :
       {&_RunJournal, &_MatterJournal, &_ScarJournal, &_Sides[Cut].journal, &_Sides[Fill].journal}) {
    if (!*journal) continue;
    const ZEORef<ZEOKVXJournalList> whole(new ZEOKVXJournalList(GetSoftwareConfiguration()));
    whole->InsertCopy(*_SharingJournal);
    whole->InsertCopy(**journal);
    *journal = whole;
  }
}

// Imprints and combined volumes divide cells of which no step tells everything. No step tells of edges inside a face,
// which are there where a volume touches itself, and where a face runs around it.
void Ext::CompleteJournals() {
  const auto hasEdgeInFace = [](const ZEOBody& volumes) {
    return std::ranges::any_of(volumes.GetCells(1), [&](const ZEOCell* edge) { return edge->IsOnBorder(volumes); });
  };
  const bool hasImprints = !options.sides[Cut].imprints.empty() || !options.sides[Fill].imprints.empty();
  if (hasImprints || _IsCombined || (_IsVolumic && hasEdgeInFace(*_SculptedBody))) {
    for (ZEOKVXJournalList* journal : GetJournals(true)) CompleteJournal(*journal, *_SculptedBody);
  }
  for (const SideState& side : _Sides) {
    if (side.volume && hasEdgeInFace(*side.volume)) CompleteJournal(*side.journal, *side.volume);
  }
}

void Ext::CompleteJournal(ZEOKVXJournalList& journal, ZEOBody& body) const {
  const ZEORef<ZEOPQDTopJournalTools> tools(ZEOPQDCreateTopJournalTools(&journal, &body));
  for (ZEOBody* input : GetInputs()) tools->AddInputBody(*input);
  tools->Complete(0, 1, 0, 0, 0, 1, 1, 0, 0);
}

void Ext::HandOverJournals() {
  GetWorkingJournal(1)->InsertCopy(*_RunJournal);
  for (const Side side : {Cut, Fill}) {
    ZEOKVXJournalList* asked = options.sides[side].volume.journal.Get();
    if (!asked) continue;
    ReportCellsApart(_Sides[side]);
    asked->InsertCopy(*_Sides[side].journal);
    asked->Tass();
  }
  if (!_ScarJournal) return;
  options.scar.journal->InsertCopy(*_ScarJournal);
  options.scar.journal->Tass();
}

// Whatever of the inputs is not in the volume is deleted there, and what it became on the way.
void Ext::ReportCellsApart(const SideState& state) {
  ZEOSetOfPtr sources;
  const ZEOListPtrZEOCell faces = state.volume ? state.volume->GetCells(2) : ZEOListPtrZEOCell();
  for (const ZEOGeometry* source : FindSources(faces, *state.journal)) sources.Insert(source);
  ZEOListPtrZEOGeometry unused, images;
  for (ZEOBody* body : GetInputs()) {
    for (ZEOGeometry* cell : CollectCells(*body)) {
      if (sources.Contains(cell)) continue;
      unused.Append(cell);
      state.journal->FindLasts(cell, images);
      unused.Append(images);
    }
  }
  if (unused.Size() > 0) state.journal->ReportDeletion(unused);
}

// By the sculpted body, or by the skin that was split for them.
HRESULT Ext::DivideMatterBodies() {
  if (options.matterBodies.empty()) return S_OK;
  ZEOKVXJournalList* journal = _PartitioningBody && _MatterJournal ? _MatterJournal.Get() : _RunJournal.Get();
  journal->Tass();
  ZEOBody* partitioningBody = _PartitioningBody ? _PartitioningBody : _SculptedBody;
  if (HasWalls()) {  // They divide no others.
    const std::unique_ptr<ZEOVolumePartitionBodyToolKit> kit(
        ZEOCreateVolumePartitionBodyToolKit(partitioningBody, GetSoftwareConfiguration()));
    partitioningBody = kit ? MakeOuterSkin(*kit) : nullptr;
    if (!partitioningBody) return E_FAIL;
  }
  for (MatterBody& matter : options.matterBodies) {
    ZEOQDPolySculptingMatterBodyEngine engine(*matter.body, _PolyFactory, GetSoftwareConfiguration(),
                                              matter.journals[0].Get(), matter.journals[1].Get());
    engine.SetCutVolume(_PlaceOfCut);
    engine.SetJournalModificationMode(CheckVersioningLevel(ZEOKVXVersionLevel_QDPolySculpting_MatterJournalModifMode));
    engine.AddPartitioningBody(partitioningBody, journal, _IsVolumic ? -1 : 1);
    if (engine.Compute() < 0) return E_FAIL;
    matter.results = engine.GetResults();
    for (ZEOBody* result : matter.results) _Working.Add(result);
  }
  return SetProgressionValue(99.0) < 0 ? E_FAIL : S_OK;
}
