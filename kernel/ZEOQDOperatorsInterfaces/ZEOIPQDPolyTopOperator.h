#pragma once

#include "ZEOQDOperatorsInterfaces/ZEOIPQDTopOperator.h"

class ZEOError;

// An operator of the operators' library.
class ZEO_KERNEL_API ZEOIPQDPolyTopOperator : public ZEOIPQDTopOperator {
 public:
  // 0: the result. 1: there is none. E_FAIL: the error. Both belong to the caller.
  virtual HRESULT RunAndGetResult(ZEOBody*& result, ZEOError*& error) = 0;
};
