#include "conversion/ZEOQDPolyTessBodyTopExt.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>

#include "PolyTessBodyBuilder.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactRecognition.h"
#include "ZEOQDPolyObjects/ZEOQDPolyAnomaly.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTopoTools.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"
#include "ZEOQDPolyObjects/ZEOQDPolyVars.h"
#include "ZEOTopologicalObjects/ZEOTopOperator.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "conversion/ZEOQDPolyTessBodyDriver.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyTransaction.h"
#include "framework/ZEOQDPolyVariables.h"
#include "public/ZEOQDPolyBodyChecker.h"

using Variables = ZEOQDPolyVariables;

namespace {

void TraceJournal(const char* title, const ZEOKVXJournalList& journal) {
  if (ZEOQDPolyVars::qdpolytracesactive < 1) return;
  QDPOLYTRA("%s %s :\n", "ZEOQDPolyTessBodyTopExt::RunOperator", title);
  journal.Dump(ZEOKVXOutput::GetOut());
}

void TracePairs(const std::vector<std::pair<ZEOFace*, ZEOFace*>>& pairs) {
  for (const auto& [first, second] : pairs) {
    QDPOLYTRA("%s : %s(T%u) / %s(T%u)\n", "DumpFAPairs", first->GetTypeName(), first->GetTag(), second->GetTypeName(),
              second->GetTag());
  }
}

}  // namespace

ZEOQDPolyTessBodyTopExt::ZEOQDPolyTessBodyTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body,
                                                 ZEOQDPolyTessBodyDriver* driver)
    : ZEOQDPolyOperTopExt(factory, topData), _InputBody(body), _Driver(driver), _Images(driver) {
  if (Variables::ZEOQDPolyTessBody_ExactSurfRefLevel >= 2) {
    _Options.surfaceReferences = Variables::ZEOQDPolyTessBody_ExactSurfRefLevel;
  }
  if (Variables::ZEOQDPolyTessBody_ExactCurveRefLevel > 0) {
    _Options.curveReferences = Variables::ZEOQDPolyTessBody_ExactCurveRefLevel;
  } else if (!ZEOQDPolyVersioningHelp::IsKVXStreamVersionNewerThan(1718)) {
    _Options.curveReferences = 0;
  }
}

ZEOQDPolyTessBodyTopExt::~ZEOQDPolyTessBodyTopExt() = default;

void ZEOQDPolyTessBodyTopExt::Clear() {
  ZEOQDPolyOperTopExt::Clear();
  _Images.RemoveAll();
  _Builder.reset();
  std::fill(std::begin(_chk_array), std::end(_chk_array), short(0));
}

// ---------------------------------------------------------------------------------------------------------------------
// The run

int ZEOQDPolyTessBodyTopExt::RunOperator() {
  const ZEOQDPolyTraceBlock trace("%s", "ZEOQDPolyTessBodyTopExt::RunOperator");
  Clear();
  ZEOQDPolyWorkingObjects working;
  ZEOBody* body = nullptr;
  if (ControlSAG() >= 0) {
    // The driver's image is the result of an earlier run, and not to be removed here.
    body = _Driver ? ZEOKVXCast<ZEOBody>(_Driver->ReadImage(&_InputBody)) : nullptr;
    if (!body) body = working.Add(Tessellate());
  }
  HRESULT code = body ? S_OK : E_FAIL;
  if (body && IsCheckExpected()) code = CheckAndRepair(body, working);

  if (code < 0 && (AllowsInvalidResult() || Variables::ZEOQDPolyTessBody_IgnorePolyCheckUp)) {
    SetPendingError(nullptr);
    code = S_OK;
  }
  if (code < 0 || !body) {
    if (_Driver) _Driver->CleanLocalMap();
    return code < 0 ? 1 : 0;
  }
  working.Release(body);
  HandOver(*body);
  return 0;
}

void ZEOQDPolyTessBodyTopExt::AfterRun() {
  ZEOQDPolyOperTopExt::AfterRun();
  if (!_EmptyBodyCache || !_Builder) return;
  QDPOLYTRA("%s EmptyBodyCache(TRUE)\n", "ZEOQDPolyTessBodyTopExt::AfterRun");
  _Builder->GetTessellation().EmptyBodyCache();
}

