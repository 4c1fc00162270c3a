/*
 * Keeps the diagnoses of an operation in error and owns one reference to each; the destructor
 * releases them by setting an empty list. The reason is the message of the first diagnosis that
 * the catalogue accepts as one, or an empty text.
 */
#include "ZEOQDModelInterfaces/ZEOTopOpInError.h"

#include "WQ2CLAMP/ZEOMsgCatalog.h"
#include "ZEOQDModelInterfaces/ZEOKVXDiagnosis.h"

ZEOTopOpInError::~ZEOTopOpInError() { SetDiagnosisList({}); }

void ZEOTopOpInError::SetDiagnosisList(const ZEOListPtrZEOKVXDiagnosis& list) {
  ZEOListPtrZEOKVXDiagnosis kept = list;
  // Nulls are dropped here because the loops below and GetReason dereference every entry.
  kept.RemoveNulls();
  // Add the new references first: both lists may contain the same diagnoses.
  for (const ZEOKVXDiagnosis* diagnosis : kept) diagnosis->AddRef();
  for (const ZEOKVXDiagnosis* diagnosis : _diagnoses) diagnosis->Release();
  _diagnoses = kept;
}

ZEOUnicodeString ZEOTopOpInError::GetReason() const {
  for (const ZEOKVXDiagnosis* diagnosis : _diagnoses) {
    const bool isReason = ZEOMsgCatalog::GivesReason(diagnosis->GetMsgCatalog(), diagnosis->GetMsgId());
    if (isReason) return diagnosis->GetNLSMessage();
  }
  return {};
}

ZEOTopOpIntError::~ZEOTopOpIntError() = default;
