/*
 * Gives Ctrl-C two meanings in turn: QuitOnInterrupt ends the process at once, until a Progress
 * replaces that handler with one that sets a flag, which SetProgress reports to the run.
 */
#include "Terminal.h"

#include <unistd.h>

#include <csignal>
#include <cstdio>
#include <string_view>

namespace {
volatile std::sig_atomic_t isInterrupted = 0;
}

void QuitOnInterrupt() {
  std::signal(SIGINT, [](int) {
    constexpr std::string_view message = "polyhost: interrupted\n";
    // A signal handler may only make async-signal-safe calls, hence write and _exit instead of
    // stdio and exit.
    [[maybe_unused]] const ssize_t written = write(STDERR_FILENO, message.data(), message.size());
    _exit(OperatorFailed);
  });
}

Progress::Progress() : _isTerminal(isatty(STDERR_FILENO)) {
  std::signal(SIGINT, [](int) { isInterrupted = 1; });
}

unsigned char Progress::SetProgress(double percent) {
  if (_isTerminal && static_cast<int>(percent) != _shown) {
    _shown = static_cast<int>(percent);
    std::fprintf(stderr, "\r%3d %%", _shown);
  }
  return !isInterrupted;
}

void Progress::Erase() {
  if (_shown >= 0) std::fputs("\r          \r", stderr);
  _shown = -1;
}
