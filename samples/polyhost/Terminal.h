#pragma once

#include "ZEOMathStream/ZEOKVXProgressBar.h"

enum ExitCode { Success = 0, OperatorFailed = 1, UnusableInput = 2 };

// Makes Ctrl-C end the program at once. For the time in which it only reads.
void QuitOnInterrupt();

// Shows the progress of a run on a terminal. Once this exists, Ctrl-C only requests the run to stop, so that a file
// being written is still completed.
class Progress : public ZEOKVXProgressBar {
 public:
  Progress();
  unsigned char SetProgress(double percent) override;
  // Removes the progress from the terminal.
  void Erase();

 private:
  const bool _isTerminal;
  int _shown = -1;
};
