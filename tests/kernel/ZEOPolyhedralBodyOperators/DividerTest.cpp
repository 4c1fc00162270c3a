#include <gtest/gtest.h>

#include "ZEOPolyhedralBodyOperators/src/arrangement/DividedElements.h"

namespace {

// Counts the orientation tests.
struct CountingPlane {
  std::vector<std::array<double, 2>> places;
  int nbTurns = 0;

  std::array<double, 2> GetPlace(int p) const { return places[p]; }
  int Turn(int a, int b, int c) {
    ++nbTurns;
    const double turn = (places[b][0] - places[a][0]) * (places[c][1] - places[a][1]) -
                        (places[b][1] - places[a][1]) * (places[c][0] - places[a][0]);
    return (turn > 0) - (turn < 0);
  }
  bool IsInCircle(int a, int b, int c, int d) const {
    return Arrangement::IsClearlyInCircle(places[a], places[b], places[c], places[d]);
  }
};

// A row of points makes needles side by side. Walking across them for each point would take forever.
TEST(Divider, FindsPlacesInLongRows) {
  constexpr int NbPoints = 20000;
  for (const bool hasBars : {true, false}) {
    CountingPlane plane{{{0, 0}, {4.0 * NbPoints, 0}, {0, 4.0 * NbPoints}}};
    Arrangement::Division division{0, {0, 1, 2}, {}};
    for (int k = 0; k < NbPoints; ++k) {
      plane.places.push_back({1.0 + k, 1.0 * NbPoints});
      division.vertex.push_back(3 + k);
      if (hasBars && k > 0) division.bars.push_back({2 + k, 3 + k});
    }
    Arrangement::DividedElements pieces;
    Arrangement::Divider<CountingPlane>().Run(plane, division, pieces);
    EXPECT_EQ(pieces.triangle.size(), 2u * NbPoints + 1);
    EXPECT_LT(plane.nbTurns, 200 * NbPoints);
  }
}

// Each element has two triangles that only have a corner in common. One of them faces the other way in the second
// element, as in a folded needle. With the triangles of the first element, the second one would leave gaps.
TEST(Divider, SharesTrianglesOnlyIfAllBarsRunTheSameWay) {
  Arrangement::DividedElements pieces;
  const auto add = [&](const std::array<std::array<int, 3>, 2>& triangles) {
    const int begin = static_cast<int>(pieces.triangle.size()), outline = static_cast<int>(pieces.outline.size());
    for (const auto& [a, b, c] : triangles) {
      pieces.triangle.push_back({a, b, c});
      for (const std::array<int, 2>& bar : {std::array{a, b}, {b, c}, {c, a}}) pieces.outline.push_back(bar);
    }
    pieces.area.push_back({static_cast<int>(pieces.area.size()), begin, begin + 2, outline, outline + 6, 0});
  };
  add({{{0, 1, 2}, {0, 3, 4}}});
  add({{{0, 1, 2}, {0, 4, 3}}});
  pieces.ShareTriangles();
  EXPECT_EQ(pieces.triangle[pieces.area[1].begin + 1], (std::array{0, 4, 3}));
}

}  // namespace
