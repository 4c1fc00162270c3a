#pragma once

#include <benchmark/benchmark.h>

#include <chrono>
#include <cstddef>
#include <functional>

namespace bench {

// Returns how many seconds `run` takes.
template <class Run>
double Measure(Run&& run) {
  const auto start = std::chrono::steady_clock::now();
  run();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// Returns the median of seven runs, or of as many as are started within five seconds of measured time. Each run returns
// its own seconds. Everything that is compared is timed like this.
double GetMedian(const std::function<double()>& run);

// Reports the median as the time of a benchmark that was set up with TimeByMedian, and returns it. A run that fails has
// to throw.
double ReportMedian(benchmark::State& state, const std::function<double()>& run);
void TimeByMedian(benchmark::internal::Benchmark* benchmark);

// Makes the process keep freed memory. Otherwise, only large rows would have to get new pages in every iteration.
void KeepFreedMemory();

// Returns the number of bytes that are allocated and not freed.
std::size_t GetBytesInUse();

}  // namespace bench
