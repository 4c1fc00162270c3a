// The working bodies of the run: every container and lid as a polyhedral body, and all of them as one operand, healed.

#include <algorithm>

#include "QDPolyBodyServices/ZEOQDPolyOperBodyJournal.h"
#include "WQ2CLAMP/ZEOMsgCatalog.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyHealingWithOverlay.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOQDModelInterfaces/ZEOKVXDiagnosis.h"
#include "ZEOQDModelInterfaces/ZEOTopOpInError.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyCavityExtractTopExt.h"
#include "ZEOTopologicalObjects/ZEOTopJournalTools.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "conversion/ZEOQDPolyTessBodyDriver.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "framework/ZEOQDPolyVariables.h"
#include "public/ZEOQDPolyTessBodyTopOper.h"

namespace {

// The id is looked for among the tessellation's diagnoses and is also given to the error that
// replaces them, so both uses depend on the same text.
constexpr char outOfRange[] = "QDPolyInOutOfRange_Input_ERR_9248";

}  // namespace

// Several bodies are combined into one that shares their domains.
HRESULT ZEOQDPolyCavityExtractTopExt::PrepareWorkingOperand() {
  if (PrepareWorkingBodies() < 0) return E_FAIL;
  if (_Run.workingBodies.Size() == 0) return S_OK;
  _Run.workingOperand = _Run.workingBodies[1];
  if (_Run.workingBodies.Size() > 1) {
    _Run.workingOperand = _Temporary.Add(_PolyFactory.CreateBody());
    for (ZEOBody* body : _Run.workingBodies) {
      for (ZEODomain* domain : body->GetDomains()) _Run.workingOperand->AddDomain(*domain);
    }
  }
  return SetWorkingOperand(*_Run.workingOperand);
}

HRESULT ZEOQDPolyCavityExtractTopExt::PrepareWorkingBodies() {
  GetWorkingJournal(1);
  // Has to come before the loop, since PrepareWorkingBody looks up the volumes to keep in the
  // tables filled here.
  PrepareFollowUp();
  // The entries share the progress from 1 to 5 evenly, null ones included. With 8 entries each
  // gets 0.5, so the third runs from 2.0 to 2.5.
  const double share = 4.0 / _ContainersAndLids.Size();
  double start = 1.0;
  for (ZEOBody* body : _ContainersAndLids) {
    if (body) {
      ZEOBody* working = PrepareWorkingBody(*body, start, start + share);
      if (!working) return E_FAIL;
      _Run.workingBodies.Append(working);
    }
    start += share;
  }
  return S_OK;
}

void ZEOQDPolyCavityExtractTopExt::PrepareFollowUp() {
  for (ZEOVolume* volume : options.volumesToKeep) {
    // The map holds the position in the list from 0, so the size is read before the new entry is
    // added.
    _Answers.followUpOfVolume.Insert(volume, static_cast<int>(_Answers.followUps.size()));
    ZEOQDPolyCavityVolumeFollowUp& followUp = _Answers.followUps.emplace_back();
    followUp.volume = volume;
  }
}

// Uses polyhedral bodies as they are. Returns null on failure.
ZEOBody* ZEOQDPolyCavityExtractTopExt::PrepareWorkingBody(ZEOBody& body, double start, double end) {
  // Picks the volumes to keep that lie in this body. FollowVolumes relies on this choice, as it
  // looks up each one in the map without testing whether it is there.
  ZEOListPtrZEOVolume volumesToKeep;
  if (!_Answers.followUps.empty()) {
    for (ZEOCell* volume : body.GetCells(3)) {
      if (_Answers.followUpOfVolume.Contains(volume)) volumesToKeep.Append(static_cast<ZEOVolume*>(volume));
    }
  }
  if (!ZEOTopTools::IsAKVXPolyhedralTopology(&body)) return Tessellate(body, volumesToKeep, start, end);
  if (AreLidsRequested()) _Run.lidFaces.Append(GetShellFaces(body));
  for (ZEOVolume* volume : volumesToKeep)
    _Answers.followUps[_Answers.followUpOfVolume.Get(volume)].current.Append(volume);
  return &body;
}

