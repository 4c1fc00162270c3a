/*
 * Asks the system to back large memory blocks with huge pages.
 */
#include "ZEOPolyhedralMathematics/ZEOPolyRawVector.h"

#include <sys/mman.h>

void ZEOPolyAskForLargePages([[maybe_unused]] void* memory, [[maybe_unused]] std::size_t size) {
#ifdef MADV_HUGEPAGE
  constexpr std::size_t PageSize = 2 << 20;
  // `align` returns null if no whole aligned page fits, so small blocks are skipped.
  if (std::align(PageSize, PageSize, memory, size)) madvise(memory, size / PageSize * PageSize, MADV_HUGEPAGE);
#endif
}
