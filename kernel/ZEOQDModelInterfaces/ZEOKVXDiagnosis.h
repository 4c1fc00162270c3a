#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOError.h"

// Shows where an error is: by operands of the run, or by bodies made for this purpose, which the reader removes. It
// owns none of them.
class ZEO_KERNEL_API ZEOKVXDiagnosis : public ZEOError {
 public:
  ZEOKVXDiagnosis(const ZEOString& messageId, const ZEOString& catalogue);

  void SetLocation(const ZEOListPtrZEOBody& first, const ZEOListPtrZEOBody& second);
  void GetLocation(ZEOListPtrZEOBody& first, ZEOListPtrZEOBody& second) const;

 protected:
  ~ZEOKVXDiagnosis() override;

 private:
  ZEOListPtrZEOBody _first;
  ZEOListPtrZEOBody _second;
};
