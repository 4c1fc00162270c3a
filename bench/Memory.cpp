// Measures the peak memory of a process that makes two crossing spheres of a million triangles each and unites them. It
// has to stay below 500 MB. Each case has its own process, and none of them contains CGAL.

#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>

#include "common/Booleans.h"

using namespace bench;

namespace {

bool PrintPeak(const char* name, double (*unite)(const Operands&, Checked), Checked checked) {
  const pid_t child = fork();
  if (child == 0) {
    unite(MakeCrossingSpheres(1'000'000), checked);
    std::_Exit(0);
  }
  int status = 0;
  rusage usage{};
  if (child < 0 || wait4(child, &status, 0, &usage) != child || status != 0) return false;
  std::printf("%-20s %-24s %4ld MB\n", name, checked ? "operands checked before" : "operands never checked",
              usage.ru_maxrss / 1024);
  return true;
}

}  // namespace

int main() {
  for (const Checked checked : {CheckedBefore, NeverChecked})
    if (!PrintPeak("polyhedral Boolean", TimePolyUnion, checked) || !PrintPeak("operator", TimeOperatorUnion, checked))
      return EXIT_FAILURE;
}
