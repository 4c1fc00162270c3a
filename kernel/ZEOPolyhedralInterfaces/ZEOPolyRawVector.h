#pragma once

#include <cstddef>
#include <memory>
#include <type_traits>
#include <vector>

#include "ZEOSysTS/ZEOExport.h"

// Requests large pages for this memory. The system provides new memory page by page, which can take longer than all
// work on it; with large pages it is faster.
ZEO_KERNEL_API void ZEOPolyAskForLargePages(void* memory, std::size_t size);
// Reserves memory in large pages for `count` entries of an ordinary vector.
template <class T>
void ZEOPolyReserveLargePages(std::vector<T>& list, std::size_t count) {
  if (count <= list.capacity()) return;
  list.reserve(count);
  ZEOPolyAskForLargePages(list.data(), list.capacity() * sizeof(T));
}

// Allocate and free memory for long lists, in large pages. Some of the freed memory is kept for the next lists. For any
// thread.
ZEO_KERNEL_API void* ZEOPolyTakeLongMemory(std::size_t size);
ZEO_KERNEL_API void ZEOPolyGiveLongMemoryBack(void* memory, std::size_t size);

template <class T>
struct ZEOPolyRawAllocator {
  static_assert(std::is_trivially_destructible_v<T>);
  using value_type = T;

  ZEOPolyRawAllocator() = default;
  template <class Other>
  ZEOPolyRawAllocator(const ZEOPolyRawAllocator<Other>&) {}
  friend bool operator==(ZEOPolyRawAllocator, ZEOPolyRawAllocator) { return true; }

  T* allocate(std::size_t count) {
    return IsLong(count) ? static_cast<T*>(ZEOPolyTakeLongMemory(count * sizeof(T)))
                         : std::allocator<T>().allocate(count);
  }
  void deallocate(T* memory, std::size_t count) {
    IsLong(count) ? ZEOPolyGiveLongMemoryBack(memory, count * sizeof(T))
                  : std::allocator<T>().deallocate(memory, count);
  }
  void construct(T*) {}

 private:
  static bool IsLong(std::size_t count) { return count * sizeof(T) >= 1 << 16; }
};

// For long lists that many threads fill: new entries are UNINITIALISED until they are written, unless a value is given.
template <class T>
using ZEOPolyRawVector = std::vector<T, ZEOPolyRawAllocator<T>>;
