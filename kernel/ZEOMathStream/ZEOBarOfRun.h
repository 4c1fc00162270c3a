#pragma once

#include <thread>

#include "ZEOMathStream/ZEOKVXProgressBar.h"

// Passes the progress of an operator and all its steps on to the caller's bar. The progress never decreases, and once
// the user has asked to stop, all later calls are refused, too. Long loops call `CheckForCancel`, without having the
// bar themselves.
class ZEO_KERNEL_API ZEOBarOfRun : public ZEOKVXProgressBar {
 public:
  // Idle if there is nothing to do: in the steps of a run that already has one, and without a caller's bar.
  explicit ZEOBarOfRun(ZEOKVXProgressBar* callers);
  ZEOBarOfRun(const ZEOBarOfRun&) = delete;
  ZEOBarOfRun& operator=(const ZEOBarOfRun&) = delete;
  ~ZEOBarOfRun() override;

  bool IsIdle() const { return !_callers; }
  unsigned char SetProgress(double percent) override;

  // For the run of this thread, if there is one. Shows the last value again, and throws the interrupt error if the user
  // wants to stop.
  static void CheckForCancel();
  // Returns whether the user has asked to stop.
  static bool HasRefused();

  // As long as this object exists, other calls of `CheckForCancel` on this thread do nothing. For loops on many
  // threads, where it is random how much of them runs on this one.
  class ZEO_KERNEL_API Pause {
   public:
    Pause();
    Pause(const Pause&) = delete;
    Pause& operator=(const Pause&) = delete;
    ~Pause();

    // Called between the tasks of a long loop, on any thread. On the thread of the pause, it checks whether the user
    // wants to stop if that thread has worked for a while since the last time.
    void CheckNowAndThen();

   private:
    ZEOBarOfRun* const _paused;
    const std::thread::id _thread;
    double _asked = 0;     // CPU time of the thread when it last asked
    double _earliest = 0;  // clock time before which reading the CPU time again isn't worth while
  };

 private:
  void ThrowIfRefused();

  ZEOKVXProgressBar* const _callers;
  double _reached = 0;
  bool _isStopped = false;
};
