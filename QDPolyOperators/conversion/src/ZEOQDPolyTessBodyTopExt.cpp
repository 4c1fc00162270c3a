/*
 * Runs the conversion of a body, from the choice of the sag to the journals. InternalRun takes the
 * driver's image or tessellates the input, has the working body checked and repaired, and passes
 * it to HandOver, which sets the result, reports the filiation and publishes the images. Until
 * then the body belongs to a local Work, so a run that stops early hands nothing over. The steps
 * share _FinalSAG, _Images and _Builder: ControlSAG must come before CreateTessBody, and Clear
 * before each run.
 */
#include "ZEOQDPolyTessBodyTopExt.h"

#include <algorithm>
#include <atomic>
#include <cstdlib>

#include "PolyTessBodyBuilder.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactRecognition.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"
#include "ZEOQDPolyObjects/ZEOQDPolyVars.h"
#include "ZEOQDPolyTessBodyWork.h"
#include "conversion/ZEOQDPolyTessBodyDriver.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyVariables.h"

using Variables = ZEOQDPolyVariables;

namespace {

constexpr const char* RunLabel = "ZEOQDPolyTessBodyTopExt::RunOperator";

void TraceJournal(const char* title, const ZEOKVXJournalList* journal) {
  if (!journal || ZEOQDPolyVars::qdpolytracesactive < 1) return;
  QDPOLYTRA("%s %s\n", RunLabel, title);
  journal->Dump(ZEOKVXOutput::GetOut());
}

// Appends the journal of the healing, which starts from the images.
void CompleteJournal(ZEOKVXJournalList& journal, ZEOKVXJournalList& healing) {
  journal.InsertJournal(ZEORef<ZEOKVXJournalList>::Share(&healing).Detach());
  journal.Tass();
}

}  // namespace

ZEOQDPolyTessBodyTopExt::ZEOQDPolyTessBodyTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body,
                                                 ZEOQDPolyTessBodyDriver* driver)
    : ZEOQDPolyOperTopExt(factory, topData), _InputBody(body), _Driver(driver), _Images(driver) {
  // A level below 2 in the configuration has no effect here, and the default of the options
  // remains.
  if (Variables::ZEOQDPolyTessBody_ExactSurfRefLevel >= 2) {
    options._ExactSurfRefLevel = Variables::ZEOQDPolyTessBody_ExactSurfRefLevel;
  }
  // The configuration comes first. Only without it does the stream version decide: up to 1718 the
  // level is set to 0, above that the default of the options stays.
  if (Variables::ZEOQDPolyTessBody_ExactCurveRefLevel > 0) {
    options._ExactCurveRefLevel = Variables::ZEOQDPolyTessBody_ExactCurveRefLevel;
  } else if (!ZEOQDPolyVersioningHelp::IsKVXStreamVersionNewerThan(1718)) {
    options._ExactCurveRefLevel = 0;
  }
}

// Defined here because the header only declares the driver and the builder, and the unique
// pointers need the complete types to delete them.
ZEOQDPolyTessBodyTopExt::~ZEOQDPolyTessBodyTopExt() = default;

// Resets what a run leaves behind, so that a second run does not mix its sources, triangles and
// changes with those of the first.
void ZEOQDPolyTessBodyTopExt::Clear() {
  ZEOQDPolyOperTopExt::Clear();
  _Images.RemoveAll();
  _Builder.reset();
  std::fill(std::begin(_chk_array), std::end(_chk_array), short(0));
}

// ---------------------------------------------------------------------------------------------------------------------
// The run

int ZEOQDPolyTessBodyTopExt::RunOperator() {
  // The number is shared by all operators of the process, and atomic so that parallel runs get
  // different ones. It only labels the traces.
  static std::atomic<int> nbRuns = 0;
  return RunAs(RunLabel, ++nbRuns);
}

int ZEOQDPolyTessBodyTopExt::RunAs(const char* label, int number) {
  const ZEOQDPolyTraceBlock trace("%s sta run %d", label, number);
  Clear();
  const HRESULT code = InternalRun();
  QDPOLYTRA("%s end run %d\n", label, number);
  // Only negative codes are failures. S_FALSE, which InternalRun returns for a tolerated failure,
  // is positive and so gives 0.
  return code < 0 ? 1 : 0;
}

