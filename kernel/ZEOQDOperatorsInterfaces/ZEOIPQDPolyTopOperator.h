#pragma once

#include "ZEOQDOperatorsInterfaces/ZEOIPQDTopOperator.h"

class ZEOError;

// An operator of the operators' library.
class ZEO_KERNEL_API ZEOIPQDPolyTopOperator : public ZEOIPQDTopOperator {
 public:
  // Returns 0 with the result, 1 if there is none, or E_FAIL with the error. Both belong to the caller.
  virtual HRESULT RunAndGetResult(ZEOBody*& result, ZEOError*& error) = 0;
};
