#include <gtest/gtest.h>

#include <numbers>

#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyIntersect.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodySplitter.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "support/Bodies.h"

namespace {

// Returns one side of a square that is cut by another body.
support::Triangles Cut(const ZEORef<ZEOPolyBody>& square, const ZEORef<ZEOPolyBody>& cutter, int side) {
  ZEOPolyBodySplitter splitter;
  splitter.AddOperand(square.Get());
  splitter.AddOperand(cutter.Get());
  EXPECT_EQ(splitter.Run(), S_OK);
  ZEORef<ZEOPolyBody> result;
  EXPECT_EQ(splitter.GetResult(result.Out(), nullptr, side), S_OK);
  return result ? support::GetTriangles(*result) : support::Triangles();
}

// Side 1 lies on the left of the directed cut, seen on operand 1's triangles, and behind a cutting surface.
TEST(KernelConventions, CutSides) {
  // One square faces along z, the other along x, so they cross along y.
  support::Triangles flat = support::MakeSquare(4);
  flat.Move(-1, -2, 0);
  support::Triangles standing = support::MakeSquare(4);
  standing.Move(-2, -2, 0).Turn(ZEOMathVector(0, 1, 0), std::numbers::pi / 2);
  const ZEORef<ZEOPolyBody> square = support::MakePolyBody(flat, support::Kind::Skin),
                            cutter = support::MakePolyBody(standing, support::Kind::Skin);

  ZEOPolyBodyIntersect intersect(0.001);
  intersect.AddOperand(square.Get());
  intersect.AddOperand(cutter.Get());
  ASSERT_EQ(intersect.Run(), S_OK);
  ZEORef<ZEOPolyBody> cut;
  ASSERT_EQ(intersect.GetResult(cut.Out(), nullptr), S_OK);

  const ZEORef<ZEOPolyBody> wires[] = {cut, support::MakePolyWire({{0, -2, 0}, {0, 2, 0}})};
  for (const ZEORef<ZEOPolyBody>& by : {cutter, wires[0], wires[1]}) {
    const support::Triangles behind = Cut(square, by, 1), before = Cut(square, by, -1);
    EXPECT_NEAR(behind.GetArea(), 4, 1e-9);
    for (const ZEOMathPoint& point : behind.points) EXPECT_LE(point.GetX(), 1e-9);
    EXPECT_NEAR(before.GetArea(), 12, 1e-9);
    for (const ZEOMathPoint& point : before.points) EXPECT_GE(point.GetX(), -1e-9);
  }
}

}  // namespace
