#include "ZEOPolyhedralBodyOperators/src/arrangement/BoxTree.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <numbers>

#include "Random.h"

namespace {

using Arrangement::BoxTree;
using Pairs = std::vector<std::pair<int, int>>;

// Finds pairs in the way the arrangement does: with coordinates in whole steps, and with the numbers of the corners.
// Bars have -1 as their third corner.
Pairs FindPairs(const support::Triangles& mesh) {
  const auto getCorners = [&](int i) {
    const auto [a, b, c] = mesh.corners[i];
    return Checks::Corners{c < 0 ? 2 : 3, {mesh.points[a], mesh.points[b], mesh.points[c < 0 ? a : c]}};
  };
  const auto getItem = [&](int i) {
    BoxTree::Item item;
    for (const int corner : mesh.corners[i])
      for (int axis = 0; axis < 3 && corner >= 0; ++axis)
        item.box.Add(axis, mesh.points[corner].GetCoord(axis), mesh.points[corner].GetCoord(axis));
    return item;
  };
  BoxTree tree;
  tree.Build(mesh.corners.size(), getItem, getCorners, 4, [&](int i) { return mesh.corners[i]; });
  const auto found = tree.Collect<std::pair<int, int>>(
      [](int i, int j, Pairs& list) { list.emplace_back(std::min(i, j), std::max(i, j)); });
  Pairs pairs(found.begin(), found.end());
  std::ranges::sort(pairs);
  return pairs;
}

ZEOMathPoint Round(double x, double y, double z) { return {std::rint(x), std::rint(y), std::rint(z)}; }

// All boxes meet at the hub. Testing all pairs there would take forever.
TEST(BoxTree, SparesPairsAroundAHub) {
  constexpr int NbTriangles = 20000;
  support::Triangles fan;
  fan.AddPoint({0, 0, 0});
  const auto addPoint = [&](double step) {
    const double angle = 2 * std::numbers::pi * step / NbTriangles;
    return fan.AddPoint(Round(1e10 * std::cos(angle), 1e10 * std::sin(angle), 3e9));
  };
  for (int i = 0; i < NbTriangles; ++i) {
    const int corner = addPoint(i);
    fan.AddTriangle(0, corner, addPoint(i + 0.5), 0);
  }
  EXPECT_LT(FindPairs(fan).size(), 10u * NbTriangles);
}

// The boxes of needles from a corner to a row of small triangles overlap nearly all of these triangles.
TEST(BoxTree, SparesPairsBesideAFewNeedles) {
  constexpr int NbNeedles = 2000, NbOthers = 10;  // for each needle
  support::Triangles mesh;
  mesh.AddPoint({0, -1e9, 0});
  const auto addPoint = [&](double step, double height) {
    return mesh.AddPoint(Round(1e9 * step / NbNeedles, 1e9 * height / NbNeedles, 0));
  };
  for (int i = 0; i < NbNeedles; ++i) {
    const int corner = addPoint(i, 0);
    mesh.AddTriangle(0, addPoint(i + 0.5, 0), corner, 0);
    for (int k = 0; k < NbOthers; ++k) {
      const int low = addPoint(i, k), high = addPoint(i, k + 0.5);
      mesh.AddTriangle(low, addPoint(i + 0.5, k), high, 0);
    }
  }
  EXPECT_LT(FindPairs(mesh).size(), 20u * NbNeedles);
}

// The walls of a tall star with thin spikes are oblique to the axes, so that their boxes overlap many others.
TEST(BoxTree, SparesPairsOfTallWalls) {
  constexpr int NbSpikes = 5000;
  support::Triangles star;
  const auto addPoint = [&](double radius, double step, double height) {
    const double angle = 2 * std::numbers::pi * step / NbSpikes;
    return star.AddPoint(Round(radius * std::cos(angle), radius * std::sin(angle), height));
  };
  for (int i = 0; i < NbSpikes; ++i) {
    int low[3], high[3];
    for (const auto& [corner, height] : {std::pair(low, 0.0), std::pair(high, 5e9)}) {
      corner[0] = addPoint(8e9, i, height);
      corner[1] = addPoint(1e10, i + 0.25, height);
      corner[2] = addPoint(8e9, i + 0.5, height);
    }
    star.AddTriangle(low[0], low[2], low[1], 0);
    star.AddTriangle(high[0], high[1], high[2], 0);
    for (const int k : {0, 1}) star.AddQuad(low[k], low[k + 1], high[k + 1], high[k], 0);
  }
  EXPECT_LT(FindPairs(star).size(), 50u * NbSpikes);
}

// Long walls side by side, and needles that pass in front of them all from one corner.
TEST(BoxTree, SparesPairsOfWallsAndNeedles) {
  constexpr int NbWalls = 5000;
  support::Triangles mesh;
  mesh.AddPoint({-1e8, -1e8, 0});
  for (int i = 0; i < NbWalls; ++i) {
    const auto addPoint = [&](double step, double y, double z) { return mesh.AddPoint({1e6 * (i + step), y, z}); };
    const int low = addPoint(0, 0, 0), high = addPoint(0, 0, 1e8);
    mesh.AddQuad(low, addPoint(0, 1e10, 0), addPoint(0, 1e10, 1e8), high, 0);
    mesh.AddTriangle(0, addPoint(0.5, 0, 0), low, 0);
  }
  EXPECT_LT(FindPairs(mesh).size(), 50u * NbWalls);
}

TEST(BoxTree, SparesPairsOfSlantingWires) {
  constexpr int NbWires = 70;  // in each row
  support::Triangles mesh;
  for (int i = 0; i < NbWires; ++i)
    for (int k = 0; k < NbWires; ++k) {
      const int end = mesh.AddPoint({1e7 * i, 1e7 * k, 0});
      mesh.AddTriangle(end, mesh.AddPoint({1e9 + 1e7 * i, 9e8 + 1e7 * k, 8e8}), -1, 0);
    }
  EXPECT_LT(FindPairs(mesh).size(), 10u * NbWires * NbWires);
}

// Triangles around one hub overlap in their plane. Each pair is found once.
TEST(BoxTree, FindsAllPairsAroundAHub) {
  constexpr int NbTriangles = 1000;
  Random random(3);
  support::Triangles mesh;
  mesh.AddPoint({0, 0, 0});
  std::vector<std::pair<double, double>> angles;
  for (int i = 0; i < NbTriangles; ++i) {
    const double from = random.Real(0, 3), to = from + random.Real(0.001, 0.01) * (i % 50 == 0 ? 200 : 1);
    angles.emplace_back(from, to);
    const auto addPoint = [&](double angle) {
      const double radius = 1e9 * random.Real(1, 9);
      return mesh.AddPoint(Round(radius * std::cos(angle), radius * std::sin(angle), radius * std::sin(angle)));
    };
    const int first = addPoint(from);
    mesh.AddTriangle(0, first, addPoint(to), 0);
  }
  const Pairs pairs = FindPairs(mesh);
  EXPECT_EQ(std::ranges::adjacent_find(pairs), pairs.end());
  int nbWanted = 0;
  for (int i = 0; i < NbTriangles; ++i)
    for (int j = i + 1; j < NbTriangles; ++j) {
      if (angles[i].second < angles[j].first || angles[j].second < angles[i].first) continue;
      ++nbWanted;
      EXPECT_TRUE(std::ranges::binary_search(pairs, std::pair(i, j))) << i << ' ' << j;
    }
  EXPECT_LT(pairs.size(), 2u * nbWanted);
}

// Triangles at one bar, many of which overlap.
TEST(BoxTree, FindsAllPairsAroundABar) {
  constexpr int NbPages = 1000, NbAngles = 300;
  Random random(4);
  support::Triangles mesh;
  mesh.AddPoint({0, 0, 0});
  mesh.AddPoint({0, 0, 1e9});
  std::vector<int> angles;
  for (int i = 0; i < NbPages; ++i) {
    const int angle = angles.emplace_back(random.Int(NbAngles)), size = 1 + random.Int(1000);
    const int apex = mesh.AddPoint({1e6 * size * (angle - 100), 1e6 * size * 77, 1e6 * random.Int(3000)});
    i % 2 ? mesh.AddTriangle(0, 1, apex, 0) : mesh.AddTriangle(1, 0, apex, 0);
  }
  const Pairs pairs = FindPairs(mesh);
  EXPECT_EQ(std::ranges::adjacent_find(pairs), pairs.end());
  int nbWanted = 0;
  for (int i = 0; i < NbPages; ++i)
    for (int j = i + 1; j < NbPages; ++j) {
      if (angles[i] != angles[j]) continue;
      ++nbWanted;
      EXPECT_TRUE(std::ranges::binary_search(pairs, std::pair(i, j))) << i << ' ' << j;
    }
  EXPECT_LT(pairs.size(), 2u * nbWanted);
}

// Triangles around a straight line of bars. Some of them overlap away from the line.
struct Pages {
  support::Triangles mesh;
  struct Page {
    int angle;
    std::array<double, 3> height;  // of the corners, the last one off the line
    double width;
  };
  std::vector<Page> page;

