/*
 * Checks how environment variables are turned into a switch and into values.
 */
#include "ZEOMathematics/ZEOMathDebug.h"

#include <gtest/gtest.h>

#include <cstdlib>

namespace {

// The variable is read once, when the library is loaded, so every case starts a process of its own.
TEST(ZEOMathDebugDeathTest, FacilityIsOffUnlessAskedFor) {
  // This style runs the test binary anew for each case, so the library is loaded with the variable
  // just set. A plain fork would keep the value read by the parent.
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  const struct {
    const char* value;
    int available;
  } cases[] = {{nullptr, 0}, {"", 0}, {"0", 0}, {"1", 1}, {"yes", 1}};
  for (const auto& [value, available] : cases) {
    value ? setenv("ZEOKVXDebugFacility", value, 1) : unsetenv("ZEOKVXDebugFacility");
    EXPECT_EXIT(std::exit(ZEOKVXDebugAvailable()), testing::ExitedWithCode(available), "");
  }
  unsetenv("ZEOKVXDebugFacility");
}

TEST(ZEOMathDebug, ValuesOfVariables) {
  setenv("ZEOMathDebugTestNumber", "2.5", 1);
  setenv("ZEOMathDebugTestText", "long", 1);
  EXPECT_EQ(ZEOMathDebug::_integerGetEnv("ZEOMathDebugTestNumber"), 2);
  EXPECT_EQ(ZEOMathDebug::_doubleGetEnv("ZEOMathDebugTestNumber"), 2.5);
  EXPECT_STREQ(ZEOMathDebug::_stringGetEnv("ZEOMathDebugTestText"), "long");
  // Text without a leading number gives 0, just as an unset variable does; only _stringGetEnv
  // tells them apart.
  EXPECT_EQ(ZEOMathDebug::_integerGetEnv("ZEOMathDebugTestText"), 0);
  EXPECT_EQ(ZEOMathDebug::_doubleGetEnv("ZEOMathDebugTestUnset"), 0);
  EXPECT_EQ(ZEOMathDebug::_stringGetEnv("ZEOMathDebugTestUnset"), nullptr);
}

}  // namespace
