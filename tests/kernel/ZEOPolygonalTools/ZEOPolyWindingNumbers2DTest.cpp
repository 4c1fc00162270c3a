/*
 * Checks winding numbers at points across a loop that runs around its middle twice, and which
 * sides of the loop a segment touches, for both directions of the loop.
 */
#include "ZEOPolygonalTools/ZEOPolyWindingNumbers2D.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

// The loop runs twice around its middle.
TEST(ZEOPolyWindingNumbers2D, CountsHowOftenALoopRunsAround) {
  std::vector<ZEOMathPoint2D> loop = {{0, 0}, {6, 0}, {6, 6}, {1, 6}, {1, 1}, {5, 1}, {5, 5}, {0, 5}};
  for (const int sense : {1, -1}) {
    const ZEOPolyWindingNumbers2D numbers(loop);
    for (const auto& [x, number] : {std::pair(-1.0, 0), {0.5, 1}, {3.0, 2}, {5.5, 1}, {7.0, 0}}) {
      EXPECT_EQ(numbers.Get({x, 3}), sense * number) << x;
    }
    const auto getSides = [&](double from, double to) {
      const auto [inside, outside] = numbers.GetSides({from, 3}, {to, 3});
      return std::pair(inside, outside);
    };
    EXPECT_EQ(getSides(0.5, 5.5), std::pair(true, false));
    EXPECT_EQ(getSides(3, 9), std::pair(true, true));
    EXPECT_EQ(getSides(7, 9), std::pair(false, true));
    // The second pass builds its numbers from the reversed loop, so they change sign, while inside
    // and outside stay the same.
    std::ranges::reverse(loop);
  }
}

}  // namespace
