/*
 * Checks the plane that halves a wire's corner at a vertex, seen along a direction. An L-shaped
 * wire is queried at its two ends and its corner, first for the plane and its half angle, then for
 * a planar body made from the same input. A wire parallel to the direction must be refused with a
 * failing status.
 */
#include "public/ZEOQDPolyBisectorPlane.h"

#include <numbers>

#include "ZEOMathematics/ZEOMathPlane.h"
#include "support/OperatorTest.h"

namespace {

using namespace support;

class BisectorPlane : public OperatorTest {};

}  // namespace

// The plane stands upright, halves the corner, and lies across the wire at its ends.
TEST_F(BisectorPlane, HalvesCorners) {
  // The wire turns by a quarter turn at (4,0,0), so half of that turn is 45 degrees.
  constexpr double quarter = std::numbers::pi / 4;
  ZEOBody* body = MakeWire(factory, {{0, 0, 0}, {4, 0, 0}, {4, 4, 0}});
  const auto& wire = static_cast<const ZEOWire&>(*body->GetDomain(1));
  const struct {
    int vertex;
    ZEOMathVector normal;
    double halfAngle;
  } cases[] = {{0, {1, 0, 0}, 0}, {1, {1, 1, 0}, quarter}, {2, {0, 1, 0}, 0}};
  for (const auto& expected : cases) {
    SCOPED_TRACE(expected.vertex);
    ZEOVertex* vertex = wire.GetVertex(expected.vertex);
    ZEOMathPoint place;
    vertex->GetPoint(place);
    ZEOMathPlane plane;
    // Starts at a value that no case expects, so an end whose half angle should be 0 can't pass if
    // the call leaves it unset.
    double halfAngle = -1;
    ASSERT_EQ(ZEOComputeBisectorPlaneFromQDPolyWire(nullptr, body, vertex, ZEOMathK, plane, halfAngle), S_OK);
    EXPECT_NEAR(std::abs(halfAngle), expected.halfAngle, 1e-9);
    // The cross product vanishes for parallel vectors of either sign and length, so (1,1,0) needs
    // no normalization.
    EXPECT_NEAR((expected.normal ^ plane.GetNormal()).Norm(), 0, 1e-9);
    EXPECT_NEAR((place - plane.GetOrigin()) * plane.GetNormal(), 0, 1e-9);
    const ZEOBody* planar = ZEOCreateBisectorBodyFromPolyhedralWire(nullptr, body, vertex, ZEOMathK, halfAngle);
    ASSERT_TRUE(planar);
    EXPECT_EQ(planar->GetCells(2).Size(), 1);
  }
  ZEOMathPlane plane;
  double halfAngle = 0;
  ZEOBody* upright = MakeWire(factory, {{0, 0, 0}, {0, 0, 4}});
  EXPECT_LT(
      ZEOComputeBisectorPlaneFromQDPolyWire(
          nullptr, upright, static_cast<ZEOWire&>(*upright->GetDomain(1)).GetVertex(0), ZEOMathK, plane, halfAngle),
      0);
}
