#include "ZEOPolyhedralInterfaces/ZEOPolyRawVector.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <thread>

namespace {

// Lists are made and freed in random order. Some are longer than all the freed memory that is kept for reuse.
TEST(RawVector, LongListsOfManyThreadsShareNoMemory) {
  std::vector<std::thread> threads;
  for (int thread = 0; thread < 4; ++thread) {
    threads.emplace_back([thread] {
      std::mt19937 random(thread);
      std::vector<ZEOPolyRawVector<int>> lists(8);
      for (int turn = 1; turn <= 400; ++turn) {
        ZEOPolyRawVector<int>& list = lists[random() % lists.size()];
        const int mark = list.empty() ? 0 : list.front();
        EXPECT_EQ(std::ranges::count(list, mark), std::ssize(list)) << "thread " << thread << ", turn " << turn;
        const std::size_t size = turn % 100 == 0 ? 20'000'000 : 1 + random() % 200'000;
        list = ZEOPolyRawVector<int>(size, 4 * turn + thread);
      }
    });
  }
  for (std::thread& thread : threads) thread.join();
}

}  // namespace
