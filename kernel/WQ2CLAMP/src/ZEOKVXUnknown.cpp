#include "WQ2CLAMP/ZEOKVXUnknown.h"

#include <atomic>

ZEOKVXUnknown::~ZEOKVXUnknown() = default;

unsigned int ZEOKVXUnknown::AddRef() const {
  return std::atomic_ref(_count).fetch_add(1, std::memory_order_relaxed) + 1;
}

unsigned int ZEOKVXUnknown::Release() const {
  // Nobody can get in the way of the last holder, and changing the count atomically would wait for all earlier writes.
  const std::atomic_ref count(_count);
  const bool isLast = count.load(std::memory_order_acquire) == 1;
  const unsigned int left = isLast ? --_count : count.fetch_sub(1, std::memory_order_acq_rel) - 1;
  if (left == 0) delete this;
  return left;
}
