#include "ZEOPolyhedralMathematics/ZEOPolyParallel.h"

#include <tbb/parallel_for.h>

#include "ZEOMathStream/ZEOBarOfRun.h"

namespace Parallel {

void RunTasks(int count, const std::function<void(int)>& visit) {
  if (count == 1) visit(0);
  if (count <= 1) return;
  ZEOBarOfRun::Ask();  // Most of the time of long work goes by in these loops.
  ZEOBarOfRun::Pause pause;
  tbb::parallel_for(0, count, [&](int task) {
    visit(task);
    pause.AskNowAndThen();
  });
}

}  // namespace Parallel
