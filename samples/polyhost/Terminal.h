#pragma once

#include "ZEOMathStream/ZEOKVXProgressBar.h"
#include "ZEOSysTS/ZEOUnicodeString.h"

enum ExitCode { Success = 0, OperatorFailed = 1, UnusableInput = 2 };

// For as long as the program only reads: Ctrl-C ends it at once.
void QuitOnInterrupt();

// Keeps the library's traces out of the standard output. They go to the standard error at the end.
class Traces {
 public:
  Traces();
  ~Traces();

 private:
  ZEOUnicodeString _text;
};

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
