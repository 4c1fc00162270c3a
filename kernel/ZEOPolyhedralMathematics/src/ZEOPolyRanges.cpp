#include "ZEOPolyhedralMathematics/ZEOPolyRanges.h"

#include <tbb/parallel_for.h>
#include <tbb/parallel_invoke.h>
#include <tbb/task_arena.h>

#include <algorithm>

#include "ErrorOfTasks.h"

void ZEOPolyForRanges(int count, const std::function<void(int, int)>& visit) {
  constexpr int Few = 4 * ZEOPolyRangeSize;
  if (count <= Few) return visit(0, count);
  tbb::parallel_for(0, count, ZEOPolyRangeSize,
                    [&](int begin) { visit(begin, std::min(begin + ZEOPolyRangeSize, count)); });
}

// The last one of those that are invoked stays on the thread. While it waits in a loop of one step, a thread doesn't
// begin with the other.
void ZEOPolyRunBoth(int count, const std::function<void()>& longer, const std::function<void()>& other) {
  constexpr int Few = 2000;
  if (count <= Few) return longer(), other();
  ErrorOfTasks error;
  const auto run = [&](const std::function<void()>& step) {
    error.Catch([&] { tbb::this_task_arena::isolate(step); });
  };
  tbb::parallel_invoke([&] { run(other); }, [&] { run(longer); });
  error.Throw();
}
