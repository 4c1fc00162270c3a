/*
 * Pins down the edge cases of ZEOMathBox: empty boxes, touching borders and the order of corners.
 */
#include "ZEOMathematics/ZEOMathBox.h"

#include <gtest/gtest.h>

namespace {

TEST(ZEOMathBox, EmptyBoxesTakePartInNothing) {
  const ZEOMathBox unit(0, 1, 0, 1, 0, 1);
  ZEOMathBox shrunk = unit, apart = unit;
  // Takes 0.6 off both ends of each side, so a length of 1 becomes -0.2 and the box is empty.
  shrunk.Inflate(-0.6);
  apart.Clip(ZEOMathBox(0, 1, 2, 3, 0, 1));
  for (ZEOMathBox empty : {ZEOMathBox(), ZEOMathBox(0, 1, 3, 2, 0, 1), shrunk, apart}) {
    // Growing must not bring an empty box back, not even the shrunk one, whose sides would be long
    // enough again.
    empty.Inflate(10);
    double limits[6] = {7, 7, 7, 7, 7, 7};
    EXPECT_TRUE(empty.IsEmpty());
    EXPECT_EQ(empty.GetLimits(limits[0], limits[1], limits[2], limits[3], limits[4], limits[5]), E_FAIL);
    EXPECT_EQ(limits[5], 7);
    EXPECT_EQ(empty.Volume(), 0);
    EXPECT_FALSE(empty.IsContaining(ZEOMathPoint(), 100));
    EXPECT_FALSE(empty.IsIntersecting(unit, 100));
    EXPECT_FALSE(unit.IsIntersecting(empty, 100));
    EXPECT_FALSE(unit.IsContaining(empty, 100));
    ZEOMathBox sum = unit;
    sum.Add(empty);
    EXPECT_EQ(sum.Volume(), 1);
  }
}

TEST(ZEOMathBox, BordersCount) {
  // The two corners needn't be sorted: this box spans 0 to 1, 0 to 1 and 0 to 2.
  const ZEOMathBox box(ZEOMathPoint(1, 0, 2), ZEOMathPoint(0, 1, 0)),
      point(ZEOMathPoint(1, 1, 2), ZEOMathPoint(1, 1, 2));
  EXPECT_FALSE(point.IsEmpty());
  EXPECT_TRUE(box.IsIntersecting(point));
  EXPECT_TRUE(box.IsContaining(point));
  EXPECT_TRUE(box.IsContaining(ZEOMathPoint(1, 1, 2)));
  const ZEOMathBox beside(1.1, 2, 0, 1, 0, 1);
  EXPECT_FALSE(box.IsIntersecting(beside));
  // The gap is 0.1, within 0.11. Containing fails all the same, as beside reaches to 2, beyond
  // 1.11.
  EXPECT_TRUE(box.IsIntersecting(beside, 0.11));
  EXPECT_FALSE(box.IsContaining(beside, 0.11));
}

TEST(ZEOMathBox, CornersInOrder) {
  ZEOListValZEOMathPoint corners;
  ASSERT_EQ(ZEOMathBox(0, 1, 0, 2, 0, 3).GetCorners(corners), S_OK);
  const ZEOListValZEOMathPoint expected = {{0, 0, 0}, {0, 0, 3}, {0, 2, 0}, {0, 2, 3},
                                           {1, 0, 0}, {1, 0, 3}, {1, 2, 0}, {1, 2, 3}};
  EXPECT_EQ(corners, expected);
}

}  // namespace
