/*
 * Runs a topological operator by handing its steps, settings and error reporting to an extension
 * object. The caller can configure the operator through forwarding setters and then run it, or use
 * the single call that sets both modes, runs, and turns the outcome into an HRESULT.
 */
#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"

#include "QDPolyBasicOper/ZEOQDPolyOperTopExt.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "framework/ZEOQDPolyTransaction.h"

ZEOQDPolyTopOperator::ZEOQDPolyTopOperator(ZEOGeoFactory& factory, const ZEOTopData& topData,
                                           ZEOQDPolyOperTopExt& extension)
    : ZEOTopOperator(factory, topData, 1, &extension), _Extension(extension) {}

ZEOQDPolyTopOperator::~ZEOQDPolyTopOperator() = default;

// S_OK comes with a body, E_FAIL with an error. S_FALSE means neither: the run succeeded without a
// result, or failed without the extension reporting an error.
HRESULT ZEOQDPolyTopOperator::RunAndGetResult(ZEOBody*& result, ZEOError*& error, ZEOBodyFreezeMode freezeMode,
                                              unsigned char persistencyTransaction) {
  result = nullptr;
  error = nullptr;
  try {
    SetFreezeMode(freezeMode);
    _Extension.SetPersistencyTransactionMode(persistencyTransaction);
    if (Run() == 0) {
      result = GetResult();
      return result ? S_OK : S_FALSE;
    }
    error = _Extension.CatchOutputError();
  } catch (ZEOError* thrown) {
    // A throw while setting the modes, running or fetching the result also ends here, with
    // `result` still null.
    error = thrown;
  }
  return error ? E_FAIL : S_FALSE;
}

int ZEOQDPolyTopOperator::RunOperator() {
  // Stays alive until RunAllSteps returns or throws, so it spans all steps.
  const ZEOQDPolyTransaction trace(_Extension);
  return _Extension.RunAllSteps();
}

unsigned char ZEOQDPolyTopOperator::SetConversionToExactResult(int maxDimension) {
  return _Extension.SetConversionToExactResult(maxDimension);
}

void ZEOQDPolyTopOperator::GetResultConversionStatus(unsigned char& converted) {
  _Extension.GetResultConversionStatus(converted);
}

void ZEOQDPolyTopOperator::SetPersistencyTransactionMode(unsigned char on) {
  _Extension.SetPersistencyTransactionMode(on);
}

void ZEOQDPolyTopOperator::SetProgressBarCB(ZEOKVXProgressBar* bar, double start, double end) {
  _Extension.SetParentProgressBar(bar, start, end);
}

unsigned char ZEOQDPolyTopOperator::DuplicateJournalForCellTracker(ZEOKVXJournalList*& journal) {
  const ZEOKVXJournalList* tracked = GetJournalForCellTracker();
  const bool isOwn = tracked && tracked != GetJournal();
  // With a null `journal` and tracking in the operator's own journal, nothing is created and 0 is
  // returned.
  if (isOwn && !journal) journal = new ZEOKVXJournalList(GetSoftwareConfiguration());
  // A list passed in by the caller is filled even when 0 is returned.
  if (journal && tracked) tracked->Duplicate(*journal);
  return isOwn;
}

const ZEOString* ZEOQDPolyTopOperator::GetOperatorId() { return _Extension.GetOperatorId(); }

void ZEOQDPolyTopOperator::RequireDefinitionOfInputAndOutputObjects() {
  _Extension.RequireDefinitionOfInputAndOutputObjects();
}