  Pages(int nbPages, int nbAngles, int nbBars) {
    constexpr double Length = 1e8;  // of a bar
    Random random(5);
    for (int k = 0; k <= nbBars; ++k) mesh.AddPoint({0, 0, Length * k});
    for (int i = 0; i < nbPages; ++i) {
      const int bar = i % nbBars, angle = random.Int(nbAngles);
      const double turn = 2 * std::numbers::pi * angle / nbAngles, width = random.Real(1e8, 1e9);
      const double height = std::rint(random.Real(-3 * Length, (nbBars + 3) * Length));
      const int apex = mesh.AddPoint(Round(width * std::cos(turn), width * std::sin(turn), height));
      mesh.AddTriangle(bar, bar + 1, apex, 0);
      page.push_back({angle, {Length * bar, Length * (bar + 1), height}, width});
    }
  }

  // Returns whether two triangles without a common vertex overlap: they have the same angle, and the upper side of the
  // lower triangle rises above the lower side of the other one.
  bool DoCross(int i, int j) const {
    const bool isFirstBelow = page[i].height[0] < page[j].height[0];
    const Page &below = page[isFirstBelow ? i : j], &above = page[isFirstBelow ? j : i];
    const double width = std::min(below.width, above.width);
    const auto getHeight = [width](const Page& own, int end) {
      return std::lerp(own.height[end], own.height[2], width / own.width);
    };
    return below.angle == above.angle && below.height[1] < above.height[0] && getHeight(below, 1) > getHeight(above, 0);
  }
};

TEST(BoxTree, SparesPairsAlongALineOfBars) {
  const Pages pages(20000, 2000, 10);
  EXPECT_LT(FindPairs(pages.mesh).size(), 20u * 20000u);
}

TEST(BoxTree, FindsAllPairsAlongALineOfBars) {
  constexpr int NbPages = 2000;
  const Pages pages(NbPages, 50, 8);
  const Pairs pairs = FindPairs(pages.mesh);
  EXPECT_EQ(std::ranges::adjacent_find(pairs), pairs.end());
  for (int i = 0; i < NbPages; ++i)
    for (int j = i + 1; j < NbPages; ++j)
      EXPECT_TRUE(!pages.DoCross(i, j) || std::ranges::binary_search(pairs, std::pair(i, j))) << i << ' ' << j;
}

}  // namespace