bool ZEOQDPolyTessBodyTopExt::AllowsInvalidResult() const { return _Driver && _Driver->YaAllowInvalidResult(); }

bool ZEOQDPolyTessBodyTopExt::IsCheckExpected() const {
  return !AllowsInvalidResult() || _Driver->YaForceBodyChecker() || ZEOQDPolyVars::qdpolychkcmp;
}

// Chooses the sag: the caller's within the range that suits the model, else that of the accuracy level.
HRESULT ZEOQDPolyTessBodyTopExt::ControlSAG() {
  constexpr const char* Label = "ZEOQDPolyTessBodyTopExt::ControlSAG";
  const std::unique_ptr<ZEOPQDTessParamAccess> access(
      ZEOPQDCreateTessParamAccess(_InputBody.GetContainer(), GetSoftwareConfiguration()));
  if (!access) return E_FAIL;
  if (_Options.sag.isGiven) {
    double smallest = 0.0, largest = 0.0;
    const HRESULT code = access->GetSagRange(smallest, largest);
    if (code >= 0) _FinalSAG = std::clamp(_Options.sag.value, smallest, largest);
    QDPOLYTRA("%s _SAGHasBeenSpecified input %f final %f\n", Label, _Options.sag.value, _FinalSAG);
    return code;
  }
  ZEOQDTessAccuracyLevel level = _InputAccuracyLevel;
  if (Variables::ZEOQDPolyTessBody_CoarseAccuracyAsDefault) level = CoarseTessAccuracy;
  if (Variables::ZEOQDPolyTessBody_FineAccuracyAsDefault) level = FineTessAccuracy;
  const HRESULT code = access->GetSagValue(level, _FinalSAG);
  constexpr const char* Names[] = {"FineTessAccuracy", "OptimizedTessAccuracy", "CoarseTessAccuracy"};
  QDPOLYTRA("%s _InputAccuracyLevel %s => SAG %f\n", Label, code < 0 ? "UnknownTessAccuracy" : Names[level], _FinalSAG);
  return code;
}

// The configuration variable goes before the caller's value; one that is no length turns the limit off.
ZEOQDPolyTessOptions::Limit ZEOQDPolyTessBodyTopExt::GetMaxStep() const {
  const char* text = Variables::ZEOQDPolyTessBody_MaxStepValue;
  if (!text) return _Options.maxStep;
  const double maxStep = std::atof(text);
  return {maxStep, maxStep > 0.0};
}

ZEOBody* ZEOQDPolyTessBodyTopExt::Tessellate() {
  ZEOKVXTessellateParam parameters(_FinalSAG);
  if (const ZEOQDPolyTessOptions::Limit maxStep = GetMaxStep(); maxStep.isGiven) parameters.SetStep(maxStep.value);
  if (_Options.maxAngle.isGiven) parameters.SetAngle(_Options.maxAngle.value);
  parameters.EnableVertexNormals(_Options.vertexNormals);
  parameters.EnableVertexTangents(_Options.vertexTangents);
  constexpr QDTessContext Conversion = 1;
  ZEORef tessellation(ZEOKVXCreateTessBody(&_InputBody, GetSoftwareConfiguration(), parameters, 0, 1, Conversion));
  if (!tessellation) return nullptr;

  if (_InputBody.GetNbDomains() == 0) {
    ZEOKVXOutput::GetOut()
        << "*** WARNING *** ERROR *** INPUTBODY *** NODOMAINS *** ZEOQDPolyTessBodyTopExt *** Freeze "
        << ZEOQDPolyTrueFalse(GetTopOperator()->GetFreezeMode() == 1) << "\n";
  }
  const PolyTessBodyBuilder::Target target = {_PolyFactory, GetSoftwareConfiguration(),
                                              _Driver ? _Driver->GetCloneManager() : nullptr, AllowsInvalidResult()};
  _Builder = std::make_unique<PolyTessBodyBuilder>(std::move(tessellation), _Options, target, _Images);
  return _Builder->ImportKVXTessBodyIntoZEOBody(_InputBody);
}

