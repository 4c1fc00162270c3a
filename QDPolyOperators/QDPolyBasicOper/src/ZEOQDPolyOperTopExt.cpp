/*
 * Carries a polyhedral topological operator through its run: it prepares versioning, progress,
 * mesh marks and journals, lets the operator compute, and then either completes the result or
 * removes it and throws. `RunAllSteps` is the outer frame, within which `RunAndFinalize` calls
 * `PreRun`, the check of options, `RunOperator`, `PostRun` and the finalization in this order.
 * Failures are kept as one pending error until the end. The interruption flag, shared by progress,
 * errors and child operators, stays set until the next `PreRun`. Reports collect in working
 * journals and are handed on only after success.
 */
#include "QDPolyBasicOper/ZEOQDPolyOperTopExt.h"

#include <algorithm>
#include <atomic>
#include <cmath>

#include "QDPolyBasicOper/ZEOQDPolyOperGeoExt.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeoPolySurface.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOBarOfRun.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshTools.h"
#include "ZEOQDModelInterfaces/ZEOTopOpInError.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDOperatorsInterfaces/ZEOIPQDTopOperator.h"
#include "ZEOQDPolyObjects/ZEOQDPolyInternalError.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTopoTools.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"
#include "ZEOQDPolyObjects/ZEOQDPolyVars.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "ZEOTopologicalObjects/ZEOlsoProgressBarManager.h"
#include "framework/ZEOQDPolyErrorLocations.h"
#include "framework/ZEOQDPolyRecord.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "framework/ZEOQDPolyVariables.h"

namespace {

// Returns whether the body leaves the model, unless it is an infinite plane, which may do so.
bool IsTooLarge(ZEOBody* body) {
  return !ZEOTopBodyTools::GetInfinitePlanarBodySurface(body) && ZEOQDPolyTopoTools::LeavesModel(*body);
}

// Describes what the user of an operator can check if it fails for an unknown reason: which operator it is, and what
// its bodies contain.
ZEOUnicodeString DescribeInputs(const ZEOString* operatorId, const ZEOListPtrZEOBody& bodies,
                                const ZEOGeoFactory& factory) {
  // Indexed by dimension, from 0 for points to 3 for volumes.
  constexpr const char* contents[] = {"points", "wires", "faces", "volumes"};
  ZEOUnicodeString text;
  for (const ZEOBody* body : bodies) {
    short dimension = 0;
    unsigned char isHomogeneous = 0;
    const char* content = body->GetHighestDimension(dimension, isHomogeneous) != S_OK ? "nothing"
                          : isHomogeneous                                             ? contents[dimension]
                                                                                      : "a mixture";
    // Each kind is named once. Two bodies of faces and one of volumes give " Its bodies hold
    // faces, volumes.": the second body finds "faces" in the text already.
    if (text.SearchSubString(content) >= 0) continue;
    text += text.IsEmpty() ? " Its bodies hold " : ", ";
    text += content;
  }
  if (!text.IsEmpty()) text += ".";
  if (std::ranges::any_of(bodies, [&](const ZEOBody* body) { return body->GetContainer() != &factory; })) {
    text += " One of them belongs to another factory than the operator.";
  }
  return operatorId ? "Operator: " + *operatorId + "." + text : text;
}

}  // namespace

// ---------------------------------------------------------------------------------------------------------------------
// Construction and options

const ZEOTopData& ZEOQDPolyOperTopExt::MakeTopDataConformToPolyExtensible(const ZEOTopData* caller, ZEOTopData& local,
                                                                          short level) {
  // The first operator after loading may have to report into a journal of its own.
  const bool needsJournal = std::atomic_ref(ZEOQDPolyVariables::ZEOQDPolyOper_ForceEmptyFirstJournal).exchange(0) != 0;
  // The flag above is read and cleared in one atomic step, so that only one of several threads
  // gets the extra journal.
  auto configuration = ZEORef<ZEOSoftwareConfiguration>::Share(caller ? caller->GetSoftwareConfiguration() : nullptr);
  // The result refers either to the caller's data or to `local`, so both must outlive its use. The
  // caller's data serve unchanged if they have a configuration and no journal is forced.
  if (configuration && !needsJournal) return *caller;

  if (!configuration) configuration.Reset(ZEOQDPolyOperGeoExt::CreateConfigForPolyExtensible(level));
  local = ZEOTopData(configuration.Get(), caller ? caller->GetJournal() : nullptr);
  // Replaces a journal of the caller in this one case. The temporary reference ends with the
  // statement, and the journal is then held by `local`.
  if (needsJournal) local.SetJournal(ZEORef(new ZEOKVXJournalList(configuration.Get())).Get());
  return local;
}

