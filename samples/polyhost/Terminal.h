#pragma once

#include "ZEOMathStream/ZEOKVXProgressBar.h"

enum ExitCode { Success = 0, OperatorFailed = 1, UnusableInput = 2 };

// For as long as the program only reads: Ctrl-C ends it at once.
void QuitOnInterrupt();

// Shows the progress of a run on a terminal. From its construction on, Ctrl-C only asks the run to stop, so that a file
// that was begun is finished.
class Progress : public ZEOKVXProgressBar {
 public:
  Progress();
  unsigned char SetProgress(double percent) override;
  // Takes what was shown off the terminal.
  void Erase();

 private:
  const bool _isTerminal;
  int _shown = -1;
};