// Makes a polyhedral body with a sub-operator, then carries cell origins, lid faces and volumes to
// keep over from its tracker and journal. The result is registered with the temporaries, unlike a
// body that is used as it is. Returns null on failure.
ZEOBody* ZEOQDPolyCavityExtractTopExt::Tessellate(ZEOBody& body, const ZEOListPtrZEOVolume& volumesToKeep, double start,
                                                  double end) {
  if (ZEOTopBodyTools::GetInfinitePlanarBodySurface(&body)) {  // its tessellation would be as large as the model
    FailOutOfRange();
    return nullptr;
  }
  ZEOQDPolyTessBodyDriver driver;
  driver.DoAllowInvalidResult();
  ZEOQDPolySubOperator tessellation(MakeChildTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyTessBodyTopOper(&_PolyFactory, topData, &body, &driver);
  });
  if (!tessellation) return nullptr;
  tessellation->SetJournalType(ZEOKVXJournal::Modification);
  tessellation->SetSag(_Sag);
  if (_Step) tessellation->SetMaxStep(GetStep());
  if (_HasReverseFiliation) tessellation->EnableCellTracker();
  // Volumes to keep are followed through the journal, so its volume mode is switched on for them
  // even if the caller didn't ask for it.
  if (_VolumeJournalMode || volumesToKeep.Size() > 0) tessellation->EnableVolumeJournalMode();
  if (RunSubOperator(tessellation, start, end) != S_OK) {
    TranslateTessellationError();
    return nullptr;
  }

  ZEOBody* result = _Temporary.Add(tessellation.TakeResult());
  if (_HasReverseFiliation) TrackCells(*tessellation.operator->(), body, *result);
  ZEOKVXJournalList& journal = *tessellation.GetJournal();
  if (AreLidsRequested() && _HasThinFaceAnalysis) CollectLidFaces(body, journal);
  // Reads the images of the volumes before they are reported as deleted below.
  FollowVolumes(volumesToKeep, journal);
  if (volumesToKeep.Size() > 0 && !_VolumeJournalMode) {
    // The caller's journal doesn't name volumes.
    journal.ReportDeletion(ZEOListPtrZEOGeometry(result->GetCells(3)));
    journal.Tass();
  }
  // Comes last, so that the caller's journal gets the list after the volumes followed for internal
  // use were reported as deleted.
  InsertJournalOf(tessellation);
  return result;
}

// The requested step is only a lower limit: it is raised to ten times the sag and to a thousandth
// of the largest side of the bodies' boxes. A step of 5 with a sag of 0.2 and a side of 10000
// gives max(5, 2, 10) = 10. Call it only if there is a step, as it is read without a test.
double ZEOQDPolyCavityExtractTopExt::GetStep() const {
  double largest = 0.0;
  for (const ZEOBody* body : _ContainersAndLids) {
    ZEOMathBox box;
    ZEOMathPoint low, high;
    if (!body || body->GetBoundingBox(box) < 0 || box.GetExtremities(low, high) < 0) continue;
    largest = std::max({largest, high.GetX() - low.GetX(), high.GetY() - low.GetY(), high.GetZ() - low.GetZ()});
  }
  return std::max({*_Step, 10.0 * _Sag, 0.001 * largest});
}

// Writes the error's id and its diagnoses to the output, then replaces the error if at least one
// diagnosis says out of range. Other errors stay pending as they are.
void ZEOQDPolyCavityExtractTopExt::TranslateTessellationError() {
  const auto* error = dynamic_cast<const ZEOTopOpInError*>(GetPendingError());
  if (!error) return;
  constexpr char function[] = "ZEOQDPolyCavityExtractTopExt::PrepareWorkingBodies";
  ZEOKVXOutput& out = ZEOKVXOutput::GetOut();
  const ZEOListPtrZEOKVXDiagnosis& diagnoses = error->GetDiagnosisList();
  out << function << " topinerr " << error->GetMsgId() << " ndiags " << diagnoses.Size() << "\n";
  bool isOutOfRange = false;
  for (int rank = 1; rank <= diagnoses.Size(); ++rank) {
    out << function << " diag" << rank << " " << diagnoses[rank]->GetMsgId() << "\n";
    isOutOfRange |= diagnoses[rank]->GetMsgId() == outOfRange;
  }
  if (isOutOfRange) FailOutOfRange();
}

