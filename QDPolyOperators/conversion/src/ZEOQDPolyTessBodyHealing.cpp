// Checks the body of a tessellation, and repairs it if it is invalid.

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeoPolySurface.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyAttributes.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"
#include "ZEOQDPolyObjects/ZEOQDPolyVars.h"
#include "ZEOQDPolyTessBodyWork.h"
#include "conversion/ZEOQDPolyTessBodyDriver.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyVariables.h"

bool ZEOQDPolyTessBodyTopExt::IsCheckExpected() const {
  // The driver is asked only outside the geo mode and if invalid results are allowed, so it must
  // exist in that case.
  return _GeoMode || !AllowsInvalidResult() || _Driver->YaForceBodyChecker() || ZEOQDPolyVars::qdpolychkcmp;
}

bool ZEOQDPolyTessBodyTopExt::IsHealingActivated() const {
  short dimension = 4;
  unsigned char isHomogeneous = 1;
  _InputBody.GetHighestDimension(dimension, isHomogeneous);
  // From the second level on, bodies of faces can be healed as well as volumes. A homogeneous body
  // of dimension 2 passes with 2 >= 2, but fails at the earlier level with 2 >= 3.
  const int smallest = CheckVersioningLevel(ZEOKVXVersionLevel_QDPolyTessBody_Healing_V2) ? 2 : 3;
  const int mode = ZEOQDPolyVars::qdpolychkheal;
  const bool isDefault = mode == 1 && isHomogeneous && dimension >= smallest, isForced = mode == 2;
  QDPOLYTRA("%s %d%s deflt_mode %s debug_mode %s\n", "ZEOQDPolyTessBodyTopExt::IsHealingActivated", dimension,
            isHomogeneous ? "HOM" : "HET", ZEOQDPolyTrueFalse(isDefault), ZEOQDPolyTrueFalse(isForced));
  // Mode 2 lifts the conditions on dimension and homogeneity, but not the one on the versioning
  // level.
  return (isDefault || isForced) && CheckVersioningLevel(ZEOKVXVersionLevel_QDPolyTessBody_Healing);
}

HRESULT ZEOQDPolyTessBodyTopExt::CheckAndRepair(Work& work) {
  chkcln_CheckBody(work);
  if (!work.GetCheck().IsValid()) Repair(work);
  // Asked for again after the repair, since remeshing may have moved on to the second check.
  const Check& last = work.GetCheck();
  if (_GeoMode && last.cleaner) FinalizeGeoPolyBody(*last.cleaner.operator->(), work._ChkIndex, last.rebuilt);
  // Healing doesn't update the anomalies of the check, so a healed body is accepted by its own
  // flag.
  if (last.IsValid() || work._Healed) return S_OK;

  ZEOError* error = nullptr;
  // The error describes the first check, even if a remeshed body was checked after it.
  ZEOQDPolyAnomaly::BuildError(work._chkclnope[0]->anomalies, GetSoftwareConfiguration(),
                               "QDPolyInPolyConversionOpe_ERR_9202", {}, error);
  SetPendingError(error);
  return E_FAIL;
}

// Finer meshes are tried first, since they keep the cells of the source.
void ZEOQDPolyTessBodyTopExt::Repair(Work& work) {
  // This must come first: it fills in the crossing faces and the validity of the source, which the
  // next steps depend on.
  chkcln_ProcessAnomalies(work);
  // In geo mode, remeshing is always tried. Otherwise it is tried only if the result has to be
  // valid and the source is not at fault itself.
  const bool isCurable = _GeoMode || (!AllowsInvalidResult() && work.GetCheck().isSourceValid);
  if (isCurable) RemeshCrossingFaces(work);
  if (work.GetCheck().IsValid()) return;
  const bool isCandidate = isCurable || ZEOQDPolyVariables::ZEOQDPolyTessBody_ForceHealOnInvalidInput;
  // _ForceHealOnInvalidResult heals without asking IsHealingActivated. Every other way needs its
  // consent.
  if (_ForceHealOnInvalidResult || (isCandidate && IsHealingActivated())) chkcln_HealBody(work);
}

