/*
 * Writes a scene of objects to a record, has a second process read it back and compares the
 * results. The parent test starts its own executable again, with a filter for the disabled test,
 * and hands over the path of the record in an environment variable. The child leaves a description
 * and a second record beside the first, and the parent compares them with its own once the child
 * has ended.
 */
#include <gmock/gmock.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>

#include "RecordedScene.h"
#include "ZEOGeometricObjects/ZEOKVXStream.h"
#include "support/Bodies.h"

namespace {

constexpr const char* RecordVariable = "ZEO_TEST_RECORD";

std::string ReadFile(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  return (std::ostringstream() << file.rdbuf()).str();
}

void Record(const ZEOListPtrZEOIKVXObject& objects, const std::string& path) {
  ZEOKVXStream stream(path.c_str(), 11);
  EXPECT_EQ(stream.WriteGeometryK2(objects.Data(), objects.Size(), "Scene"), S_OK);
}

}  // namespace

// The second half of the next test, which runs it in a process of its own.
TEST(KernelConventions, DISABLED_ReplayInOtherProcess) {
  const std::string record = std::getenv(RecordVariable);
  ZEOKVXStream stream(record.c_str(), 12);
  ZEOListPtrZEOIKVXObject objects;
  ASSERT_EQ(stream.ReadGeometryK2(7, objects, "other label"), S_OK);
  std::ofstream(record + ".text") << Describe(objects);
  Record(objects, record + ".again");
}

// Objects come back with tags, order and sharing, in any process, and give the same record again.
TEST(KernelConventions, Replay) {
  const std::string record =
      std::filesystem::temp_directory_path() / ("KernelConventions." + std::to_string(::getpid()));
  support::Factory factory;
  const ZEOListPtrZEOIKVXObject objects = MakeRecordedScene(factory);
  Record(objects, record);

  const std::string self = std::filesystem::read_symlink("/proc/self/exe");
  ::setenv(RecordVariable, record.c_str(), 1);
  // Without the flag for disabled tests the child would run nothing and still exit with 0.
  const std::string command =
      "'" + self + "' --gtest_also_run_disabled_tests --gtest_filter=KernelConventions.DISABLED_ReplayInOtherProcess";
  EXPECT_EQ(std::system((command + " >'" + record + ".log' 2>&1").c_str()), 0) << ReadFile(record + ".log");

  EXPECT_EQ(ReadFile(record + ".text"), Describe(objects));
  // A plain comparison keeps the bytes of the records out of the failure message.
  EXPECT_TRUE(ReadFile(record + ".again") == ReadFile(record));
  for (const char* ending : {"", ".text", ".again", ".log"}) std::filesystem::remove(record + ending);
}
