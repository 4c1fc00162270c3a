#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOError.h"

// The input of a topological operator is at fault. Diagnoses show where.
class ZEO_KERNEL_API ZEOTopOpInError : public ZEOError {
 public:
  using ZEOError::ZEOError;

  // Replaces the list and takes a reference of its own on each entry; null entries are left out.
  void SetDiagnosisList(const ZEOListPtrZEOKVXDiagnosis& list);
  const ZEOListPtrZEOKVXDiagnosis& GetDiagnosisList() const { return _diagnoses; }

 protected:
  ~ZEOTopOpInError() override;

  // That of the first diagnosis.
  ZEOUnicodeString GetReason() const override;

 private:
  ZEOListPtrZEOKVXDiagnosis _diagnoses;
};

// A topological operator itself is at fault.
class ZEO_KERNEL_API ZEOTopOpIntError : public ZEOError {
 public:
  using ZEOError::ZEOError;

 protected:
  ~ZEOTopOpIntError() override;
};
