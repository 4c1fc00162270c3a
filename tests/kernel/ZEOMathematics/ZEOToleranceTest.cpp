/*
 * Checks how a tolerance object derives its lengths from one resolution, and what it does with a
 * resolution it cannot use. Lengths grow in proportion to the resolution, while the epsilon for
 * relative tests stays the same. The default tolerance, with a resolution of 1e-3, is the point of
 * comparison.
 */
#include "ZEOMathematics/ZEOTolerance.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

TEST(ZEOTolerance, LengthsFollowTheResolution) {
  const ZEOTolerance& normal = ZEOGetDefaultTolerance();
  const ZEOTolerance large(1.0);
  EXPECT_EQ(normal.ResolutionForLengthTest(), 1e-3);
  EXPECT_EQ(normal.ModelSize(), 1e6);
  // A resolution of 1.0 is 1000 times the default 1e-3, so the model size grows from 1e6 to 1e9.
  EXPECT_DOUBLE_EQ(large.GetScale(), 1000);
  EXPECT_DOUBLE_EQ(large.EpsilonForLengthTest(), 1e-4);
  EXPECT_DOUBLE_EQ(large.ModelSize(), 1e9);
  EXPECT_DOUBLE_EQ(large.SquareResolutionForLengthTest(), 1.0);
  EXPECT_EQ(large.EpsgForRelativeTest(), normal.EpsgForRelativeTest());
  // A model size given as second argument replaces the derived one.
  EXPECT_EQ(ZEOTolerance(0.001, 5000).ModelSize(), 5000);
}

TEST(ZEOTolerance, LengthsAreOrderedAtEveryScale) {
  for (const double resolution : {1e-9, 1e-3, 1.0, 1e3}) {
    const ZEOTolerance t(resolution);
    // Listed from smallest to largest. Each must be strictly below the next, as code that tests
    // with a finer and then a coarser length relies on this order.
    const double lengths[] = {t.EpsilonForLengthTest(),
                              t.EpsgForLengthTest(),
                              t.LargeEpsgForLengthTest(),
                              t.ResolutionForLengthTest(),
                              t.LargeResolutionForLengthTest(),
                              t.CoarseResolutionForLengthTest(),
                              t.ModelSize(),
                              t.ModelInfinite(),
                              t.Infinite()};
    for (int i = 1; i < 9; ++i) EXPECT_LT(lengths[i - 1], lengths[i]) << resolution << " " << i;
  }
}

TEST(ZEOTolerance, ScaleCategories) {
  // Zero, negative, NaN and infinite resolutions fall into category 6: they are counted as errors
  // and replaced by 1e-3.
  const struct {
    double resolution;
    int category;
  } cases[] = {{1e-7, 1}, {1e-5, 2}, {1e-3, 3}, {0.1, 4}, {10, 5}, {0, 6}, {-1, 6}, {std::nan(""), 6}, {INFINITY, 6}};
  for (const auto& [resolution, category] : cases) {
    const ZEOTolerance tolerance(resolution);
    EXPECT_EQ(tolerance.GetScaleCategory(), category) << resolution;
    EXPECT_EQ(tolerance.GetErrorCount() > 0, category == 6) << resolution;
    EXPECT_EQ(tolerance.GetResolution(), category == 6 ? 1e-3 : resolution);
  }
}

}  // namespace
