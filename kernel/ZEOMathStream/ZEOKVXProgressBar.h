#pragma once

#include "ZEOSysTS/ZEOExport.h"

// Implemented by whoever shows progress; never owned by an operator.
class ZEO_KERNEL_API ZEOKVXProgressBar {
 public:
  virtual ~ZEOKVXProgressBar() = default;

  // Yes = go on, no = the user wants to stop. The bar of a whole run never falls; those of its steps may. The same
  // value may come thousands of times in a second, each to ask whether to stop: draw only where it changes.
  virtual unsigned char SetProgress(double percent) = 0;
};
