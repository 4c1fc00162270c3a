#pragma once

#include <cstddef>
#include <memory>
#include <type_traits>
#include <vector>

#include "ZEOSysTS/ZEOExport.h"

// The system hands out fresh memory page by page, which can take longer than all work on it. Large pages are quicker.
ZEO_KERNEL_API void ZEOPolyAskForLargePages(void* memory, std::size_t size);
// Makes room for so many entries in a plain vector.
template <class T>
void ZEOPolyReserveLargePages(std::vector<T>& list, std::size_t count) {
  if (count <= list.capacity()) return;
  list.reserve(count);
  ZEOPolyAskForLargePages(list.data(), list.capacity() * sizeof(T));
}

// Memory for long lists, in large pages. Some of what is given back is kept for the next lists. For any thread.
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

// For long lists that many threads fill: new entries have NO value until they are written, unless one is given.
template <class T>
using ZEOPolyRawVector = std::vector<T, ZEOPolyRawAllocator<T>>;
