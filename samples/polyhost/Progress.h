#pragma once

#include "ZEOMathStream/ZEOKVXProgressBar.h"

// Shows the progress of a run on a terminal, and stops the run when the user presses Ctrl-C.
class Progress : public ZEOKVXProgressBar {
 public:
  Progress();
  ~Progress() override;
  unsigned char SetProgress(double percent) override;

 private:
  bool _isShown;
  int _last = -1;
};
