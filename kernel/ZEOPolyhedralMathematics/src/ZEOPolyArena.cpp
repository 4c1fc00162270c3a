#include "ZEOPolyhedralMathematics/ZEOPolyArena.h"

#include <algorithm>
#include <new>

#include "ZEOPolyhedralMathematics/ZEOPolyRawVector.h"

namespace {

// Each block is twice as large as the one before, between these sizes.
constexpr std::size_t FirstBlockSize = 1 << 10;
constexpr std::size_t LargestBlockSize = 1 << 23;
constexpr std::size_t LargePageSize = 1 << 21;
constexpr std::size_t CacheLine = 64, LookAhead = 16 * CacheLine;

std::align_val_t GetBlockAlignment(std::size_t size) {
  return std::align_val_t(size >= LargePageSize ? LargePageSize : ZEOPolyArena::Alignment);
}

}  // namespace

ZEOPolyArena::~ZEOPolyArena() {
  for (const Block& block : _blocks) operator delete(block.memory, GetBlockAlignment(block.size));
}

void* ZEOPolyArena::Allocate(std::size_t size) {
  size = (size + Alignment - 1) / Alignment * Alignment;
  if (size > _nbFreeBytes) AddBlock(size);
  char* const memory = _blocks.back().memory + _blocks.back().size - _nbFreeBytes;
  _nbFreeBytes -= size;
  // The memory of the next objects arrives while this one is being filled.
  for (std::size_t offset = 0; offset < size && LookAhead + offset < _nbFreeBytes; offset += CacheLine)
    __builtin_prefetch(memory + LookAhead + offset, 1);
  return memory;
}

void ZEOPolyArena::AddBlock(std::size_t leastSize) {
  const std::size_t usual = _blocks.empty() ? FirstBlockSize : std::min(2 * _blocks.back().size, LargestBlockSize);
  const std::size_t size = std::max(usual, leastSize);
  _blocks.push_back({static_cast<char*>(operator new(size, GetBlockAlignment(size))), size});
  ZEOPolyAskForLargePages(_blocks.back().memory, size);
  _nbFreeBytes = size;
}