// Reports a body outside the model size, which is the caller's fault, as an error of the extraction.
void ZEOQDPolyCavityExtractTopExt::FailOutOfRange() {
  auto* error = new ZEOTopOpInError(outOfRange, "QDPolyOperators");
  error->SetNLSRequestParams(ZEOMsgCatalog::BuildMessage("QDPolyOperators", "QDPolyInPolyCavityExtract_ERR_9292"));
  SetPendingError(error);
}

// Appends what the journal gives as the last images of each volume. One volume may have several;
// images that aren't volumes are skipped.
void ZEOQDPolyCavityExtractTopExt::FollowVolumes(const ZEOListPtrZEOVolume& volumes, const ZEOKVXJournalList& journal) {
  for (ZEOVolume* volume : volumes) {
    ZEOListPtrZEOVolume& current = _Answers.followUps[_Answers.followUpOfVolume.Get(volume)].current;
    for (ZEOGeometry* image : journal.GetLasts(*volume)) {
      if (auto* working = ZEOKVXCast<ZEOVolume>(image)) current.Append(working);
    }
  }
}

// Stores the origin of each cell of the result that has exactly one. Cells with no or several
// origins get no entry here, and without a tracker none do.
void ZEOQDPolyCavityExtractTopExt::TrackCells(ZEOQDPolyTessBodyTopOper& tessellation, ZEOBody& body, ZEOBody& result) {
  const ZEORef tracker(tessellation.CreateCellTracker());
  if (!tracker) return;
  for (ZEOCell* cell : result.GetCells()) {
    ZEOListPtrZEOCell sources;
    tracker->GetOrigins(cell, &body, &result, sources);
    if (sources.Size() == 1) _Run.sources[cell] = sources;
  }
}

// ---------------------------------------------------------------------------------------------------------------------

// Returns whether the matter has to be built. That isn't necessary if nothing uses it.
bool ZEOQDPolyCavityExtractTopExt::IsMatterRequested() const {
  // Healing and wrapping in the same run need the matter, and so does each of the other requests.
  // HealAndFillWorkingOperand asks for voids only if all of them are absent.
  return (_Run.way.heals && _Run.way.wraps) || IsFlowRequested() || IsExteriorWrapRequested() ||
         options.volumesToKeep.Size() > 0 || ZEOQDPolyVariables::ZEOQDPolyCavityExtract_StreamAllBodies;
}

// Returns the distance up to which parts count as touching.
double ZEOQDPolyCavityExtractTopExt::GetHealingGap() const {
  // With a sag of 0.1, an internal gap of 2 and an opening of 5, levels below 2 give 0.1, levels 2
  // and 3 give 2.1, and levels from 4 up give max(2.1, 5) = 5. Options without a value count as 0.
  const int level = ZEOQDPolyVariables::ZEOQDPolyCavityExtract_BooleanHealingLevel;
  const double gap = _Sag + (level >= 2 ? options.internalGapSize.value_or(0.0) : 0.0);
  return level >= 4 ? std::max(gap, options.openingSize.value_or(0.0)) : gap;
}

