/*
 * Holds the reference count of the operators and neutral answers, such as null, 0 or no effect,
 * for operators that don't override them.
 */
#include "ZEOQDOperatorsInterfaces/ZEOIPQDOperator.h"

ZEOIPQDOperator::~ZEOIPQDOperator() = default;
unsigned int ZEOIPQDOperator::AddRef() { return ++_Count; }
unsigned int ZEOIPQDOperator::Release() {
  // The count is copied because the member is gone after the deletion. At a count of 1, Release
  // deletes the operator and returns 0, so the caller must drop its pointer.
  const unsigned int count = --_Count;
  if (count == 0) delete this;
  return count;
}

ZEOGeoFactory* ZEOIPQDOperator::GetFactory() const { return nullptr; }
const ZEOString* ZEOIPQDOperator::GetOperatorId() { return nullptr; }
void ZEOIPQDOperator::SetOperatorId(const ZEOString&) {}
void ZEOIPQDOperator::EnableInterrupt(unsigned char) {}
ZEOSoftwareConfiguration* ZEOIPQDOperator::GetSoftwareConfiguration() const { return nullptr; }
ZEOIPQDTopOperator* ZEOIPQDOperator::IsTopological() { return nullptr; }
void ZEOIPQDOperator::DefineFactory(ZEOGeoFactory*) {}
int ZEOIPQDOperator::GetSessionIdentifier() const { return 0; }
void ZEOIPQDOperator::SetWarningMode(int) {}
int ZEOIPQDOperator::GetWarningMode() const { return 0; }
int ZEOIPQDOperator::GetResultStatus() const { return 0; }
void ZEOIPQDOperator::SetResultStatus(int, int) {}
int ZEOIPQDOperator::GetNumberOfReplay() const { return 0; }
ZEOExtGeoOperator* ZEOIPQDOperator::GetExtensible(unsigned char) { return nullptr; }
void ZEOIPQDOperator::DumpObjects(ZEOKVXOutput&) {}
