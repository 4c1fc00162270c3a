/*
 * Default behaviour of operators whose result is a body. The variants of the result query lead to
 * GetResult without arguments, and the journal comes from GetTopData, so an operator that
 * overrides these two gets consistent answers from the others.
 */
#include "ZEOQDOperatorsInterfaces/ZEOIPQDTopOperator.h"

ZEOIPQDTopOperator::~ZEOIPQDTopOperator() = default;
// The general operator returns null here, so a caller can use this to tell the kinds apart and get
// the topological interface without a cast.
ZEOIPQDTopOperator* ZEOIPQDTopOperator::IsTopological() { return this; }
// The given journal isn't filled; the result is the same as without one.
ZEOBody* ZEOIPQDTopOperator::GetResult(ZEOKVXJournalList*) { return GetResult(); }
ZEOBody* ZEOIPQDTopOperator::GetResult() { return nullptr; }
void ZEOIPQDTopOperator::SetFreezeMode(ZEOBodyFreezeMode) {}
ZEOBodyFreezeMode ZEOIPQDTopOperator::GetFreezeMode() const { return 0; }
ZEOKVXJournalList* ZEOIPQDTopOperator::GetJournal() const { return GetTopData().GetJournal(); }
void ZEOIPQDTopOperator::GetInputObjectsForJournal(ZEOListPtrZEOGeometry& objects) { objects.RemoveAll(); }
// Consistent just means that there is a body, so this is false before a successful run.
unsigned char ZEOIPQDTopOperator::HasConsistentResult() { return GetResult() != nullptr; }
const ZEOTopData& ZEOIPQDTopOperator::GetTopData() const {
  // Static, so that the returned reference stays valid after the call. All operators without their
  // own data share it.
  static const ZEOTopData none;
  return none;
}
void ZEOIPQDTopOperator::SetSoftwareConfiguration(ZEOSoftwareConfiguration*) {}
const ZEOListPtrZEOKVXDiagnosis& ZEOIPQDTopOperator::GetWarning() const {
  static const ZEOListPtrZEOKVXDiagnosis none;
  return none;
}
void ZEOIPQDTopOperator::AppendWarning(ZEOKVXDiagnosis*) {}
void ZEOIPQDTopOperator::RemoveAllWarning() {}
int ZEOIPQDTopOperator::BasicCheckJournal() { return 0; }
unsigned char ZEOIPQDTopOperator::GivesBodyAsResult() { return 1; }
unsigned char ZEOIPQDTopOperator::GivesValidJournalAsResult() { return 1; }
void ZEOIPQDTopOperator::CreateManifolds() {}
void ZEOIPQDTopOperator::AppendDeclarativeManifoldAgent(void*) {}
ZEOBody* ZEOIPQDTopOperator::GetLiveResult(ZEOKVXJournalList* journal) { return GetResult(journal); }
ZEOBody* ZEOIPQDTopOperator::GetLiveResult() { return GetResult(); }
void* ZEOIPQDTopOperator::GetContextForFastRun() { return nullptr; }
void ZEOIPQDTopOperator::EnableCellTracker(unsigned char) {}
unsigned char ZEOIPQDTopOperator::IsCellTrackerEnable() const { return 0; }
ZEOKVXCellTracker* ZEOIPQDTopOperator::CreateCellTracker() { return nullptr; }
void ZEOIPQDTopOperator::SetVoBTool(void*) {}
void* ZEOIPQDTopOperator::GetVoBResults() { return nullptr; }
void ZEOIPQDTopOperator::SetDRepBehavior(int) {}
void ZEOIPQDTopOperator::SetFailsafeMode(int) {}
int ZEOIPQDTopOperator::GetFailsafeMode() const { return 0; }
ZEOKVXDiagnosis* ZEOIPQDTopOperator::GetFailsafeDiagnosis() { return nullptr; }
HRESULT ZEOIPQDTopOperator::ReadInputBodies(ZEOListPtrZEOBody& bodies) {
  bodies.RemoveAll();
  return S_OK;
}
