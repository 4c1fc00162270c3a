#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOError.h"

// Reports that the input of a topological operator is faulty. Diagnoses show where.
class ZEO_KERNEL_API ZEOTopOpInError : public ZEOError {
 public:
  using ZEOError::ZEOError;

  // Replaces the list and takes a reference to each entry; null entries are left out.
  void SetDiagnosisList(const ZEOListPtrZEOKVXDiagnosis& list);
  const ZEOListPtrZEOKVXDiagnosis& GetDiagnosisList() const { return _diagnoses; }

 protected:
  ~ZEOTopOpInError() override;

  // Returns the message of the first diagnosis that gives a reason.
  ZEOUnicodeString GetReason() const override;

 private:
  ZEOListPtrZEOKVXDiagnosis _diagnoses;
};

// Reports a fault in a topological operator itself.
class ZEO_KERNEL_API ZEOTopOpIntError : public ZEOError {
 public:
  using ZEOError::ZEOError;

 protected:
  ~ZEOTopOpIntError() override;
};
