/*
 * Checks the nearest point of a body as seen from a given point. The operator is set up with
 * SetPoint, then Run, and only then are the foot, the distance, the cell and a point object read
 * from it. The first test compares these with a table of hand-computed feet, and the second moves
 * a point past loose faces of two bodies while keeping one operator.
 */
#include "ZEOQDOperatorsInterfaces/ZEOExactDistances.h"

#include <gmock/gmock.h>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactSolids.h"
#include "support/ExactBodies.h"

using namespace testing;
using namespace support;

// For exact and polyhedral bodies, the result is the cell of the lowest dimension at the nearest point, and a point on
// its geometry.
TEST(ZEOIPQDDistancePointBody, FindsTheNearestCell) {
  Factory factory;
  ZEOBody* exactCube = MakeExactBody(factory, MakeCube(2));
  ZEOBody* polyCube = MakeBody(factory, MakeCube(2));
  ZEOBody* wire = MakeWire(factory, {{0, 0, 0}, {4, 0, 0}, {4, 4, 0}});
  // The cylinder has radius 2 and runs from z = 0 to z = 9. The point (3, 4, 5) is 5 away from the
  // axis, so its foot is scaled by 2/5 to (1.2, 1.6, 5). The cap point (1.196, 1.596) is about
  // 1.9944 from the axis, so it is still inside the arc.
  ZEOBody* cylinder =
      GetResultOf(ZEOPQDTopCreateSolidCylinder(factory.Get(), nullptr, {0, 0, 0}, {0, 0, 9}, {2, 0, 0}));
  ZEOBody* sphere = GetResultOf(ZEOPQDTopCreateSolidSphere(factory.Get(), nullptr, {0, 0, 0}, 2));
  const struct {
    const char* name;
    ZEOBody* body;
    ZEOMathPoint point, foot;
    short dimension;
    ZEOKVXKind kind;
  } cases[] = {
      {"face", exactCube, {0.2, 0.3, 4}, {0.2, 0.3, 1}, 2, ZEOKVXKind::PointOnSurface},
      {"edge", exactCube, {3, 0.3, 4}, {1, 0.3, 1}, 1, ZEOKVXKind::PointOnCurve},
      {"corner", exactCube, {3, 3, 4}, {1, 1, 1}, 0, ZEOKVXKind::Point},
      {"polyhedral face", polyCube, {0.2, 0.3, 4}, {0.2, 0.3, 1}, 2, ZEOKVXKind::GeoPolyPointOnSurface},
      {"polyhedral edge", polyCube, {3, 0.3, 4}, {1, 0.3, 1}, 1, ZEOKVXKind::GeoPolyPointOnCurve},
      {"polyhedral corner", polyCube, {3, 3, 4}, {1, 1, 1}, 0, ZEOKVXKind::Point},
      {"inner of a wire", wire, {1, 1, 3}, {1, 0, 0}, 1, ZEOKVXKind::GeoPolyPointOnCurve},
      {"end of a wire", wire, {-1, 1, 0}, {0, 0, 0}, 0, ZEOKVXKind::Point},
      {"side of a cylinder", cylinder, {3, 4, 5}, {1.2, 1.6, 5}, 2, ZEOKVXKind::PointOnSurface},
      {"rim", cylinder, {3, 4, 10}, {1.2, 1.6, 9}, 1, ZEOKVXKind::PointOnCurve},
      {"cap between chord and arc", cylinder, {1.196, 1.596, 10}, {1.196, 1.596, 9}, 2, ZEOKVXKind::PointOnSurface},
      {"sphere", sphere, {2, 4, 4}, {2 / 3., 4 / 3., 4 / 3.}, 2, ZEOKVXKind::PointOnSurface},
      {"point on a sphere", sphere, {1.2, 0, 1.6}, {1.2, 0, 1.6}, 1, ZEOKVXKind::PointOnCurve},
  };
  for (const auto& test : cases) {
    const ZEORef<ZEOIPQDDistancePointBody> distance(ZEOPQDCreateDistancePointBody(test.body, nullptr));
    distance->SetPoint(test.point);
    ASSERT_EQ(distance->Run(), 0) << test.name;
    ZEOMathPoint foot, onCell;
    distance->GetNearestPoint(foot);
    EXPECT_LT(foot.DistanceTo(test.foot), 1e-12) << test.name;
    EXPECT_NEAR(distance->GetDistance(), test.point.DistanceTo(test.foot), 1e-12) << test.name;
    EXPECT_EQ(distance->GetNearestCell()->GetDimension(), test.dimension) << test.name;
    const ZEOPoint* point = distance->CreateNearestPoint();
    ASSERT_TRUE(point) << test.name;
    EXPECT_EQ(point->GetKind(), test.kind) << test.name;
    point->GetPoint(onCell);
    EXPECT_LT(onCell.DistanceTo(test.foot), 1e-12) << test.name;

    // Must be read before the second run, which replaces the results. With a limit of 0.5, Run
    // returns 1 for a body that is farther away; in this table only the point on the sphere is
    // near enough for 0.
    const bool isFar = distance->GetDistance() > 0.5;
    distance->SetMaxDistance(0.5);
    EXPECT_EQ(distance->Run(), isFar ? 1 : 0) << test.name;
  }
}

// One operator serves many points, on single cells of different bodies.
TEST(ZEOIPQDDistancePointBody, ServesManyPoints) {
  Factory factory;
  ZEOListPtrZEOCell faces, others;
  GetResultOf(ZEOPQDTopCreateSolidSphere(factory.Get(), nullptr, {0, 0, 0}, 2))->GetCells(faces, 2);
  MakeBody(factory, MakeCube(2).Move(10, 0, 0))->GetCells(others, 2);
  faces.Append(others);
  const ZEORef<ZEOIPQDDistancePointBody> distance(ZEOPQDCreateDistancePointBody(faces, nullptr));
  for (int k = 0; k < 1000; ++k) {
    const ZEOMathPoint point(0.01 * k, 1, 0.3);
    // The absolute value covers points inside the sphere: for k = 0 the point is about 1.044 from
    // the centre, so 0.956 from the surface. The moved cube spans x from 9 to 11, and as y = 1 is
    // the plane of one of its faces, points with x above 9 lie on that face and have distance 0.
    const double toSphere = std::abs(2 - point.DistanceTo({0, 0, 0})), toCube = point.DistanceTo({9, 1, 0.3});
    distance->SetPoint(point);
    ASSERT_EQ(distance->Run(), 0);
    EXPECT_NEAR(distance->GetDistance(), point.GetX() > 9 ? 0 : std::min(toSphere, toCube), 1e-12) << k;
  }
}
