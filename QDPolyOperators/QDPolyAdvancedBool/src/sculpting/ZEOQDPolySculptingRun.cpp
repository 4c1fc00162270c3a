// Sculpting: the run, with its reports and the results that it hands over at the end.

#include <algorithm>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyInternalError.h"
#include "ZEOQDPolySculptingMatterBodyEngine.h"
#include "ZEOQDPolySculptingTopExt.h"
#include "ZEOQDPolyUtilities/ZEOVolumePartitionBodyToolKit.h"
#include "ZEOTopologicalObjects/ZEOTopJournalTools.h"

using Ext = ZEOQDPolySculptingTopExt;

void Ext::Clear() {
  ZEOQDPolySculptingVolumes::Clear();
  _Held.RemoveAll();
  _BodyToSew = _PartitioningBody = _SculptedBody = _Scar = nullptr;
  _ScarOrientations = {};
  _IsCombined = false;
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
  SetPendingError(nullptr);  // steps may have failed that the result doesn't need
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

// Returns null bodies for an index outside 1 to the number of matter bodies.
std::array<ZEOBody*, 2> Ext::TakeResultsOfMatterBody(int index) {
  if (index < 1 || index > std::ssize(options.matterBodies)) return {};
  const auto& [kept, removed] = options.matterBodies[index - 1].results;
  return {_Held.Release(kept), _Held.Release(removed)};
}

// The bodies are removed with everything else that the run has made.
void Ext::ForgetResults() {
  for (SideState& side : _Sides) side.volume = nullptr;
  _Scar = nullptr;
  for (MatterBody& matter : options.matterBodies) matter.results = {};
}

void Ext::FinalizeOutputError() {
  const bool isExplained = GetPendingError() && !dynamic_cast<const ZEOQDPolyInternalError*>(GetPendingError());
  if (!isExplained && !HasBeenInterrupted()) {
    SetPendingError(ZEOQDPolyCreateError(Restriction, {}));
  }
  ZEOQDPolyOperTopExt::FinalizeOutputError();
}

HRESULT Ext::Sculpt() {
  if (PrepareInputs() < 0) return E_FAIL;
  StartJournals();
  if (BuildVolumes() < 0 || BuildScarBody(Fill) < 0 || BuildScarBody(Cut) < 0) return E_FAIL;
  if (JoinBodiesToSew() < 0 || BuildResultBody() < 0 || SetProgressionValue(95.0) < 0) return E_FAIL;
  ReportUnusedInputs();
  CompleteJournals();
  ReturnToGivenBody();
  return S_OK;
}

// ---------------------------------------------------------------------------------------------------------------------
// After the sculpting

// Reports inputs as deleted of which nothing is in the result. The part that a surface leaves outside the seam has
// nothing of the new skin, either.
void Ext::ReportUnusedInputs() {
  ZEOSetOfPtr inResult;
  if (!options.isSplitMode || options.splitsBodyToSculpt || _Inputs.isVolumic) inResult.Insert(_Inputs.body);
  for (const BodyToSew& sewn : _Inputs.bodiesToSew) {
    if (IsSewnAsWhole(sewn) && !SplitsSkin()) inResult.Insert(sewn.body);
  }
  ZEOListPtrZEOGeometry unused, ofNewSkin;
  for (ZEOBody* body : GetInputs()) {
    if (inResult.Contains(body)) continue;
    for (ZEOGeometry* cell : CollectCells(*body)) {
      const auto isHolding = [&](const ZEOBody* piece) {
        return piece && piece->IsHolding(static_cast<const ZEOCell&>(*cell));
      };
      if (isHolding(_SculptedBody)) continue;
      const bool isUsed =
          _UsedCells.Contains(cell) || isHolding(_Sides[Cut].scarPiece) || isHolding(_Sides[Fill].scarPiece);
      (isUsed ? ofNewSkin : unused).Append(cell);
    }
  }
  if (unused.Size() > 0) {
    for (ZEOKVXJournalList* journal : GetJournals(true)) journal->ReportDeletion(unused);
  }
  if (SplitsSkin() && !_Inputs.isVolumic && ofNewSkin.Size() > 0) _RunJournal->ReportDeletion(ofNewSkin);
}

// Makes all journals begin with the body that was given.
void Ext::ReturnToGivenBody() {
  _Inputs.body = &_BodyToSculpt;
  if (!_Inputs.sharing) return;
  for (ZEORef<ZEOKVXJournalList>* journal :
       {&_RunJournal, &_MatterJournal, &_ScarJournal, &_Sides[Cut].journal, &_Sides[Fill].journal}) {
    if (!*journal) continue;
    const ZEORef<ZEOKVXJournalList> whole(new ZEOKVXJournalList(GetSoftwareConfiguration()));
    whole->InsertCopy(*_Inputs.sharing);
    whole->InsertCopy(**journal);
    *journal = whole;
  }
}

// Completes journals where steps don't report everything. Imprints and combined volumes divide cells. Edges inside a
// face are never reported; they exist where a volume touches itself, and where a face runs around it.
void Ext::CompleteJournals() {
  const auto hasEdgeInFace = [](const ZEOBody& volumes) {
    return std::ranges::any_of(volumes.GetCells(1), [&](const ZEOCell* edge) { return edge->IsOnBorder(volumes); });
  };
  const bool hasImprints = !options.sides[Cut].imprints.empty() || !options.sides[Fill].imprints.empty();
  if (hasImprints || _IsCombined || (_Inputs.isVolumic && hasEdgeInFace(*_SculptedBody))) {
    for (ZEOKVXJournalList* journal : GetJournals(true)) CompleteJournal(*journal, *_SculptedBody);
  }
  for (const SideState& side : _Sides) {
    if (side.volume && hasEdgeInFace(*side.volume)) CompleteJournal(*side.journal, *side.volume);
  }
}

void Ext::CompleteJournal(ZEOKVXJournalList& journal, ZEOBody& body) const {
  const ZEORef<ZEOPQDTopJournalTools> tools(ZEOPQDCreateTopJournalTools(&journal, &body));
  for (ZEOBody* input : GetInputs()) tools->AddInputBody(*input);
  tools->Complete();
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

// Reports as deleted all input cells that aren't in the volume, and what they became on the way.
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

// Divides the matter bodies by the sculpted body, or by the skin that was split for them.
HRESULT Ext::DivideMatterBodies() {
  if (options.matterBodies.empty()) return S_OK;
  ZEOKVXJournalList* journal = _PartitioningBody && _MatterJournal ? _MatterJournal.Get() : _RunJournal.Get();
  journal->Tass();
  ZEOBody* partitioningBody = _PartitioningBody ? _PartitioningBody : _SculptedBody;
  if (HasWalls()) {  // walls don't divide other bodies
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
    engine.AddPartitioningBody(partitioningBody, journal, _Inputs.isVolumic ? -1 : 1);
    if (engine.Compute() < 0) return E_FAIL;
    matter.results = engine.GetResults();
    for (ZEOBody* result : matter.results) _Working.Add(result);
  }
  return SetProgressionValue(99.0) < 0 ? E_FAIL : S_OK;
}
