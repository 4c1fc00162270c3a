/*
 * Forms the common base of operators that produce a body, holding the result, warnings,
 * topological data and freeze mode. If an extensible implementation is attached, the result and
 * the declared inputs come from it; without one, the operator's own result is used and the input
 * queries find nothing. LoadInOutput stands apart from this: it reads the inputs and the result of
 * a recorded operation from a stream and can replace them by scaled images.
 */
#include "ZEOTopologicalObjects/ZEOTopOperator.h"

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOGeometricObjects/ZEOKVXReplay.h"
#include "ZEOGeometricObjects/ZEOKVXStream.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOKVXDiagnosis.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOTopologicalObjects/ZEOExtTopOperator.h"
#include "ZEOTopologicalObjects/ZEOKVXTQBScaleManager.h"
#include "ZEOTopologicalObjects/ZEOTopJournalTools.h"

ZEOTopOperator::ZEOTopOperator(ZEOGeoFactory& factory, const ZEOTopData& topData, ZEOBodyFreezeMode mode,
                               ZEOExtTopOperator* implementation)
    : ZEOKVXOperator(factory, implementation), _TopData(topData), _FreezeMode(mode) {}

// The list holds a reference to each warning, which has to be given back here.
ZEOTopOperator::~ZEOTopOperator() { RemoveAllWarning(); }

int ZEOTopOperator::Run() {
  // Cleared first, so that a failing run doesn't leave the body of an earlier one as its result.
  _Result = nullptr;
  return ZEOKVXOperator::Run();
}

ZEOExtTopOperator* ZEOTopOperator::GetExtensible(unsigned char create) {
  // The cast relies on the constructor, which accepts only a ZEOExtTopOperator as implementation.
  return static_cast<ZEOExtTopOperator*>(ZEOKVXOperator::GetExtensible(create));
}

ZEOTopOperator* ZEOTopOperator::IsTopological() { return this; }

ZEOSoftwareConfiguration* ZEOTopOperator::GetSoftwareConfiguration() const {
  ZEOSoftwareConfiguration* configuration = _TopData.GetSoftwareConfiguration();
  // The configuration in the topological data wins; that of the base class is used only if there
  // is none.
  return configuration ? configuration : ZEOKVXOperator::GetSoftwareConfiguration();
}

void ZEOTopOperator::SetSoftwareConfiguration(ZEOSoftwareConfiguration* configuration) {
  _TopData.SetSoftwareConfiguration(configuration);
  if (ZEOExtTopOperator* implementation = GetExtensible(0)) {
    // The implementation has topological data of its own. It is changed in a local copy and set
    // back, as otherwise the implementation would go on with the former configuration.
    ZEOTopData topData = implementation->GetTopData();
    topData.SetSoftwareConfiguration(configuration);
    implementation->SetTopData(topData);
  }
}

ZEOBody* ZEOTopOperator::GetResult() {
  ZEOExtTopOperator* implementation = GetExtensible(0);
  return implementation ? implementation->GetResult() : _Result;
}

ZEOBody* ZEOTopOperator::GetResult(ZEOKVXJournalList* journal) {
  // Copies the entries only into a different journal; a caller who passes the operator's own one
  // already has them.
  if (journal && GetJournal() && journal != GetJournal()) GetJournal()->Duplicate(*journal);
  return GetResult();
}

ZEOBody* ZEOTopOperator::GetLiveResult() { return GetResult(); }
ZEOBody* ZEOTopOperator::GetLiveResult(ZEOKVXJournalList* journal) { return GetResult(journal); }

void ZEOTopOperator::RequireDefinitionOfInputAndOutputObjects() {
  if (ZEOExtTopOperator* implementation = GetExtensible(0)) implementation->RequireDefinitionOfInputAndOutputObjects();
}

ZEOListPtrZEOBody ZEOTopOperator::GetInputBodies() {
  ZEOListPtrZEOBody bodies;
  ZEOExtTopOperator* implementation = GetExtensible(0);
  if (!implementation) return bodies;
  const ZEOExtTopOperator::DeclaredInputs& inputs = implementation->GetDeclaredInputs();
  // Bodies are listed in the order changed, read, further. Other kinds of objects are skipped, and
  // a body declared in two lists appears twice.
  for (const ZEOListPtrZEOIKVXObject* list : {&inputs.changed, &inputs.read, &inputs.further}) {
    for (ZEOIKVXObject* object : *list) {
      if (auto* body = ZEOKVXCast<ZEOBody>(object)) bodies.Append(body);
    }
  }
  return bodies;
}

HRESULT ZEOTopOperator::ReadInputBodies(ZEOListPtrZEOBody& bodies) {
  bodies = GetInputBodies();
  // Having no input bodies is reported as S_FALSE, which passes a test for negative codes.
  return bodies.Size() > 0 ? S_OK : S_FALSE;
}

void ZEOTopOperator::GetInputObjectsForJournal(ZEOListPtrZEOGeometry& objects) {
  ZEOExtTopOperator* implementation = GetExtensible(0);
  if (!implementation) return;
  const ZEOExtTopOperator::DeclaredInputs& inputs = implementation->GetDeclaredInputs();
  // Unlike GetInputBodies, this leaves out the further inputs and appends to what the caller's
  // list already contains.
  for (const ZEOListPtrZEOIKVXObject* list : {&inputs.changed, &inputs.read}) {
    for (ZEOIKVXObject* object : *list) {
      if (auto* geometry = ZEOKVXCast<ZEOGeometry>(object)) objects.Append(geometry);
    }
  }
}

