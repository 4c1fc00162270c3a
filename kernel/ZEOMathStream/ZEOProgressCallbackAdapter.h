#pragma once

#include "WQ2CLAMP/ZEOKVXUnknown.h"

class ZEOKVXProgressBar;

// Shows the progress of a polyhedral algorithm on a bar. The algorithm calls it from the thread that runs it, and ends
// without a result once it answers no.
class ZEO_KERNEL_API ZEOProgressCallbackAdapter : public ZEOKVXUnknown {
 public:
  explicit ZEOProgressCallbackAdapter(ZEOKVXProgressBar* bar) : _bar(bar) {}

  // Without a bar everything is accepted.
  unsigned char SetProgress(double value, double maximum);

 protected:
  ~ZEOProgressCallbackAdapter() override;

 private:
  ZEOKVXProgressBar* _bar;
};