ZEOQDPolyOperTopExt::ZEOQDPolyOperTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData)
    : _PolyFactory(factory),
      _Tolerance(factory.GetTolerance()),
      _ToolKit(factory, topData.GetSoftwareConfiguration()),
      _EvalToolKit(_Tolerance, topData.GetSoftwareConfiguration()),
      _VersioningHelp(topData.GetSoftwareConfiguration()),
      _PlanarModelingRequest(ZEOQDPolyVariables::ZEOQDPoly_ForceUVModelingOnInfinitePlane != 0) {
  SetTopData(topData);
}

ZEOQDPolyOperTopExt::~ZEOQDPolyOperTopExt() = default;

// A negative dimension switches the conversion off. The returned value is that of a virtual
// method, so an operator may still refuse or allow it.
unsigned char ZEOQDPolyOperTopExt::SetConversionToExactResult(int maxDimension) {
  _ResultMaxDimConversionTrigger = maxDimension;
  return AuthorizeConversionToExactResult();
}

// The lists keep the order of the selection, and the sets answer quickly whether a cell is
// selected. Nulls must go before the sets are filled. Both sets are rebuilt, so an earlier
// selection leaves no trace.
void ZEOQDPolyOperTopExt::SetSelectedCells(const ZEOListPtrZEOCell& first, const ZEOListPtrZEOCell& second) {
  _FirstSelectedCells = first;
  _SecondSelectedCells = second;
  _FirstSelectedCells.RemoveNulls();
  _SecondSelectedCells.RemoveNulls();
  _SetOfFirstSelectedCells.RemoveAll();
  for (const ZEOCell* cell : _FirstSelectedCells) _SetOfFirstSelectedCells.Insert(cell);
  _SetOfSecondSelectedCells.RemoveAll();
  for (const ZEOCell* cell : _SecondSelectedCells) _SetOfSecondSelectedCells.Insert(cell);
}

