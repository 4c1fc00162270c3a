#include "ZEOPolyhedralMathematics/ZEOPolyArena.h"

#include <algorithm>
#include <utility>

namespace {

// Each block is twice as large as the previous one, within these limits.
constexpr std::size_t FirstBlockSize = 1 << 11;
constexpr std::size_t LargestBlockSize = 1 << 23;

// Numbers of objects.
constexpr int LongestRun = 512;
constexpr int LookAhead = 8;

constexpr std::size_t CacheLine = 64;

}  // namespace

void* ZEOPolyArena::Allocate(std::size_t size) {
  size = (size + Alignment - 1) / Alignment * Alignment;
  if (size > LargestSizeInRuns) return TakeFromBlock(size);
  Run& run = _runs[size / Alignment];
  if (run.nbFree == 0) {
    run.length = run.nbFree = std::min(run.length + run.length / 2 + 2, LongestRun);
    run.next = TakeFromBlock(size * run.length);
  }
  // Prefetch the memory of the next objects while this one is being filled.
  if (--run.nbFree > LookAhead) {
    for (std::size_t offset = 0; offset < size; offset += CacheLine)
      __builtin_prefetch(run.next + LookAhead * size + offset, 1);
  }
  return std::exchange(run.next, run.next + size);
}

char* ZEOPolyArena::TakeFromBlock(std::size_t size) {
  if (size > _nbFreeBytes) AddBlock(size);
  char* const memory = _blocks.back().data() + _blocks.back().size() - _nbFreeBytes;
  _nbFreeBytes -= size;
  return memory;
}

void ZEOPolyArena::AddBlock(std::size_t leastSize) {
  const std::size_t usual = _blocks.empty() ? FirstBlockSize : std::min(2 * _blocks.back().size(), LargestBlockSize);
  _nbFreeBytes = std::max(usual, leastSize);
  _blocks.emplace_back(_nbFreeBytes);
}
