#include "ZEOMathStream/ZEOBarOfRun.h"

#include <algorithm>
#include <chrono>
#include <utility>

#include "WQ2CLAMP/ZEOError.h"
#include "WQ2CLAMP/ZEOSystem.h"

namespace {

thread_local ZEOBarOfRun* current = nullptr;

// As long as this object exists, the thread has no run.
struct NoRun {
  ZEOBarOfRun* const former = std::exchange(current, nullptr);
  ~NoRun() { current = former; }
};

double GetClock() { return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count(); }

}  // namespace

ZEOBarOfRun::ZEOBarOfRun(ZEOKVXProgressBar* callers) : _callers(current ? nullptr : callers) {
  if (_callers) current = this;
}

ZEOBarOfRun::~ZEOBarOfRun() {
  if (_callers) current = nullptr;
}

unsigned char ZEOBarOfRun::SetProgress(double percent) {
  const NoRun noRun;  // operators that the caller runs meanwhile aren't steps of this run
  _reached = std::max(_reached, percent);
  _isStopped = _isStopped || !_callers->SetProgress(_reached);
  return !_isStopped;
}

void ZEOBarOfRun::CheckForCancel() {
  if (current) current->ThrowIfRefused();
}

void ZEOBarOfRun::ThrowIfRefused() {
  if (!SetProgress(_reached)) ZEOError::Throw(ZEOKVXInterruptCreation(), __FILE__, __LINE__);
}

bool ZEOBarOfRun::HasRefused() { return current && current->_isStopped; }

ZEOBarOfRun::Pause::Pause() : _paused(std::exchange(current, nullptr)), _thread(std::this_thread::get_id()) {
  if (_paused) _asked = ZEOThreads::GetCPUTime();
}
ZEOBarOfRun::Pause::~Pause() { current = _paused; }

void ZEOBarOfRun::Pause::CheckNowAndThen() {
  constexpr double While = 0.2;
  if (!_paused || std::this_thread::get_id() != _thread) return;
  // Reading the CPU time of the thread can take as long as a task. It never runs faster than the clock, so the clock is
  // tested first.
  const double clock = GetClock();
  if (clock < _earliest) return;
  const double now = ZEOThreads::GetCPUTime(), rest = _asked + While - now;
  _earliest = clock + (rest > 0 ? rest : While);
  if (rest > 0) return;
  _asked = now;
  _paused->ThrowIfRefused();
}
