/*
 * Checks that parallel loops visit their whole range even while a step beside them throws, and
 * that a parallel reduction gives the same result as a serial one.
 */
#include "ZEOPolyhedralMathematics/ZEOPolyParallel.h"

#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <numeric>
#include <stdexcept>
#include <thread>

namespace {

// If one step fails, loops of the step beside it are still completed.
TEST(Parallel, LoopsAreWholeBesideAStepThatFails) {
  constexpr int Count = 1 << 18;
  const auto waitAMillisecond = [] { std::this_thread::sleep_for(std::chrono::milliseconds(1)); };
  std::atomic<bool> isBegun;
  const auto fail = [&] {
    // Waits for the other step, so that the failure comes while its loops are running. The limit
    // of 100 turns prevents an endless wait if that step isn't started.
    for (int k = 0; k < 100 && !isBegun; ++k) waitAMillisecond();
    throw std::runtime_error("stopped");
  };
  int nbLoops = 0, nbWhole = 0;
  const auto loop = [&] {
    isBegun = true;
    for (int k = 0; k < 20; ++k, ++nbLoops) {
      waitAMillisecond();
      std::vector<int> visited(Count);
      Parallel::ForRanges(Count, [&](int begin, int end) { std::fill_n(visited.begin() + begin, end - begin, 1); });
      nbWhole += std::accumulate(visited.begin(), visited.end(), 0) == Count;
    }
  };
  for (const bool areTasks : {false, true}) {
    isBegun = false;
    EXPECT_THROW(areTasks ? Parallel::RunTasks(2, [&](int task) { task == 0 ? fail() : loop(); })
                          : Parallel::RunBoth(Count, fail, loop),
                 std::runtime_error);
  }
  // How many loops run is left open, but those that did must have visited all their places.
  EXPECT_EQ(nbWhole, nbLoops);
}

TEST(Parallel, ReducesBlocksInTheirOrder) {
  const auto add = [](std::vector<int>& list, int i) { list.push_back(i); };
  // Joining lists depends on the order, so blocks that are joined in the wrong order give a
  // different list.
  const auto join = [](std::vector<int> one, const std::vector<int>& other) {
    one.insert(one.end(), other.begin(), other.end());
    return one;
  };
  for (const int count : {0, 1, 5000}) {
    std::vector<int> expected(count);
    std::iota(expected.begin(), expected.end(), 0);
    EXPECT_EQ(Parallel::Reduce(count, 100, std::vector<int>(), add, join), expected);
  }
}

}  // namespace
