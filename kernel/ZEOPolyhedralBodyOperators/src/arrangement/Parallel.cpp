/*
 * Runs a single task directly on the calling thread and shares out several through TBB.
 */
#include "Parallel.h"

#include <tbb/parallel_for.h>

namespace Arrangement {

void RunTasks(int count, const std::function<void(int)>& visit) {
  if (count == 1) visit(0);
  if (count > 1) tbb::parallel_for(0, count, [&](int task) { visit(task); });
}

}  // namespace Arrangement
