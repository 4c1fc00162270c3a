/*
 * Checks the helpers around the operating system: environment variables, timers, memory figures,
 * files, unique ids, and a priority queue that orders pointers by a comparison from its subclass.
 * The file test works in a folder of its own below the temporary directory and removes it at the
 * end.
 */
#include "WQ2CLAMP/ZEOSystem.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <set>
#include <vector>

#include "WQ2CLAMP/ZEOFiles.h"
#include "WQ2CLAMP/ZEOPriorityQueue.h"

TEST(ZEOSystem, TextsOfVariablesStay) {
  setenv("TQB_LOG_NAME", "first", 1);
  const char* first = ZEOGetEnv("TQB_LOG_NAME");
  setenv("TQB_LOG_NAME", "a much longer text that needs other memory", 1);
  EXPECT_STREQ(first, "first");
  EXPECT_TRUE(ZEOKVXIsUnderTQB::IsUnderTQB());
  setenv("TQB_LOG_NAME", "", 1);
  EXPECT_STREQ(ZEOGetEnv("TQB_LOG_NAME"), "");
  unsetenv("TQB_LOG_NAME");
  EXPECT_EQ(ZEOGetEnv("TQB_LOG_NAME"), nullptr);
  EXPECT_TRUE(ZEOKVXIsUnderTQB::GetTQBName().IsEmpty());
}

TEST(ZEOSystem, TimerSumsItsStretches) {
  // The volatile sum keeps the compiler from dropping the loop, so that measurable time passes.
  const auto work = [] {
    volatile double sum = 0;
    for (int k = 0; k < 3000000; ++k) sum = sum + k;
  };
  ZEOCGATimer timer;
  timer.Start();
  work();
  timer.Stop();
  const double first = timer.GetElapsedTime();
  EXPECT_GT(first, 0);
  work();
  // The second stretch of work ran while the timer was stopped and must not count. Further down,
  // the time is read while the timer runs.
  EXPECT_EQ(timer.GetElapsedTime(), first);
  timer.Start();
  work();
  EXPECT_GT(timer.GetElapsedTime(), first);
  EXPECT_GT(timer.GetCPUTime(), 0);
  timer.Reset();
  EXPECT_EQ(timer.GetElapsedTime(), 0);
  EXPECT_EQ(timer.GetCPUTime(), 0);
}

TEST(ZEOSystem, Memory) {
  unsigned long long amounts[6];
  ZEOSysGetMemoryInfo(amounts);
  EXPECT_GT(amounts[0], 0u);
  for (int k = 0; k < 3; ++k) EXPECT_LE(amounts[k + 3], amounts[k]);
}

TEST(ZEOFiles, CapturesIntoNewFolders) {
  // The process id keeps test runs that go on at the same time out of each other's folders.
  const std::filesystem::path root =
      std::filesystem::temp_directory_path() / ("ZEOFilesTest." + std::to_string(getpid()));
  const ZEOUnicodeString folder = ZEOMakePath(root.c_str(), "", "deep");
  EXPECT_EQ(folder, (root / "deep").c_str());

  std::ofstream file;
  EXPECT_FALSE(ZEOOpenTextFile(folder + "/capture", file));
  EXPECT_EQ(ZEOFileAccess(folder), -1);
  // Neither `root` nor `deep` exists yet, so this has to create two levels. A folder that is
  // already there counts as success, a file in its place as failure.
  EXPECT_EQ(ZEOCreateDirectory(folder + "/"), 0);
  EXPECT_EQ(ZEOCreateDirectory(folder), 0);
  EXPECT_EQ(ZEOFileAccess(folder), 0);
  ASSERT_TRUE(ZEOOpenTextFile(folder + "/capture", file));
  file << 1.5;
  file.close();
  EXPECT_EQ(ZEOFileAccess(folder + "/capture"), 0);
  EXPECT_EQ(ZEOCreateDirectory(folder + "/capture"), -1);
  EXPECT_EQ(ZEOCreateDirectory(""), -1);
  std::filesystem::remove_all(root);
}

TEST(ZEOFiles, NamesFromOutsideCannotLeaveTheFolder) {
  // One underscore stands for one character, not for one byte: the two letters outside ASCII give
  // two underscores. Letters, digits, hyphens and underscores stay.
  EXPECT_EQ(ZEOCleanFileName("../Größe 1.x/-_Z9"), "___Gr__e_1_x_-_Z9");
  EXPECT_EQ(ZEOCleanFileName(""), "");
}

TEST(ZEOFiles, UniqueIds) {
  std::set<std::vector<unsigned int>> ids;
  for (int k = 0; k < 1000; ++k) {
    std::vector<unsigned int> words(3);
    ZEONewUniqueId(words.data());
    ids.insert(words);
  }
  EXPECT_EQ(ids.size(), 1000u);
}

TEST(ZEOPriorityQueue, SmallestFirst) {
  class Queue : public ZEOPriorityQueue {
    unsigned char IsBefore(const void* a, const void* b) const override {
      return *static_cast<const int*>(a) < *static_cast<const int*>(b);
    }
  };
  int values[] = {5, 3, 8, 1, 9, 3, 0, 7};
  Queue queue;
  queue.insert(&values[0]);
  // buildHeap replaces what the queue held, so the 5 inserted before is missing from the expected
  // order.
  queue.buildHeap({&values[1], &values[2], &values[3], &values[4]});
  queue.insert(&values[5]);
  queue.insert(&values[6]);
  queue.insert(&values[7]);
  std::vector<int> order;
  while (void* item = queue.deleteMin()) order.push_back(*static_cast<int*>(item));
  EXPECT_EQ(order, (std::vector<int>{0, 1, 3, 3, 7, 8, 9}));
}
