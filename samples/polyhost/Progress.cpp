/*
 * Prints the percentage of a run to stderr if that is a terminal, and passes on Ctrl-C through a
 * flag, which the signal handler sets and SetProgress returns negated.
 */
#include "Progress.h"

#include <unistd.h>

#include <csignal>
#include <cstdio>

namespace {
volatile std::sig_atomic_t isInterrupted = 0;
}

Progress::Progress() : _isShown(isatty(STDERR_FILENO)) {
  std::signal(SIGINT, [](int) { isInterrupted = 1; });
}

Progress::~Progress() {
  if (_isShown) std::fputs("\r          \r", stderr);
  std::signal(SIGINT, SIG_DFL);
}

unsigned char Progress::SetProgress(double percent) {
  const int shown = static_cast<int>(percent);
  if (_isShown && shown != _last) std::fprintf(stderr, "\r%3d %%", shown);
  _last = shown;
  return !isInterrupted;
}