// The body with new meshes is used if it is valid, or intersects itself no more than before.
void ZEOQDPolyTessBodyTopExt::RemeshCrossingFaces(Work& work) {
  constexpr const char* Label = "ZEOQDPolyTessBodyTopExt::InternalRun";
  // Refers to the list in the first check. It stays usable after the second check because that is
  // stored in a slot of its own.
  const std::vector<FacePair>& crossingFaces = work.GetCheck().crossingFaces;
  const bool isAllowed = CheckVersioningLevel(ZEOKVXVersionLevel_QDPolyTessBody_Remeshing_001);
  if (crossingFaces.empty() || (!isAllowed && !ZEOQDPolyVars::qdpolytessedit)) return;
  ZEOBody *former = work._WorkingBody, *remeshed = chkcln_TessUpdate(crossingFaces, work);
  if (!remeshed) return;

  work.Replace(remeshed);
  // Must be set before the body is checked again. With index 0, the new check would replace the
  // first one, and with it the list that crossingFaces refers to.
  work._ChkIndex = 1;
  chkcln_CheckBody(work);
  // Extracts the crossing pairs of the new body, which are counted next.
  chkcln_ProcessAnomalies(work);
  const std::size_t nbBefore = crossingFaces.size(), nbAfter = work.GetCheck().crossingFaces.size();
  const ZEOBody& body = *work._WorkingBody;
  constexpr int OnlyCrossings = 2;
  if (work.GetCheck().IsValid()) {
    QDPOLYTRA("%s : WorkingBody : %s(T%u)\n", Label, body.GetTypeName(), body.GetTag());
  } else if (ZEOQDPolyAnomaly::GetErrorLevel(work.GetCheck().anomalies) == OnlyCrossings && nbAfter <= nbBefore) {
    QDPOLYTRA("%s : Candidate for healing : %s(T%u)\n", Label, body.GetTypeName(), body.GetTag());
  } else {
    QDPOLYTRA("%s : Fallback to %s(T%u) from %s(T%u)\n", Label, former->GetTypeName(), former->GetTag(),
              body.GetTypeName(), body.GetTag());
    // Body, index and images go back together. Otherwise, healing would run the cleaner of one
    // body while the run continues with the other.
    work._WorkingBody = former;
    work._ChkIndex = 0;
    _Images.ClearDuplicates();
  }
  const char* change = nbAfter < nbBefore ? "-" : nbAfter == nbBefore ? "=" : "+";
  QDPOLYTRA("%s tessedit intersec_pairs before/after : %2zu => %2zu : %s\n", Label, nbBefore, nbAfter, change);
}

// Returns whether nothing but wires crosses. They may do so, since they bound nothing.
static bool DoOnlyWiresCross(const ZEOGeoPolyBody& checked) {
  using Diagnosis = ZEOPolyBodyGeoDiagnosis;
  // An entry counts as an error if one of the two lowest bits is set: 5 does, since 5 & 3 is 1,
  // but 4 doesn't.
  constexpr unsigned int ErrorBits = 3;
  ZEORef<ZEOPolyBodyAttributes> attributes;
  checked.GetPolyBody()->GetAttributes(attributes.Out());
  // The geometric diagnosis is used only if there is no other one. Without it, or if it reports a
  // failure of its own, the anomalies are kept.
  const Diagnosis* found = attributes && !attributes->GetDiagnosis() ? attributes->GetGeoDiagnosis() : nullptr;
  if (!found || found->GetError() != 0) return false;
  for (int i = 1; i <= found->GetNbErrors(); ++i) {
    ZEOPolyCell *cell = nullptr, *other = nullptr;
    const unsigned int error = found->GetErrorAt(i, cell, other);
    const bool isCrossing =
        error == Diagnosis::eBadEdge_SelfIntersecting || error == Diagnosis::eBadEdgeEdgeIntersection;
    if ((error & ErrorBits) && !isCrossing) return false;
  }
  return true;
}

