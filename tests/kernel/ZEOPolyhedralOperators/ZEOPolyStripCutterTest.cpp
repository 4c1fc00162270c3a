/*
 * Compares the strips of triangles that ZEOPolyCutStrip puts between two lines of points with the
 * best of all strips. FindSmallest tries them all, and MeasureStrip returns the area and the
 * number of folds of each. Indices in triangles run through the points of the first line and then
 * on through those of the second.
 */
#include "ZEOPolyhedralOperators/ZEOPolyStripCutter.h"

#include <gtest/gtest.h>

#include <bit>
#include <cmath>
#include <limits>
#include <random>

namespace {

using Points = std::vector<ZEOMathPoint>;
using Triangles = std::vector<std::array<int, 3>>;

struct Measure {
  double area = 0;
  int nbFolds = 0;  // where neighbours face in nearly opposite directions
};

Measure MeasureStrip(const Triangles& triangles, const Points& first, const Points& second) {
  Points all = first;
  all.insert(all.end(), second.begin(), second.end());
  Measure measure;
  ZEOMathVector before;
  for (const auto& [a, b, c] : triangles) {
    const ZEOMathVector normal = (all[b] - all[a]) ^ (all[c] - all[a]);
    measure.area += normal.Norm() / 2;
    // The limit is the cosine of about 153 degrees. The first triangle, for which the vector
    // before is zero, and triangles without area give 0 < 0 and so no fold.
    measure.nbFolds += normal * before < -0.89 * normal.Norm() * before.Norm();
    before = normal;
  }
  return measure;
}

// Finds the strip with the smallest area by trying all of them.
Measure FindSmallest(const Points& first, const Points& second) {
  const int nbFirst = static_cast<int>(first.size()), nbSteps = nbFirst + static_cast<int>(second.size()) - 2;
  Measure smallest{HUGE_VAL};
  for (unsigned int steps = 0; steps < 1u << nbSteps; ++steps) {  // bit k: whether step k is along the first line
    // A strip has nbFirst - 1 steps along the first line. With 4 and 5 points, 35 of the 128
    // patterns remain.
    if (std::popcount(steps) != nbFirst - 1) continue;
    Triangles triangles;
    for (int k = 0, i = 0, j = nbFirst; k < nbSteps; ++k) {
      const bool isAlongFirst = steps >> k & 1;
      triangles.push_back(isAlongFirst ? std::array{i, i + 1, j} : std::array{i, j + 1, j});
      ++(isAlongFirst ? i : j);
    }
    const Measure measure = MeasureStrip(triangles, first, second);
    if (measure.area < smallest.area) smallest = measure;
  }
  return smallest;
}

}  // namespace

TEST(ZEOPolyStripCutter, FindsTheSmallestAreaOrHardlyMore) {
  std::mt19937 random(1);
  for (int run = 0; run < 1000; ++run) {
    Points lines[2];
    for (const int line : {0, 1}) {
      for (int k = 0; k < 4 + line; ++k) {
        // Runs with even numbers are flat. The steps of 2 are smaller than the random part of up
        // to 3, so lines can turn back.
        const double x = 2 * k + random() % 4, y = 2 * line + random() % 4, z = run % 2 * (random() % 3);
        lines[line].push_back({x, y, z});
      }
    }
    const Measure smallest = FindSmallest(lines[0], lines[1]);
    const Triangles triangles = ZEOPolyCutStrip(lines[0], lines[1]);
    ASSERT_EQ(triangles.size(), 7u);
    const double area = MeasureStrip(triangles, lines[0], lines[1]).area;
    EXPECT_GE(area, smallest.area - 1e-9);
    // Where the smallest strip has folds, one that avoids them may be up to a tenth larger.
    EXPECT_LE(area, (smallest.nbFolds > 0 ? 1.1 : 1.001) * smallest.area + 1e-9);
  }
}

TEST(ZEOPolyStripCutter, AvoidsAFoldThatSavesLittle) {
  const Points first = {{2, 1, 0}, {2, 0, 0}, {7, 2, 0}, {7, 0, 0}},
               second = {{3, 5, 0}, {2, 5, 0}, {5, 4, 0}, {9, 3, 0}};
  EXPECT_GT(FindSmallest(first, second).nbFolds, 0);
  EXPECT_EQ(MeasureStrip(ZEOPolyCutStrip(first, second), first, second).nbFolds, 0);
}

TEST(ZEOPolyStripCutter, RefusesPointsBeyondMeasure) {
  const Points line = {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}};
  // The first value is finite, but its square overflows.
  for (const double x : {1e300, std::numeric_limits<double>::infinity(), std::nan("")}) {
    const Points other = {{0, 1, 0}, {x, 1, 0}, {x, 2, 0}};
    EXPECT_TRUE(ZEOPolyCutStrip(line, other).empty());
    EXPECT_TRUE(ZEOPolyCutStrip(other, line).empty());
  }
}