void ZEOTopOperator::DumpObjects(ZEOKVXOutput& out) {
  ZEOExtTopOperator* implementation = GetExtensible(0);
  if (!implementation) return;
  const ZEOExtTopOperator::DeclaredInputs& inputs = implementation->GetDeclaredInputs();
  for (const ZEOListPtrZEOIKVXObject* list : {&inputs.changed, &inputs.read, &inputs.further}) {
    for (const ZEOIKVXObject* object : *list) {
      if (object) out << object->GetTypeName() << "#" << object->GetTag() << "\n";
    }
  }
}

unsigned char ZEOTopOperator::HasConsistentResult() { return GetResult() != nullptr; }
unsigned char ZEOTopOperator::GivesBodyAsResult() { return 1; }
unsigned char ZEOTopOperator::GivesValidJournalAsResult() { return 1; }

ZEOKVXJournalList* ZEOTopOperator::GetJournalForCellTracker() {
  ZEOExtTopOperator* implementation = GetExtensible(0);
  return implementation ? implementation->GetJournalForCellTracker() : GetJournal();
}

ZEOKVXCellTracker* ZEOTopOperator::CreateCellTracker() {
  // A tracker needs all three: tracking enabled, a result and a journal. Callers must expect null
  // otherwise.
  const ZEOKVXJournalList* journal = _CellTrackerEnabled && GetResult() ? GetJournalForCellTracker() : nullptr;
  return journal ? ZEOKVXCellTracker::New(*journal) : nullptr;
}

void* ZEOTopOperator::GetContextForFastRun() { return nullptr; }
void ZEOTopOperator::SetVoBTool(void*) {}
void* ZEOTopOperator::GetVoBResults() { return nullptr; }
void ZEOTopOperator::SetDRepBehavior(int) {}
void ZEOTopOperator::SetFailsafeMode(int mode) { _FailsafeMode = mode; }
int ZEOTopOperator::GetFailsafeMode() const { return _FailsafeMode; }
ZEOKVXDiagnosis* ZEOTopOperator::GetFailsafeDiagnosis() { return nullptr; }

void ZEOTopOperator::AppendWarning(ZEOKVXDiagnosis* warning) {
  if (!warning) return;
  // Takes a reference of its own, released in RemoveAllWarning; the caller's reference isn't used
  // up.
  warning->AddRef();
  _Warnings.Append(warning);
}

void ZEOTopOperator::RemoveAllWarning() {
  for (ZEOKVXDiagnosis* warning : _Warnings) warning->Release();
  // Emptied after the release, so that a second call, such as that of the destructor, doesn't
  // release the same warnings again.
  _Warnings.RemoveAll();
}

HRESULT ZEOTopOperator::LoadInOutput(ZEOKVXStream& stream, ZEOGeoFactory*& factory, ZEOTopData& topData,
                                     ZEOBodyFreezeMode& mode, ZEOListPtrZEOIKVXObject& inputs33,
                                     ZEOListPtrZEOIKVXObject& inputs32, ZEOBody*& result,
                                     ZEOListPtrZEOIKVXObject* inputs34, ZEOKVXTQBScaleManager* manager, void*) {
  // Both are reset before anything is read, so they are null after every failure.
  factory = nullptr;
  result = nullptr;
  ZEOListPtrZEOIKVXObject further;
  // If the caller doesn't ask for the third list, a local one takes its place. All three can then
  // be read, cleared and scaled alike.
  ZEOListPtrZEOIKVXObject* lists[] = {&inputs33, &inputs32, inputs34 ? inputs34 : &further};
  for (ZEOListPtrZEOIKVXObject* list : lists) list->RemoveAll();

  if (stream.OpenReadBlock(ZEOKVXStream::FrameworkInputsBlock) < 0) return E_FAIL;
  topData.UnStream(nullptr, stream);
  short recordedMode = 0;
  stream.ReadShort("FreezeMode", recordedMode);
  mode = recordedMode;
  // The replay gets the freeze mode before the factory and the inputs are read.
  if (ZEOExtKVXReplay* replay = stream.GetReplay()) replay->SetFreezeMode(mode);
  auto* loaded = ZEOKVXCast<ZEOGeoFactory>(stream.ReadGeometryK2("Factory"));
  stream.ReadGeometryK2(-1, inputs33, "Inputs33");
  stream.ReadGeometryK2(-1, inputs32, "Inputs32");
  stream.ReadGeometryK2(-1, *lists[2], "Inputs34");
  ZEOIKVXObject* recordedResult = stream.ReadGeometryK2("Result");
  // Closing comes first in the condition, so the block is closed even if no factory was found. On
  // failure the lists are emptied, and no partly read input gets out.
  if (stream.CloseReadBlock() < 0 || !loaded) {
    for (ZEOListPtrZEOIKVXObject* list : lists) list->RemoveAll();
    return E_FAIL;
  }

  factory = loaded;
  if (manager) {
    manager->SetFactory(factory);
    // With a scale, the factory, the inputs and the result are all exchanged together, so that
    // what is returned belongs to the scaled factory.
    if (manager->ApplyScale()) {
      factory = manager->GetScaledFactory();
      for (ZEOListPtrZEOIKVXObject* list : lists) {
        // The loop variable refers to the list entry itself, so each pointer is replaced in place.
        for (ZEOIKVXObject*& object : *list) object = manager->ReadImage(object);
      }
      recordedResult = manager->ReadImage(recordedResult);
    }
  }
  // A recorded result that isn't a body gives null, while the call still returns S_OK.
  result = ZEOKVXCast<ZEOBody>(recordedResult);
  return S_OK;
}