// Gives common faces to parts that touch, and makes volumes of the matter and of every space between the parts. Holes
// stay open.
HRESULT ZEOQDPolyCavityExtractTopExt::HealAndFillWorkingOperand(ZEOBody*& healed) {
  // Cleared first, so that the caller finds null on each early return. S_FALSE means that there is
  // nothing to use, E_FAIL that a step failed.
  healed = nullptr;
  if (_Observer.GetNbOperands() != 1) return S_FALSE;
  auto& journal = *static_cast<ZEOQDPolyOperBodyJournal*>(_Observer.GetListOfOperandJournal()[1]);

  ZEOPolyBodyHealingWithOverlayOptions healing;
  healing.SetSoftwareConfiguration(GetSoftwareConfiguration());
  healing.SetQDTolerance(_Tolerance);
  healing.SetVolumePartition(1);
  healing.SetOnlyVoids(!IsMatterRequested());
  healing.SetOverlayTolerance(GetHealingGap());
  healing.SetHealingGap(GetHealingGap());
  healing.SetKeepDividing(2, true);
  healing.SetKeepExternal(2, true);
  // The smallest spaces and faces are derived from the sag: 0.1 gives a volume of 0.001, a
  // thickness of 0.12 and an area of 0.01.
  healing.SetMinSpacePartitionValue(_Sag * _Sag * _Sag);
  healing.SetMinSpacePartitionThickness(1.2 * _Sag);
  healing.SetMinFaceArea(_Sag * _Sag);
  ZEOPolyBodyHealingWithOverlay healer(healing);
  ZEORef<ZEOProgressCallbackAdapter> progress = StartChildProgressCallback(6.0, 60.0);
  healer.SetProgressCallback(progress.Get());
  ZEORef<ZEOPolyBody> polyResult;
  HRESULT code = healer.Run(journal.GetInputPolyBody(), nullptr);
  if (code >= 0) code = healer.GetResult(polyResult.Out(), &_Observer);
  // The child progress is ended in the first operand of the test, so that this also happens after
  // a failed healing.
  if (EndChildProgressCallBack(progress) < 0 || code < 0) return E_FAIL;
  if (!polyResult) return S_FALSE;  // nothing is enclosed

  ZEOKVXOutput::GetOut() << "HealedPolyBody defined and HealingHR succeeded : BuildResultBody\n";
  healed = ImportPartition(*polyResult, "HealAndFillWorkingOperand");
  if (!healed) return E_FAIL;
  // Cleaning comes before journaling, since it removes shells and updates the image body of the
  // journal.
  CleanFillingDomains(*healed, journal);
  ManageJournaling(*healed);
  return SetProgressionValue(65.0) < 0 ? E_FAIL : S_OK;
}

// Returns a temporary body, or null on failure.
ZEOBody* ZEOQDPolyCavityExtractTopExt::ImportPartition(ZEOPolyBody& polyResult, const char* step) {
  ZEOBody* body = nullptr;
  const HRESULT code = BuildResultBody(polyResult, body, nullptr);
  // Registered before the code is tested, so that a body from a failed build is held by the
  // temporaries too.
  _Temporary.Add(body);
  if (!body) {
    ZEOKVXOutput::GetOut() << " BuildResultBody returns NULL ZEOBody* in ZEOQDPolyCavityExtractTopExt::" << step
                           << "\n";
  }
  return code < 0 ? nullptr : body;
}

// Removes the shells, free or inside matter, that contain no part of the operand's faces.
bool ZEOQDPolyCavityExtractTopExt::CleanFillingDomains(ZEOBody& healed, ZEOQDPolyOperBodyJournal& journal) {
  // Collects the images of the operand's faces, against which the shells are tested below. A
  // single such face is enough to keep a shell. Faces without a cell journal add none.
  ZEOSetOfPtr images;
  for (ZEOCell* face : journal.GetInitialBody().GetCells(2)) {
    const ZEOQDPolyOperCellJournal* cellJournal = journal.GetPolyOperCellJournal(*face);
    ZEOListPtrZEOCell ofFace;
    if (cellJournal) cellJournal->GetImageCells(ofFace, 1, 0);
    for (const ZEOCell* image : ofFace) images.Insert(image);
  }
  bool isRemoved = false;
  const auto clean = [&](ZEOTopObject& owner, ZEODomain& shell) {
    for (const auto& [face, orientation] : shell.GetOrientedCells()) {
      if (images.Contains(face)) return;
    }
    owner.RemoveDomain(shell, 1);
    isRemoved = true;
  };
  for (ZEODomain* domain : healed.GetDomains()) {
    if (domain->GetDimension() == 2) clean(healed, *domain);
    if (domain->GetDimension() != 3) continue;
    for (const auto& [volume, orientation] : domain->GetOrientedCells()) {
      for (const auto& [shell, location] : volume->GetLocatedDomains()) {
        // Of a volume only inner shells may go; its outer boundary stays even if none of its faces
        // comes from the operand.
        if (location == ZEOLocationInside) clean(*volume, *shell);
      }
    }
  }
  // The journal was filled for the body as it was before the removal, so it gets the body again
  // with a new cell table.
  if (isRemoved) {
    const ZEORef cells(healed.CreateCellTable());
    journal.UpdateImageBody(&healed, cells.Get());
  }
  return isRemoved;
}
