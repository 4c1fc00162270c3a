#include "QDPolyBodyServices/ZEOQDPolyCutterSide.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyInclusion.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "support/Bodies.h"

using namespace support;

namespace {

// Around sharp edges and corners, the normal of the nearest triangle alone would give the wrong side, and so it would
// where two boxes touch, or overlap by less than the resolution because their coordinates are rounded, and where a
// hollow touches the skin around it.
TEST(ZEOQDPolyCutterSide, TellsTheInsideOfVolumes) {
  const Factory factory;
  std::mt19937 random(1);
  const auto pick = [&] { return random() / 4294967296.0 * 8 - 4; };
  const Triangles spike = MakePrism({{-3, -3, 0}, {3, -2.8, 0}, {-2.9, -2.6, 0}, {-2.8, 3, 0}}, 1);
  const Triangles boxes = MakeBox({-3, -2, -2}, {0, 2, 2}).Append(MakeBox({0, -2, -2}, {3, 2, 2})).Turn({1, 2, 3}, 0.5);
  const auto round = [](Triangles mesh) {
    for (ZEOMathPoint& corner : mesh.points) {
      for (int axis = 0; axis < 3; ++axis) corner.SetCoord(axis, std::round(1e4 * corner.GetCoord(axis)) / 1e4);
    }
    return mesh;
  };
  const Triangles hollow = MakeCube(6).Append(MakeBox({-3, -1, -1}, {0, 1, 1}).Invert()).Turn({1, 2, 3}, 0.5);
  for (const Triangles& shape :
       {MakeCube(4), MakeTorus(3, 1, 9, 5), spike, boxes, round(boxes), hollow, round(hollow)}) {
    const ZEOQDPolyCutterSide sides(*MakeBody(factory, shape), nullptr);
    // Of two other skins far away, one is open, and a larger one, whose bounding box contains everything, faces the
    // other way.
    const Triangles other =
        MakeBox({-40, -40, 20}, {40, 40, 30}).Turn({1, 0, 0}, 0.8).Append(MakeSquare(4).Move(60, 0, 0));
    ZEOBody* skins = MakeBody(factory, Triangles(shape).Invert().Append(other), Kind::Skin);
    const ZEOQDPolyCutterSide outward(*skins, nullptr);
    const ZEORef<ZEOPolyBody> body = MakePolyBody(shape);
    for (int i = 0; i < 1000; ++i) {
      const ZEOMathPoint point(pick(), pick(), pick());
      const HRESULT inside = ZEOPolyBodyInclusion(ZEOTolerance()).Run(point, *body);
      if (inside >= 0) {
        ASSERT_EQ(sides.GetSide(point), inside == S_OK ? 1 : -1);
        ASSERT_EQ(sides.GetHeight(point) > 0, inside == S_OK);
        ASSERT_EQ(outward.GetSide(point), inside == S_OK ? -1 : 1);
      }
    }
  }
}

// The wire turns left at (2, 2). The sheet faces down, so its left is the right side seen from above.
TEST(ZEOQDPolyCutterSide, TellsTheLeftOfWires) {
  const Factory factory;
  ZEOBody* wire = MakeWire(factory, {{0, 2, 0}, {2, 2, 0}, {2, 4, 0}});
  const ZEOQDPolyCutterSide sides(*wire, MakeBody(factory, MakeSquare(4), Kind::Skin));
  EXPECT_EQ(sides.GetSide({1, 3, 0}), -1);
  EXPECT_EQ(sides.GetSide({1, 1, 0}), 1);
  EXPECT_EQ(sides.GetSide({2.5, 1.5, 0}), 1);
  EXPECT_EQ(sides.GetSide({1, 2, 0}), 0);
  // The piece only leaves the wire at its end.
  EXPECT_EQ(sides.GetSideOfPiece({{0, 2, 0}, {1, 2, 0}, {1, 2.5, 0}}, 0), -1);
  EXPECT_EQ(sides.GetSideOfPiece({{0, 2, 0}, {1, 2, 0}}, 1), 1);
}

}  // namespace
