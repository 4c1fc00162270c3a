#pragma once

#include "ZEOSysTS/ZEOExport.h"

// Implemented by callers that show progress. Operators never own it.
class ZEO_KERNEL_API ZEOKVXProgressBar {
 public:
  virtual ~ZEOKVXProgressBar() = default;

  // Returns whether to continue; 0 means that the user wants to stop. The bar of a whole run never decreases; those of
  // its steps may. The same value may come thousands of times per second, each time to ask whether to stop, so only
  // draw changes.
  virtual unsigned char SetProgress(double percent) = 0;
};