HRESULT ZEOQDPolyTessBodyTopExt::InternalRun() {
  Work work;
  // If no sag can be found, nothing is tessellated and the missing working body leads to E_FAIL
  // below.
  if (ControlSAG() >= 0) {
    // The driver's image is the result of an earlier run, and must not be removed here. The sources of its cells are
    // unknown.
    if (_Driver && !_GeoMode) work._WorkingBody = ZEOKVXCast<ZEOBody>(_Driver->ReadImage(&_InputBody));
    if (!work._WorkingBody) work.Replace(Tessellate());
  }
  if (SetProgressionValue(70.0) < 0) return E_FAIL;
  HRESULT code = work._WorkingBody ? S_OK : E_FAIL;
  if (work._WorkingBody && IsCheckExpected()) code = CheckAndRepair(work);
  if (SetProgressionValue(95.0) < 0) return E_FAIL;

  const bool isStrict = !_GeoMode && !AllowsInvalidResult() && !Variables::ZEOQDPolyTessBody_IgnorePolyCheckUp;
  // Also covers a run without any body: in the geometric mode, for example, a failed tessellation
  // ends with S_FALSE, no pending error and no result. Callers must therefore look at the result
  // and not just at the code.
  if (code < 0 && !isStrict) {
    SetPendingError(nullptr);
    code = S_FALSE;
  }
  if (code >= 0 && work._WorkingBody) {
    HandOver(work);
  } else if (_Driver) {
    // Nothing was handed over, so the driver must drop what it noted for this run.
    _Driver->CleanLocalMap();
  }
  return code;
}

void ZEOQDPolyTessBodyTopExt::AfterRun() {
  ZEOQDPolyOperTopExt::AfterRun();
  // There is no builder, and so no cache to empty, if the body came from the driver.
  if (!_EmptyBodyCache || !_Builder) return;
  QDPOLYTRA("%s EmptyBodyCache(TRUE)\n", "ZEOQDPolyTessBodyTopExt::AfterRun");
  _Builder->GetTessellation().EmptyBodyCache();
}

bool ZEOQDPolyTessBodyTopExt::AllowsInvalidResult() const { return _Driver && _Driver->YaAllowInvalidResult(); }

// Chooses the sag: the caller's, limited to the range that suits the model, otherwise that of the accuracy level.
HRESULT ZEOQDPolyTessBodyTopExt::ControlSAG() {
  constexpr const char* Label = "ZEOQDPolyTessBodyTopExt::ControlSAG";
  const std::unique_ptr<ZEOPQDTessParamAccess> access(
      ZEOPQDCreateTessParamAccess(_InputBody.GetContainer(), GetSoftwareConfiguration()));
  if (!access) return E_FAIL;
  if (options._InputSAG.isGiven) {
    double smallest = 0.0, largest = 0.0;
    const HRESULT code = access->GetSagRange(smallest, largest);
    // With a range from 0.1 to 2, a sag of 5 becomes 2 and one of 0.05 becomes 0.1. If the range
    // is unknown, _FinalSAG keeps its former value and the error code stops the run.
    if (code >= 0) _FinalSAG = std::clamp(options._InputSAG.value, smallest, largest);
    QDPOLYTRA("%s _SAGHasBeenSpecified input %f final %f\n", Label, options._InputSAG.value, _FinalSAG);
    return code;
  }
  const bool isFine = Variables::ZEOQDPolyTessBody_FineAccuracyAsDefault;
  const bool isCoarse = Variables::ZEOQDPolyTessBody_CoarseAccuracyAsDefault;
  // Fine wins over coarse if both variables are set, and either one wins over the level that the
  // caller has chosen.
  const ZEOQDTessAccuracyLevel level = isFine ? FineTessAccuracy : isCoarse ? CoarseTessAccuracy : _InputAccuracyLevel;
  const HRESULT code = access->GetSagValue(level, _FinalSAG);
  if (isFine || isCoarse) {
    QDPOLYTRA("%s %s %f\n", Label, isFine ? "FineAccuracy" : "CoarseAccuracy", _FinalSAG);
    return code;
  }
  constexpr const char* Names[] = {"FineTessAccuracy", "OptimizedTessAccuracy", "CoarseTessAccuracy"};
  // The level is used as an index only if the sag was found for it, which keeps an unknown level
  // from reading outside the table. The names must stay in the order of the enumerators.
  QDPOLYTRA("%s _InputAccuracyLevel %s => SAG %f\n", Label, code < 0 ? "UnknownTessAccuracy" : Names[level], _FinalSAG);
  return code;
}

// The configuration variable overrides the caller's value. If it is no positive length, there is no limit.
ZEOQDPolyTessOptions::Limit ZEOQDPolyTessBodyTopExt::GetMaxStep() const {
  const char* text = Variables::ZEOQDPolyTessBody_MaxStepValue;
  if (!text) return options._MaxStep;
  // A text that does not start with a number yields 0, and so no limit: "2.5" gives a step of 2.5,
  // "abc" gives none, even if the caller has set one.
  const double maxStep = std::atof(text);
  return {maxStep, maxStep > 0.0};
}

ZEORef<ZEOKVXTessBody> ZEOQDPolyTessBodyTopExt::CreateTessBody() const {
  ZEOKVXTessellateParam parameters(_FinalSAG);
  if (const ZEOQDPolyTessOptions::Limit maxStep = GetMaxStep(); maxStep.isGiven) parameters.SetStep(maxStep.value);
  if (options._MaxAngle.isGiven) parameters.SetAngle(options._MaxAngle.value);
  parameters.EnableVertexNormals(options._EnabledVertexNormals);
  parameters.EnableVertexTangents(options._EnabledVertexTangents);
  constexpr QDTessContext Conversion = 1, GeoPolyBody = 2;
  ZEORef tessellation(ZEOKVXCreateTessBody(&_InputBody, GetSoftwareConfiguration(), parameters, _GeoMode, 1,
                                           _GeoMode ? GeoPolyBody : Conversion));
  QDPOLYTRA("%s ZEOKVXTessBody %s for %s(T%u)\n", "ZEOQDPolyTessBodyTopExt::CreateTessBody",
            tessellation ? "created" : "NULL", _InputBody.GetTypeName(), _InputBody.GetTag());
  // Face groups that can't be applied make the whole tessellation unusable. The null reference
  // makes Tessellate return null as well.
  if (tessellation && _GeoMode && SetSpecFaces(*tessellation) < 0) tessellation.Reset();
  return tessellation;
}