void ZEOQDPolyTessBodyTopExt::chkcln_CheckBody(Work& work) {
  // Replaces whatever check was in the slot of the current index, so references into that one end
  // here.
  work._chkclnope[work._ChkIndex] = std::make_unique<Check>(_PolyFactory, MakeChildTopData(), *work._WorkingBody);
  Check& check = work.GetCheck();
  auto& cleaner = check.cleaner;
  if (!cleaner) return;
  // This run only checks. chkcln_HealBody runs the same cleaner a second time with 1.
  cleaner->DoCleaner(0);
  cleaner->SetMeshOriVsSurfacicShell(_MeshOriVsSurfacicShell);
  if (_VolumeJournalMode) cleaner->EnableVolumeJournalMode();
  if (_GeoMode && _EnableCanonicityTransfer) cleaner->EnableCanonicityOnPolyBody();
  if (cleaner.Run() < 0) {
    cleaner->GetErrors(check.anomalies);
    if (check.IsValid()) {
      QDPOLYTRA("%s error_first_run defined : checker failed\n", "ZEOQDPolyTessBodyTopExt::chkcln_CheckBody");
    }
    // Outside the geo mode, the operand of the cleaner is needed just for this test, so it is
    // registered for removal.
    const ZEOGeoPolyBody* checked = _GeoMode ? nullptr : work._BodiesToRemove.Add(cleaner->GetGeoPolyBodyOperand());
    if (checked && DoOnlyWiresCross(*checked)) ZEOQDPolyAnomaly::ReleaseList(check.anomalies);
  }
  check.rebuilt = cleaner.TakeResult();
  if (!check.rebuilt) return;
  // The cleaner may have built a new body while checking. The later steps must continue with that
  // one.
  work.Replace(check.rebuilt);
  _chk_array[RebuiltVolumes] = 1;
}

// Replaces the cells of the anomalies by those of the source, whose faces can be meshed again.
void ZEOQDPolyTessBodyTopExt::chkcln_ProcessAnomalies(Work& work) {
  constexpr const char* Label = "ZEOQDPolyTessBodyTopExt::chkcln_ProcessAnomalies";
  Check& check = work.GetCheck();
  QDPOLYTRA(check.IsValid() ? "%s No anomalies detected\n" : "%s Checking anomalies\n", Label);
  if (check.IsValid()) return;
  // The images must point from the current working body to the input before the anomalies are
  // translated.
  _Images.SetSource(*work._WorkingBody, _InputBody);
  ZEOQDPolyAnomaly::UpdateList(check.anomalies, _Images.GetSources(), 1);
  // Without healing, the crossing pairs aren't extracted here, so this check gives remeshing
  // nothing to work on.
  if (!_ForceHealOnInvalidResult && !IsHealingActivated()) return;

  constexpr const char* Verdicts[] = {"exact config valid", "exact config warning", "exact config invalid"};
  const bool checksAll = ZEOQDPolyVars::qdpolychkheal == 2;
  const int verdict = ZEOQDPolyAnomaly::CheckList(check.anomalies, GetSoftwareConfiguration(), 0, checksAll);
  QDPOLYTRA("%s %s\n", Label, Verdicts[verdict]);
  // Verdict 0 is valid, 1 a warning and 2 invalid. A source with mere warnings still counts as
  // valid.
  check.isSourceValid = verdict < 2;
  std::vector<int> statuses;
  ZEOQDPolyAnomaly::GetIntersectingPairs(check.anomalies, check.crossingFaces, statuses);
  QDPOLYTRA("%s extracted %zu intersecting pairs\n", Label, check.crossingFaces.size());
  DumpFAPairs(check.crossingFaces, statuses);
}

// If healing fails, there is no working body left.
void ZEOQDPolyTessBodyTopExt::chkcln_HealBody(Work& work) {
  constexpr const char* Label = "ZEOQDPolyTessBodyTopExt::chkcln_HealBody";
  // Belongs to the current index, and so to the body that is to be healed, whether it was remeshed
  // or not.
  auto& cleaner = work.GetCheck().cleaner;
  _chk_array[Healed] = 1;
  cleaner->SetConversionSAG(_FinalSAG);
  cleaner->DoCleaner(1);
  if (_GeoMode) cleaner->EnableSolidRemoval();
  if (GetCellTrackerWorkingJournal()) cleaner->EnableCellTracker();
  // Only S_OK counts as healed. Any other success code drops the body as well.
  work._Healed = cleaner.Run() == S_OK;
  work.Replace(work._Healed ? cleaner.TakeResult() : nullptr);
  if (!work._Healed) return;
  QDPOLYTRA("%s Healing succeeded, ret = %s(T%u)\n", Label, work._WorkingBody->GetTypeName(),
            work._WorkingBody->GetTag());
  // The journal of the healing is needed only for cell tracking, which was enabled above under the
  // same condition.
  if (!GetCellTrackerWorkingJournal()) return;
  const bool isAvailable = cleaner->DuplicateJournalForCellTracker(work._HealingCellTrackerJournal.Out());
  QDPOLYTRA("%s IsAvailable %s _HealingCellTrackerJournal %x\n", Label, ZEOQDPolyTrueFalse(isAvailable), isAvailable);
}
