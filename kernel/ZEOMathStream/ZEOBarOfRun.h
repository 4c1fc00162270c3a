#pragma once

#include <thread>

#include "ZEOMathStream/ZEOKVXProgressBar.h"

// Stands before the caller's bar while an operator runs, for all its steps. It never falls, and once the user has asked
// to stop it goes on refusing. Long work asks it without having it at hand.
class ZEO_KERNEL_API ZEOBarOfRun : public ZEOKVXProgressBar {
 public:
  // Idle where there is nothing to do: in the steps of a run that has one, and without a caller's bar.
  explicit ZEOBarOfRun(ZEOKVXProgressBar* callers);
  ZEOBarOfRun(const ZEOBarOfRun&) = delete;
  ZEOBarOfRun& operator=(const ZEOBarOfRun&) = delete;
  ~ZEOBarOfRun() override;

  bool IsIdle() const { return !_callers; }
  unsigned char SetProgress(double percent) override;

  // For the run of this thread, if there is one. Shows the last value again, and throws the interrupt error when the
  // user wants to stop.
  static void Ask();
  // Whether the user has asked to stop.
  static bool HasRefused();

  // Nobody else asks on this thread as long as it lives. For loops on many threads: how much of them this one does is
  // chance.
  class ZEO_KERNEL_API Pause {
   public:
    Pause();
    Pause(const Pause&) = delete;
    Pause& operator=(const Pause&) = delete;
    ~Pause();

    // Between the tasks of a long loop, on any thread: that of the pause asks where it has worked for a while since.
    void AskNowAndThen();

   private:
    ZEOBarOfRun* const _paused;
    const std::thread::id _thread;
    double _asked = 0;     // when, in time of the thread
    double _earliest = 0;  // by the clock: when it is worth while to look at that time again
  };

 private:
  void AskAgain();

  ZEOKVXProgressBar* const _callers;
  double _reached = 0;
  bool _isStopped = false;
};
