/*
 * Checks transformations in space by following points through them and comparing the images with
 * known ones or with a second way to compute them. A fixed point, a rotation with translation and
 * a scaling serve several tests. They are constants, so no test can disturb another. Covered are
 * products, changes of axis system, inverses and the tests for identity and isometry.
 */
#include "ZEOMathematics/ZEOMathTransformation.h"

#include <gtest/gtest.h>

#include "ZEOMathematics/ZEOMathConstants.h"

namespace {

// Compares by distance, since sines and cosines bring rounding errors. Vectors are compared by
// adding them to a default point first.
void ExpectSame(const ZEOMathPoint& a, const ZEOMathPoint& b) { EXPECT_NEAR(a.DistanceTo(b), 0, 1e-12); }

const ZEOMathPoint Point(1, 2, 3);
const ZEOMathTransformation Turn(ZEOMath3x3Matrix(ZEOMathVector(1, -2, 0.5), 1.1), ZEOMathVector(4, 5, 6));
const ZEOMathTransformation Scaling(ZEOMathPoint(1, 1, 1), 2.0);

TEST(ZEOMathTransformation, KnownImages) {
  // The axis has length 5, which must not scale the image: a quarter turn around z takes (1, 2, 3)
  // to (-2, 1, 3).
  ExpectSame(ZEOMathTransformation(ZEOMath3x3Matrix(ZEOMathVector(0, 0, 5), ZEOPIBY2), ZEOMathVector()) * Point,
             ZEOMathPoint(-2, 1, 3));
  ExpectSame(ZEOMathTransformation(ZEOMathVector(1, 1, 1)) * Point, ZEOMathPoint(2, 3, 4));
  ExpectSame(Scaling * Point, ZEOMathPoint(1, 3, 5));
  // The right factor of a product acts first.
  ExpectSame((Turn * Scaling) * Point, Turn * (Scaling * Point));
}

TEST(ZEOMathTransformation, FramesGiveAndTakeCoordinates) {
  const ZEOMathPlane plane(ZEOMathPoint(7, 8, 9), ZEOMathVector(1, 2, 3));
  // The first map gives a point's coordinates in the plane's axis system, the second turns such
  // coordinates back into the point.
  const ZEOMathTransformation into(plane.GetAxis(), ZEOMathOIJK), outOf(ZEOMathOIJK, plane.GetAxis());
  double u = 0, v = 0;
  plane.Project(Point, u, v);
  ExpectSame(into * Point, ZEOMathPoint(u, v, plane.GetSignedDistance(Point)));
  ExpectSame(outOf * (into * Point), Point);

  ZEOMathAxis leftHanded;
  leftHanded.Set(Point, ZEOMathJ, ZEOMathI, ZEOMathK);
  const ZEOMathAxis image = Turn * leftHanded;
  ExpectSame(ZEOMathPoint() + image.GetThirdDirection(), ZEOMathPoint() + Turn * ZEOMathK);
}

TEST(ZEOMathTransformation, InverseMayReplaceTheObject) {
  ZEOMathTransformation map = Turn * Scaling;
  const ZEOMathPoint image = map * Point;
  // The result goes into the object being inverted, so no coefficient may be overwritten while it
  // is still needed.
  ASSERT_EQ(map.ComputeInverse(map), S_OK);
  ExpectSame(map * image, Point);

  ZEOMathTransformation flattening;
  ZEOMath3x3Matrix flat;
  // The third column is not set, which leaves the matrix singular. The refused inversion must not
  // touch the inverse that map already holds.
  flat.SetFirstColumn(ZEOMathI);
  flat.SetSecondColumn(ZEOMathJ);
  flattening.SetMatrix(flat);
  EXPECT_EQ(flattening.ComputeInverse(map), E_FAIL);
  ExpectSame(map * image, Point);
}

TEST(ZEOMathTransformation, KindsOfMaps) {
  // A mirror keeps all distances and so counts as an isometry, although it reverses orientation.
  ZEOMath3x3Matrix mirror;
  mirror.SetFirstColumn(-ZEOMathI);
  mirror.SetSecondColumn(ZEOMathJ);
  mirror.SetThirdColumn(ZEOMathK);
  const struct {
    ZEOMathTransformation map;
    bool identity, isometry;
  } cases[] = {{{}, true, true},
               {Turn, false, true},
               {Scaling, false, false},
               {{mirror, {}}, false, true},
               {ZEOMathTransformation(ZEOMathVector(1, 0, 0)), false, true}};
  for (const auto& [map, identity, isometry] : cases) {
    EXPECT_EQ(map.IsIdentity(), identity);
    EXPECT_EQ(map.IsIsometry(), isometry);
  }
}

}  // namespace
