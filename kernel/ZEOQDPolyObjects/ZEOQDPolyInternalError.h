#pragma once

#include "WQ2CLAMP/ZEOError.h"

// An operator itself is at fault. 66: a run failed without an error of its own.
class ZEO_KERNEL_API ZEOQDPolyInternalError : public ZEOError {
 public:
  explicit ZEOQDPolyInternalError(int number);

 protected:
  ~ZEOQDPolyInternalError() override;
};