void ZEOQDPolyTessBodyTopExt::HandOver(ZEOBody& result) {
  if (GetTopOperator()->GetFreezeMode() == 1 && !ZEOQDPolyVars::qdpolytesschkfreeze) {
    ZEOQDPolyBodyFreeze(&result, GetSoftwareConfiguration());
  }
  SetResult(&result);
  if (ZEOKVXJournalList* journal = GetWorkingJournal()) {
    _Images.Report(*journal, _Options.journalType, _InputBody, _VolumeJournalMode);
    TraceJournal("Working journal", *journal);
  }
  if (ZEOKVXJournalList* journal = GetCellTrackerWorkingJournal()) {
    _Images.ReportAll(*journal, _Options.journalType);
    TraceJournal("ConversionCellTrackerJournal", *journal);
  }
  _Images.Publish(_InputBody, result);
}

// ---------------------------------------------------------------------------------------------------------------------
// Check and repair

ZEOQDPolyTessBodyTopExt::Findings::~Findings() { ZEOQDPolyAnomaly::ReleaseList(anomalies); }

HRESULT ZEOQDPolyTessBodyTopExt::CheckAndRepair(ZEOBody*& body, ZEOQDPolyWorkingObjects& working) {
  Findings findings;
  if (ZEOBody* rebuilt = working.Add(chkcln_CheckBody(*body, findings))) body = rebuilt;
  if (findings.anomalies.Size() == 0) return S_OK;
  chkcln_ProcessAnomalies(*body, findings);

  const bool isCurable = !AllowsInvalidResult() && findings.isSourceValid;
  if (isCurable && RemeshCrossingFaces(body, findings, working) == S_OK) return S_OK;

  const bool isHealing = (isCurable || Variables::ZEOQDPolyTessBody_ForceHealOnInvalidInput) && IsHealingActivated();
  if (isHealing || _ForceHealOnInvalidResult) {
    _chk_array[Healed] = 1;
    body = working.Add(chkcln_HealBody(*body));
    if (body) return S_OK;
  }
  BuildError(findings);
  return E_FAIL;
}

// A remeshed body without anomalies is a success. One that crosses itself no more than before is healed; else healing
// starts from the former body.
HRESULT ZEOQDPolyTessBodyTopExt::RemeshCrossingFaces(ZEOBody*& body, const Findings& before,
                                                     ZEOQDPolyWorkingObjects& working) {
  const bool isAllowed = CheckVersioningLevel(ZEOKVXVersionLevel_QDPolyTessBody_Remeshing_001);
  if (before.crossingFaces.empty() || (!isAllowed && !ZEOQDPolyVars::qdpolytessedit)) return E_FAIL;
  ZEOBody* remeshed = working.Add(chkcln_TessUpdate(before.crossingFaces, *body));
  if (!remeshed) return E_FAIL;

  Findings after;
  if (ZEOBody* rebuilt = working.Add(chkcln_CheckBody(*remeshed, after))) remeshed = rebuilt;
  chkcln_ProcessAnomalies(*remeshed, after);
  const std::size_t nbBefore = before.crossingFaces.size(), nbAfter = after.crossingFaces.size();
  const char* change = nbAfter < nbBefore ? "-" : nbAfter == nbBefore ? "=" : "+";
  QDPOLYTRA("%s tessedit intersec_pairs before/after : %2zu => %2zu : %s\n", "ZEOQDPolyTessBodyTopExt::InternalRun",
            nbBefore, nbAfter, change);

  const int level = ZEOQDPolyAnomaly::GetErrorLevel(after.anomalies);
  constexpr int OnlyCrossings = 2;
  if (level == 0 || (level == OnlyCrossings && nbAfter <= nbBefore)) {
    body = remeshed;
  } else {
    QDPOLYTRA("%s : Fallback to %s(T%u) from %s(T%u)\n", "ZEOQDPolyTessBodyTopExt::InternalRun", body->GetTypeName(),
              body->GetTag(), remeshed->GetTypeName(), remeshed->GetTag());
    _Images.ClearDuplicates();
  }
  return level == 0 ? S_OK : E_FAIL;
}