void ZEOQDPolyOperTopExt::GetSelectedCellsOf(const ZEOBody& body, ZEOListPtrZEOCell& toRemove,
                                             ZEOListPtrZEOCell& toKeep) const {
  // Appends to the lists without emptying them. The first selection goes to `toRemove` and the
  // second to `toKeep`; selected cells of other bodies are passed over.
  const std::unique_ptr<ZEOCellHashTable> cells(body.CreateCellTable());
  for (ZEOCell* cell : _FirstSelectedCells) {
    if (cells->Locate(cell)) toRemove.Append(cell);
  }
  for (ZEOCell* cell : _SecondSelectedCells) {
    if (cells->Locate(cell)) toKeep.Append(cell);
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// The run

int ZEOQDPolyOperTopExt::RunAllSteps() {
  const ZEOQDPolyWorkingObjects::Run run;
  // Replaces the caller's progress bar until the run ends.
  struct Bar : ZEOBarOfRun {
    explicit Bar(ZEOQDPolyOperTopExt& runs) : ZEOBarOfRun(runs.GetProgressBar()), oper(runs) {
      // Takes over the caller's share of progress, for example 20 to 60, and keeps it for the
      // destructor.
      oper.GetProgressShare(start, end);
      if (!IsIdle()) oper.SetParentProgressBar(this, start, end);
    }
    ~Bar() override {
      // The manager goes first, as it was set up for the bar that is about to be replaced.
      oper._ProgressBarManager.reset();
      oper.SetParentProgressBar(callers, start, end);
    }
    ZEOQDPolyOperTopExt& oper;
    // Initialized after `oper`, which it reads, and before the constructor's body puts this bar in
    // the caller's place. Changing the order of the members would break that.
    ZEOKVXProgressBar* const callers = oper.GetProgressBar();
    double start = 0.0, end = 100.0;
  } const bar(*this);
  try {
    // Any other code falls through to the error handling below, just like a caught error.
    if (RunAndFinalize() == 0) return 0;
  } catch (ZEOError* thrown) {
    SetPendingError(thrown);
  } catch (...) {
    // Other exceptions, such as a lack of memory, are passed on to the caller. They must leave nothing behind either.
    EndPersistencyTransaction();
    // Without this, a partly built result would stay in the factory, as the final error handling
    // is skipped on this path.
    RemoveResult();
    throw;
  }
  // Does nothing if `PostRun` has already ended the transaction.
  EndPersistencyTransaction();  // a thrown error has skipped `PostRun`
  FinalizeOutputError();
  return 1;
}

int ZEOQDPolyOperTopExt::RunAndFinalize() {
  PreRun();
  // If the user has already asked to stop, the work isn't started.
  if (_Interrupted) Clear();
  // `Clear` drops the pending interruption error but not the flag, from which `QDPolyThrow` makes
  // the error again. The options are checked after `PreRun`, which would otherwise erase the error
  // that the check sets.
  const int code = _Interrupted || CheckOptions() < 0 ? E_FAIL : RunOperator();
  PostRun();
  // `PostRun` comes before any result is completed, and it is called for a failed run too.
  return code == 0 ? FinalizeOutputResult() : code;
}

ZEOUnicodeString ZEOQDPolyOperTopExt::ListNumbers(bool (*isWanted)(double)) {
  // Nothing is written to this stream. The record uses the operator's own field description to
  // visit its numbers and collects in `found` those that `isWanted` accepts, so an option missing
  // from `DescribeRecord` is missing here too.
  ZEOKVXStream unused;
  ZEOUnicodeString found;
  ZEOQDPolyRecord record(unused, GetRecordVersion(), isWanted, found);
  DescribeRecord(record);
  return found;
}

// All comparisons with NaN are false, so that such an option could lead the run anywhere.
HRESULT ZEOQDPolyOperTopExt::CheckOptions() {
  const ZEOUnicodeString notNumbers = ListNumbers([](double value) { return std::isnan(value); });
  if (notNumbers.IsEmpty()) return S_OK;
  // Must come before the new error is set, since it drops the pending one.
  Clear();
  auto* error = new ZEOTopOpInError("QDPolyInOptionNotANumber", "QDPolyOperators");
  error->SetNLSDiagnosticParams(notNumbers + ".");
  SetPendingError(error);
  return E_FAIL;
}

void ZEOQDPolyOperTopExt::PreRun() {
  // A second run has to start as clean as the first one.
  _PendingError.Reset();
  _WorkingJournal.Reset();
  _CellTrackerJournal.Reset();
  _Interrupted = 0;
  _ResultConverted = 0;

  // The configuration may have been replaced since construction or the last run, so all helpers
  // get the present one.
  ZEOSoftwareConfiguration* configuration = GetSoftwareConfiguration();
  _ToolKit.SetSoftwareConfiguration(configuration);
  _EvalToolKit.SetSoftwareConfiguration(configuration);
  _VersioningHelp.UpdateConfig(configuration);
  // Needs the updated configuration, and must precede the transaction, which asks for the
  // versioning level.
  ManageVersioning();
  // May already set the interruption flag, because it reports the first percent. It therefore has
  // to follow the reset of the flag.
  PrepareProgressBar();
  StartPersistencyTransaction();
  PrepareJournaling();
  if (ZEOQDPolyVars::qdpolyxscale) ZEOQDPolyVars::qdpolyxscale_clone_noerr = 0;
}

void ZEOQDPolyOperTopExt::PostRun() {
  EndPersistencyTransaction();
  if (ZEOQDPolyVariables::ZEOQDPolyOper_ForceUpdateProgressBar && _ProgressBarManager && !_Interrupted) {
    _ProgressBarManager->SetProgress(99.0);
  }
}

int ZEOQDPolyOperTopExt::FinalizeOutputResult() {
  // A stop that came late in the computation still discards the result. The 1 returned here and
  // below leads `RunAllSteps` to throw.
  if (HasBeenInterrupted()) {
    RemoveResult();
    return 1;
  }
  ZEOBody* result = GetResult();
  if (!result) {
    FinalizeJournaling();  // the journal of a run without result may still report deletions
    return 0;
  }
  // Applies only if modelling on the plane was requested and the operator has named its reference
  // surface.
  if (_PlanarModelingRequest && _ReferencePlanarSurface &&
      CheckBodyCurvesOnReferenceSurface(*result, *_ReferencePlanarSurface) < 0) {
    RemoveResult();
    return 1;
  }
  // A conversion may succeed without delivering a body. The polyhedral result is then kept and not
  // marked as converted.
  if (IsToBeConverted(*result)) {
    ZEOBody* exactResult = nullptr;
    if (ConvertPolyResultBodyIntoExact(*result, exactResult) != 0) return 1;
    if (exactResult) {
      // The order matters: `RemoveResult` also clears the stored result, so it would discard the
      // exact body if that were set first.
      RemoveResult();
      SetResult(exactResult);
      _ResultConverted = 1;
    }
  }
  FinalizeJournaling();
  // Asks for the result anew, as the conversion may have removed the body that `result` points to.
  ZEOQDPolyTopoTools::DumpLabels(*GetResult());
  return 0;
}

void ZEOQDPolyOperTopExt::FinalizeOutputError() {
  // A failed run must not leave a result. One that is still set is named in the output and then
  // removed.
  if (const ZEOBody* result = GetResult()) {
    ZEOKVXOutput& out = ZEOKVXOutput::GetOut();
    out << " Unexpected Result Body [ Tag = " << result->GetTag()
        << " ] in ZEOQDPolyOperTopExt::FinalizeOutputError : Type of poly operator = ";
    if (const ZEOString* id = GetOperatorId()) out << *id << "\n";
    RemoveResult();
  }
  QDPolyThrow();
}

void ZEOQDPolyOperTopExt::RemoveResult() {
  ZEOBody* result = GetResult();
  // Detached before the body is removed, so that the operator doesn't hold a pointer to a removed
  // body.
  SetResult(nullptr);
  // If there is nothing to do, the result may be the caller's own body.
  if (result && !GetTopOperator()->GetInputBodies().Locate(result)) _PolyFactory.Remove(result);
}

void ZEOQDPolyOperTopExt::QDPolyThrow() {
  // Chooses the error by rank. An interruption wins over anything else. Next, if the pending error
  // gives no reason and an input leaves the model, that is taken as the reason. If there is still
  // no error, an internal one is made, so that something can be thrown in any case.
  if (HasBeenInterrupted()) {
    Interrupt();
  } else if (!ZEOQDPolyHasReason(_PendingError.Get()) &&
             std::ranges::any_of(GetTopOperator()->GetInputBodies(), IsTooLarge)) {
    ExplainError("QDPolyInOutOfRange_Input_ERR_9248");
  } else if (!_PendingError) {
    SetPendingError(new ZEOQDPolyInternalError(66));
  }
  const ZEOString* id = GetOperatorId();
  // Only an internal error gets this text: it tells the user nothing about the cause, so the
  // inputs and all numeric options are listed as clues.
  if (auto* unexplained = dynamic_cast<ZEOQDPolyInternalError*>(_PendingError.Get())) {
    ZEOUnicodeString text = DescribeInputs(id, GetTopOperator()->GetInputBodies(), _PolyFactory);
    const ZEOUnicodeString options = ListNumbers([](double) { return true; });
    if (!options.IsEmpty()) text += " Its options: " + options + ".";
    unexplained->SetNLSDiagnosticParams(text);
  }
  if (id) {
    ZEOKVXOutput::GetOut() << QDPOLYTRAINDENT() << "ZEOQDPolyOperTopExt::QDPolyThrow for " << *id << "\n";
  }
  // Gives the error away; nothing is pending afterwards.
  ZEOError::Throw(_PendingError.Detach(), __FILE__, __LINE__);
}

// Takes ownership of the error and replaces the former one. Null discards it together with the
// bodies that show its location.
void ZEOQDPolyOperTopExt::SetPendingError(ZEOError* error) {
  if (error == _PendingError.Get()) return;  // the pending error itself was thrown
  if (!error) ZEOQDPolyRemoveLocations(_PendingError.Get());
  _PendingError.Reset(error);
  // Called for its side effect: if the new error is an interruption, the flag is set as well.
  HasBeenInterrupted();
}

HRESULT ZEOQDPolyOperTopExt::Fail(const char* messageId, const char* catalogue) {
  // The first error is kept, because later ones are often just its consequences. Returning
  // `E_FAIL` lets callers write `return Fail(...)`.
  if (!_PendingError) SetPendingError(new ZEOTopOpInError(messageId, catalogue));
  return E_FAIL;
}

HRESULT ZEOQDPolyOperTopExt::Fail(const char* messageId, const ZEOListPtrZEOCell& cells, const char* catalogue) {
  // Checked before the body is made, since no error would take it over and it would stay in the
  // factory.
  if (_PendingError) return E_FAIL;
  ZEOBody* shown = cells.Size() > 0 ? CreateBodyFromListOfCells(cells) : nullptr;
  // With no cells, or if no body can be made of them, the message is given without a location.
  if (!shown) return Fail(messageId, catalogue);
  SetPendingError(ZEOQDPolyCreateError({.id = messageId, .catalogue = catalogue}, {{{shown}, {}}}));
  return E_FAIL;
}

HRESULT ZEOQDPolyOperTopExt::ExplainError(const char* messageId, const char* catalogue) {
  // Hands the pending error over to be explained instead of keeping the first one as `Fail` does.
  // An interruption is left as it is, since it needs no explanation.
  if (!HasBeenInterrupted()) SetPendingError(ZEOQDPolyExplainError(_PendingError.Detach(), messageId, catalogue));
  return E_FAIL;
}

// ---------------------------------------------------------------------------------------------------------------------
// Other operators as steps

ZEOTopData ZEOQDPolyOperTopExt::MakeChildTopData() const {
  // A child gets a journal of its own, and only if this run reports. Its entries reach this run
  // through `InsertJournalOf`, so a child whose result is rejected leaves no entries here.
  ZEOTopData topData(GetSoftwareConfiguration());
  const bool doesReport = _WorkingJournal || _CellTrackerJournal;
  if (doesReport) topData.SetJournal(ZEORef(new ZEOKVXJournalList(GetSoftwareConfiguration())).Get());
  return topData;
}

HRESULT ZEOQDPolyOperTopExt::RunSubOperator(ZEOQDPolySubOperatorBase& child, double start, double end,
                                            const char* messageId, const char* catalogue) {
  const HRESULT code = TrySubOperator(child, start, end);
  // The child's error becomes the pending one even if the code isn't negative. This is the
  // difference from `TrySubOperator`, which leaves it with the child so that another way can be
  // tried.
  if (ZEOError* error = child.TakeError()) SetPendingError(error);
  // Without a message, the child's own error stands as it is.
  return code < 0 && messageId ? ExplainError(messageId, catalogue) : code;
}

HRESULT ZEOQDPolyOperTopExt::TrySubOperator(ZEOQDPolySubOperatorBase& child, double start, double end) {
  // A missing child counts as a failure, and after an interruption no further child is started.
  if (!child || HasBeenInterrupted()) return E_FAIL;
  // Has to precede the run, or there would be no tracked journal for `InsertJournalOf` to copy.
  if (_CellTrackerJournal) child.GetOperator().EnableCellTracker();
  PrepareChildProgressBar(child.GetOperator(), start, end);
  const HRESULT code = child.Run();
  // A stop noticed by the child stops this operator too, even if its caller ignores the code.
  if (child.HasBeenInterrupted()) Interrupt();
  return code;
}

void ZEOQDPolyOperTopExt::InsertJournalOf(const ZEOQDPolySubOperatorBase& child) {
  // Copies are inserted, so the child's journals stay usable.
  if (_WorkingJournal && child.GetJournal()) _WorkingJournal->InsertCopy(*child.GetJournal());
  const ZEOKVXJournalList* tracked =
      _CellTrackerJournal && child ? child.GetOperator().GetJournalForCellTracker() : nullptr;
  if (tracked) _CellTrackerJournal->InsertCopy(*tracked);
}

void ZEOQDPolyOperTopExt::InsertJournal(const ZEOKVXJournalList* journal) {
  if (!journal) return;
  for (const auto& all : {_WorkingJournal, _CellTrackerJournal}) {
    if (all) all->InsertCopy(*journal);
  }
}

HRESULT ZEOQDPolyOperTopExt::RunOperAndGetResult(ZEOIPQDTopOperator& oper, ZEOBody*& body, ZEOError*& error,
                                                 ZEOBodyFreezeMode freezeMode) {
  // Both outputs are set on each path: `S_OK` comes with a body, `S_FALSE` with neither body nor
  // error, and `E_FAIL` with an error that is left to the caller. Exceptions of other types pass
  // through.
  body = nullptr;
  error = nullptr;
  try {
    oper.SetFreezeMode(freezeMode);
    if (oper.Run() == 0) body = oper.GetResult();
    return body ? S_OK : S_FALSE;
  } catch (ZEOError* thrown) {
    error = thrown;
    return E_FAIL;
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// Journals

ZEOKVXJournalList* ZEOQDPolyOperTopExt::GetWorkingJournal(unsigned char create) {
  // Without `create`, this only looks and may return null.
  if (!_WorkingJournal && create) _WorkingJournal.Reset(new ZEOKVXJournalList(GetSoftwareConfiguration()));
  return _WorkingJournal.Get();
}

void ZEOQDPolyOperTopExt::Report(int type, const ZEOListPtrZEOGeometry& sources, const ZEOListPtrZEOGeometry& results) {
  for (const auto& journal : {_WorkingJournal, _CellTrackerJournal}) {
    if (journal) journal->Report(type, sources, results);
  }
}

void ZEOQDPolyOperTopExt::ReportCreation(const ZEOListPtrZEOGeometry& sources, ZEOGeometry* created) {
  Report(ZEOKVXJournal::Creation, sources, {created});
}

// The same geometry is both source and result.
void ZEOQDPolyOperTopExt::ReportKeeping(ZEOGeometry* kept) { Report(ZEOKVXJournal::Keeping, {kept}, {kept}); }

void ZEOQDPolyOperTopExt::ReportDeletion(const ZEOListPtrZEOGeometry& deleted) {
  if (deleted.Size() > 0) Report(ZEOKVXJournal::Deletion, deleted, {});
}

void ZEOQDPolyOperTopExt::PrepareJournaling() {
  // The caller's journal is not written during the run. Entries collect here and are handed over
  // by `FinalizeJournaling`, so a failed run leaves the caller's journal as it was.
  GetWorkingJournal(GetJournal() != nullptr);
  const ZEOTopOperator* owner = GetTopOperator();
  if (owner && owner->IsCellTrackerEnable() && IsOperatorCellTrackerCompliant()) {
    _CellTrackerJournal.Reset(new ZEOKVXJournalList(GetSoftwareConfiguration()));
  }
}

void ZEOQDPolyOperTopExt::FinalizeJournaling() {
  if (GetJournal() && _WorkingJournal) {
    // Gives the entries away, so they can't be inserted a second time.
    GetJournal()->InsertJournal(_WorkingJournal.Detach());
    GetJournal()->Tass();
  }
  if (!_CellTrackerJournal) return;
  // If a complete journal exists already, the tracked entries are added to it. Otherwise the
  // tracked journal itself becomes the complete one.
  ZEOKVXJournalList* complete = IsJournalComplet() ? GetJournalForCellTracker() : nullptr;
  if (complete) {
    complete->InsertJournal(_CellTrackerJournal.Detach());
    complete->Tass();
  } else {
    SetJournalComplet(_CellTrackerJournal.Get());
    _CellTrackerJournal.Reset();
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// Progress and interruption

void ZEOQDPolyOperTopExt::PrepareProgressBar() {
  _ProgressBarManager.reset();
  // Without a bar or an operator there is no manager, and the progress methods then do nothing.
  if (!GetProgressBar() || !GetTopOperator()) return;
  _ProgressBarManager = std::make_unique<ZEOlsoProgressBarManager>(GetTopOperator());
  SetProgressionValue(1.0);
}

HRESULT ZEOQDPolyOperTopExt::SetProgressionValue(double percent) {
  // `S_FALSE` means that no progress is shown, which isn't a failure. `E_FAIL` means that the user
  // wants to stop, and the interruption error is then pending.
  if (!_ProgressBarManager) return S_FALSE;
  if (!_Interrupted && _ProgressBarManager->SetProgress(percent)) return S_OK;
  Interrupt();
  return E_FAIL;
}

ZEOKVXProgressBar* ZEOQDPolyOperTopExt::CreateChildProgressBar(double start, double end) {
  // Also null after an interruption, so callers must be ready for a child without a bar.
  return _ProgressBarManager && !_Interrupted ? _ProgressBarManager->CreateAChildProgressBar(start, end) : nullptr;
}

unsigned char ZEOQDPolyOperTopExt::PrepareChildProgressBar(ZEOTopOperator& child, double start, double end) {
  if (!_ProgressBarManager || _Interrupted) return 0;
  return ZEOlsoProgressBarManager::CreateAChildProgressBar(GetTopOperator(), &child, start, end);
}

unsigned char ZEOQDPolyOperTopExt::PrepareChildProgressBar(ZEOIPQDTopOperator& child, double start, double end) {
  // The child's operator is reached through its extension. If it has none, the child runs without
  // progress and 0 is returned.
  const ZEOExtGeoOperator* extension = child.GetExtensible(1);
  ZEOTopOperator* oper = extension ? extension->GetTopOperator() : nullptr;
  return oper ? PrepareChildProgressBar(*oper, start, end) : 0;
}

ZEORef<ZEOProgressCallbackAdapter> ZEOQDPolyOperTopExt::StartChildProgressCallback(double start, double end) {
  ZEOKVXProgressBar* bar = CreateChildProgressBar(start, end);
  return ZEORef(bar ? new ZEOProgressCallbackAdapter(bar) : nullptr);
}

HRESULT ZEOQDPolyOperTopExt::EndChildProgressCallBack(ZEORef<ZEOProgressCallbackAdapter>& callback) {
  if (!callback) return S_FALSE;
  // Empties the caller's reference, so a second call returns `S_FALSE`, and the adapter is
  // released when this method ends.
  const ZEORef ended = std::move(callback);
  if (!_Interrupted && ended->SetProgress(100.0, 100.0)) return S_OK;
  Interrupt();
  return E_FAIL;
}

int ZEOQDPolyOperTopExt::RunTrial(const std::function<int()>& step) {
  double start = 0.0, end = 100.0;
  GetProgressShare(start, end);
  // With a share of 20 to 60, the trial gets 20 to 40, and whatever follows gets 40 to 60.
  // Progress thus doesn't run backwards if the trial fails and another way is taken.
  const double middle = (start + end) / 2;
  const auto useShare = [this](double from, double to) {
    SetParentProgressBar(GetProgressBar(), from, to);
    // The manager is built anew, because it has to take up the changed share.
    PrepareProgressBar();
  };
  useShare(start, middle);
  const int code = step();
  useShare(middle, end);
  // A failed trial isn't yet a failure of the operator, so its error is dropped. An interruption
  // must survive, or the next attempt would go on despite the stop.
  if (code != S_OK && !HasBeenInterrupted()) SetPendingError(nullptr);
  return code;
}

void ZEOQDPolyOperTopExt::Interrupt() {
  // Set first, so that the flag holds even if the error is already an interruption and nothing
  // else is left to do.
  _Interrupted = 1;
  if (ZEOKVXIsInterruptError(_PendingError.Get())) return;
  SetPendingError(nullptr);  // also removes the bodies that show where the error is
  SetPendingError(ZEOKVXInterruptCreation());
}

unsigned char ZEOQDPolyOperTopExt::HasBeenInterrupted() {
  // Once a stop has been seen, it is remembered in the flag, even if the error is dropped later.
  if (ZEOKVXIsInterruptError(_PendingError.Get()) || ZEOBarOfRun::HasRefused()) _Interrupted = 1;
  return _Interrupted;
}

// ---------------------------------------------------------------------------------------------------------------------
// Persistent meshes

void ZEOQDPolyOperTopExt::StartPersistencyTransaction() {
  if (!_PersistencyTransactionMode) return;
  // The marks are used if either the global variable or the versioning level permits them.
  if (!ZEOQDPolyVariables::ZEOQDPolyOper_AuthorizeDeltaMesh &&
      !CheckVersioningLevel(ZEOKVXVersionLevel_PolyBooleanOperators_EnableDeltaMesh)) {
    return;
  }
  ZEOListPtrZEOBody bodies;
  DeclareInputBodiesWithPersistentMeshes(bodies);
  // Remembers whether marks were set, so that the end of the transaction has something to undo
  // only then.
  _PersistencyActive = bodies.Size() > 0;
  if (_PersistencyActive) ManageMeshPersistency(bodies, 1);
}

void ZEOQDPolyOperTopExt::EndPersistencyTransaction() {
  // Reads and clears the flag in one go, which makes repeated calls harmless: `PostRun` and the
  // error paths may both end the transaction.
  if (!std::exchange(_PersistencyActive, 0)) return;
  ZEOListPtrZEOBody bodies;
  // The bodies are asked for again, not stored. An override must declare the same ones at both
  // ends of a run, or some meshes would keep their marks.
  DeclareInputBodiesWithPersistentMeshes(bodies);
  ManageMeshPersistency(bodies, 0);
}

void ZEOQDPolyOperTopExt::ManageMeshPersistency(const ZEOListPtrZEOBody& bodies, unsigned char set) {
  const auto mark = set ? Poly::SetPersistencyInformation : Poly::UnsetPersistencyInformation;
  for (const ZEOBody* body : bodies) {
    // Only faces on polyhedral surfaces have a mesh to mark; exact bodies are passed over.
    if (!ZEOTopTools::IsAKVXPolyhedralTopology(body)) continue;
    for (const ZEOCell* face : body->GetCells(2)) {
      if (const auto* surface = ZEOKVXCast<ZEOGeoPolySurface>(face->GetGeometry())) mark(surface->GetMesh());
    }
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// What operators may override

unsigned char ZEOQDPolyOperTopExt::IsPolyOperator() { return 1; }
unsigned char ZEOQDPolyOperTopExt::GetLyingOnTargetCxBodies(ZEOListPtrZEOBody& bodies, double&) {
  bodies.RemoveAll();
  return 0;
}
void ZEOQDPolyOperTopExt::GetResultConversionStatus(unsigned char& converted) { converted = _ResultConverted; }
void ZEOQDPolyOperTopExt::OptionalDefinitionOfInputs(ZEOListPtrZEOIKVXObject&) {}
void ZEOQDPolyOperTopExt::OptionalDefinitionOfOutputs(ZEOListPtrZEOIKVXObject&) {}
void ZEOQDPolyOperTopExt::Clear() {
  _PendingError.Reset();
  // Takes out the first item until none is left. The journals themselves stay, so that reporting
  // can go on.
  for (ZEOKVXJournalList* journal : {_WorkingJournal.Get(), _CellTrackerJournal.Get()}) {
    while (ZEOKVXJournal* item = journal ? journal->Next(nullptr) : nullptr) journal->RemoveItem(item);
  }
}
unsigned char ZEOQDPolyOperTopExt::AuthorizeConversionToExactResult() { return _ResultMaxDimConversionTrigger >= 0; }
void ZEOQDPolyOperTopExt::ReactToConvertResultBody(const ZEOQDPolyBodiesMapping&) {}
void ZEOQDPolyOperTopExt::ManageVersioning() {}
// With no bodies declared, the transaction stays inactive. An operator opts in by overriding this.
void ZEOQDPolyOperTopExt::DeclareInputBodiesWithPersistentMeshes(ZEOListPtrZEOBody& bodies) { bodies.RemoveAll(); }
// By default no tracking journal is made, even if the owner has enabled the tracker.
unsigned char ZEOQDPolyOperTopExt::IsOperatorCellTrackerCompliant() { return 0; }
