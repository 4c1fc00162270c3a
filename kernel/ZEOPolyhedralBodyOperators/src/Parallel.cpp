/*
 * Spreads numbered tasks over TBB threads and requests huge pages for memory blocks.
 */
#include "Parallel.h"

#include <sys/mman.h>
#include <tbb/parallel_for.h>

#include <memory>

namespace Arrangement {

void AskForLargePages([[maybe_unused]] void* memory, [[maybe_unused]] std::size_t size) {
#ifdef MADV_HUGEPAGE
  constexpr std::size_t PageSize = 2 << 20;
  // Moves the start up to a 2 MiB boundary; without a whole page after it, nothing is requested.
  if (std::align(PageSize, PageSize, memory, size)) madvise(memory, size / PageSize * PageSize, MADV_HUGEPAGE);
#endif
}

void RunTasks(int count, const std::function<void(int)>& visit) {
  // A single task stays on the calling thread.
  if (count == 1) visit(0);
  if (count > 1) tbb::parallel_for(0, count, [&](int task) { visit(task); });
}

}  // namespace Arrangement
