#include "ZEOPolyhedralMathematics/ZEOPolyParallel.h"

#include <tbb/parallel_for.h>

#include "ErrorOfTasks.h"
#include "ZEOMathStream/ZEOBarOfRun.h"

namespace Parallel {

void RunTasks(int count, const std::function<void(int)>& visit) {
  if (count == 1) visit(0);
  if (count <= 1) return;
  ZEOBarOfRun::Ask();  // Most of the time of long work goes by in these loops.
  ZEOBarOfRun::Pause pause;
  ErrorOfTasks error;
  tbb::parallel_for(0, count, [&](int task) {
    if (error.IsThere()) return;
    error.Catch([&] {
      visit(task);
      pause.AskNowAndThen();
    });
  });
  error.Throw();
}

}  // namespace Parallel
