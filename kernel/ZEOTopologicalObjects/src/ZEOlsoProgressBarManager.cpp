#include "ZEOTopologicalObjects/ZEOlsoProgressBarManager.h"

#include <algorithm>

#include "ZEOGeometricObjects/ZEOExtGeoOperator.h"
#include "ZEOGeometricObjects/ZEOKVXOperator.h"
#include "ZEOMathStream/ZEOKVXProgressBar.h"

namespace {
// A part of another bar, from `start` to `end` percent of it. It never decreases: if a step is repeated, it stays until
// that has caught up. Once the user has asked to stop, it keeps returning 0. Thus an operator can find out that this is
// why the algorithm to which it passed the bar has failed.
class ShareOfBar : public ZEOKVXProgressBar {
 public:
  ShareOfBar(ZEOKVXProgressBar& whole, double start, double end) : _Whole(whole), _Start(start), _End(end) {}

  unsigned char SetProgress(double percent) override {
    _Reached = std::max(_Reached, percent);
    _IsStopped = _IsStopped || !_Whole.SetProgress(_Start + (_End - _Start) * _Reached / 100.0);
    return !_IsStopped;
  }

 private:
  ZEOKVXProgressBar& _Whole;
  double _Start, _End;
  double _Reached = 0;
  bool _IsStopped = false;
};
}  // namespace

ZEOlsoProgressBarManager::ZEOlsoProgressBarManager(ZEOKVXOperator* owner) {
  ZEOExtGeoOperator* implementation = owner ? owner->GetExtensible(0) : nullptr;
  if (!implementation) return;
  _Bar = implementation->GetProgressBar();
  implementation->GetProgressShare(_Start, _End);
}

ZEOlsoProgressBarManager::ZEOlsoProgressBarManager(ZEOSoftwareConfiguration*) {}

ZEOlsoProgressBarManager::~ZEOlsoProgressBarManager() = default;

void ZEOlsoProgressBarManager::SetProgressBar(ZEOKVXProgressBar* bar, const char*) {
  _Bar = bar;
  _Start = 0.0;
  _End = 100.0;
}

unsigned char ZEOlsoProgressBarManager::SetProgress(double value, double maximum, int, int, const char*) {
  return _Bar ? _Bar->SetProgress(_Start + (_End - _Start) * value / maximum) : 1;
}

ZEOKVXProgressBar* ZEOlsoProgressBarManager::CreateAChildProgressBar(double start, double end) {
  if (!_Bar) return nullptr;
  const double scale = (_End - _Start) / 100.0;
  _Children.push_back(std::make_unique<ShareOfBar>(*_Bar, _Start + scale * start, _Start + scale * end));
  return _Children.back().get();
}

unsigned char ZEOlsoProgressBarManager::CreateAChildProgressBar(ZEOKVXOperator* parent, ZEOKVXOperator* child,
                                                                double start, double end) {
  ZEOExtGeoOperator* from = parent ? parent->GetExtensible(0) : nullptr;
  ZEOExtGeoOperator* to = child ? child->GetExtensible(0) : nullptr;
  if (!from || !to || !from->GetProgressBar()) return 0;
  double shareStart = 0.0, shareEnd = 100.0;
  from->GetProgressShare(shareStart, shareEnd);
  const double scale = (shareEnd - shareStart) / 100.0;
  to->SetParentProgressBar(from->GetProgressBar(), shareStart + scale * start, shareStart + scale * end);
  return 1;
}