HRESULT ZEOQDPolyTessBodyTopExt::SetSpecFaces(ZEOKVXTessBody& tessellation) const {
  for (const SpecFaces& group : _SpecFaceGroups) {
    const std::vector<ZEOFace*> faces(group.faces.begin(), group.faces.end());
    if (tessellation.AddFaceGroup(faces, group.sag, group.angle, group.step) < 0) return E_FAIL;
  }
  std::vector<ZEOCell*> cells;
  // Called once after all groups have been added, and also if there are none. The cells it returns
  // are only counted for the trace.
  const HRESULT code = tessellation.Update(cells);
  QDPOLYTRA("%s tessbody Update returned %s and %zu cells\n", "ZEOQDPolyTessBodyTopExt::CreateTessBody",
            ZEOQDPolyCodeName(code), cells.size());
  return code;
}

ZEOBody* ZEOQDPolyTessBodyTopExt::Tessellate() {
  ZEORef<ZEOKVXTessBody> tessellation = CreateTessBody();
  if (!tessellation) return nullptr;
  // This is only a message. An input without domains is still passed to the builder.
  if (_InputBody.GetNbDomains() == 0) {
    ZEOKVXOutput::GetOut()
        << "*** WARNING *** ERROR *** INPUTBODY *** NODOMAINS *** ZEOQDPolyTessBodyTopExt *** Freeze "
        << ZEOQDPolyTrueFalse(GetTopOperator()->GetFreezeMode() == 1) << "\n";
  }
  const PolyTessBodyBuilder::Target target = {_PolyFactory, GetSoftwareConfiguration(),
                                              _Driver ? _Driver->GetCloneManager() : nullptr, AllowsInvalidResult()};
  // The builder takes over the tessellation and stays alive after the run, because AfterRun
  // empties its cache and DumpOutputExt asks it for the number of triangles.
  _Builder = std::make_unique<PolyTessBodyBuilder>(std::move(tessellation), options, target, _Images);
  return _Builder->ImportKVXTessBodyIntoZEOBody(_InputBody);
}

void ZEOQDPolyTessBodyTopExt::HandOver(Work& work) {
  // Takes the body out of the list of those to remove, which must happen before Work is destroyed
  // at the end of InternalRun.
  ZEOBody& result = *work._BodiesToRemove.Release(work._WorkingBody);
  if (GetTopOperator()->GetFreezeMode() == 1 && !ZEOQDPolyVars::qdpolytesschkfreeze) {
    ZEOQDPolyBodyFreeze(&result, GetSoftwareConfiguration());
  }
  SetResult(&result);
  if (ZEOKVXJournalList* journal = GetWorkingJournal()) ReportFiliation(*journal, work);
  if (ZEOKVXJournalList* journal = GetCellTrackerWorkingJournal()) ReportCellTrackerFiliation(*journal, work);
  _Images.Publish(_InputBody, result);
}

// The journal of a geometric polyhedral body doesn't include the healing, since its images are queried from the
// operator.
void ZEOQDPolyTessBodyTopExt::ReportFiliation(ZEOKVXJournalList& journal, Work& work) const {
  // The journal from the input to the images has to be there first, since the healing journal
  // continues from these images.
  _Images.Report(journal, options._JournalType, _InputBody, _VolumeJournalMode);
  TraceJournal("Working journal :", &journal);
  TraceJournal("_DuplicateJournal :", work._DuplicateJournal.Get());
  if (!work._Healed || _GeoMode) return;
  TraceJournal("Healing journal :", work.GetCheck().cleaner.GetJournal());
  CompleteJournal(journal, *work.GetCheck().cleaner.GetJournal());
}

void ZEOQDPolyTessBodyTopExt::ReportCellTrackerFiliation(ZEOKVXJournalList& journal, Work& work) const {
  _Images.ReportAll(journal, options._JournalType);
  TraceJournal("ConversionCellTrackerJournal :", &journal);
  // The condition differs from that of the working journal: what counts is whether the healing has
  // left a tracker journal, not whether _Healed is set.
  if (!work._HealingCellTrackerJournal || _GeoMode) return;
  TraceJournal("_HealingCellTrackerJournal :", work._HealingCellTrackerJournal.Get());
  CompleteJournal(journal, *work._HealingCellTrackerJournal);
  TraceJournal("ConversionCellTrackerJournal after Healing insertion :", &journal);
}
