#pragma once

#include "WQ2CLAMP/ZEOKVXUnknown.h"

class ZEOKVXProgressBar;

// Shows the progress of a polyhedral algorithm on a bar. The algorithm calls it from the thread on which it runs, and
// ends without a result as soon as it returns 0.
class ZEO_KERNEL_API ZEOProgressCallbackAdapter : public ZEOKVXUnknown {
 public:
  explicit ZEOProgressCallbackAdapter(ZEOKVXProgressBar* bar) : _bar(bar) {}

  // Without a bar, this always returns 1.
  unsigned char SetProgress(double value, double maximum);

 protected:
  ~ZEOProgressCallbackAdapter() override;

 private:
  ZEOKVXProgressBar* _bar;
};
