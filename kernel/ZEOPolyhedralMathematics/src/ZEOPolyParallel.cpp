#include "ZEOPolyhedralMathematics/ZEOPolyParallel.h"

#include <tbb/parallel_for.h>
#include <tbb/parallel_invoke.h>
#include <tbb/task_arena.h>

#include <algorithm>

#include "ErrorOfTasks.h"
#include "ZEOMathStream/ZEOBarOfRun.h"

namespace Parallel {

void RunTasks(int count, const std::function<void(int)>& visit) {
  if (count == 1) visit(0);
  if (count <= 1) return;
  ZEOBarOfRun::CheckForCancel();  // long work spends most of its time in these loops
  ZEOBarOfRun::Pause pause;
  const auto visitAndCheck = [&](int task) {
    visit(task);
    pause.CheckNowAndThen();
  };
  if (tbb::this_task_arena::max_concurrency() == 1) {  // no other thread could take a task
    for (int task = 0; task < count; ++task) visitAndCheck(task);
    return;
  }
  ErrorOfTasks error;
  tbb::parallel_for(0, count, [&](int task) {
    if (!error.IsThere()) error.Catch([&] { visitAndCheck(task); });
  });
  error.Throw();
}

void ForRanges(int count, const std::function<void(int, int)>& visit) {
  constexpr int Few = 4 * RangeSize;
  if (count <= Few) return visit(0, count);
  tbb::parallel_for(0, count, RangeSize, [&](int begin) { visit(begin, std::min(begin + RangeSize, count)); });
}

// `parallel_invoke` runs its last function on the calling thread. `isolate` keeps a thread that waits in a loop of one
// step from starting the other step.
void RunBoth(int count, const std::function<void()>& longer, const std::function<void()>& other) {
  constexpr int Few = 2000;
  if (count <= Few) return longer(), other();
  ErrorOfTasks error;
  const auto run = [&](const std::function<void()>& step) {
    error.Catch([&] { tbb::this_task_arena::isolate(step); });
  };
  tbb::parallel_invoke([&] { run(other); }, [&] { run(longer); });
  error.Throw();
}

void RunOnThreads(int most, const std::function<void()>& step) { tbb::task_arena(most).execute(step); }

}  // namespace Parallel
