/*
 * Collects run times for a median, hands it to the benchmark library as manual time, and adjusts
 * and queries the allocator of glibc.
 */
#include "common/Timing.h"

#include <malloc.h>

#include <algorithm>
#include <vector>

namespace bench {

double GetMedian(const std::function<double()>& run) {
  std::vector<double> times;
  // The sum is tested before a run starts: runs of 3 seconds stop after two, at 6.
  for (double sum = 0; times.size() < 7 && sum < 5; sum += times.back()) times.push_back(run());
  std::sort(times.begin(), times.end());
  // Seven times use index 3 twice; two times average indices 0 and 1.
  return (times[(times.size() - 1) / 2] + times[times.size() / 2]) / 2;
}

double ReportMedian(benchmark::State& state, const std::function<double()>& run) {
  const double median = GetMedian(run);
  for (auto _ : state) state.SetIterationTime(median);
  return median;
}

void TimeByMedian(benchmark::internal::Benchmark* benchmark) {
  benchmark->Iterations(1)->UseManualTime()->Unit(benchmark::kMillisecond);
}

void KeepFreedMemory() {
  mallopt(M_MMAP_MAX, 0);
  mallopt(M_TRIM_THRESHOLD, -1);
}

std::size_t GetBytesInUse() {
  const struct mallinfo2 heap = mallinfo2();
  return heap.uordblks + heap.hblkhd;
}

}  // namespace bench
