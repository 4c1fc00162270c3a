#pragma once

#include <benchmark/benchmark.h>

#include <chrono>
#include <cstddef>
#include <functional>

namespace bench {

// The seconds that something takes.
template <class Run>
double Measure(Run&& run) {
  const auto start = std::chrono::steady_clock::now();
  run();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// The median of seven runs, or of as many as are begun within five seconds of their own time. Each run answers its
// seconds. All that is compared is timed this way.
double GetMedian(const std::function<double()>& run);

// Makes the median the time of a benchmark that was set up with TimeByMedian, and gives it. A run that fails throws.
double ReportMedian(benchmark::State& state, const std::function<double()>& run);
void TimeByMedian(benchmark::internal::Benchmark* benchmark);

// Freed memory stays with the process from now on. Otherwise only large rows would pay for fresh pages in every round.
void KeepFreedMemory();

// The bytes that the process has allocated and not freed.
std::size_t GetBytesInUse();

}  // namespace bench
