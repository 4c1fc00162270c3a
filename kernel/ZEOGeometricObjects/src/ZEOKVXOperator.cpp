/*
 * Runs an operator and hands its dumps, checks and records to an optional implementation, with a
 * default where there is none. Run() calls BeforeRun(), checks the inputs if the environment asks
 * for it, and then calls RunOperator() and AfterRun() within the lifetime of a recorder. The
 * constructor ties the operator to its factory and implementation, and the destructor undoes both
 * ties.
 */
#include "ZEOGeometricObjects/ZEOKVXOperator.h"

#include <cstring>

#include "WQ2CLAMP/ZEOSystem.h"
#include "ZEOGeometricObjects/ZEOExtGeoOperator.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXReplay.h"
#include "ZEOKVXRunRecorder.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathStream/ZEOSoftwareConfiguration.h"
#include "ZEOMathematics/ZEOMathDebug.h"

namespace {
// Inputs are only checked in development environments: a check may take as long as the run.
bool ChecksInputs() {
  if (!ZEOKVXDebugAvailable()) return false;
  const char* stage = ZEOGetEnv("ZEODevelopmentStage");
  return stage && std::strcmp(stage, "TRUE") == 0;
}
}  // namespace

ZEOKVXOperator::ZEOKVXOperator(ZEOGeoFactory& factory, ZEOExtGeoOperator* implementation)
    : _Factory(&factory), _FactoryAtFirst(factory), _Implementation(implementation) {
  // Matched by RemoveOperator() in the destructor, on the same `_FactoryAtFirst` and not through
  // the pointer `_Factory`.
  _FactoryAtFirst.AddOperator();
  if (_Implementation) _Implementation->SetOperator(this);
}

ZEOKVXOperator::~ZEOKVXOperator() {
  if (_Implementation) {
    // Cleared before the release, so that an implementation that lives on doesn't point to a
    // destroyed operator.
    _Implementation->SetOperator(nullptr);
    _Implementation->Release();
  }
  ZEOSoftwareConfigurationRelease(_Configuration);
  _FactoryAtFirst.RemoveOperator();
}

int ZEOKVXOperator::Run() {
  if (_Implementation) _Implementation->BeforeRun();
  // A failed check gives code 1 without making the recorder or calling RunOperator().
  if (ChecksInputs() && CheckInput(ZEOKVXOutput::GetOut()) == CheckError) return 1;

  ZEOKVXRunRecorder recorder(*this);
  int code = 0;
  try {
    code = RunOperator();
  } catch (...) {
    // An exception still ends the run for the implementation, then goes on to the caller; no
    // outputs are written.
    if (_Implementation) _Implementation->AfterRun();
    throw;
  }
  if (_Implementation) _Implementation->AfterRun();
  // An implementation may accept codes other than 0 as an answer; without one, only 0 counts. The
  // code is returned unchanged either way.
  if (_Implementation ? _Implementation->IsAnswer(code) : code == 0) recorder.WriteOutputs();
  return code;
}

bool ZEOKVXOperator::IsAnyRunning() { return ZEOKVXRunRecorder::IsAnyRunUnderWay(); }

ZEOExtGeoOperator* ZEOKVXOperator::GetExtensible(unsigned char) { return _Implementation; }

// An id of the operator itself goes before that of the implementation.
const ZEOString* ZEOKVXOperator::GetOperatorId() {
  if (!_OperatorId.IsEmpty()) return &_OperatorId;
  return _Implementation ? _Implementation->GetOperatorId() : nullptr;
}

void ZEOKVXOperator::EnableInterrupt(unsigned char) {}
ZEOSoftwareConfiguration* ZEOKVXOperator::GetSoftwareConfiguration() const { return _Configuration; }
ZEOTopOperator* ZEOKVXOperator::IsTopological() { return nullptr; }

void ZEOKVXOperator::Dump(ZEOKVXOutput& out) {
  if (_Implementation) _Implementation->DumpExt(out);
}

int ZEOKVXOperator::CheckInput(ZEOKVXOutput& out) {
  return _Implementation ? _Implementation->CheckInputExt(out) : CheckOK;
}

void ZEOKVXOperator::WriteInput(ZEOKVXStream& stream) {
  if (_Implementation) _Implementation->WriteInputExt(stream);
}

void ZEOKVXOperator::DumpOutput(ZEOKVXStream& reference, ZEOKVXOutput& out, int version) {
  if (_Implementation) _Implementation->DumpOutputExt(reference, out, version);
}

void ZEOKVXOperator::DumpOutput(ZEOKVXOutput& out) {
  if (_Implementation) _Implementation->DumpOutput(out);
}

int ZEOKVXOperator::CheckOutput(ZEOKVXOutput& out) {
  return _Implementation ? _Implementation->CheckOutputExt(out) : CheckOK;
}

void ZEOKVXOperator::WriteOutput(ZEOKVXStream& stream) {
  if (_Implementation) _Implementation->WriteOutputExt(stream);
}

unsigned char ZEOKVXOperator::ValidateOutput(ZEOKVXStream& reference, ZEOKVXOutput& report, int version) {
  return _Implementation ? _Implementation->ValidateOutputExt(reference, report, version) : 1;
}

void ZEOKVXOperator::DumpObjects(ZEOKVXOutput&) {}

unsigned char ZEOKVXOperator::IsRecordable() {
  // The call needs both variables, but their values aren't passed on.
  short level = 0, version = 0;
  return _Implementation && ZEORef(_Implementation->IsRecordableExt(level, version));
}

void ZEOKVXOperator::SetResultStatus(int status, int) { _ResultStatus = status; }
