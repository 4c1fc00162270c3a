#include "ZEOPolyhedralInterfaces/ZEOPolyRawVector.h"

#include <sys/mman.h>

#include <algorithm>
#include <map>
#include <mutex>
#include <new>

namespace {

constexpr std::size_t LargePageSize = 2 << 20;

std::size_t RoundUp(std::size_t size, std::size_t step) { return (size + step - 1) / step * step; }

// Free ranges of the memory obtained from the system, sorted by address. Adjacent ranges are merged.
class LongMemory {
 public:
  void* Take(std::size_t size) {
    size = RoundUp(size, Step);
    const std::lock_guard lock(_mutex);
    // Best fit, which keeps long ranges whole.
    auto best = _free.end();
    for (auto it = _free.begin(); it != _free.end(); ++it) {
      if (it->second >= size && (best == _free.end() || it->second < best->second)) best = it;
    }
    if (best == _free.end()) best = Add(Map(RoundUp(size, LargePageSize)), RoundUp(size, LargePageSize));
    const auto [place, length] = *best;
    _free.erase(best);
    if (length > size) _free.emplace(place + size, length - size);
    _nbFreeBytes -= size;
    return place;
  }

  void Give(void* memory, std::size_t size) {
    const std::lock_guard lock(_mutex);
    const auto stretch = Add(static_cast<char*>(memory), RoundUp(size, Step));
    if (_nbFreeBytes > MostKept) Unmap(stretch);
  }

 private:
  using Stretches = std::map<char*, std::size_t>;  // from address to size
  static constexpr std::size_t Step = 64;          // size of a cache line
  static constexpr std::size_t MostKept = 64 << 20;

  static char* Map(std::size_t size) {
    const std::size_t room = size + LargePageSize;
    void* const all = mmap(nullptr, room, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (all == MAP_FAILED) throw std::bad_alloc();
    void* aligned = all;
    std::size_t left = room;
    std::align(LargePageSize, size, aligned, left);
    char* const place = static_cast<char*>(aligned);
    if (left < room) munmap(all, room - left);
    munmap(place + size, left - size);
    ZEOPolyAskForLargePages(place, size);
    return place;
  }

  // Adds a free range. Returns the merged range that contains it.
  Stretches::iterator Add(char* place, std::size_t size) {
    _nbFreeBytes += size;
    auto next = _free.lower_bound(place);
    if (next != _free.end() && place + size == next->first) {
      size += next->second;
      next = _free.erase(next);
    }
    if (next != _free.begin()) {
      const auto former = std::prev(next);
      if (former->first + former->second == place) {
        former->second += size;
        return former;
      }
    }
    return _free.emplace_hint(next, place, size);
  }

  // Returns the complete pages of a range to the system.
  void Unmap(Stretches::iterator stretch) {
    const auto [place, size] = *stretch;
    void* aligned = place;
    std::size_t left = size;
    if (!std::align(LargePageSize, LargePageSize, aligned, left)) return;
    const std::size_t whole = left / LargePageSize * LargePageSize;
    char* const begin = static_cast<char*>(aligned);
    munmap(begin, whole);
    _free.erase(stretch);
    _nbFreeBytes -= whole;
    if (begin > place) _free.emplace(place, begin - place);
    if (left > whole) _free.emplace(begin + whole, left - whole);
  }

  std::mutex _mutex;
  Stretches _free;
  std::size_t _nbFreeBytes = 0;
};

// Returns the only instance. It is never destroyed, since lists may be destroyed after all static objects of the
// library.
LongMemory& GetLongMemory() {
  static auto* const memory = new LongMemory;
  return *memory;
}

}  // namespace

void ZEOPolyAskForLargePages([[maybe_unused]] void* memory, [[maybe_unused]] std::size_t size) {
#ifdef MADV_HUGEPAGE
  if (std::align(LargePageSize, LargePageSize, memory, size)) {
    madvise(memory, size / LargePageSize * LargePageSize, MADV_HUGEPAGE);
  }
#endif
}

void* ZEOPolyTakeLongMemory(std::size_t size) { return GetLongMemory().Take(size); }

void ZEOPolyGiveLongMemoryBack(void* memory, std::size_t size) { GetLongMemory().Give(memory, size); }
