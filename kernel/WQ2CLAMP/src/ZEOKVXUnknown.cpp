#include "WQ2CLAMP/ZEOKVXUnknown.h"

#include <atomic>

ZEOKVXUnknown::~ZEOKVXUnknown() = default;

unsigned int ZEOKVXUnknown::AddRef() const {
  return std::atomic_ref(_count).fetch_add(1, std::memory_order_relaxed) + 1;
}

unsigned int ZEOKVXUnknown::Release() const {
  const unsigned int left = std::atomic_ref(_count).fetch_sub(1, std::memory_order_acq_rel) - 1;
  if (left == 0) delete this;
  return left;
}
