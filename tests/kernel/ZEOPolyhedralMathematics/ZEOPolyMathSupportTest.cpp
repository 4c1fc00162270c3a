#include "ZEOPolyhedralMathematics/ZEOPolyMathSupport.h"

#include <gtest/gtest.h>

#include "ZEOMathematics/ZEOMathTransformation.h"

namespace {

ZEOMathTransformation Stretch(double x, double y, double z) {
  ZEOMath3x3Matrix matrix;
  matrix.SetCoef(0, 0, x);
  matrix.SetCoef(1, 1, y);
  matrix.SetCoef(2, 2, z);
  return {matrix, ZEOMathVector(1, 0, 0)};
}

TEST(ZEOPolyMathSupport, FollowsWhatKeepsItsKind) {
  ZEOPolyMathTorusSurface torus(5, 2, {1, 2, 3}, ZEOMathK);
  torus.SetBaseAxes(ZEOMathI, ZEOMathJ);
  const auto image = torus.MakeTransformed(Stretch(-3, 3, 3));
  ASSERT_TRUE(image && image->CastToTorus());
  const ZEOPolyMathTorusSurface& moved = *image->CastToTorus();
  EXPECT_DOUBLE_EQ(moved.GetMainRadius(), 15);
  EXPECT_DOUBLE_EQ(moved.GetSecondRadius(), 6);
  EXPECT_EQ(moved.GetCentre(), ZEOMathPoint(-2, 6, 9));
  ZEOMathDirection first, second;
  moved.GetBaseAxes(first, second);
  EXPECT_EQ(first.GetX(), -1);

  // A stretched circle isn't a circle any more, but a stretched plane or line still is one.
  const ZEOMathTransformation stretch = Stretch(1, 2, 1);
  EXPECT_FALSE(torus.MakeTransformed(stretch));
  EXPECT_FALSE(ZEOPolyMathCircleCurve({0, 0, 0}, ZEOMathK, 1).MakeTransformed(stretch));
  EXPECT_TRUE(ZEOPolyMathLineCurve({0, 0, 0}, {1, 1, 1}).MakeTransformed(stretch));
  EXPECT_TRUE(ZEOPolyMathPlaneSurface({0, 0, 0}, ZEOMathI, ZEOMathJ).MakeTransformed(stretch));
}

// Mirrored triangles are reversed, so that they still face up. The normal of the plane has to stay up, too.
TEST(ZEOPolyMathSupport, PlanesKeepTheirSideBehindAMirror) {
  const auto image = ZEOPolyMathPlaneSurface({0, 0, 0}, ZEOMathI, ZEOMathJ).MakeTransformed(Stretch(-1, 1, 1));
  const ZEOPolyMathPlaneSurface& plane = *image->CastToPlane();
  EXPECT_EQ((plane.GetU() ^ plane.GetV()), ZEOMathVector(0, 0, 1));
}

}  // namespace
