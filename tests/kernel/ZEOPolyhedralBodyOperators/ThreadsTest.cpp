/*
 * Runs the same Boolean operation with one thread and with eight, and requires results that are
 * equal down to the order of points and triangles. One helper limits the threads, builds the
 * operands and returns the result as a plain mesh, so that both runs start from new bodies.
 */
#include <gtest/gtest.h>
#include <tbb/global_control.h>

#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyBoolean.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "support/Bodies.h"

using support::Triangles;

namespace {

Triangles Unite(const Triangles& one, const Triangles& two, int nbThreads) {
  // The limit holds as long as this object lives, so it has to stay in scope until the operation
  // has ended.
  const tbb::global_control threads(tbb::global_control::max_allowed_parallelism, nbThreads);
  const ZEORef<ZEOPolyBody> first = support::MakePolyBody(one), second = support::MakePolyBody(two);
  ZEOPolyBodyBoolean boolean(0.001);
  boolean.AddOperand(first.Get());
  boolean.AddOperand(second.Get());
  ZEORef<ZEOPolyBody> result;
  EXPECT_EQ(boolean.Run(1, result.Out(), nullptr), S_OK);
  // If the operation fails, the failure is already recorded, and an empty mesh avoids reading a
  // null result.
  return result ? support::GetTriangles(*result) : Triangles();
}

// The operands are large enough for all steps to be divided among threads.
TEST(Threads, DoNotChangeABitOfTheResult) {
  const Triangles fine = support::MakeSphere(100, 80'000), coarse = support::MakeSphere(100, 4'000);
  const Triangles tiled = support::MakeTiledCube(100, 30, 3);
  const Triangles needles = support::MakeCylinder(10, 100, 700).Move(0, 0, -50).Turn({1, 2, 3}, 0.7);
  const std::pair<Triangles, Triangles> pairs[] = {{fine, Triangles(fine).Move(50.3, 20.1, 10.7)},
                                                   {needles, Triangles(needles).Turn({1, 0, 0}, 1.1).Move(3, 0, 0)},
                                                   {coarse, Triangles(coarse).Turn({1, 2, 3}, 0.01)},
                                                   {tiled, Triangles(tiled).Turn({0, 0, 1}, 0.3).Move(30, 20, 0)}};
  for (const auto& [one, two] : pairs) {
    const Triangles alone = Unite(one, two, 1), together = Unite(one, two, 8);
    EXPECT_TRUE(alone.IsClosed());
    // The comparison is exact on purpose: a tolerance, or comparing only volumes, would hide an
    // order that depends on the threads.
    EXPECT_TRUE(alone.points == together.points && alone.corners == together.corners &&
                alone.groups == together.groups);
  }
}

}  // namespace
