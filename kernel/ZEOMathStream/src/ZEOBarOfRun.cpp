#include "ZEOMathStream/ZEOBarOfRun.h"

#include <algorithm>
#include <utility>

#include "WQ2CLAMP/ZEOError.h"
#include "WQ2CLAMP/ZEOSystem.h"

namespace {

thread_local ZEOBarOfRun* current = nullptr;

}  // namespace

ZEOBarOfRun::ZEOBarOfRun(ZEOKVXProgressBar* callers) : _callers(current ? nullptr : callers) {
  if (_callers) current = this;
}

ZEOBarOfRun::~ZEOBarOfRun() {
  if (_callers) current = nullptr;
}

unsigned char ZEOBarOfRun::SetProgress(double percent) {
  const Pause pause;  // What the caller runs meanwhile is no step of this run.
  _reached = std::max(_reached, percent);
  _isStopped = _isStopped || !_callers->SetProgress(_reached);
  return !_isStopped;
}

void ZEOBarOfRun::Ask() {
  if (current) current->AskAgain();
}

void ZEOBarOfRun::AskAgain() {
  if (!SetProgress(_reached)) ZEOError::Throw(ZEOKVXInterruptCreation(), __FILE__, __LINE__);
}

bool ZEOBarOfRun::HasRefused() { return current && current->_isStopped; }

ZEOBarOfRun::Pause::Pause() : _paused(std::exchange(current, nullptr)), _thread(std::this_thread::get_id()) {
  if (_paused) _asked = ZEOThreads::GetCPUTime();
}
ZEOBarOfRun::Pause::~Pause() { current = _paused; }

void ZEOBarOfRun::Pause::AskNowAndThen() {
  constexpr double While = 0.2;
  if (!_paused || std::this_thread::get_id() != _thread) return;
  const double now = ZEOThreads::GetCPUTime();
  if (now < _asked + While) return;
  _asked = now;
  _paused->AskAgain();
}