// The cleaner that mends domains is still to come.
ZEOBody* ZEOQDPolyTessBodyTopExt::chkcln_CheckBody(ZEOBody& body, Findings& findings) {
  const std::unique_ptr<ZEOQDPolyBodyChecker> checker(
      ZEOCreateQDPolyBodyChecker(&_PolyFactory, GetSoftwareConfiguration(), &body));
  if (!checker) return nullptr;  // An empty body has nothing to check.
  const bool checksMeshes =
      CheckVersioningLevel(ZEOKVXVersionLevel_PolyTessBody_IsZEOBodyReady) && !ZEOQDPolyVars::qdpolyforcek2;
  checker->SetCheckLevel(checksMeshes ? ZEOQDPolyBodyChecker::IsZEOBodyReady : ZEOQDPolyBodyChecker::CheckTopo);
  checker->Run();
  if (!checker->IsBodyValid()) checker->GetErrors(findings.anomalies);
  return nullptr;
}

// Takes the anomalies back to the source, whose faces can be meshed again.
void ZEOQDPolyTessBodyTopExt::chkcln_ProcessAnomalies(ZEOBody& body, Findings& findings) {
  constexpr const char* Label = "ZEOQDPolyTessBodyTopExt::chkcln_ProcessAnomalies";
  ZEOMapOfPtrToPtr sources = _Images.GetSources();
  sources.Set(&body, &_InputBody);
  ZEOQDPolyAnomaly::UpdateList(findings.anomalies, sources, 1);
  if (!_ForceHealOnInvalidResult && !IsHealingActivated()) return;

  constexpr const char* Verdicts[] = {"valid", "warning", "invalid"};
  const bool checksAll = ZEOQDPolyVars::qdpolychkheal == 2;
  const int verdict = ZEOQDPolyAnomaly::CheckList(findings.anomalies, GetSoftwareConfiguration(), 0, checksAll);
  QDPOLYTRA("%s exact config %s\n", Label, Verdicts[verdict]);
  findings.isSourceValid = verdict < 2;
  std::vector<int> statuses;
  ZEOQDPolyAnomaly::GetIntersectingPairs(findings.anomalies, findings.crossingFaces, statuses);
  QDPOLYTRA("%s extracted %zu intersecting pairs\n", Label, findings.crossingFaces.size());
  TracePairs(findings.crossingFaces);
}

bool ZEOQDPolyTessBodyTopExt::IsHealingActivated() const {
  const int mode = ZEOQDPolyVars::qdpolychkheal;
  if (mode == 0 || !CheckVersioningLevel(ZEOKVXVersionLevel_QDPolyTessBody_Healing)) return false;
  short dimension = 4;
  unsigned char isHomogeneous = 1;
  _InputBody.GetHighestDimension(dimension, isHomogeneous);
  const int smallest = CheckVersioningLevel(ZEOKVXVersionLevel_QDPolyTessBody_Healing_V2) ? 2 : 3;
  return mode == 2 || (isHomogeneous && dimension >= smallest);
}

// The cleaner that heals is still to come: an invalid body stays invalid, and the run fails.
ZEOBody* ZEOQDPolyTessBodyTopExt::chkcln_HealBody(ZEOBody&) { return nullptr; }

void ZEOQDPolyTessBodyTopExt::BuildError(const Findings& findings) {
  ZEOError* error = nullptr;
  ZEOQDPolyAnomaly::BuildError(findings.anomalies, GetSoftwareConfiguration(), "QDPolyInPolyConversionOpe_ERR_9202", {},
                               error);
  SetPendingError(error);
}

// ---------------------------------------------------------------------------------------------------------------------
// Meshing again

