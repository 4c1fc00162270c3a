#pragma once

#include <cstddef>
#include <vector>

#include "ZEOSysTS/ZEOExport.h"

// Memory for many small objects that end together. They stand one behind the other, so that a walk in the order of
// their creation reads the memory in sequence. Their owner runs their destructors. For one thread at a time.
class ZEO_KERNEL_API ZEOPolyArena {
 public:
  static constexpr std::size_t Alignment = alignof(double);

  ZEOPolyArena() = default;
  ZEOPolyArena(const ZEOPolyArena&) = delete;
  ZEOPolyArena& operator=(const ZEOPolyArena&) = delete;
  ~ZEOPolyArena();

  void* Allocate(std::size_t size);

 private:
  struct Block {
    char* memory;
    std::size_t size;
  };
  void AddBlock(std::size_t leastSize);

  std::vector<Block> _blocks;
  std::size_t _nbFreeBytes = 0;  // At the end of the last block.
};
