#include "WQ2CLAMP/ZEOKVXUnknown.h"

#include <atomic>

ZEOKVXUnknown::~ZEOKVXUnknown() = default;

unsigned int ZEOKVXUnknown::AddRef() const {
  return std::atomic_ref(_count).fetch_add(1, std::memory_order_relaxed) + 1;
}

unsigned int ZEOKVXUnknown::Release() const {
  // If this is the last reference, no other thread can change the count. An atomic change would wait for all earlier
  // writes, so it is avoided.
  const std::atomic_ref count(_count);
  const bool isLast = count.load(std::memory_order_acquire) == 1;
  const unsigned int left = isLast ? --_count : count.fetch_sub(1, std::memory_order_acq_rel) - 1;
  if (left == 0) delete this;
  return left;
}
