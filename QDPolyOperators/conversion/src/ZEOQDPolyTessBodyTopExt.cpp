#include "conversion/ZEOQDPolyTessBodyTopExt.h"

#include <algorithm>
#include <array>
#include <atomic>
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
#include "framework/ZEOQDPolySubOperator.h"
#include "framework/ZEOQDPolyTransaction.h"
#include "framework/ZEOQDPolyVariables.h"
#include "public/ZEOQDPolyBodyCheckerCleanerTopOper.h"

using Variables = ZEOQDPolyVariables;

namespace {

void TraceJournal(const char* title, const ZEOKVXJournalList& journal) {
  if (ZEOQDPolyVars::qdpolytracesactive < 1) return;
  QDPOLYTRA("%s %s :\n", "ZEOQDPolyTessBodyTopExt::RunOperator", title);
  journal.Dump(ZEOKVXOutput::GetOut());
}

// What healing made of the images comes after them.
void CompleteJournal(ZEOKVXJournalList& journal, const char* healingTitle, ZEORef<ZEOKVXJournalList>& healing) {
  if (!healing) return;
  TraceJournal(healingTitle, *healing);
  journal.InsertJournal(healing.Detach());
  journal.Tass();
}

// With what is known of each pair, if anything.
void TracePairs(const std::vector<std::pair<ZEOFace*, ZEOFace*>>& pairs, const std::vector<int>& validities = {}) {
  for (std::size_t i = 0; i < pairs.size(); ++i) {
    const auto& [first, second] = pairs[i];
    QDPOLYTRA("%s : %s(T%u) / %s(T%u)", "DumpFAPairs", first->GetTypeName(), first->GetTag(), second->GetTypeName(),
              second->GetTag());
    if (i < validities.size()) QDPOLYTRANI(" cxvalidity %d", validities[i]);
    QDPOLYTRANI("\n");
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
  _HealingJournal.Reset();
  _HealingCellTrackerJournal.Reset();
  std::fill(std::begin(_chk_array), std::end(_chk_array), short(0));
}

// ---------------------------------------------------------------------------------------------------------------------
// The run

int ZEOQDPolyTessBodyTopExt::RunOperator() {
  static std::atomic<int> nbRuns = 0;
  const int run = ++nbRuns;
  const ZEOQDPolyTraceBlock trace("%s sta run %d", "ZEOQDPolyTessBodyTopExt::RunOperator", run);
  Clear();
  const HRESULT code = InternalRun();
  QDPOLYTRA("%s end run %d\n", "ZEOQDPolyTessBodyTopExt::RunOperator", run);
  return code < 0 ? 1 : 0;
}

HRESULT ZEOQDPolyTessBodyTopExt::InternalRun() {
  ZEOQDPolyWorkingObjects working;
  ZEOBody* body = nullptr;
  if (ControlSAG() >= 0) {
    // The driver's image is the result of an earlier run, and not to be removed here. Nothing tells its cells' sources.
    body = _Driver && !IsGeoPoly() ? ZEOKVXCast<ZEOBody>(_Driver->ReadImage(&_InputBody)) : nullptr;
    if (!body) body = working.Add(Tessellate());
  }
  HRESULT code = body ? S_OK : E_FAIL;
  if (body && IsCheckExpected()) code = CheckAndRepair(body, working);

  if (code < 0 && (IsGeoPoly() || AllowsInvalidResult() || Variables::ZEOQDPolyTessBody_IgnorePolyCheckUp)) {
    SetPendingError(nullptr);
    code = S_OK;
  }
  if (code < 0 || !body) {
    if (_Driver) _Driver->CleanLocalMap();
    return code;
  }
  working.Release(body);
  HandOver(*body);
  return S_OK;
}

void ZEOQDPolyTessBodyTopExt::AfterRun() {
  ZEOQDPolyOperTopExt::AfterRun();
  if (!_EmptyBodyCache || !_Builder) return;
  QDPOLYTRA("%s EmptyBodyCache(TRUE)\n", "ZEOQDPolyTessBodyTopExt::AfterRun");
  _Builder->GetTessellation().EmptyBodyCache();
}

bool ZEOQDPolyTessBodyTopExt::AllowsInvalidResult() const { return _Driver && _Driver->YaAllowInvalidResult(); }

bool ZEOQDPolyTessBodyTopExt::IsCheckExpected() const {
  return IsGeoPoly() || !AllowsInvalidResult() || _Driver->YaForceBodyChecker() || ZEOQDPolyVars::qdpolychkcmp;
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
  const bool isFine = Variables::ZEOQDPolyTessBody_FineAccuracyAsDefault;
  const bool isCoarse = Variables::ZEOQDPolyTessBody_CoarseAccuracyAsDefault;
  const ZEOQDTessAccuracyLevel level = isFine ? FineTessAccuracy : isCoarse ? CoarseTessAccuracy : _InputAccuracyLevel;
  const HRESULT code = access->GetSagValue(level, _FinalSAG);
  if (isFine || isCoarse) {
    QDPOLYTRA("%s %s %f\n", Label, isFine ? "FineAccuracy" : "CoarseAccuracy", _FinalSAG);
    return code;
  }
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
  constexpr QDTessContext Conversion = 1, GeoPolyBody = 2;
  ZEORef tessellation(ZEOKVXCreateTessBody(&_InputBody, GetSoftwareConfiguration(), parameters, IsGeoPoly(), 1,
                                           IsGeoPoly() ? GeoPolyBody : Conversion));
  QDPOLYTRA("%s ZEOKVXTessBody %s for %s(T%u)\n", "ZEOQDPolyTessBodyTopExt::CreateTessBody",
            tessellation ? "created" : "NULL", _InputBody.GetTypeName(), _InputBody.GetTag());
  if (!tessellation || (IsGeoPoly() && SetSpecFaces(*tessellation) < 0)) return nullptr;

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

HRESULT ZEOQDPolyTessBodyTopExt::SetSpecFaces(ZEOKVXTessBody& tessellation) const {
  for (const SpecFaces& group : _SpecFaceGroups) {
    const std::vector<ZEOFace*> faces(group.faces.begin(), group.faces.end());
    if (tessellation.AddFaceGroup(faces, group.sag, group.angle, group.step) < 0) return E_FAIL;
  }
  std::vector<ZEOCell*> cells;
  const HRESULT code = tessellation.Update(cells);
  QDPOLYTRA("%s tessbody Update returned %s and %zu cells\n", "ZEOQDPolyTessBodyTopExt::CreateTessBody",
            ZEOQDPolyCodeName(code), cells.size());
  return code;
}

void ZEOQDPolyTessBodyTopExt::HandOver(ZEOBody& result) {
  if (GetTopOperator()->GetFreezeMode() == 1 && !ZEOQDPolyVars::qdpolytesschkfreeze) {
    ZEOQDPolyBodyFreeze(&result, GetSoftwareConfiguration());
  }
  SetResult(&result);
  if (ZEOKVXJournalList* journal = GetWorkingJournal()) {
    _Images.Report(*journal, _Options.journalType, _InputBody, _VolumeJournalMode);
    TraceJournal("Working journal", *journal);
    CompleteJournal(*journal, "Healing journal", _HealingJournal);
  }
  if (ZEOKVXJournalList* journal = GetCellTrackerWorkingJournal()) {
    _Images.ReportAll(*journal, _Options.journalType);
    TraceJournal("ConversionCellTrackerJournal", *journal);
    CompleteJournal(*journal, "_HealingCellTrackerJournal", _HealingCellTrackerJournal);
    TraceJournal("ConversionCellTrackerJournal after Healing insertion", *journal);
  }
  _Images.Publish(_InputBody, result);
}

// ---------------------------------------------------------------------------------------------------------------------
// Check and repair

// What a check found out, and the operator that made it, which can heal the body.
struct ZEOQDPolyTessBodyTopExt::Check {
  Check(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body)
      : cleaner(topData,
                [&](ZEOTopData* own) { return ZEOCreatePolyBodyCheckerCleanerTopOper(&factory, own, &body); }) {}
  Check(const Check&) = delete;
  Check& operator=(const Check&) = delete;
  ~Check() { ZEOQDPolyAnomaly::ReleaseList(anomalies); }

  ZEOQDPolySubOperator<ZEOQDPolyBodyCheckerCleanerTopOper> cleaner;
  ZEOBody* rebuilt = nullptr;
  ZEOListPtrZEOQDPolyAnomaly anomalies;
  std::vector<FacePair> crossingFaces;  // Of the source.
  bool isSourceValid = true;
};

HRESULT ZEOQDPolyTessBodyTopExt::CheckAndRepair(ZEOBody*& body, ZEOQDPolyWorkingObjects& working) {
  const std::unique_ptr<Check> first = chkcln_CheckBody(body, working);
  std::unique_ptr<Check> second;
  bool isValid = first->anomalies.Size() == 0;
  if (!isValid) {
    chkcln_ProcessAnomalies(*body, *first);
    const bool isCurable = IsGeoPoly() || (!AllowsInvalidResult() && first->isSourceValid);
    if (isCurable) second = RemeshCrossingFaces(body, *first, working);
    isValid = second && second->anomalies.Size() == 0;
    const bool isHealing = (isCurable || Variables::ZEOQDPolyTessBody_ForceHealOnInvalidInput) && IsHealingActivated();
    if (!isValid && (isHealing || _ForceHealOnInvalidResult)) {
      body = working.Add(chkcln_HealBody(second ? *second : *first));
      isValid = body != nullptr;
    }
  }
  const Check& last = second ? *second : *first;
  if (IsGeoPoly() && last.cleaner) ReadGeoPolyBody(*last.cleaner.operator->(), last.rebuilt);
  if (isValid) return S_OK;

  ZEOError* error = nullptr;
  ZEOQDPolyAnomaly::BuildError(first->anomalies, GetSoftwareConfiguration(), "QDPolyInPolyConversionOpe_ERR_9202", {},
                               error);
  SetPendingError(error);
  return E_FAIL;
}

// A remeshed body that is valid, or crosses itself no more than before, is the better one.
std::unique_ptr<ZEOQDPolyTessBodyTopExt::Check> ZEOQDPolyTessBodyTopExt::RemeshCrossingFaces(
    ZEOBody*& body, const Check& before, ZEOQDPolyWorkingObjects& working) {
  constexpr const char* Label = "ZEOQDPolyTessBodyTopExt::InternalRun";
  const bool isAllowed = CheckVersioningLevel(ZEOKVXVersionLevel_QDPolyTessBody_Remeshing_001);
  if (before.crossingFaces.empty() || (!isAllowed && !ZEOQDPolyVars::qdpolytessedit)) return nullptr;
  ZEOBody* remeshed = working.Add(chkcln_TessUpdate(before.crossingFaces, *body));
  if (!remeshed) return nullptr;

  std::unique_ptr<Check> after = chkcln_CheckBody(remeshed, working);
  chkcln_ProcessAnomalies(*remeshed, *after);
  const std::size_t nbBefore = before.crossingFaces.size(), nbAfter = after->crossingFaces.size();
  const char* change = nbAfter < nbBefore ? "-" : nbAfter == nbBefore ? "=" : "+";
  QDPOLYTRA("%s tessedit intersec_pairs before/after : %2zu => %2zu : %s\n", Label, nbBefore, nbAfter, change);

  const int level = ZEOQDPolyAnomaly::GetErrorLevel(after->anomalies);
  constexpr int OnlyCrossings = 2;
  if (level == 0 || (level == OnlyCrossings && nbAfter <= nbBefore)) {
    QDPOLYTRA("%s : %s : %s(T%u)\n", Label, level == 0 ? "WorkingBody" : "Candidate for healing",
              remeshed->GetTypeName(), remeshed->GetTag());
    body = remeshed;
    return after;
  }
  QDPOLYTRA("%s : Fallback to %s(T%u) from %s(T%u)\n", Label, body->GetTypeName(), body->GetTag(),
            remeshed->GetTypeName(), remeshed->GetTag());
  _Images.ClearDuplicates();
  return nullptr;
}

std::unique_ptr<ZEOQDPolyTessBodyTopExt::Check> ZEOQDPolyTessBodyTopExt::chkcln_CheckBody(
    ZEOBody*& body, ZEOQDPolyWorkingObjects& working) {
  auto check = std::make_unique<Check>(_PolyFactory, MakeChildTopData(), *body);
  auto& cleaner = check->cleaner;
  if (!cleaner) return check;
  cleaner->DoCleaner(0);
  if (_VolumeJournalMode) cleaner->EnableVolumeJournalMode();
  if (IsGeoPoly() && _EnableCanonicityTransfer) cleaner->EnableCanonicityOnPolyBody();
  if (cleaner.Run() < 0) {
    cleaner->GetErrors(check->anomalies);
    if (check->anomalies.Size() == 0) {
      QDPOLYTRA("%s error_first_run defined : checker failed\n", "ZEOQDPolyTessBodyTopExt::chkcln_CheckBody");
    }
  }
  if (cleaner.GetResult()) {
    body = check->rebuilt = working.Add(cleaner.TakeResult());
    _chk_array[RebuiltVolumes] = 1;
  }
  return check;
}

// Takes the anomalies back to the source, whose faces can be meshed again.
void ZEOQDPolyTessBodyTopExt::chkcln_ProcessAnomalies(ZEOBody& body, Check& check) {
  constexpr const char* Label = "ZEOQDPolyTessBodyTopExt::chkcln_ProcessAnomalies";
  if (check.anomalies.Size() == 0) {
    QDPOLYTRA("%s No anomalies detected\n", Label);
    return;
  }
  QDPOLYTRA("%s Checking anomalies\n", Label);
  ZEOMapOfPtrToPtr sources = _Images.GetSources();
  sources.Set(&body, &_InputBody);
  ZEOQDPolyAnomaly::UpdateList(check.anomalies, sources, 1);
  if (!_ForceHealOnInvalidResult && !IsHealingActivated()) return;

  constexpr const char* Verdicts[] = {"valid", "warning", "invalid"};
  const bool checksAll = ZEOQDPolyVars::qdpolychkheal == 2;
  const int verdict = ZEOQDPolyAnomaly::CheckList(check.anomalies, GetSoftwareConfiguration(), 0, checksAll);
  QDPOLYTRA("%s exact config %s\n", Label, Verdicts[verdict]);
  check.isSourceValid = verdict < 2;
  std::vector<int> statuses;
  ZEOQDPolyAnomaly::GetIntersectingPairs(check.anomalies, check.crossingFaces, statuses);
  QDPOLYTRA("%s extracted %zu intersecting pairs\n", Label, check.crossingFaces.size());
  TracePairs(check.crossingFaces, statuses);
}

bool ZEOQDPolyTessBodyTopExt::IsHealingActivated() const {
  short dimension = 4;
  unsigned char isHomogeneous = 1;
  _InputBody.GetHighestDimension(dimension, isHomogeneous);
  const int smallest = CheckVersioningLevel(ZEOKVXVersionLevel_QDPolyTessBody_Healing_V2) ? 2 : 3;
  const int mode = ZEOQDPolyVars::qdpolychkheal;
  const bool isDefault = mode == 1 && isHomogeneous && dimension >= smallest, isForced = mode == 2;
  QDPOLYTRA("%s %d%s deflt_mode %s debug_mode %s\n", "ZEOQDPolyTessBodyTopExt::IsHealingActivated", dimension,
            isHomogeneous ? "HOM" : "HET", ZEOQDPolyTrueFalse(isDefault), ZEOQDPolyTrueFalse(isForced));
  return (isDefault || isForced) && CheckVersioningLevel(ZEOKVXVersionLevel_QDPolyTessBody_Healing);
}

ZEOBody* ZEOQDPolyTessBodyTopExt::chkcln_HealBody(Check& check) {
  auto& cleaner = check.cleaner;
  if (!cleaner) return nullptr;
  _chk_array[Healed] = 1;
  cleaner->SetConversionSAG(_FinalSAG);
  cleaner->DoCleaner(1);
  if (IsGeoPoly()) cleaner->EnableSolidRemoval();
  if (GetCellTrackerWorkingJournal()) cleaner->EnableCellTracker();
  if (cleaner.Run() != S_OK) return nullptr;
  _HealingJournal = ZEORef<ZEOKVXJournalList>::Share(cleaner.GetJournal());
  if (GetCellTrackerWorkingJournal()) cleaner->DuplicateJournalForCellTracker(_HealingCellTrackerJournal.Out());
  ZEOBody* healed = cleaner.TakeResult();
  if (healed) {
    QDPOLYTRA("%s Healing succeeded, ret = %s(T%u)\n", "ZEOQDPolyTessBodyTopExt::chkcln_HealBody",
              healed->GetTypeName(), healed->GetTag());
  }
  return healed;
}

// ---------------------------------------------------------------------------------------------------------------------
// Meshing again

ZEOBody* ZEOQDPolyTessBodyTopExt::chkcln_TessUpdate(std::vector<FacePair> pairs, ZEOBody& body) {
  constexpr const char* Label = "ZEOQDPolyTessBodyTopExt::chkcln_TessUpdate";
  const ZEOQDPolyTraceBlock trace("%s", Label);
  SortFacePairs(pairs);
  const ZEOQDPolyTransaction transaction("tesseditsync");
  _chk_array[Synchronised] = 1;
  if (!_Builder) return nullptr;  // The body comes from another run.
  std::vector<ZEOCell*> changedCells;
  const HRESULT code = _Builder->SeparateFaces(_InputBody, pairs, changedCells);
  QDPOLYTRA("%s %s = %s\n", Label, "hres_remesh", ZEOQDPolyCodeName(code));
  if (code < 0) {
    QDPOLYTRA("%s Update failed, ncells2ed %zu\n", Label, changedCells.size());
    return nullptr;
  }

  ZEOBody* duplicate = nullptr;
  if (!changedCells.empty() && ZEOQDPolyVars::qdpolytesssmartdup) duplicate = DuplicateListInBody(body, changedCells);
  if (duplicate) {
    _Builder->EditResultBody(changedCells);
  } else {
    QDPOLYTRA("%s no duplicate body, ncells2ed %zu\n", Label, changedCells.size());
  }
  std::vector<int> statuses;
  const HRESULT answer = _Builder->GetTessellation().GetPairStatuses(statuses);
  QDPOLYTRA("%s %s = %s\n", Label, "hres_getstatus", ZEOQDPolyCodeName(answer));
  for (std::size_t i = 0; i < statuses.size(); ++i) QDPOLYTRA("pair %zu status %d\n", i + 1, statuses[i]);
  return duplicate;
}

// The order follows from where the faces lie, so that it is the same in a replay: first by the low corner of the box,
// then by its size, both to the resolution; equal ones as they came.
void ZEOQDPolyTessBodyTopExt::SortFacePairs(std::vector<FacePair>& pairs) const {
  constexpr const char* Label = "ZEOQDPolyTessBodyTopExt::SortFacePairs";
  const ZEOQDPolyTransaction transaction("tesseditsort");
  QDPOLYTRA("%s initial pairs\n", Label);
  TracePairs(pairs);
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
  QDPOLYTRA("%s after std::sort :\n", Label);
  for (int rank = 0; rank < static_cast<int>(places.size()); ++rank) {
    const auto& [box, position, face] = places[rank];
    ranks.Set(face, rank);
    QDPOLYTRA("%s : %03d : ipos %03d : opos %03d : %s(T%u)\n", "DumpFacVector", rank, position, rank,
              face->GetTypeName(), face->GetTag());
  }

  const auto ranksOf = [&ranks](const FacePair& pair) {
    return std::pair(ranks.Get(pair.first), ranks.Get(pair.second));
  };
  for (FacePair& pair : pairs) {
    if (ranks.Get(pair.first) > ranks.Get(pair.second)) std::swap(pair.first, pair.second);
  }
  if (pairs.size() < 2) QDPOLYTRA("%s : only one pair, no sort\n", Label);
  std::sort(pairs.begin(), pairs.end(), [&](const FacePair& a, const FacePair& b) { return ranksOf(a) < ranksOf(b); });
  if (std::adjacent_find(pairs.begin(), pairs.end()) != pairs.end()) {
    QDPOLYTRA("compare_pairs warning -- found duplicate pairs -- should not happen\n");
  }
  QDPOLYTRA("%s final pairs\n", Label);
  TracePairs(pairs);
}

// The former body stays as it is: if the new one is no better, the run returns to it.
ZEOBody* ZEOQDPolyTessBodyTopExt::DuplicateListInBody(ZEOBody& body, const std::vector<ZEOCell*>& sources) {
  for (const ZEOCell* source : sources) {
    ZEOCell* image = _Images.FindImage(*source);
    if (!image) continue;
    image->Touch(body);
    QDPOLYTRA("%s(T%u) touched\n", image->GetTypeName(), image->GetTag());
  }
  ZEOBody* duplicate = ZEOTopTools::CreateBodyWithTheSameTypeOf(body);
  const ZEORef duplicator(
      ZEOQDPolyTopoTools::CreateSmartBodyDuplicator(body, *duplicate, ZEOTopData(GetSoftwareConfiguration()), 1));
  duplicator->SetFullDuplication(1);
  if (duplicator->Run() == 0) {  // It failed.
    _PolyFactory.Remove(duplicate);
    return nullptr;
  }
  ZEOListPtrZEOCell cells;
  body.GetCells(cells);
  for (ZEOCell* cell : cells) _Images.SetDuplicate(*cell, static_cast<ZEOCell&>(*duplicator->GetImage(*cell)));
  QDPOLYTRA("%s =====================> %s(T%u) duped to %s(T%u)\n", "ZEOQDPolyTessBodyTopExt::DuplicateListInBody",
            body.GetTypeName(), body.GetTag(), duplicate->GetTypeName(), duplicate->GetTag());
  return duplicate;
}
