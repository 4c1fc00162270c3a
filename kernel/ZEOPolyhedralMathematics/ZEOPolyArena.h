#pragma once

#include <array>
#include <cstddef>
#include <vector>

#include "ZEOPolyhedralInterfaces/ZEOPolyRawVector.h"
#include "ZEOSysTS/ZEOExport.h"

// Memory for many small objects that are deleted together. Objects of equal size are stored consecutively, so a loop
// over objects of one class, in the order of their creation, reads the memory sequentially. The owner calls their
// destructors. For one thread at a time.
class ZEO_KERNEL_API ZEOPolyArena {
 public:
  static constexpr std::size_t Alignment = alignof(double);

  ZEOPolyArena() = default;
  ZEOPolyArena(const ZEOPolyArena&) = delete;
  ZEOPolyArena& operator=(const ZEOPolyArena&) = delete;

  void* Allocate(std::size_t size);

 private:
  // A part of a block that is reserved for objects of one size.
  struct Run {
    char* next = nullptr;
    int nbFree = 0;
    int length = 0;  // in objects
  };
  static constexpr std::size_t LargestSizeInRuns = 256;

  char* TakeFromBlock(std::size_t size);
  void AddBlock(std::size_t leastSize);

  std::array<Run, LargestSizeInRuns / Alignment + 1> _runs;  // by size / Alignment
  std::vector<ZEOPolyRawVector<char>> _blocks;
  std::size_t _nbFreeBytes = 0;  // at the end of the last block
};
