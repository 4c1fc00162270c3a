#include "ZEOMathStream/ZEOBarOfRun.h"

#include <algorithm>
#include <utility>

#include "WQ2CLAMP/ZEOError.h"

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
  if (current && !current->SetProgress(current->_reached)) {
    ZEOError::Throw(ZEOKVXInterruptCreation(), __FILE__, __LINE__);
  }
}

bool ZEOBarOfRun::HasRefused() { return current && current->_isStopped; }

ZEOBarOfRun::Pause::Pause() : _paused(std::exchange(current, nullptr)) {}
ZEOBarOfRun::Pause::~Pause() { current = _paused; }