ZEOBody* ZEOQDPolyTessBodyTopExt::chkcln_TessUpdate(std::vector<FacePair> pairs, ZEOBody& body) {
  constexpr const char* Label = "ZEOQDPolyTessBodyTopExt::chkcln_TessUpdate";
  const ZEOQDPolyTraceBlock trace("%s", Label);
  const ZEOQDPolyTransaction transaction("tesseditsync");
  _chk_array[Synchronised] = 1;
  if (!_Builder) return nullptr;  // The body comes from another run.
  SortFacePairs(pairs);
  std::vector<ZEOCell*> changedCells;
  const HRESULT code = _Builder->SeparateFaces(_InputBody, pairs, changedCells);
  QDPOLYTRA("%s %s = %s\n", Label, "hres_remesh", ZEOQDPolyCodeName(code));
  if (code < 0) return nullptr;

  ZEOBody* duplicate = nullptr;
  if (!changedCells.empty() && ZEOQDPolyVars::qdpolytesssmartdup) duplicate = DuplicateListInBody(body, changedCells);
  if (duplicate) {
    _Builder->EditResultBody(changedCells);
  } else {
    QDPOLYTRA("%s no duplicate body, ncells2ed %zu\n", Label, changedCells.size());
  }
  std::vector<int> statuses;
  _Builder->GetTessellation().GetPairStatuses(statuses);
  for (std::size_t i = 0; i < statuses.size(); ++i) QDPOLYTRA("pair %zu status %d\n", i + 1, statuses[i]);
  return duplicate;
}

// The order follows from where the faces lie, so that it is the same in a replay: first by the low corner of the box,
// then by its size, both to the resolution; equal ones as they came.
void ZEOQDPolyTessBodyTopExt::SortFacePairs(std::vector<FacePair>& pairs) const {
  struct Place {
    std::array<long long, 6> box;
    int position;
    ZEOFace* face;
    bool operator<(const Place& other) const { return std::tie(box, position) < std::tie(other.box, other.position); }
  };
  std::vector<Place> places;
  ZEOMapOfPtrToInt ranks;
  const auto add = [&](ZEOFace* face) {
    if (ranks.Insert(face, 0) != S_OK) return;
    ZEOMathBox box;
    face->GetBoundingBox(box);
    Place place = {{}, static_cast<int>(places.size()), face};
    for (int axis = 0; axis < 3; ++axis) {
      const double low = box.GetLow().GetCoord(axis), size = box.GetHigh().GetCoord(axis) - low;
      place.box[axis] = std::llround(low / _Tolerance.GetResolution());
      place.box[3 + axis] = std::llround(size / _Tolerance.GetResolution());
    }
    places.push_back(place);
  };
  for (const auto& [first, second] : pairs) {
    add(first);
    add(second);
  }
  std::sort(places.begin(), places.end());
  for (std::size_t rank = 0; rank < places.size(); ++rank) ranks.Set(places[rank].face, static_cast<int>(rank));

  const auto ranksOf = [&ranks](const FacePair& pair) {
    return std::pair(ranks.Get(pair.first), ranks.Get(pair.second));
  };
  for (FacePair& pair : pairs) {
    if (ranks.Get(pair.first) > ranks.Get(pair.second)) std::swap(pair.first, pair.second);
  }
  std::sort(pairs.begin(), pairs.end(), [&](const FacePair& a, const FacePair& b) { return ranksOf(a) < ranksOf(b); });
  QDPOLYTRA("%s final pairs\n", "ZEOQDPolyTessBodyTopExt::SortFacePairs");
  TracePairs(pairs);
}

// The former body stays as it is: if the new one is no better, the run returns to it.
ZEOBody* ZEOQDPolyTessBodyTopExt::DuplicateListInBody(ZEOBody& body, const std::vector<ZEOCell*>& sources) {
  for (const ZEOCell* source : sources) {
    if (ZEOCell* image = _Images.FindImage(*source)) image->Touch(body);
  }
  ZEOBody* duplicate = ZEOTopTools::CreateBodyWithTheSameTypeOf(body);
  const ZEORef duplicator(ZEOQDPolyTopoTools::CreateSmartBodyDuplicator(body, *duplicate, GetTopData(), 1));
  duplicator->SetFullDuplication(1);
  if (duplicator->Run() == 0) {  // It failed.
    _PolyFactory.Remove(duplicate);
    return nullptr;
  }
  ZEOListPtrZEOCell cells;
  body.GetCells(cells);
  for (ZEOCell* cell : cells) _Images.SetDuplicate(*cell, static_cast<ZEOCell&>(*duplicator->GetImage(*cell)));
  return duplicate;
}
