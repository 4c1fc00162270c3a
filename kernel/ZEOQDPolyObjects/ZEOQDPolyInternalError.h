#pragma once

#include "WQ2CLAMP/ZEOError.h"

// An error of an operator itself, not of its input. 66 means that a run failed without an error of its own.
class ZEO_KERNEL_API ZEOQDPolyInternalError : public ZEOError {
 public:
  explicit ZEOQDPolyInternalError(int number);

 protected:
  ~ZEOQDPolyInternalError() override;
};
