/*
 * Passes progress to an optional bar in percent: 1 of 4 gives 25, a maximum of 0 gives 100.
 */
#include "ZEOMathStream/ZEOProgressCallbackAdapter.h"

#include "ZEOMathStream/ZEOKVXProgressBar.h"

ZEOProgressCallbackAdapter::~ZEOProgressCallbackAdapter() = default;

unsigned char ZEOProgressCallbackAdapter::SetProgress(double value, double maximum) {
  if (!_bar) return 1;
  return _bar->SetProgress(maximum > 0 ? 100.0 * value / maximum : 100.0);
}
