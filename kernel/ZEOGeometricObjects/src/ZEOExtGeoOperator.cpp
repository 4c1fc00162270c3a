/*
 * Supplies the default behaviour of an extension to a geometric operator. Checks and validations
 * report success, the hooks for writing and dumping produce nothing, and no replay is offered. Two
 * defaults pass the call on: `WriteInputExt` to `WriteFrameworkInputs` and `DumpOutput` to the
 * one-argument `DumpOutputExt`. The object also keeps the parent progress bar together with the
 * share of it that this operation fills.
 */
#include "ZEOGeometricObjects/ZEOExtGeoOperator.h"

#include "ZEOGeometricObjects/ZEOKVXOperator.h"
#include "ZEOMathStream/ZEOSoftwareConfiguration.h"

ZEOExtGeoOperator::ZEOExtGeoOperator() = default;
ZEOExtGeoOperator::~ZEOExtGeoOperator() = default;

void ZEOExtGeoOperator::BeforeRun() {}
void ZEOExtGeoOperator::AfterRun() {}
const ZEOString* ZEOExtGeoOperator::GetOperatorId() { return nullptr; }
// Null as long as no operator is attached, so callers must test the result.
ZEOGeoFactory* ZEOExtGeoOperator::GetInputFactory() const { return _Operator ? _Operator->GetFactory() : nullptr; }
unsigned char ZEOExtGeoOperator::IsPolyOperator() { return 0; }
ZEOKVXProgressBar* ZEOExtGeoOperator::GetProgressBar() { return _ParentBar; }
ZEOTopOperator* ZEOExtGeoOperator::GetTopOperator() const { return nullptr; }

// Clears both numbers as well, so that a caller never reads unset values beside the null replay.
ZEOExtKVXReplay* ZEOExtGeoOperator::IsRecordableExt(short& level, short& version) {
  level = version = 0;
  return nullptr;
}

void ZEOExtGeoOperator::DumpExt(ZEOKVXOutput&) {}
void ZEOExtGeoOperator::DumpOutputExt(ZEOKVXStream&, ZEOKVXOutput&, int) {}
void ZEOExtGeoOperator::DumpOutputExt(ZEOKVXOutput&) {}
void ZEOExtGeoOperator::DumpOutput(ZEOKVXOutput& out) { DumpOutputExt(out); }

void ZEOExtGeoOperator::WriteInputExt(ZEOKVXStream& stream) { WriteFrameworkInputs(stream); }
void ZEOExtGeoOperator::WriteFrameworkInputs(ZEOKVXStream&) {}
void ZEOExtGeoOperator::WriteTopOutputExt(ZEOKVXStream&) {}
unsigned char ZEOExtGeoOperator::ValidateTopOutputExt(ZEOKVXStream&, ZEOKVXOutput&, int) { return 1; }
int ZEOExtGeoOperator::CheckInputExt(ZEOKVXOutput&) { return ZEOKVXOperator::CheckOK; }
int ZEOExtGeoOperator::CheckOutputExt(ZEOKVXOutput&) { return ZEOKVXOperator::CheckOK; }
void ZEOExtGeoOperator::WriteOutputExt(ZEOKVXStream&) {}
unsigned char ZEOExtGeoOperator::ValidateOutputExt(ZEOKVXStream&, ZEOKVXOutput&, int) { return 1; }

void ZEOExtGeoOperator::SetConfig(ZEOKVXOperator* owner, ZEOSoftwareConfiguration* configuration, int) {
  if (!owner) return;
  // The new configuration gets its reference before the old one loses its own. If both are the
  // same object, the opposite order could drop its last reference and leave the owner with a
  // deleted configuration.
  ZEOSoftwareConfigurationAddRef(configuration);
  ZEOSoftwareConfigurationRelease(owner->_Configuration);
  owner->_Configuration = configuration;
}

void ZEOExtGeoOperator::SetParentProgressBar(ZEOKVXProgressBar* bar, double start, double end) {
  _ParentBar = bar;
  _ShareStart = start;
  _ShareEnd = end;
}

void ZEOExtGeoOperator::GetProgressShare(double& start, double& end) const {
  start = _ShareStart;
  end = _ShareEnd;
}
