/*
 * The shadows that faces cast on a plane are tested for overlap, with a square and copies of it
 * moved to 7 by 7 positions. `IsOverlapping` and `ForEachOverlap` must agree at each of them.
 */
#include "QDPolyBodyServices/ZEOQDPolyShadows.h"

#include <gtest/gtest.h>

#include <cstdlib>

#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "support/Bodies.h"

using namespace support;

namespace {

// Squares at different heights. Seen along the normal of the screen, some only touch or miss each other.
TEST(ZEOQDPolyShadows, OverlapWhereFacesHideEachOther) {
  const Factory factory;
  constexpr double Resolution = 1e-3;
  const ZEOMathPlane screen({0, 0, 5}, {0, 0, 1}), aside({0, 0, 0}, {1, 0, 0});
  // The height changes with the position, so copies lie above and below the first square. This
  // must not affect the result.
  const auto makeFaces = [&](int x, int y) {
    return MakeBody(factory, MakeSquare(2, 3).Move(x, y, x + 2 * y), Kind::Skin)->GetCells(2);
  };
  const ZEOListPtrZEOCell faces = makeFaces(0, 0);
  const ZEOQDPolyShadows own(faces, screen, Resolution), edgewise(faces, aside, Resolution);
  for (int x = -3; x <= 3; ++x) {
    for (int y = -3; y <= 3; ++y) {
      const ZEOQDPolyShadows other(makeFaces(x, y), screen, Resolution);
      // The squares are 2 wide. Moved by 2 they share a border, which is no overlap.
      const bool isHidden = std::abs(x) < 2 && std::abs(y) < 2;
      EXPECT_EQ(own.IsOverlapping(other), isHidden) << x << " " << y;
      int nbPairs = 0;
      own.ForEachOverlap(other, [&](int, int) { ++nbPairs; });
      EXPECT_EQ(nbPairs, isHidden);
    }
  }
  // Seen from the side, the squares shrink to lines and don't even overlap themselves.
  EXPECT_FALSE(edgewise.IsOverlapping(edgewise));
}

}  // namespace
