/*
 * Checks the point grid against a linear search, in the plane and in space. CompareWithSearch adds
 * random points one by one and, before each, asks the grid and the list of earlier points the same
 * questions.
 */
#include "ZEOPolyhedralMathematics/ZEOPointGrid.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <vector>

namespace {

template <class Point>
Point MakePoint(std::mt19937& random);

// Coordinates are whole numbers, so that many points are equally near, and many lie exactly at the reach.
int GetStep(std::mt19937& random) { return std::uniform_int_distribution(-20, 20)(random); }
template <>
ZEOMathPoint2D MakePoint(std::mt19937& random) {
  const double x = GetStep(random), y = GetStep(random);
  return {x, y};
}
template <>
ZEOMathPoint MakePoint(std::mt19937& random) {
  const double x = GetStep(random), y = GetStep(random), z = GetStep(random);
  return {x, y, z};
}

template <class Point>
void CompareWithSearch() {
  std::mt19937 random(1);
  constexpr double Reach = 2;
  ZEOPointGrid<Point, int> grid(Reach);
  std::vector<Point> points;
  for (int k = 0; k < 2000; ++k) {
    const Point place = MakePoint<Point>(random);
    int nearest = -1, nbNear = 0;
    for (int i = 0; i < k; ++i) {
      const double distance = points[i].DistanceTo(place);
      // A point exactly at the reach still counts as near.
      if (distance > Reach) continue;
      ++nbNear;
      // The strict comparison keeps the earliest of equally near points, so FindNearest must
      // return the one that was added first.
      if (nearest < 0 || distance < points[nearest].DistanceTo(place)) nearest = i;
    }
    const int* found = grid.FindNearest(place);
    ASSERT_EQ(found ? *found : -1, nearest);
    std::vector<bool> isNear(k);
    grid.ForEachNear(place, [&](int i) { isNear[i] = true; });
    ASSERT_EQ(std::ranges::count(isNear, true), nbNear);
    // Added only after the queries, or each point would find itself at distance 0.
    grid.Add(place, k);
    points.push_back(place);
  }
}

}  // namespace

TEST(ZEOPointGrid, FindsWhatASearchInAListFinds) {
  CompareWithSearch<ZEOMathPoint2D>();
  CompareWithSearch<ZEOMathPoint>();
}
