#pragma once

#include "ZEOSysTS/ZEOExport.h"

// Implemented by whoever shows progress; never owned by an operator.
class ZEO_KERNEL_API ZEOKVXProgressBar {
 public:
  virtual ~ZEOKVXProgressBar() = default;

  // Yes = go on, no = the user wants to stop. Values may go back.
  virtual unsigned char SetProgress(double percent) = 0;
};
